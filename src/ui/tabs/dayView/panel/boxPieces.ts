import { formatClock, formatCount, formatPercent } from '../../../../shared/i18n/formatters.js';
import { type BilingualFormat, type BilingualText, t, tf } from '../../../../shared/i18n/texts.js';
import { SHARE_LABEL_MIN } from '../../../shared/aiCostBars.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import { attachHint, hideTooltip } from '../../../shared/tooltip.js';

// What makes the boxes look alike: a sum, its facts, one split bar, and rows.

/** Stands for the value while a phrase is put together in the order of its language. */
const VALUE_MARK = '\0';

export const DURATION_LABEL: BilingualText = { de: 'Dauer', en: 'Duration' };
export const SHARE_LABEL: BilingualText = { de: 'Anteil', en: 'Share' };

/** 0 of nothing. */
export function shareOf(part: number, whole: number): number {
  return whole > 0 ? part / whole : 0;
}

export function total(value: string, note: BilingualText): HTMLElement {
  return append(el('p', 'window-total'), el('b', '', value), ' ', el('span', '', t(note)));
}

export function facts(...parts: readonly (HTMLElement | false)[]): HTMLElement {
  return append(el('p', 'window-facts'), ...parts.flatMap((part) => (part ? [part, ' '] : [])));
}

/** A whole phrase with its value set apart. */
export function fact(
  texts: BilingualFormat<[value: string, count: number]>,
  count: number,
  value = formatCount(count),
): HTMLElement {
  const [before, after] = tf(texts, VALUE_MARK, count).split(VALUE_MARK);
  return append(el('span'), before, el('b', '', value), after);
}

/** The first and the last moment, which a line break never parts. */
export function fromToFact(firstMs: number, lastMs: number): HTMLElement {
  const from = fact({ de: (value) => `von ${value}`, en: (value) => `from ${value}` }, 0, formatClock(firstMs));
  const to = fact({ de: (value) => `bis ${value}`, en: (value) => `to ${value}` }, 0, formatClock(lastMs));
  return append(el('span'), from, ' ', to);
}

/** One part of a `window-split`, which carries its share where there is room for it. */
export function splitPart(weight: number, share: number): HTMLElement {
  const part = el('span', 'window-split-part', share >= SHARE_LABEL_MIN ? formatPercent(share) : '');
  part.style.flexGrow = String(weight);
  return part;
}

export function boxRow(className: string, name: readonly (Node | false)[], meta: string, value: string): HTMLElement {
  return append(
    el('div', `window-row ${className}`),
    append(el('span', 'window-row-name'), ...name),
    el('span', 'window-row-meta', meta),
    el('span', 'window-row-time', value),
  );
}

/** The bar under a row. */
export function thinBar(share: number): HTMLElement {
  const bar = el('span', 'window-thin');
  bar.style.width = `${(Math.min(1, share) * 100).toFixed(1)}%`;
  return bar;
}

export interface FoldOptions {
  readonly className: string;
  readonly label: BilingualText;
  readonly focusKey: string;
  readonly isOpen: boolean;
  readonly onToggle: (open: boolean) => void;
}

/** The chevron in a row that shows or hides the rows under it. Its click does not reach the row. */
export function rowFold({ className, label, focusKey, isOpen, onToggle }: FoldOptions): HTMLElement {
  const button = keyedButton(`${className} row-fold`, '', focusKey);
  const show = (open: boolean) => {
    button.ariaExpanded = String(open);
    button.classList.toggle('is-folded', !open);
  };
  show(isOpen);
  button.ariaLabel = t(label);
  attachHint(button, t(label));
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    const open = button.ariaExpanded !== 'true';
    show(open);
    onToggle(open);
    hideTooltip();
  });
  return button;
}
