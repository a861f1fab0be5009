import { maxBy, sum } from '../../../../shared/analytics/amounts.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import type { TooltipContent, TooltipRow } from '../../../shared/tooltipContent.js';
import type { ChartSurface } from './chartSurface.js';
import { dataTable, numberColumn, numbersFold } from './dataTable.js';
import { type Box, label, line, rect, svgHost, svgRoot, swatch } from './shapes.js';
import { axisLabel, type ChartUnit, niceStep } from './valueAxis.js';

export interface ColumnCategory {
  readonly label: string;
  readonly sublabel?: string;
  /** Names the column in its tooltip and in the table. */
  readonly title: string;
  readonly weekend?: boolean;
}

export interface ChartSeries {
  readonly label: string;
  readonly colour: string;
}

export interface ColumnChartOptions {
  readonly ariaLabel: string;
  readonly categories: readonly ColumnCategory[];
  /** Stacked from the zero line up, or grouped from left to right. */
  readonly series: readonly ChartSeries[];
  /** By category, then by series. What is missing counts 0. */
  readonly values: readonly (readonly number[])[];
  readonly unit: ChartUnit;
  readonly mode?: 'stacked' | 'grouped';
  /** Stands pale behind the bars, with one value per category. */
  readonly backdrop?: ChartSeries & { readonly values: readonly number[] };
  readonly format?: (value: number) => string;
  readonly height?: number;
  /** The room that a label needs, where the generous guess would leave out labels that nobody can infer. */
  readonly labelWidth?: number;
  /** By default only where there is something to tell apart. */
  readonly legend?: boolean;
  /** False leaves out the numbers as a table. */
  readonly table?: boolean;
  readonly footnotes?: (category: number) => readonly string[];
}

/** One category with everything that is drawn for it. */
interface Column extends ColumnCategory {
  readonly bars: readonly (ChartSeries & { readonly value: number })[];
  /** Of the values above 0. */
  readonly total: number;
  readonly behind: number;
}

type Chart = ColumnChartOptions &
  Required<Pick<ColumnChartOptions, 'format'>> & { readonly columns: readonly Column[] };

const MARGIN = { left: 48, right: 8, top: 10, bottom: 22, bottomWithSublabels: 36 };
const WIDEST_BAR = 46;
const SUBLABEL_WIDTH = 46;
const LETTER_WIDTH = 7;

export function columnChart(surface: ChartSurface, options: ColumnChartOptions): HTMLElement {
  const { categories, series, values, backdrop, unit, format = (value) => axisLabel(value, unit, 0) } = options;
  const columns = categories.map((category, i) => {
    const bars = series.map((one, s) => ({ ...one, value: values[i]?.[s] || 0 }));
    const total = sum(bars.map(({ value }) => Math.max(0, value)));
    return { ...category, bars, total, behind: backdrop?.values[i] || 0 };
  });
  const chart = { ...options, format, columns };
  const items = [...series, ...(backdrop ? [{ ...backdrop, kind: 'backdrop' as const }] : [])];
  return append(
    el('div', 'ins-chart'),
    (options.legend ?? (series.length > 1 || backdrop !== undefined)) && legend(items),
    svgHost(surface, (width) => draw(chart, width)),
    options.table !== false && columns.length > 0 && numbersFold(() => numbersTable(chart)),
  );
}

export function legend(items: readonly (ChartSeries & { readonly kind?: 'backdrop' })[]): HTMLElement {
  const entries = items.map((item) => {
    const colour = swatch(item.colour, item.kind ? 'ins-swatch is-backdrop' : 'ins-swatch');
    return append(el('li', 'ins-legend-item'), colour, item.label);
  });
  return append(el('ul', 'ins-legend'), ...entries);
}

