import type { Absent, AttrSignal } from '../attribution/attrSignal.js';
import { isFailure } from '../model/trackerErrors.js';

/** An error that lasted this long is serious, however it ended. */
export const BRIEF_ERROR_MS = 60_000;
/** Brief errors of one collector less than this apart form one group. */
export const BRIEF_MERGE_GAP_MS = 300_000;
/** An error that ended this close to the present is still failing. Twice the slowest default poll. */
export const OPEN_ERROR_EDGE_MS = 120_000;

/**
 * The errors of a day: serious ones are drawn red and counted, brief ones are only hinted at. One missed poll loses
 * nothing, and a day with fifty of them would otherwise look broken.
 */
export interface TrackerErrorSplit<Row> {
  readonly serious: readonly Row[];
  readonly brief: readonly Row[];
  readonly briefGroups: readonly BriefErrorGroup<Row>[];
}

/** Brief errors of one collector that lie close together. */
export interface BriefErrorGroup<Row> {
  readonly collector: string;
  readonly beginMs: number;
  readonly endMs: number;
  readonly errors: readonly Row[];
  /** The durations added up; overlaps count twice. */
  readonly totalMs: number;
}

export function trackerErrorCollector(error: AttrSignal): string {
  const collector = (error.data as { collector?: unknown } | Absent)?.collector;
  return typeof collector === 'string' ? collector : '';
}

/** Tells whether an error still runs. Its row ends at the last failure, so only the distance to the present says it. */
export function isOpenTrackerError(error: AttrSignal, nowMs: number): boolean {
  return error.endMs === null || error.endMs >= nowMs - OPEN_ERROR_EDGE_MS;
}

export function isBriefTrackerError(error: AttrSignal, nowMs: number): boolean {
  return error.endMs !== null && !isOpenTrackerError(error, nowMs) && error.endMs - error.beginMs < BRIEF_ERROR_MS;
}

export function classifyTrackerErrors<Row extends AttrSignal>(
  errors: readonly Row[],
  nowMs: number,
): TrackerErrorSplit<Row> {
  const sorted = errors.filter(({ data }) => isFailure(data ?? {})).toSorted((a, b) => a.beginMs - b.beginMs);
  const brief = sorted.filter((error) => isBriefTrackerError(error, nowMs));
  return {
    serious: sorted.filter((error) => !isBriefTrackerError(error, nowMs)),
    brief,
    briefGroups: groupByCollector(brief),
  };
}

function groupByCollector<Row extends AttrSignal>(sorted: readonly Row[]): BriefErrorGroup<Row>[] {
  interface OpenGroup extends BriefErrorGroup<Row> {
    endMs: number;
    totalMs: number;
    readonly errors: Row[];
  }
  const groups: OpenGroup[] = [];
  const lastByCollector = new Map<string, OpenGroup>();
  for (const error of sorted) {
    const collector = trackerErrorCollector(error);
    const endMs = Math.max(error.endMs ?? error.beginMs, error.beginMs);
    const last = lastByCollector.get(collector);
    if (last && error.beginMs - last.endMs < BRIEF_MERGE_GAP_MS) {
      last.errors.push(error);
      last.endMs = Math.max(last.endMs, endMs);
      last.totalMs += endMs - error.beginMs;
      continue;
    }
    const group = { collector, beginMs: error.beginMs, endMs, errors: [error], totalMs: endMs - error.beginMs };
    groups.push(group);
    lastByCollector.set(collector, group);
  }
  return groups;
}
