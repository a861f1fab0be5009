import type { Absent } from '../attribution/attrSignal.js';
import { intersectSpans, spansDuration, subtractSpans, unionSpans } from '../attribution/spans.js';
import { MINUTE_MS } from '../base/time.js';
import { gridTime, SNAP_GRID_MINUTES, type SnapRounding, snapTime, wholeGridMinutes } from './snapEdges.js';
import type { TimelineView } from './timeline.js';

/** The grid of the selection in minutes. */
export const SNAP_MINUTES = SNAP_GRID_MINUTES;
/** How many ranges the label of a selection names before it only counts the rest. */
export const SELECTION_LABEL_RANGES = 2;

/**
 * A selected stretch of the day. A selection is a list of them; an empty list means that nothing is selected, which
 * counts everywhere as the whole day.
 */
export interface TimeRange {
  readonly beginMs: number;
  readonly endMs: number;
}

export interface DragSnap {
  readonly range: TimeRange;
  /** The edge of the day the begin snapped to, or null when it lies on the grid or was moved to widen the range. */
  readonly beginEdge: number | null;
  readonly endEdge: number | null;
}

export interface DragOptions {
  readonly snapMinutes?: number;
  /** The shortest range; never shorter than the grid. */
  readonly minMinutes?: number;
  /** Sorted instants an end may snap to. */
  readonly edges?: readonly number[];
  /** The snap distance; 0, the default, snaps to no edge. */
  readonly thresholdMs?: number;
}

export { gridTime as snapToGrid };

/** The instant at a pixel offset from the top of a track. */
export function msAtOffset(offsetPx: number, dayStartMs: number, view: TimelineView): number {
  if (!Number.isFinite(offsetPx) || !Number.isFinite(dayStartMs) || view.pixelsPerHour <= 0) return dayStartMs;
  const minutes = view.startMinutes + (offsetPx / view.pixelsPerHour) * 60;
  return dayStartMs + Math.min(view.endMinutes, Math.max(view.startMinutes, minutes)) * MINUTE_MS;
}

/**
 * The range of a drag, in either direction. An end away from every edge moves outwards to the grid, so a drag never
 * selects less than it covers, and the result is never empty.
 */
export function snapDragRange(
  anchorMs: number,
  pointerMs: number,
  dayStartMs: number,
  options: DragOptions = {},
): DragSnap {
  const gridMinutes = wholeGridMinutes(options.snapMinutes);
  const minMs = Math.max(gridMinutes, wholeGridMinutes(options.minMinutes ?? gridMinutes)) * MINUTE_MS;
  const { edges = [], thresholdMs = 0 } = options;
  const snap = (atMs: number, rounding: SnapRounding) =>
    snapTime(atMs, edges, { thresholdMs, dayStartMs, gridMinutes, rounding });
  const begin = snap(Math.min(anchorMs, pointerMs), 'floor');
  const end = snap(Math.max(anchorMs, pointerMs), 'ceil');

  // Two edges close together keep exactly the stretch between them; any other short range is widened at an end that
  // did not snap.
  const betweenEdges = begin.edge !== null && end.edge !== null && end.ms > begin.ms;
  let beginMs = begin.ms;
  let endMs = end.ms;
  if (endMs - beginMs < minMs && !betweenEdges) {
    if (begin.edge !== null) endMs = gridTime(beginMs + minMs, dayStartMs, gridMinutes, 'ceil');
    else if (end.edge !== null) beginMs = gridTime(endMs - minMs, dayStartMs, gridMinutes, 'floor');
    else endMs = beginMs + minMs;
  }
  return {
    range: { beginMs, endMs },
    beginEdge: beginMs === begin.ms ? begin.edge : null,
    endEdge: endMs === end.ms ? end.edge : null,
  };
}

/** The selection in its normal form: sorted, with ranges that overlap or touch joined into one. */
export function mergeRanges(ranges: readonly (TimeRange | Absent)[]): TimeRange[] {
  return unionSpans(forwards(ranges));
}

export function addRange(ranges: readonly TimeRange[], range: TimeRange): TimeRange[] {
  return mergeRanges([...ranges, range]);
}

/** The selection without the range; one in the middle of a larger range leaves the two parts around it. */
export function removeRange(ranges: readonly TimeRange[], range: TimeRange): TimeRange[] {
  return subtractSpans(forwards(ranges), forwards([range]));
}

/** Tells whether a span or a point has anything in common with the selection. */
export function intersectsRanges(span: TimeRange, ranges: readonly TimeRange[]): boolean {
  if (ranges.length === 0) return true;
  const isPoint = span.beginMs === span.endMs;
  return ranges.some(
    (range) =>
      span.beginMs < range.endMs && (span.endMs > range.beginMs || (isPoint && span.beginMs === range.beginMs)),
  );
}

/** The parts of the span inside the selection. A point has none. */
export function clipSpanToRanges(span: TimeRange, ranges: readonly TimeRange[]): TimeRange[] {
  if (ranges.length === 0) return span.endMs > span.beginMs ? [{ ...span }] : [];
  return intersectSpans([span], forwards(ranges));
}

export function rangesDuration(ranges: readonly TimeRange[]): number {
  return spansDuration(forwards(ranges));
}

/** The text of a selection, such as "09:40–11:15, 13:00–13:30 +1". */
export function formatSelectionRanges(ranges: readonly TimeRange[], formatTime: (atMs: number) => string): string {
  const merged = mergeRanges(ranges);
  const named = merged
    .slice(0, SELECTION_LABEL_RANGES)
    .map((range) => `${formatTime(range.beginMs)}–${formatTime(range.endMs)}`)
    .join(', ');
  const more = merged.length - SELECTION_LABEL_RANGES;
  return more > 0 ? `${named} +${more}` : named;
}

/** What the selection leaves of the bounds: the part of the day that is dimmed. */
export function invertRanges(ranges: readonly TimeRange[], fromMs: number, toMs: number): TimeRange[] {
  return subtractSpans([{ beginMs: fromMs, endMs: toMs }], forwards(ranges));
}

/** A range may be given from its later to its earlier end. */
function forwards(ranges: readonly (TimeRange | Absent)[]): TimeRange[] {
  return ranges
    .filter((range) => range != null)
    .map(({ beginMs, endMs }) => ({ beginMs: Math.min(beginMs, endMs), endMs: Math.max(beginMs, endMs) }));
}
