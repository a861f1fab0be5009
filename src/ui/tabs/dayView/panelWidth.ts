import { px } from '../../shared/elements.js';
import { buildPaneSplitter, PANEL_WIDTH_MIN } from '../../shared/paneSplitter.js';
import { TIMELINE_WIDTH_MIN } from './constants.js';
import type { DayViewHost } from './contract.js';
import { writePanelWidth } from './storedChoices.js';

/**
 * Gives the right panel of a row a width within its bounds; null gives the style sheet's rule back. Answers the width
 * shown. The remembered width stays as it is.
 */
export function applyPanelWidth(row: HTMLElement, splitter: HTMLElement | null, width: number | null): number | null {
  if (width === null) {
    row.style.removeProperty('--draft-width');
    splitter?.removeAttribute('aria-valuenow');
    return null;
  }
  const shown = Math.round(Math.min(Math.max(width, PANEL_WIDTH_MIN), largestPanel(row)));
  row.style.setProperty('--draft-width', px(shown));
  splitter?.setAttribute('aria-valuenow', String(shown));
  return shown;
}

/** The edge by which the user drags the right panel. The tracks follow its width, so every change draws anew. */
export function buildPanelSplitter(view: DayViewHost, row: HTMLElement, widthOf: () => number): HTMLElement {
  const apply = (width: number | null) => applyPanelWidth(row, view.drawn.panelSplitter, width);
  return buildPaneSplitter({
    widthOf,
    preview: apply,
    commit: (width) => {
      view.panelWidth = apply(width);
      writePanelWidth(view.panelWidth);
      view.render();
    },
  });
}

/** The width that leaves the timeline, or the overview, its own. */
function largestPanel(row: HTMLElement): number {
  const main = row.querySelector<HTMLElement>(':scope > .timeline, :scope > .simple-view');
  if (!main || row.clientWidth <= 0) return Number.POSITIVE_INFINITY;
  const gap = Number.parseFloat(getComputedStyle(row).columnGap) || 0;
  const left = main.getBoundingClientRect().left - row.getBoundingClientRect().left;
  return Math.max(PANEL_WIDTH_MIN, row.clientWidth - left - gap - TIMELINE_WIDTH_MIN);
}
