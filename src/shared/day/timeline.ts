import type { Absent } from '../attribution/attrSignal.js';
import { HOUR_MS, MINUTE_MS } from '../base/time.js';

/**
 * The arithmetic of the day's vertical time axis. Positions are elapsed minutes after the local midnight of the
 * shown day, not clock readings, so everything that is drawn or selected agrees also when the clocks change.
 */

/** Below this height a quarter of an hour no longer shows its colour; a day that does not fit scrolls instead. */
export const MIN_ZOOM_HOUR_PX = 26;
export const MAX_ZOOM_HOUR_PX = 240;
const ZOOM_FACTOR = 1.25;
/** The hour heights of the zoom buttons: a constant ratio, so that every click feels like the same step. */
export const ZOOM_STEPS: readonly number[] = buildZoomSteps();

/** How far the working day of the automatic fit reaches past the first and the last activity. */
export const WORK_SPAN_PAD_MINUTES = 30;
/** The shortest working day of the automatic fit: a morning of two hours is not blown up over the whole window. */
export const WORK_SPAN_MIN_MINUTES = 240;
/** The largest hour height the automatic fit gives a working day; the manual zoom goes further. */
export const MAX_WORK_SPAN_HOUR_PX = 144;

/**
 * Rows of presence at most this far apart are one stretch: a restart or a suspend ends a row and begins the next a few
 * seconds later. Real pauses are minutes long.
 */
export const PRESENCE_JOIN_MS = 60_000;

/** The number of window colours of the style sheet, `--w0` to `--w9`. */
export const WINDOW_COLOR_COUNT = 10;

const MINUTES_PER_DAY = 1440;
/** Keeps a window of two seconds visible. */
const MIN_BOX_HEIGHT_PX = 3;

/** A stretch of time. Without a finite end it is a point, such as a commit, and ends where it begins. */
export interface TimelineSpan {
  readonly beginMs: number;
  readonly endMs: number | null;
}

/** The visible part of the day, in minutes after its start. */
export interface TimelineView {
  readonly startMinutes: number;
  readonly endMinutes: number;
  readonly pixelsPerHour: number;
}

/** Pixels from the top of the view. A height of 0 means outside the view: there is nothing to draw. */
export interface SpanBox {
  readonly top: number;
  readonly height: number;
}

export type LanedItem<T> = T & {
  /** Index of the side-by-side lane, from 0. */
  readonly lane: number;
  /** How many lanes the item's cluster of overlapping items has. */
  readonly laneCount: number;
};

export interface MinuteSpan {
  readonly beginMinute: number;
  readonly endMinute: number;
}

/** Minutes after the day start, clamped into the day. */
export function minutesOfDay(atMs: number, dayStartMs: number, dayMinutes = MINUTES_PER_DAY): number {
  if (!Number.isFinite(atMs) || !Number.isFinite(dayStartMs)) return 0;
  return clamp((atMs - dayStartMs) / MINUTE_MS, 0, dayMinutes);
}

export function viewHeight(view: TimelineView): number {
  return minutesToPixels(view.endMinutes, view);
}

/** The offset of an instant from the top of the view; one outside the view lands on its nearer edge. */
export function timeToY(atMs: number, dayStartMs: number, view: TimelineView): number {
  return minutesToPixels(minutesOfDay(atMs, dayStartMs, view.endMinutes), view);
}

/** The hours to label, both edges of the view included. */
export function hourMarks(view: TimelineView): number[] {
  const marks: number[] = [];
  for (let minutes = view.startMinutes; minutes <= view.endMinutes; minutes += 60) marks.push(minutes / 60);
  return marks;
}

export function spanToBox(
  span: TimelineSpan,
  dayStartMs: number,
  view: TimelineView,
  minHeight: number = MIN_BOX_HEIGHT_PX,
): SpanBox {
  // Decided on times that are not clamped into the day: a block of the previous evening would otherwise become a
  // point at 00:00 and be drawn there with the minimum height.
  const begin = (span.beginMs - dayStartMs) / MINUTE_MS;
  const end = (endOf(span) - dayStartMs) / MINUTE_MS;
  const outside =
    end > begin
      ? end <= view.startMinutes || begin >= view.endMinutes
      : begin < view.startMinutes || begin > view.endMinutes;
  if (!Number.isFinite(begin) || outside) return { top: 0, height: 0 };
  const top = timeToY(span.beginMs, dayStartMs, view);
  return { top, height: Math.max(minHeight, minutesToPixels(end, view) - top) };
}

/**
 * Gives overlapping items lanes side by side. Lanes are counted per cluster of overlapping items, so that two windows
 * that overlap in the morning do not halve every other bar of the day.
 *
 * @param minMs the shortest time an item occupies its lane, for items that are drawn longer than they lasted
 */
export function assignLanes<T extends TimelineSpan>(items: readonly (T | Absent)[], minMs = 0): LanedItem<T>[] {
  const shortest = Math.max(0, minMs);
  const sorted = items
    .filter(hasBegin)
    .map((item) => ({ item, begin: item.beginMs, end: Math.max(endOf(item), item.beginMs + shortest) }))
    .sort((a, b) => a.begin - b.begin || b.end - a.end);

  const result: LanedItem<T>[] = [];
  let cluster: { item: T; lane: number }[] = [];
  let laneEnds: number[] = [];
  let clusterEnd = Number.NEGATIVE_INFINITY;
  const closeCluster = () => {
    for (const { item, lane } of cluster) result.push({ ...item, lane, laneCount: laneEnds.length });
    cluster = [];
    laneEnds = [];
  };
  for (const { item, begin, end } of sorted) {
    if (begin >= clusterEnd) closeCluster();
    const free = laneEnds.findIndex((laneEnd) => laneEnd <= begin);
    const lane = free === -1 ? laneEnds.length : free;
    laneEnds[lane] = end;
    cluster.push({ item, lane });
    clusterEnd = Math.max(clusterEnd, end);
  }
  closeCluster();
  return result;
}

