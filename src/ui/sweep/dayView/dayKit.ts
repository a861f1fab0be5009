import { all, one, tenth, textOf } from '../kit.js';

/** The heads of the columns that are entries of the legend; `data-legend-lane` tells their lane. */
export const LEGEND_HEAD_SELECTOR =
  '#panel-heute .tl-body .fenster-bands .fenster-band > .fenster-band-name[data-legend-lane]';
/** Every head that the keyboard walks: those, and the band "andere". */
export const HEAD_KEY_SELECTOR = '#panel-heute .tl-body .fenster-bands .fenster-band-name[role="button"]';
export const SOURCE_CHIP_SELECTOR = '#panel-heute .day-head .day-sources button.source-chip';
export const HELP_BUTTON_SELECTOR = '#panel-heute .tl-head > .is-zeit .tl-help';

/** A drawing replaces the elements of the day, so look them up anew after every gesture. */
export function inDay<Found extends Element = HTMLElement>(selector: string): Found | null {
  return one<Found>(selector, one('#panel-heute'));
}

export function allInDay<Found extends Element = HTMLElement>(selector: string): Found[] {
  return all<Found>(selector, one('#panel-heute'));
}

export function legendHeads(lane: string): HTMLElement[] {
  return all(`${LEGEND_HEAD_SELECTOR}[data-legend-lane="${lane}"]`);
}

/** The token that an element is drawn in, such as `var(--w3)`. */
export function colourOf(element: HTMLElement | null | undefined): string {
  return element?.style.getPropertyValue('--c').trim() ?? '';
}

export function legendKeyOf(element: HTMLElement | null | undefined): string {
  return element?.dataset['legendKey'] ?? '';
}

export function headOf(track: string): HTMLElement | null {
  return inDay(`.tl-head > .is-${track}`);
}

export function columnOf(track: string): HTMLElement | null {
  return inDay(`.tl-body > .tl-col.is-${track}`);
}

/** What follows `is-` in the first such class: the track of a head or a column, the kind of a mark. */
export function kindOf(element: Element | null | undefined): string {
  return [...(element?.classList ?? [])].find((name) => name.startsWith('is-'))?.slice('is-'.length) ?? '';
}

/** Left to right; those that begin at the same edge keep their order. */
export function inLeftOrder(elements: readonly HTMLElement[]): HTMLElement[] {
  return elements.toSorted((a, b) => a.getBoundingClientRect().left - b.getBoundingClientRect().left);
}

/** One text for each of the tracks whose head does not stand over its column, or is not as wide. */
export function misalignedTracks(
  tracks: readonly string[] = ['aktiv', 'fenster', 'claude', 'codex', 'git', 'dateien'],
): string[] {
  return tracks.flatMap((track) => {
    const [head, column] = [headOf(track), columnOf(track)].map((element) => element?.getBoundingClientRect());
    if (!head || !column) return `${track} (fehlt)`;
    const [left, width] = [tenth(head.left - column.left), tenth(head.width - column.width)];
    return Math.abs(left) > 1 || Math.abs(width) > 1 ? `${track} ${left}/${width} px` : [];
  });
}

/** How far above the lower edge of the window the element ends. */
export function bottomGapOf(element: Element): number {
  return tenth((one('main')?.getBoundingClientRect().bottom ?? 0) - element.getBoundingClientRect().bottom);
}

/** The scale that the body of the timeline was drawn at. Offsets are pixels below its top. */
export function axisOf(body: HTMLElement) {
  const startMinutes = Number(body.dataset['startMinutes'] ?? 0);
  const pixelsPerHour = Number(body.dataset['pixelsPerHour']);
  return {
    startMinutes,
    pixelsPerHour,
    offsetOf: (minute: number) => ((minute - startMinutes) / 60) * pixelsPerHour,
    minuteAt: (offsetPx: number) => startMinutes + (offsetPx / pixelsPerHour) * 60,
  };
}

export function isDimmed(element: Element): boolean {
  return element.classList.contains('is-dimmed');
}

/** The head of the column that the rarer applications share. It is no entry of the legend. */
export function otherBandName(): HTMLElement | null {
  return one('.fenster-band[data-legend-key="__other"] > .fenster-band-name', columnOf('fenster'));
}

/** The selection as the right panel names it; empty without one. */
export function selectionHeader(): string {
  return textOf(inDay('.selection-head .selection-label'));
}
