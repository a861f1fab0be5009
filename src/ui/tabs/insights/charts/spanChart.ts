import { append, el } from '../../../shared/elements.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import type { ChartSurface } from './chartSurface.js';
import { label, line, rect, svgHost, svgRoot } from './shapes.js';

/** In minutes since the start of the day. */
export interface MinuteSpan {
  readonly beginMin: number;
  readonly endMin: number;
}

export interface SpanRow {
  readonly label: string;
  readonly title: string;
  readonly weekend?: boolean;
  readonly segments: readonly MinuteSpan[];
  /** Thin strokes under the bars. */
  readonly marks?: readonly MinuteSpan[];
  /** Of the tooltip. */
  readonly fields: readonly (readonly [key: string, value: string])[];
}

export interface SpanChartOptions {
  readonly ariaLabel: string;
  readonly rows: readonly SpanRow[];
  readonly barColour: string;
  /** Without it no marks are drawn. */
  readonly markColour?: string;
}

const LEFT = 76;
const RIGHT = 8;
const TOP = 20;
const BAR_HEIGHT = 14;
const MARK_HEIGHT = 4;
const ROW_GAP = 7;

/** One day per row along the hours of the clock. */
export function spanChart(surface: ChartSurface, options: SpanChartOptions): HTMLElement {
  const host = svgHost(surface, (width) => draw(options, width));
  return append(el('div', 'ins-chart'), host);
}

function draw({ ariaLabel, rows, barColour, markColour }: SpanChartOptions, width: number): SVGSVGElement {
  const { first, last } = shownHours(rows);
  const lane = markColour === undefined ? 0 : MARK_HEIGHT;
  const rowHeight = BAR_HEIGHT + ROW_GAP + lane;
  const height = TOP + rows.length * rowHeight + 4;
  const hourWidth = Math.max(60, width - LEFT - RIGHT) / (last - first);
  // A day of 25 hours reaches beyond the axis.
  const xOf = (minute: number) => LEFT + (Math.min(minute / 60, last) - first) * hourWidth;
  const across = ({ beginMin, endMin }: MinuteSpan, leastWidth: number) => ({
    x: xOf(beginMin),
    width: Math.max(leastWidth, xOf(endMin) - xOf(beginMin)),
  });

  const svg = svgRoot(width, height, ariaLabel);
  for (let hour = first; hour <= last; hour += 1) {
    const x = xOf(hour * 60);
    svg.append(line('ins-gridline', x, TOP - 4, x, height - 2));
    if (hourWidth >= 28 || (hour - first) % 2 === 0) svg.append(label('ins-axis', String(hour), x, 12));
  }
  for (const [i, row] of rows.entries()) {
    const y = TOP + i * rowHeight;
    const band = { x: 0, y: y - 3, width, height: BAR_HEIGHT + 6 };
    const target = rect('ins-hit', { ...band, height: band.height + lane });
    attachTooltip(target, () => ({ title: row.title, fields: row.fields }));
    const marks = markColour === undefined ? [] : (row.marks ?? []);
    append(
      svg,
      row.weekend && rect('ins-weekend', band),
      label('ins-axis', row.label, LEFT - 8, y + 11, 'end'),
      ...row.segments.map((span) => rect('ins-bar', { ...across(span, 0), y, height: BAR_HEIGHT }, barColour)),
      ...marks.map((span) =>
        rect('ins-bar', { ...across(span, 2), y: y + BAR_HEIGHT + 1.5, height: lane }, markColour),
      ),
      target,
    );
  }
  return svg;
}

/** A usual working day, widened to everything there is. */
function shownHours(rows: readonly SpanRow[]): { first: number; last: number } {
  const spans = rows.flatMap(({ segments, marks = [] }) => [...segments, ...marks]);
  return {
    first: Math.max(0, Math.min(7, ...spans.map(({ beginMin }) => Math.floor(beginMin / 60)))),
    last: Math.min(24, Math.max(19, ...spans.map(({ endMin }) => Math.ceil(endMin / 60)))),
  };
}
