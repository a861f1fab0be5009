import { isDayKey, mondayOf } from '../../shared/analytics/aggregate/dayKeys.js';
import type { Span } from '../../shared/attribution/spans.js';
import type { DemoDay } from '../../shared/bridge/status.js';
import { shiftDayKey } from '../../shared/i18n/formatters.js';
import { minutesOf, type WallSpan, WEEKDAYS } from './data/format.js';

const DATE_PATTERN = /^\d{4}-\d{2}-\d{2}$/;

/** The local midnight of a day key. A day that would roll over into the next month is refused. */
export function parseLocalDate(date: string): Date {
  if (!DATE_PATTERN.test(date)) throw new RangeError(`expected a date "YYYY-MM-DD", got "${date}"`);
  if (!isDayKey(date)) throw new RangeError(`not a calendar day: "${date}"`);
  return new Date(`${date}T00:00`);
}

/** The day of a scenario. Week 0 runs from Monday to Sunday around the anchor, so it may end after it. */
export function placeDay(anchor: string, week: number, weekday: (typeof WEEKDAYS)[number]): string {
  parseLocalDate(anchor);
  return shiftToWeekday(anchor, week * 7 + WEEKDAYS.indexOf(weekday));
}

/** That day of the date's week, counted from 0 for Monday. */
export function shiftToWeekday(date: string, weekday: number): string {
  return shiftDayKey(mondayOf(date), weekday);
}

export function localTime(date: string, time: string, seconds = 0): number {
  return parseLocalDate(date).setHours(0, minutesOf(time), 0, 0) + Math.round(seconds * 1000);
}

/** Null where the clocks, going forward, leave nothing of it: that night 02:50 comes after 03:10. */
export function localSpan(date: string, { from, to }: WallSpan): Span | null {
  const [beginMs, endMs] = [localTime(date, from), localTime(date, to)];
  return endMs > beginMs ? { beginMs, endMs } : null;
}

export function localDayRange(date: string): { fromMs: number; toMs: number } {
  return { fromMs: parseLocalDate(date).getTime(), toMs: parseLocalDate(shiftDayKey(date, 1)).getTime() };
}

/** The whole weeks of the featured days. Those in the background stay outside, for the insights to compare with. */
export function demoWeeksRange(
  days: readonly (string | Pick<DemoDay, 'date' | 'featured'>)[],
): { from: string; to: string } | null {
  const dates = days.flatMap((day) => (typeof day === 'string' ? day : day.featured ? day.date : [])).sort();
  const [first, last] = [dates.at(0), dates.at(-1)];
  return first && last ? { from: shiftToWeekday(first, 0), to: shiftToWeekday(last, 6) } : null;
}