function draw(chart: Chart, width: number): SVGSVGElement {
  const { columns, unit, mode, height = 210 } = chart;
  const hasSublabels = columns.some(({ sublabel }) => sublabel);
  const plot: Box = {
    x: MARGIN.left,
    y: MARGIN.top,
    width: Math.max(40, width - MARGIN.left - MARGIN.right),
    height: Math.max(40, height - MARGIN.top - (hasSublabels ? MARGIN.bottomWithSublabels : MARGIN.bottom)),
  };
  const bandWidth = plot.width / Math.max(1, columns.length);
  const bandOf = (i: number): Box => ({ ...plot, x: plot.x + i * bandWidth, width: bandWidth });

  const tallest = ({ bars, total }: Column) => (mode === 'grouped' ? maxBy(bars, ({ value }) => value) : total);
  const largest = maxBy(columns, (column) => Math.max(tallest(column), column.behind));
  const step = niceStep(largest, unit);
  const steps = largest > 0 ? Math.ceil(largest / step) : 2;
  const yOf = (value: number) => plot.y + plot.height * (1 - value / (steps * step));

  const grid = Array.from({ length: steps + 1 }, (_, i) => [
    line(i === 0 ? 'ins-baseline' : 'ins-gridline', plot.x, yOf(i * step), plot.x + plot.width, yOf(i * step)),
    label('ins-axis', axisLabel(i * step, unit, step), plot.x - 6, yOf(i * step) + 4, 'end'),
  ]);
  const guessedWidth = hasSublabels
    ? SUBLABEL_WIDTH
    : Math.max(18, LETTER_WIDTH * maxBy(columns, (column) => column.label.length) + 6);
  const labelEvery = Math.max(1, Math.ceil((columns.length * (chart.labelWidth ?? guessedWidth)) / plot.width));
  const noData = t({ de: 'keine Daten', en: 'no data' });
  return append(
    svgRoot(width, height, chart.ariaLabel),
    ...columns.map(({ weekend }, i) => weekend && rect('ins-weekend', bandOf(i))),
    ...grid.flat(),
    ...columns.flatMap((column, i) => columnBars(chart, column, bandOf(i), yOf)),
    ...columns.flatMap((column, i) => (i % labelEvery === 0 ? columnLabels(column, bandOf(i)) : [])),
    largest === 0 && label('ins-nodata', noData, plot.x + plot.width / 2, plot.y + plot.height / 2),
    ...columns.map((column, i) => {
      const target = rect('ins-hit', bandOf(i));
      attachTooltip(target, () => columnTooltip(chart, column, i));
      return target;
    }),
  );
}

function columnBars({ backdrop, mode }: Chart, column: Column, band: Box, yOf: (value: number) => number) {
  const slotWidth = Math.max(2, Math.min(0.68 * band.width, WIDEST_BAR));
  const slotX = band.x + (band.width - slotWidth) / 2;
  const box = (x: number, width: number, from: number, to: number) => ({
    x,
    width,
    y: yOf(to),
    height: yOf(from) - yOf(to),
  });
  const shapes: SVGRectElement[] = [];
  if (backdrop && column.behind > 0) {
    shapes.push(rect('ins-backdrop', box(slotX, slotWidth, 0, column.behind), backdrop.colour));
  }
  const stackWidth = backdrop ? 0.56 * slotWidth : slotWidth;
  const groupedWidth = slotWidth / column.bars.length;
  let stacked = 0;
  for (const [i, { value, colour }] of column.bars.entries()) {
    if (value <= 0) continue;
    const place =
      mode === 'grouped'
        ? // Two months in a narrow card leave no room for the gap, and the bars would vanish.
          box(slotX + i * groupedWidth + 0.5, Math.max(groupedWidth - 1, Math.min(groupedWidth, 1)), 0, value)
        : box(slotX + (slotWidth - stackWidth) / 2, stackWidth, stacked, stacked + value);
    shapes.push(rect('ins-bar', place, colour));
    stacked += value;
  }
  return shapes;
}

function columnLabels(column: Column, band: Box) {
  const x = band.x + band.width / 2;
  const y = band.y + band.height;
  return [
    label('ins-axis ins-axis-x', column.label, x, y + 15),
    column.sublabel ? label('ins-axis ins-axis-sub', column.sublabel, x, y + 29) : null,
  ];
}

function columnTooltip({ mode, backdrop, format, footnotes }: Chart, column: Column, index: number): TooltipContent {
  const row = (text: string, value: number): TooltipRow => ({
    header: { text },
    cells: [{ text: format(value), align: 'end' }],
  });
  const isStack = mode !== 'grouped' && column.bars.length > 1;
  const rows = [
    ...column.bars.filter(({ value }) => !isStack || value > 0).map((bar) => row(bar.label, bar.value)),
    ...(backdrop ? [{ ...row(backdrop.label, column.behind), muted: true }] : []),
  ];
  const footRows = isStack ? [{ ...row(t({ de: 'Summe', en: 'Total' }), column.total), strong: true }] : [];
  return {
    title: column.title,
    range: mode === 'grouped' ? '' : format(column.total),
    ...(rows.length > 0 && { table: { columns: [], rows, footRows } }),
    footnotes: footnotes?.(index) ?? [],
  };
}

function numbersTable({ series, backdrop, columns, format }: Chart): HTMLElement {
  return dataTable(
    [{ label: '' }, ...[...series, ...(backdrop ? [backdrop] : [])].map((one) => numberColumn(one.label))],
    columns.map(({ title, bars, behind }) => [
      title,
      ...bars.map(({ value }) => format(value)),
      ...(backdrop ? [format(behind)] : []),
    ]),
  );
}
