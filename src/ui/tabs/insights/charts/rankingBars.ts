import { formatFinePercent } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { maxBy, ratio } from '../../../../shared/analytics/amounts.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { attachHint } from '../../../shared/tooltip.js';
import { paint, rect, svgRoot, swatch } from './shapes.js';

export interface RankingItem {
  readonly label: string;
  /** Null for a value that is not known, which must not look like a zero. */
  readonly value: number | null;
  readonly colour: string;
  readonly sub?: string;
  readonly extra?: Element;
}

export interface RankingOptions {
  readonly ariaLabel: string;
  readonly format: (value: number) => string;
  /** With it every row also shows its share. */
  readonly total?: number;
  readonly emptyText?: string;
}

const SPARK_WIDTH = 112;
const SPARK_HEIGHT = 22;

/** One bar per item, in the order given. */
export function rankingBars(items: readonly RankingItem[], options: RankingOptions): HTMLElement {
  if (items.length === 0) {
    return el('p', 'empty', options.emptyText ?? t({ de: 'Keine Daten im Zeitraum.', en: 'No data in this period.' }));
  }
  const largest = maxBy(items, ({ value }) => value ?? 0);
  const list = append(el('ul', 'ins-rank'), ...items.map((item) => rankingRow(item, largest, options)));
  list.ariaLabel = options.ariaLabel;
  list.classList.toggle('has-share', options.total !== undefined);
  list.classList.toggle('has-sub', list.querySelector('.ins-rank-sub') !== null);
  list.classList.toggle('has-extra', list.querySelector('.ins-rank-extra') !== null);
  return list;
}

/** The course of some values, small enough to stand in a row of a ranking. */
export function sparkline(values: readonly number[], colour: string, ariaLabel: string): SVGSVGElement {
  const svg = svgRoot(SPARK_WIDTH, SPARK_HEIGHT, ariaLabel);
  svg.classList.add('ins-spark');
  const slot = SPARK_WIDTH / values.length;
  const largest = maxBy(values, (value) => value);
  for (const [i, value] of values.entries()) {
    const height = value > 0 ? Math.max(1.5, (value / largest) * (SPARK_HEIGHT - 2)) : 1;
    const box = { x: (i + 0.15) * slot, y: SPARK_HEIGHT - height, width: 0.7 * slot, height };
    svg.append(value > 0 ? rect('ins-bar', box, colour) : rect('ins-spark-zero', box));
  }
  return svg;
}

function rankingRow(item: RankingItem, largest: number, { format, total }: RankingOptions): HTMLElement {
  const { value, colour, sub, extra } = item;
  const label = el('span', 'ins-rank-label', item.label);
  attachHint(label, item.label, { whenTruncated: label });
  const fill = paint(el('span', 'ins-rank-fill'), colour);
  const percent = value !== null && largest > 0 ? Math.max(0.5, (value / largest) * 100) : 0;
  fill.style.width = `${percent.toFixed(2)}%`;
  const track = append(el('span', 'ins-rank-track'), fill);
  track.ariaHidden = 'true';
  return append(
    el('li', 'ins-rank-row'),
    append(el('span', 'ins-rank-name'), swatch(colour), label),
    track,
    el('span', 'ins-rank-value', value === null ? '–' : format(value)),
    total !== undefined && el('span', 'ins-rank-share', value === null ? '–' : formatFinePercent(ratio(value, total))),
    sub ? el('span', 'ins-rank-sub', sub) : null,
    extra && append(el('span', 'ins-rank-extra'), extra),
  );
}
