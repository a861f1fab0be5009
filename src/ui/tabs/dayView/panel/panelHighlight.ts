import type { TimeRange } from '../../../../shared/day/rangeSelection.js';
import { keyed } from '../../../shared/focusKeys.js';
import type { DayViewHost } from '../contract.js';
import { markHighlightNode } from '../highlightMark.js';
import { type LegendFilter, sameFilter } from '../viewState.js';

// What the rows of the panel light up in the tracks.

export interface HighlightOptions {
  /** The legend entry that goes on and off with the band. */
  readonly filter?: LegendFilter | undefined;
  /** False for a bar whose row is the keyboard's stop. */
  readonly focusable?: boolean;
}

/** Lets a click on the element lay its time on the axis as the band `id`. Without ranges it stays as it is. */
export function wireHighlight(
  view: DayViewHost,
  element: HTMLElement,
  id: string,
  ranges: readonly TimeRange[],
  { filter, focusable = true }: HighlightOptions = {},
): void {
  if (ranges.length === 0) return;
  view.highlightSources.set(id, { ranges, ...(filter && { filter }) });
  element.dataset['highlightId'] = id;
  element.classList.add('has-highlight');
  const toggle = () => view.selectionPart.setHighlight(id, ranges, filter);
  if (focusable) keyed(element, id);
  const answersKeys = element instanceof HTMLButtonElement || element.role === 'treeitem';
  if (focusable && !answersKeys) actAsButton(element, toggle);
  else element.addEventListener('click', toggle);
  markHighlightNode(element, view.highlight?.id === id, sameFilter(filter, view.stickyFilter));
}

/** For a row that cannot be a real button: it holds one. */
export function actAsButton(element: HTMLElement, press: () => void): void {
  element.role = 'button';
  element.tabIndex = 0;
  element.addEventListener('click', press);
  element.addEventListener('keydown', (event) => {
    if (event.target !== element || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    press();
  });
}

/** Makes a row an entry of the legend: its bars stand out while the pointer or the keyboard is on it. */
export function wireLegendRow(view: DayViewHost, row: HTMLElement, filter: LegendFilter): void {
  const hover = (hovered: LegendFilter | null) => {
    view.drawn.hoverFilter = hovered;
    view.legendPart.applyFilter();
  };
  row.addEventListener('mouseenter', () => hover(filter));
  row.addEventListener('mouseleave', () => hover(null));
  row.addEventListener('focus', () => {
    // Every draw gives a clicked row its focus back, long after the pointer has left it.
    if (!row.matches(':focus:not(:focus-visible)')) hover(filter);
  });
  row.addEventListener('blur', () => hover(null));
  view.drawn.legendEntries.push({ ...filter, element: row });
}
