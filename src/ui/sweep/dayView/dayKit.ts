import { all, one } from '../kit.js';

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
