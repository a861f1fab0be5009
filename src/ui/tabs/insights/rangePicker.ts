import {
  isSameRange,
  normalizeRange,
  RANGE_PRESET_GROUPS,
  RANGE_PRESETS,
  type RangePresetGroup,
} from '../../../shared/analytics/aggregate/ranges.js';
import { ANALYTICS_MAX_DAYS } from '../../../shared/analytics/constants.js';
import type { DayRange } from '../../../shared/analytics/rangeAnalytics.js';
import { todayKey } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import { dateInput } from '../../shared/dateInput.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import type { PeriodChoice } from './storedChoices.js';

export interface RangePickerActions {
  choosePreset(id: string): void;
  /** As entered: a key is empty for a field without a date, and the order may be any. */
  chooseDays(range: DayRange): void;
}

/** The head of the area: the presets and the two date fields. */
export class RangePicker {
  readonly element = namedGroup('ins-head', t({ de: 'Zeitraum', en: 'Period' }));
  readonly #from = dateInput('', (_, how) => how === 'picked' && this.#fromPicked());
  readonly #to = dateInput('', (_, how) => how === 'picked' && this.#apply(this.#pickedRange()));
  /** What the fields were last given; null when they are to be overwritten. */
  #shown: DayRange | null = null;

  constructor(private readonly actions: RangePickerActions) {
    this.element.append(...RANGE_PRESET_GROUPS.map((group) => this.#presetGroup(group)), this.#datesGroup());
  }

  draw(choice: PeriodChoice): void {
    for (const button of this.element.querySelectorAll<HTMLElement>('[data-preset]')) {
      button.ariaPressed = String(button.dataset['preset'] === choice.preset);
    }
    for (const { native } of [this.#from, this.#to]) native.max = todayKey();
    // An answer that arrives must not take a half-typed date away.
    if (this.#shown !== null && isSameRange(this.#shown, choice)) return;
    this.#shown = choice;
    this.#from.show(choice.fromDayKey);
    this.#to.show(choice.toDayKey);
  }

  #presetGroup({ id: group, caption }: RangePresetGroup): HTMLElement {
    const buttons = RANGE_PRESETS.filter((preset) => preset.group === group).map(({ id, label, short }) => {
      const button = keyedButton('seg', t(short ?? label), `preset:${id}`, () => this.actions.choosePreset(id));
      button.dataset['preset'] = id;
      button.ariaLabel = t(label);
      return button;
    });
    return append(
      namedGroup('ins-range-group', t(caption)),
      el('span', 'ins-range-caption', t(caption)),
      append(el('div', `segs ins-presets is-${group}`), ...buttons),
    );
  }

  /** The period applies when both fields are done: half of a new one would be cut to fit the other half of the old. */
  #datesGroup(): HTMLElement {
    const name = t({ de: 'Von – bis', en: 'From – to' });
    const caption = el('label', 'ins-range-caption', name);
    this.#from.input.id = 'ins-from';
    caption.htmlFor = this.#from.input.id;
    this.#from.input.ariaLabel = t({ de: 'Von', en: 'From' });
    this.#to.input.ariaLabel = t({ de: 'Bis', en: 'To' });

    const fields = append(el('div', 'ins-dates'), this.#from.element, '–', this.#to.element);
    fields.addEventListener('keydown', ({ key, target }) => {
      if (!(target instanceof HTMLInputElement)) return;
      if (key === 'Enter') this.#apply(this.#typedRange());
      else if (key === 'Escape') this.#restore();
    });
    fields.addEventListener('focusout', ({ relatedTarget }) => {
      // Going to another window leaves no field: it stays the active element.
      if (fields.contains(relatedTarget instanceof Node ? relatedTarget : document.activeElement)) return;
      const range = this.#typedRange();
      if (this.#shown !== null && !isSameRange(range, this.#shown)) this.#apply(range);
    });
    return append(namedGroup('ins-range-group', name), caption, fields);
  }

  /** A begin that fits the end is a whole period already. */
  #fromPicked(): void {
    const range = this.#pickedRange();
    if (isSameRange(range, normalizeRange(range, todayKey(), ANALYTICS_MAX_DAYS))) this.#apply(range);
  }

  #typedRange(): DayRange {
    return { fromDayKey: this.#from.dayKey() ?? '', toDayKey: this.#to.dayKey() ?? '' };
  }

  #pickedRange(): DayRange {
    return { fromDayKey: this.#from.native.value, toDayKey: this.#to.native.value };
  }

  #apply(range: DayRange): void {
    this.#shown = null;
    this.actions.chooseDays(range);
  }

  #restore(): void {
    this.#from.show(this.#shown?.fromDayKey ?? '');
    this.#to.show(this.#shown?.toDayKey ?? '');
  }
}

function namedGroup(className: string, name: string): HTMLElement {
  const group = el('div', className);
  group.role = 'group';
  group.ariaLabel = name;
  return group;
}
