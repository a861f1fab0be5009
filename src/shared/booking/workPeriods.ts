import { startOfLocalDay } from '../attribution/localDays.js';
import type { Span } from '../attribution/spans.js';
import { MINUTE_MS } from '../base/time.js';
import type { MinuteEvidence } from './minuteEvidence.js';

/** So many absent minutes in a row end a work period. */
export const PERIOD_GAP_MINUTES = 15;
/** The width of the cells in which time is booked. */
export const BOOKING_GRID_MINUTES = 15;

export interface PeriodOptions {
  readonly gapMinutes?: number;
  readonly gridMinutes?: number;
  /** One line of the raster; the local midnight of the first minute's day unless given. */
  readonly gridOriginMs?: number;
}

/** A stretch of presence with at most short breaks. */
export interface WorkPeriod extends Span {
  readonly presentMinutes: number;
  /** The begin and the end on the nearest lines of the raster; equal for a period too short for it. */
  readonly gridBeginMs: number;
  readonly gridEndMs: number;
}

/** @param evidence in time order */
export function workPeriods(evidence: readonly MinuteEvidence[], options: PeriodOptions = {}): WorkPeriod[] {
  const gapMinutes = Math.max(1, options.gapMinutes ?? PERIOD_GAP_MINUTES);
  const runs: { readonly beginMs: number; endMs: number; presentMinutes: number }[] = [];
  for (const { minuteMs, present } of evidence) {
    if (!present) continue;
    let run = runs.at(-1);
    if (run === undefined || (minuteMs - run.endMs) / MINUTE_MS >= gapMinutes) {
      run = { beginMs: minuteMs, endMs: minuteMs, presentMinutes: 0 };
      runs.push(run);
    }
    run.endMs = minuteMs + MINUTE_MS;
    run.presentMinutes += 1;
  }
  const cellMs = cellLength(options);
  const originMs = gridOrigin(evidence, options);
  const toLine = (atMs: number) => originMs + Math.round((atMs - originMs) / cellMs) * cellMs;
  return runs.map((run) => ({ ...run, gridBeginMs: toLine(run.beginMs), gridEndMs: toLine(run.endMs) }));
}

export function cellLength({ gridMinutes = BOOKING_GRID_MINUTES }: PeriodOptions): number {
  return Math.max(1, Math.round(gridMinutes)) * MINUTE_MS;
}

/** How many cells of the raster a period covers. */
export function cellCount({ gridBeginMs, gridEndMs }: WorkPeriod, options: PeriodOptions): number {
  return Math.round((gridEndMs - gridBeginMs) / cellLength(options));
}

export function gridOrigin(minutes: readonly { readonly minuteMs: number }[], { gridOriginMs }: PeriodOptions): number {
  return gridOriginMs ?? startOfLocalDay(minutes[0]?.minuteMs ?? 0);
}
