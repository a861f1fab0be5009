import { firstIndexWhere } from '../attribution/bisect.js';
import { HOUR_MS, MINUTE_MS } from '../base/time.js';

/**
 * Pulls the ends of a dragged time range onto what the day shows. Edges keep their milliseconds, so that a range
 * dragged over a block is exactly that block; away from every edge an end falls back to the grid.
 */

/** How close in screen pixels the pointer must come to an edge: the same feel at every zoom level. */
export const SNAP_THRESHOLD_PX = 6;
export const SNAP_GRID_MINUTES = 5;

export type SnapRounding = 'floor' | 'ceil' | 'round';

export interface SnapOptions {
  /** The largest distance to an edge that still snaps; 0 snaps to none. */
  readonly thresholdMs: number;
  /** The local midnight from which the grid counts. */
  readonly dayStartMs: number;
  readonly gridMinutes?: number;
  readonly rounding?: SnapRounding;
}

export interface SnappedTime {
  readonly ms: number;
  /** The edge the instant snapped to, or null when it lies on the grid. */
  readonly edge: number | null;
}

/**
 * The snap distance at an hour height. It never exceeds half a grid step: an edge would otherwise swallow the grid
 * lines next to it.
 */
export function snapThresholdMs(
  pixelsPerHour: number,
  pixels: number = SNAP_THRESHOLD_PX,
  gridMinutes: number = SNAP_GRID_MINUTES,
): number {
  if (!(pixelsPerHour > 0) || !(pixels > 0)) return 0;
  return Math.min((pixels * HOUR_MS) / pixelsPerHour, (wholeGridMinutes(gridMinutes) * MINUTE_MS) / 2);
}

/** The nearest edge within the threshold; of two equally near ones the earlier. Runs on every move of a drag. */
export function nearestEdge(atMs: number, sortedEdges: readonly number[], thresholdMs: number): number | null {
  if (!(thresholdMs > 0) || !Number.isFinite(atMs)) return null;
  const next = firstIndexWhere(sortedEdges.length, (i) => (sortedEdges[i] ?? 0) >= atMs);
  let best: number | null = null;
  let bestDistance = Number.POSITIVE_INFINITY;
  for (const edge of [sortedEdges[next - 1], sortedEdges[next]]) {
    if (edge === undefined) continue;
    const distance = Math.abs(edge - atMs);
    if (distance > thresholdMs || distance >= bestDistance) continue;
    best = edge;
    bestDistance = distance;
  }
  return best;
}

/**
 * The instant on the grid. The grid counts from the local midnight like the axis, not from the epoch, so that its lines
 * are the clock's in every time zone.
 */
export function gridTime(
  atMs: number,
  dayStartMs: number,
  minutes: number = SNAP_GRID_MINUTES,
  rounding: SnapRounding = 'round',
): number {
  if (!Number.isFinite(dayStartMs)) return 0;
  if (!Number.isFinite(atMs)) return dayStartMs;
  const stepMs = wholeGridMinutes(minutes) * MINUTE_MS;
  const steps = (atMs - dayStartMs) / stepMs;
  return dayStartMs + roundSteps(steps, rounding) * stepMs;
}

/** Where one end of a dragged range goes: onto the nearest edge, else onto the grid. */
export function snapTime(atMs: number, sortedEdges: readonly number[], options: SnapOptions): SnappedTime {
  const edge = nearestEdge(atMs, sortedEdges, options.thresholdMs);
  return {
    ms: edge ?? gridTime(atMs, options.dayStartMs, options.gridMinutes, options.rounding),
    edge,
  };
}

/** Every begin and end within the bounds, sorted and each once. Built once per drag. */
export function buildSnapEdges(
  fromMs: number,
  toMs: number,
  spans: readonly { readonly beginMs: number | null; readonly endMs: number | null }[],
): number[] {
  const edges = new Set<number>();
  for (const span of spans) {
    for (const at of [span.beginMs, span.endMs]) {
      if (at !== null && Number.isFinite(at) && at >= fromMs && at <= toMs) edges.add(at);
    }
  }
  return [...edges].sort((a, b) => a - b);
}

/** A grid in whole minutes; the default grid for anything that is none. */
export function wholeGridMinutes(minutes: number | undefined): number {
  const whole = Math.floor(minutes ?? SNAP_GRID_MINUTES);
  return Number.isFinite(whole) && whole > 0 ? whole : SNAP_GRID_MINUTES;
}

function roundSteps(steps: number, rounding: SnapRounding): number {
  if (rounding === 'floor') return Math.floor(steps);
  if (rounding === 'ceil') return Math.ceil(steps);
  return Math.round(steps);
}
