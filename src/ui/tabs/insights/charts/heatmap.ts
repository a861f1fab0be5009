import { maxBy } from '../../../../shared/analytics/amounts.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import type { ChartSurface } from './chartSurface.js';
import { label, paint, rect, svgHost, svgRoot } from './shapes.js';

export interface HeatmapOptions {
  readonly ariaLabel: string;
  readonly rows: readonly HeatmapEntry[];
  readonly columns: readonly HeatmapEntry[];
  /** By row, then by column. What is missing counts 0. */
  readonly values: readonly (readonly number[])[];
  readonly format: (value: number) => string;
  readonly colour?: string;
  readonly footnote?: (row: number, column: number) => string | undefined;
}

interface HeatmapEntry {
  readonly label: string;
  /** For the tooltip. */
  readonly title: string;
}

const HEAT_STEPS = 5;
const LEFT = 34;
const TOP = 18;
const CELL_HEIGHT = 22;
const ROW_HEIGHT = CELL_HEIGHT + 2;

export function heatmap(surface: ChartSurface, options: HeatmapOptions): HTMLElement {
  const { colour = 'var(--accent)' } = options;
  const swatches = Array.from({ length: HEAT_STEPS + 1 }, (_, step) => {
    const element = el('span', `ins-heat-swatch is-step-${step}`);
    return step > 0 ? paint(element, colour) : element;
  });
  const scale = el('div', 'ins-heat-scale');
  scale.ariaHidden = 'true';
  scale.append(t({ de: 'wenig', en: 'less' }), ...swatches, t({ de: 'viel', en: 'more' }));
  const host = svgHost(surface, (width) => draw(options, colour, width));
  return append(el('div', 'ins-chart'), host, scale);
}

/** 0 for nothing, else from 1 up to `steps` for the largest value. */
export function intensity(value: number, largest: number, steps: number): number {
  return value > 0 && largest > 0 ? Math.min(steps, Math.ceil((value / largest) * steps)) : 0;
}

function draw(options: HeatmapOptions, colour: string, width: number): SVGSVGElement {
  const { ariaLabel, rows, columns, values, format, footnote } = options;
  const largest = maxBy(values.flat(), (value) => value);
  const cellWidth = Math.max(6, (width - LEFT - 4) / columns.length);
  const labelEvery = cellWidth >= 34 ? 1 : cellWidth >= 22 ? 2 : 3;
  const svg = append(
    svgRoot(width, TOP + rows.length * ROW_HEIGHT + 2, ariaLabel),
    ...columns.map(
      (column, c) => c % labelEvery === 0 && label('ins-axis', column.label, LEFT + (c + 0.5) * cellWidth, 12),
    ),
  );
  for (const [r, row] of rows.entries()) {
    const y = TOP + r * ROW_HEIGHT;
    svg.append(label('ins-axis', row.label, LEFT - 8, y + CELL_HEIGHT / 2 + 4, 'end'));
    for (const [c, column] of columns.entries()) {
      const value = values[r]?.[c] ?? 0;
      const step = intensity(value, largest, HEAT_STEPS);
      const box = { x: LEFT + c * cellWidth + 1, y, width: cellWidth - 2, height: CELL_HEIGHT };
      const cell = rect(`ins-heat is-step-${step}`, box, step > 0 ? colour : undefined);
      attachTooltip(cell, () => {
        const note = footnote?.(r, c);
        return { title: `${row.title}, ${column.title}`, range: format(value), footnotes: note ? [note] : [] };
      });
      svg.append(cell);
    }
  }
  return svg;
}
