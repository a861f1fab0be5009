import { t } from '../../shared/i18n/texts.js';
import { formatTypedDate, parseTypedDate, typedDatePattern } from '../../shared/i18n/typedDates.js';
import { append, el, svgEl, textInput } from './elements.js';
import { attachHint } from './tooltip.js';

const CALENDAR_ICON =
  'M2.5 4.5a1 1 0 0 1 1-1h9a1 1 0 0 1 1 1v8a1 1 0 0 1-1 1h-9a1 1 0 0 1-1-1zM2.5 6.75h11M5.5 2v3M10.5 2v3';

/** A button that opens the browser's calendar. */
export interface DatePicker {
  readonly element: HTMLElement;
  readonly button: HTMLButtonElement;
  /** The unseen field behind the button; its `value` and `max` are day keys. */
  readonly native: HTMLInputElement;
}

/** A day to type or to pick. */
export interface DateInput extends DatePicker {
  /** The field that is typed into, and that a label names. */
  readonly input: HTMLInputElement;
  /** The day in the field; null while it is empty or no day. */
  dayKey(): string | null;
  /** Shows a day without telling anybody. */
  show(dayKey: string): void;
}

/**
 * A text field in the regional format: the browser's own date field orders day and month by the browser's language.
 * @param onChange hears of a typed day when the field is left or on Enter, and of a picked one at once
 */
export function dateInput(
  dayKey: string,
  onChange: (dayKey: string | null, how: 'typed' | 'picked') => void = () => {},
): DateInput {
  const input = textInput('', typedDatePattern());
  input.autocomplete = 'off';
  const {
    element: picker,
    button,
    native,
  } = datePicker((picked) => {
    show(picked);
    onChange(picked, 'picked');
  });

  function show(shown: string): void {
    input.value = formatTypedDate(shown);
    input.ariaInvalid = null;
    native.value = shown;
  }

  input.addEventListener('change', () => {
    const typed = parseTypedDate(input.value);
    if (typed === null) input.ariaInvalid = 'true';
    else show(typed);
    onChange(typed, 'typed');
  });
  show(dayKey);
  const element = append(el('span', 'date-input'), input, picker);
  return { element, input, button, native, show, dayKey: () => parseTypedDate(input.value) };
}

export function datePicker(onPick: (dayKey: string) => void): DatePicker {
  const native = el('input');
  native.type = 'date';
  native.tabIndex = -1;
  native.ariaHidden = 'true';
  native.addEventListener('change', () => {
    // The calendar can also clear its field.
    if (/^\d{4}-\d{2}-\d{2}$/.test(native.value)) onPick(native.value);
  });

  const icon = svgEl('svg', { viewBox: '0 0 16 16', 'aria-hidden': 'true', focusable: 'false' });
  const button = append(el('button', 'btn btn-icon-only'), append(icon, svgEl('path', { d: CALENDAR_ICON })));
  button.type = 'button';
  button.ariaLabel = t({ de: 'Datum wählen', en: 'Choose a date' });
  attachHint(button, button.ariaLabel);
  button.addEventListener('click', () => {
    try {
      native.showPicker();
    } catch {
      // Without a calendar the date can still be typed.
      native.focus();
    }
  });
  return { element: append(el('span', 'date-picker'), button, native), button, native };
}
