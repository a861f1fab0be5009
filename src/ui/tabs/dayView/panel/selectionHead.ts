import {
  formatSelectionRanges,
  rangesDuration,
  removeRange,
  type TimeRange,
} from '../../../../shared/day/rangeSelection.js';
import { formatClock, formatCount, formatDuration, formatRange } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import { attachHint } from '../../../shared/tooltip.js';
import type { DayViewHost } from '../contract.js';
import type { PanelSection } from './section.js';

/** Names the selected time once for all sections, and takes ranges out of it. */
export const selectionHead: PanelSection = {
  build({ view, hasSelection }) {
    if (!hasSelection) return null;
    const { selection } = view;
    const label = el('span', 'selection-label', formatSelectionRanges(selection, formatClock));
    attachHint(label, scopeHint(selection.length));
    const total = el('span', 'selection-total', `· ${formatDuration(rangesDuration(selection))}`);
    const clear = keyedButton('btn', t({ de: 'Auswahl aufheben', en: 'Clear selection' }), 'selection-clear', () =>
      select(view, []),
    );
    return append(
      el('div', 'selection-head'),
      append(el('p', 'selection-line'), label, total),
      append(el('div', 'chips draft-selection'), ...selection.map((range) => rangeChip(view, range)), clear),
    );
  },
};

function rangeChip(view: DayViewHost, range: TimeRange): HTMLElement {
  const text = formatRange(range.beginMs, range.endMs);
  const remove = keyedButton('chip-remove', '×', `selection:${range.beginMs}`, () =>
    select(view, removeRange(view.selection, range)),
  );
  remove.ariaLabel = t({ de: `Bereich ${text} entfernen`, en: `Remove the range ${text}` });
  attachHint(remove, remove.ariaLabel);
  return append(el('span', 'chip is-selection'), text, remove);
}

/** The pressed button goes with its range: the keyboard carries on from the top of the panel. */
function select(view: DayViewHost, ranges: readonly TimeRange[]): void {
  const isByKeyboard = document.activeElement?.matches(':focus-visible');
  view.selectionPart.setSelection(ranges);
  if (isByKeyboard) view.drawn.rightPanel?.querySelector<HTMLElement>('.draft-flow button')?.focus();
}

function scopeHint(ranges: number): string {
  const count = formatCount(ranges);
  return t({
    de: `Ausgewählt: ${count} ${ranges === 1 ? 'Bereich' : 'Bereiche'}. Schlagwörter, KI, Dateien und WLANs gelten nur für diese Zeit.`,
    en: `Selected: ${count} ${ranges === 1 ? 'range' : 'ranges'}. Keywords, AI, files and Wi-Fi networks apply to this time only.`,
  });
}
