import { numberFormat, t, tf } from '../../../shared/i18n/texts.js';
import { el } from '../../shared/elements.js';

const CONTROLS = 'input:not([type="checkbox"]), select, textarea';

const WHOLE_RANGE = {
  de: (min: string, max: string) => `Bitte eine ganze Zahl von ${min} bis ${max} eingeben.`,
  en: (min: string, max: string) => `Enter a whole number from ${min} to ${max}.`,
};
const RANGE = {
  de: (min: string, max: string) => `Bitte eine Zahl von ${min} bis ${max} eingeben.`,
  en: (min: string, max: string) => `Enter a number from ${min} to ${max}.`,
};

/** A refused value as the page shows it. */
export interface ShownIssue {
  readonly label: string;
  readonly message: string;
  readonly control: HTMLElement | null;
}

let lastIssueId = 0;

/** Ends a field with the refusal of its value. A number tells its own range: the save checked another unit. */
export function showIssue(field: HTMLElement, message: string): void {
  const control = field.querySelector<HTMLElement>(CONTROLS);
  field.append(errorLine(rangeOf(control) ?? message, control));
}

/** The line under a refused control, which is marked and described by it. */
export function errorLine(text: string, control: HTMLElement | null): HTMLElement {
  const line = el('p', 'field-error', text);
  if (control === null) return line;
  lastIssueId += 1;
  line.id = `settings-issue-${lastIssueId}`;
  control.ariaInvalid = 'true';
  control.setAttribute('aria-describedby', `${line.id} ${control.getAttribute('aria-describedby') ?? ''}`.trim());
  return line;
}

/** The fields mark themselves, so this finds every kind of them without a second list of paths. */
export function findFirstIssue(area: HTMLElement): ShownIssue | null {
  // An alert tells what a machine answered, not what a save refused.
  const error = area.querySelector('.field-error:not([role="alert"])');
  const field = error?.parentElement;
  if (!error || !field) return null;
  const control =
    field.querySelector<HTMLElement>('[aria-invalid="true"]') ?? field.querySelector<HTMLElement>(CONTROLS);
  const label = field.querySelector('.label')?.textContent?.trim() || control?.ariaLabel;
  return { label: label || t({ de: 'ein Wert', en: 'a value' }), message: error.textContent ?? '', control };
}

/** False when the refusal has no control on the page. */
export function focusIssue(issue: ShownIssue | null): boolean {
  issue?.control?.scrollIntoView({ block: 'center' });
  issue?.control?.focus({ preventScroll: true });
  return Boolean(issue?.control);
}

function rangeOf(control: HTMLElement | null): string | null {
  if (!(control instanceof HTMLInputElement) || control.min === '' || control.max === '') return null;
  const bound = (text: string) => numberFormat().format(Number(text));
  return tf(control.step === '1' ? WHOLE_RANGE : RANGE, bound(control.min), bound(control.max));
}
