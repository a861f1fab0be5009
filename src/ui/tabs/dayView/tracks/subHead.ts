import { append, el, px } from '../../../shared/elements.js';
import { attachHint } from '../../../shared/tooltip.js';
import { type HeadToggle, wireToggle } from './folds.js';

// The second row of a track's head. It is one line high in every state: the axis is measured while some of it is empty.

/** How far a bracket stands in from both of its ends. */
const BRACKET_INSET_PX = 4;

/** Spans the cells that a click folds into one, or the one that it unfolds. */
export interface Bracket {
  readonly colour: string;
  /** Of a bracket in several colours. */
  readonly image: string | null;
}

export interface SubHeadCell {
  readonly label: string;
  /** Absent for a cell over the whole track. */
  readonly widthPx?: number;
  readonly hint?: string;
  readonly legendKey?: string;
  readonly sessionId?: string;
  readonly toggle?: HeadToggle;
  readonly bracket?: Bracket;
}

/** Cells that fold as one. */
export interface SubHeadGroup {
  readonly cells: readonly SubHeadCell[];
  readonly toggle: HeadToggle;
  readonly bracket: Bracket;
  readonly legendKey?: string;
}

/** Appends the row to a head. Without entries the head stays as it is. */
export function drawSubHead(head: HTMLElement, entries: readonly (SubHeadCell | SubHeadGroup)[]): void {
  if (entries.length === 0) return;
  head.classList.add('has-subhead');
  const cells = entries.map((entry) => ('cells' in entry ? groupOf(entry) : cellOf(entry)));
  head.append(append(el('div', 'tl-subhead'), ...cells));
}

/** The one figure of a track without sub-columns. */
export function drawSum(head: HTMLElement, label: string, hint: string): void {
  drawSubHead(head, [{ label, hint }]);
}

/**
 * A bracket in these colours, with hard edges between them.
 *
 * @param columnPx puts the edges between columns of this width; without it all colours get equal parts
 */
export function bracketOf(colours: readonly string[], columnPx?: number): Bracket {
  const [colour = 'var(--neutral)'] = colours;
  if (colours.length < 2) return { colour, image: null };
  const edge = (index: number) => {
    if (index === 0) return '0';
    if (index === colours.length) return '100%';
    return columnPx === undefined ? `${(index / colours.length) * 100}%` : px(index * columnPx - BRACKET_INSET_PX);
  };
  const parts = colours.map((part, index) => `${part} ${edge(index)} ${edge(index + 1)}`);
  return { colour, image: `linear-gradient(to right, ${parts.join(', ')})` };
}

function groupOf({ cells, toggle, bracket, legendKey }: SubHeadGroup): HTMLElement {
  const group = el('div', 'tl-subgroup');
  if (legendKey !== undefined) group.dataset['legendKey'] = legendKey;
  paintBracket(group, bracket);
  wireToggle(group, toggle);
  return append(group, ...cells.map(cellOf));
}

function cellOf({ label, widthPx, hint, legendKey, sessionId, toggle, bracket }: SubHeadCell): HTMLElement {
  const cell = el('div', `tl-sublane ${widthPx === undefined ? 'is-sum' : 'is-fenster-col'}`, label);
  if (widthPx !== undefined) cell.style.width = px(widthPx);
  if (legendKey !== undefined) cell.dataset['legendKey'] = legendKey;
  if (sessionId !== undefined) cell.dataset['sessionId'] = sessionId;
  if (bracket) {
    cell.classList.add('has-bracket');
    paintBracket(cell, bracket);
  }
  if (toggle) wireToggle(cell, toggle);
  if (hint) attachHint(cell, toggle ? `${hint} – ${toggle.label}` : hint);
  return cell;
}

function paintBracket(element: HTMLElement, { colour, image }: Bracket): void {
  element.style.setProperty('--c', colour);
  if (image === null) return;
  element.classList.add('has-bracket-image');
  element.style.setProperty('--bracket-image', image);
}
