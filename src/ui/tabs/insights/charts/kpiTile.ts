import { type DeltaText, formatDelta } from '../../../../shared/analytics/aggregate/deltas.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { attachTooltip, refreshTooltip } from '../../../shared/tooltip.js';

export interface KpiTileOptions {
  /** A muted line under the value. */
  readonly sub?: string | undefined;
  /** The footnote of the tooltip. */
  readonly hint?: string | undefined;
  /** The value for the tooltip, where the tile shortens it. */
  readonly exact?: string | undefined;
}

export interface KpiTile {
  readonly element: HTMLElement;
  /** Shows the change, also in a tooltip that is open. `previous` is absent with nothing to compare. */
  setDelta(delta: DeltaText, previous?: string): void;
}

/** One key figure. Its comparison is pending until `setDelta`. */
export function kpiTile(label: string, value: string, { sub, hint, exact }: KpiTileOptions = {}): KpiTile {
  const change = el('span');
  const element = append(
    el('div', 'ins-kpi'),
    el('span', 'ins-kpi-label', label),
    el('span', 'ins-kpi-value', value),
    sub ? el('span', 'ins-kpi-sub', sub) : null,
    change,
  );
  element.tabIndex = 0;

  let comparison: [string, string][] = [];
  attachTooltip(element, () => ({
    title: label,
    fields: [[t({ de: 'Wert', en: 'Value' }), exact ?? value], ...comparison],
    footnotes: hint ? [hint] : [],
  }));

  function setDelta({ text, direction }: DeltaText, previous?: string): void {
    const previousLabel = t({ de: 'Vorperiode', en: 'Previous period' });
    change.className = `ins-kpi-delta is-${direction}`;
    change.textContent = text;
    change.ariaLabel = previous === undefined ? text : `${text}, ${previousLabel}: ${previous}`;
    comparison = previous === undefined ? [] : [[previousLabel, previous]];
    if (previous !== undefined && text !== '') comparison.push([t({ de: 'Veränderung', en: 'Change' }), text]);
    refreshTooltip(element);
  }
  setDelta(formatDelta({ kind: 'pending' }));
  return { element, setDelta };
}