/** The union of the spans, sorted. Spans at most `joinMs` apart become one. */
export function mergeSpans(
  spans: readonly (TimelineSpan | Absent)[],
  joinMs = 0,
): { beginMs: number; endMs: number }[] {
  const sorted = spans
    .filter(hasBegin)
    .map((span) => ({ beginMs: span.beginMs, endMs: endOf(span) }))
    .filter((span) => span.endMs >= span.beginMs)
    .sort((a, b) => a.beginMs - b.beginMs);
  const merged: { beginMs: number; endMs: number }[] = [];
  for (const span of sorted) {
    const last = merged.at(-1);
    if (last && span.beginMs - last.endMs <= joinMs) last.endMs = Math.max(last.endMs, span.endMs);
    else merged.push(span);
  }
  return merged;
}

/** How much time the spans cover together, overlaps counted once. */
export function unionDuration(spans: readonly (TimelineSpan | Absent)[]): number {
  return mergeSpans(spans).reduce((sum, span) => sum + span.endMs - span.beginMs, 0);
}

/** The time a number of pixels stands for. */
export function pixelsToMs(pixels: number, view: TimelineView): number {
  if (!Number.isFinite(pixels) || view.pixelsPerHour <= 0) return 0;
  return Math.max(0, (pixels / view.pixelsPerHour) * HOUR_MS);
}

/** The part of the day that the automatic zoom fits into the window, or null for a day without activity. */
export function workSpan(
  spans: readonly MinuteSpan[],
  dayMinutes = MINUTES_PER_DAY,
): { startMinutes: number; endMinutes: number } | null {
  let first = Number.POSITIVE_INFINITY;
  let last = Number.NEGATIVE_INFINITY;
  for (const { beginMinute, endMinute } of spans) {
    if (!Number.isFinite(beginMinute) || !Number.isFinite(endMinute) || endMinute < beginMinute) continue;
    first = Math.min(first, beginMinute);
    last = Math.max(last, endMinute);
  }
  if (first === Number.POSITIVE_INFINITY) return null;

  let start = Math.max(0, first - WORK_SPAN_PAD_MINUTES);
  let end = Math.min(dayMinutes, last + WORK_SPAN_PAD_MINUTES);
  const missing = WORK_SPAN_MIN_MINUTES - (end - start);
  if (missing > 0) {
    start -= missing / 2;
    end += missing / 2;
    // What would lie outside the day is added at the other side.
    if (start < 0) {
      end -= start;
      start = 0;
    }
    if (end > dayMinutes) {
      start = Math.max(0, start - (end - dayMinutes));
      end = dayMinutes;
    }
  }
  return { startMinutes: start, endMinutes: end };
}

/** Brings an hour height into the zoom's bounds, not onto a step: the automatic fit makes whatever the window allows. */
export function clampZoom(pixelsPerHour: number): number {
  if (!Number.isFinite(pixelsPerHour)) return MIN_ZOOM_HOUR_PX;
  return clamp(Math.round(pixelsPerHour), MIN_ZOOM_HOUR_PX, MAX_ZOOM_HOUR_PX);
}

/** The next zoom step above (positive direction) or below (negative). At the ends the value stays where it is. */
export function nextZoom(current: number, direction: number): number {
  const from = clampZoom(current);
  if (direction > 0) return ZOOM_STEPS.find((step) => step > from) ?? MAX_ZOOM_HOUR_PX;
  if (direction < 0) return ZOOM_STEPS.findLast((step) => step < from) ?? MIN_ZOOM_HOUR_PX;
  return from;
}

/**
 * The colour a name prefers. It depends on the name alone, so that an application looks the same on every day; letter
 * case and surrounding blanks do not count.
 */
export function colorIndexForKey(key: string | Absent, buckets: number = WINDOW_COLOR_COUNT): number {
  const text = (key ?? '').trim().toLowerCase();
  if (text === '') return 0;
  // 32-bit FNV-1a, fed with whole UTF-16 units.
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i += 1) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return (hash >>> 0) % Math.max(1, Math.floor(buckets) || 1);
}

function buildZoomSteps(): number[] {
  const steps = [MIN_ZOOM_HOUR_PX];
  for (let last = MIN_ZOOM_HOUR_PX; last < MAX_ZOOM_HOUR_PX; ) {
    last = Math.min(MAX_ZOOM_HOUR_PX, Math.round(last * ZOOM_FACTOR));
    steps.push(last);
  }
  return steps;
}

function minutesToPixels(minutes: number, view: TimelineView): number {
  return ((clamp(minutes, view.startMinutes, view.endMinutes) - view.startMinutes) / 60) * view.pixelsPerHour;
}

function hasBegin<T extends TimelineSpan>(span: T | Absent): span is T {
  return Number.isFinite(span?.beginMs);
}

function endOf(span: TimelineSpan): number {
  return span.endMs !== null && Number.isFinite(span.endMs) ? span.endMs : span.beginMs;
}

function clamp(value: number, low: number, high: number): number {
  return Math.min(high, Math.max(low, value));
}
