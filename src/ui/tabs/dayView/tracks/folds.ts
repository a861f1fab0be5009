import type { TrackId } from '../trackTable.js';

// Every fold draws the day anew at once: the second click of a double-click meets the new elements.

export interface HeadToggle {
  readonly isOpen: boolean;
  /** What a click does next. */
  readonly label: string;
  readonly onToggle: () => void;
}

export function wireToggle(element: HTMLElement, { isOpen, label, onToggle }: HeadToggle): void {
  element.classList.add('is-toggle');
  element.role = 'button';
  element.tabIndex = 0;
  element.ariaExpanded = String(isOpen);
  element.ariaLabel = label;
  keepTextUnselected(element);
  onPress(element, onToggle);
}

/** A click, Enter or Space. The second click of a double-click would undo the first. */
export function onPress(element: HTMLElement, run: () => void): void {
  element.addEventListener('click', (event) => {
    if (event.detail <= 1) run();
  });
  element.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== ' ') return;
    event.preventDefault();
    if (!event.repeat) run();
  });
}

export function onDoubleClick(element: HTMLElement, run: () => void): void {
  keepTextUnselected(element);
  element.addEventListener('dblclick', (event) => {
    if (event.button === 0) run();
  });
}

/**
 * Puts the focus on the toggle that a draw put in the place of the one just used.
 *
 * @param head the row of track names
 */
export function focusToggle(head: HTMLElement | null, track: TrackId, legendKey?: string): void {
  const toggles = head?.querySelectorAll<HTMLElement>(`.is-${track} .is-toggle`) ?? [];
  const toggle = [...toggles].find(({ dataset }) => dataset['legendKey'] === legendKey);
  toggle?.focus({ preventScroll: true });
}

function keepTextUnselected(element: HTMLElement): void {
  element.addEventListener('mousedown', (event) => {
    if (event.detail > 1) event.preventDefault();
  });
}
