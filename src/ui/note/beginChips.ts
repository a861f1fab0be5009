import { beginBefore } from '../../shared/notes/noteTimes.js';
import { el } from '../shared/elements.js';
import { backAtDeskText, minutesBeforeText } from './noteTexts.js';

const MINUTES_BEFORE = [15, 30, 60];

/** Begins that are one press away: the end of the last break, and some lengths before the point in time. */
export function drawBeginChips(
  group: HTMLElement,
  breakEnd: number | null,
  onPick: (beginFor: (point: number) => number | null) => void,
): void {
  const chip = (label: string, beginFor: (point: number) => number | null) => {
    const button = el('button', 'chip note-chip', label);
    button.type = 'button';
    button.addEventListener('click', () => onPick(beginFor));
    return button;
  };
  group.replaceChildren(
    ...(breakEnd === null ? [] : [chip(backAtDeskText(breakEnd), () => breakEnd)]),
    ...MINUTES_BEFORE.map((minutes) => chip(minutesBeforeText(minutes), (point) => beginBefore(point, minutes))),
  );
}
