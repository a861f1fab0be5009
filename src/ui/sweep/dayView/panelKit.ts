import { hook, one, pressEscape, textOf } from '../kit.js';
import { allInDay, inDay } from './dayKit.js';

// What the probes of the right panel share.

/** That of the single files; the collective changes have a tree of their own. */
export const FILES_TREE = '.draft .filesbox .ftree:not(.is-bursts)';

/** The vertical delta of a whole notch of the wheel. */
export const NOTCH = { up: -100, down: 100 } as const;

/** The colour popover or the key to symbols, a highlight of the legend, the selection, the band: one goes per press. */
const ESCAPES_FOR_EVERYTHING = 4;

export function escapeEverything(): void {
  for (let press = 0; press < ESCAPES_FOR_EVERYTHING; press++) pressEscape();
}

/** The id of the band on the axis; empty without one. */
export function bandId(): string {
  return hook()?.highlight() ?? '';
}

export function bandBoxes(): HTMLElement[] {
  return allInDay('.tl-keywords .tl-keyword-hit');
}

export function isFolded(section: Element | null | undefined): boolean {
  return section?.classList.contains('is-closed') ?? false;
}

/** Whether the legend dims some bars of the track. */
export function isFiltering(track: string): boolean {
  return inDay(`.tl-col.is-${track}.is-filtering`) !== null;
}

/** The number in such an element, however its digits are grouped; 0 without one. */
export function countIn(selector: string, root: ParentNode | null): number {
  return Number(textOf(one(selector, root)).replace(/\D/g, ''));
}

/** The folder that a block of the Dateien track stands for. */
export function folderOf(block: HTMLElement): string {
  return /^Ordner (.+)$/.exec(block.ariaLabel ?? '')?.[1] ?? textOf(one('.bar-title', block));
}
