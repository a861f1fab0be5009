import { append, el, px } from '../../../shared/elements.js';
import { attachHint } from '../../../shared/tooltip.js';
import { FENSTER_BAND_MAX_PX, FENSTER_COLUMN_PX } from '../constants.js';
import type { LegendPart } from '../parts.js';
import { columnsOf, type FilterLane } from '../trackTable.js';

/** The name at the top of one or more sub-columns. */
export interface ColumnBand {
  /** The key that the bars below carry; a band without one is no legend entry. */
  readonly key?: string;
  readonly label: string;
  readonly colour: string;
  /** What the column holds. The lines after the first say what a double-click does. */
  readonly title: string;
  /** How many sub-columns it covers; 1 when absent. */
  readonly span?: number;
  /** A count that stands upright under the name. */
  readonly badge?: string;
  /** Of a column that holds one agent session. */
  readonly sessionId?: string;
}

/**
 * Draws the names and the lines between the sub-columns, under the bars that follow. Each name is the legend entry of
 * its key where the day has one, and answers the band elements in their order.
 */
export function drawColumnBands(
  column: HTMLElement,
  lane: FilterLane,
  bands: readonly ColumnBand[],
  legend: Pick<LegendPart, 'wireHeadEntry'>,
): HTMLElement[] {
  let offset = 0;
  const elements = bands.map((band) => {
    const element = el('div', 'fenster-band');
    element.style.left = px(offset * FENSTER_COLUMN_PX);
    element.style.width = px((band.span ?? 1) * FENSTER_COLUMN_PX);
    offset += band.span ?? 1;
    if (band.key !== undefined) element.dataset['legendKey'] = band.key;
    if (band.sessionId !== undefined) element.dataset['sessionId'] = band.sessionId;
    const name = nameOf(band);
    element.append(name);
    const notes = () => band.title.split('\n').slice(1);
    const isEntry = band.key !== undefined && legend.wireHeadEntry(lane, band.key, name, element, notes);
    if (!isEntry) attachHint(name, band.title);
    return element;
  });
  column.append(append(el('div', 'fenster-bands'), ...elements));
  const lines = columnsOf(bands);
  for (let line = 1; line <= lines; line += 1) {
    const separator = el('div', line === lines ? 'vline is-end' : 'vline');
    separator.style.left = px(line * FENSTER_COLUMN_PX);
    column.append(separator);
  }
  return elements;
}

function nameOf({ label, colour, badge }: ColumnBand): HTMLElement {
  const name =
    badge === undefined
      ? el('div', 'fenster-band-name', label)
      : append(
          el('div', 'fenster-band-name has-badge'),
          el('span', 'fenster-band-label', label),
          el('span', 'fenster-band-badge', badge),
        );
  name.style.setProperty('--c', colour);
  name.style.maxHeight = px(FENSTER_BAND_MAX_PX);
  return name;
}
