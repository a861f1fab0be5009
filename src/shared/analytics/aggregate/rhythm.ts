import { type Span, subtractSpans } from '../../attribution/spans.js';
import { HOUR_MS, MINUTE_MS } from '../../base/time.js';
import { shiftDayKey } from '../../i18n/formatters.js';
import { maxBy, ratio, sum, sumBy } from '../amounts.js';
import type { DayAnalytics } from '../dayAnalytics.js';
import type { DayRange } from '../rangeAnalytics.js';
import { isWeekend } from './ranges.js';
import { ACTIVE_DAY_MIN_MS, type Days, isActiveDay, spanMs, sumHours } from './totals.js';

export const EVENING_HOUR = 19;
export const LATE_HOUR = 20;

/** A day is long when more than this lies between its first and its last activity. */
export const LONG_SPAN_MS = 10 * HOUR_MS;
/** Less than this between two days is a short rest. */
export const MIN_REST_MS = 11 * HOUR_MS;
/** Work for longer than this without a break of `STRETCH_BREAK_MS` is a stretch without a break. */
export const LONG_STRETCH_MS = 6 * HOUR_MS;
export const STRETCH_BREAK_MS = 30 * MINUTE_MS;

/** Monday first. */
export const WEEKDAY_ORDER: readonly number[] = [1, 2, 3, 4, 5, 6, 0];

export interface WeekdayHourAverages {
  /** Active time per hour, one row per weekday of `WEEKDAY_ORDER`. */
  readonly values: readonly (readonly number[])[];
  /** The days behind each row, those without activity included. */
  readonly occurrences: readonly number[];
}

/** Observations, not an assessment: a meeting in a room looks like a break. */
export interface RecoveryFindings {
  readonly longSpans: readonly { readonly dayKey: string; readonly spanMs: number }[];
  readonly shortRests: readonly (DayRange & { readonly restMs: number })[];
  readonly noBreak: readonly { readonly dayKey: string; readonly stretchMs: number }[];
}

export function weekdayHourAverages(days: Days): WeekdayHourAverages {
  const rows = WEEKDAY_ORDER.map((weekday) => days.filter((day) => day.weekday === weekday));
  return {
    values: rows.map((row) => sumHours(row, (day) => day.activeByHour).map((ms) => ratio(ms, row.length))),
    occurrences: rows.map((row) => row.length),
  };
}

/** Elapsed minutes since the day's midnight: after a change of the clocks not what the clock reads. */
export function minutesOfDay(day: DayAnalytics, atMs: number): number {
  return (atMs - day.fromMs) / MINUTE_MS;
}

/** When the active days began or ended on average, in minutes after midnight; null without one. */
export function averageClock(days: Days, which: 'first' | 'last'): number | null {
  const minutes = days.filter(isActiveDay).flatMap((day) => {
    const atMs = which === 'first' ? day.firstActiveMs : day.lastActiveMs;
    return atMs === null ? [] : minutesOfDay(day, atMs);
  });
  return minutes.length === 0 ? null : sum(minutes) / minutes.length;
}

export function daysActiveAfter(days: Days, hour: number): DayAnalytics[] {
  return days.filter((day) => activeFrom(day, hour) >= ACTIVE_DAY_MIN_MS);
}

export function shareAfterHour(days: Days, hour: number): number {
  return shareOfActiveTime(days, (day) => activeFrom(day, hour));
}

export function weekendShare(days: Days): number {
  return shareOfActiveTime(days, (day) => (isWeekend(day) ? day.userActiveMs : 0));
}

/** The time from a day's first to its last activity, without the breaks of at least that length. */
export function workSegments(day: DayAnalytics, minBreakMs = 0): Span[] {
  const cuts = day.breaks.filter((gap) => spanMs(gap) >= minBreakMs);
  return subtractSpans(workingWindow(day), cuts);
}

/** The longest stretch with neither a call nor a break. */
export function longestMeetingFreeMs(day: DayAnalytics): number {
  return maxBy(subtractSpans(workSegments(day), day.meetings), spanMs);
}

/** No rest is measured across a day that is missing. */
export function recoveryFindings(days: Days): RecoveryFindings {
  const active = days.filter(isActiveDay);
  const byKey = new Map(active.map((day) => [day.dayKey, day]));
  return {
    longSpans: active
      .map((day) => ({ dayKey: day.dayKey, spanMs: sumBy(workingWindow(day), spanMs) }))
      .filter((day) => day.spanMs > LONG_SPAN_MS),
    shortRests: active
      .flatMap(({ dayKey: fromDayKey, lastActiveMs }) => {
        const toDayKey = shiftDayKey(fromDayKey, 1);
        const backMs = byKey.get(toDayKey)?.firstActiveMs ?? null;
        if (lastActiveMs === null || backMs === null) return [];
        return { fromDayKey, toDayKey, restMs: Math.max(0, backMs - lastActiveMs) };
      })
      .filter(({ restMs }) => restMs < MIN_REST_MS),
    noBreak: active
      .map((day) => ({ dayKey: day.dayKey, stretchMs: maxBy(workSegments(day, STRETCH_BREAK_MS), spanMs) }))
      .filter(({ stretchMs }) => stretchMs > LONG_STRETCH_MS),
  };
}

/** One span, or none for a day without activity. */
function workingWindow({ firstActiveMs: beginMs, lastActiveMs: endMs }: DayAnalytics): Span[] {
  return beginMs === null || endMs === null ? [] : [{ beginMs, endMs }];
}

function activeFrom(day: DayAnalytics, hour: number): number {
  return sum(day.activeByHour.slice(hour));
}

function shareOfActiveTime(days: Days, partOf: (day: DayAnalytics) => number): number {
  const activeMs = sumBy(days, (day) => day.userActiveMs);
  return ratio(sumBy(days, partOf), activeMs);
}
