import { DAY_MS } from '../../base/time.js';
import { formatDateDigits, formatDayMonthDigits, shiftDayKey, weekdayName } from '../../i18n/formatters.js';

// A day key is a date of the calendar here, never an instant: neither the time zone nor a change of the clocks moves a
// range, a week or a weekday. Valid keys compare as texts like their dates.

/** Whether the text is `YYYY-MM-DD` and names a real date. */
export function isDayKey(text: string): boolean {
  const ms = utcMidnight(text);
  return Number.isFinite(ms) && new Date(ms).toISOString().startsWith(text);
}

/** The days from the first to the last, both included; 0 when the last lies before the first. */
export function dayCount(fromDayKey: string, toDayKey: string): number {
  return Math.max(0, (utcMidnight(toDayKey) - utcMidnight(fromDayKey)) / DAY_MS + 1 || 0);
}

/** 0 for Sunday to 6 for Saturday. */
export function weekdayOfKey(dayKey: string): number {
  return new Date(utcMidnight(dayKey)).getUTCDay() || 0;
}

export function mondayOf(dayKey: string): string {
  return shiftDayKey(dayKey, -((weekdayOfKey(dayKey) + 6) % 7));
}

/** The week of ISO 8601, which belongs to the year of its Thursday. */
export function isoWeek(dayKey: string): { year: number; week: number } {
  const thursday = shiftDayKey(mondayOf(dayKey), 3);
  if (!isDayKey(thursday)) return { year: 0, week: 0 };
  const year = thursday.slice(0, 4);
  return { year: Number(year), week: Math.ceil(dayCount(`${year}-01-01`, thursday) / 7) };
}

/** Such as "06.10.". */
export function formatDayShort(dayKey: string): string {
  return isDayKey(dayKey) ? formatDayMonthDigits(utcMidnight(dayKey), 'UTC') : dayKey;
}

/** Such as "06.10.2026". */
export function formatDayFull(dayKey: string): string {
  return isDayKey(dayKey) ? formatDateDigits(utcMidnight(dayKey), 'UTC') : dayKey;
}

/** Such as "Di, 06.10.". */
export function formatDayWithWeekday(dayKey: string): string {
  return `${weekdayName(weekdayOfKey(dayKey), 'short')}, ${formatDayShort(dayKey)}`;
}

/** Such as "22.09.–05.10.2026". */
export function formatRangeLabel(fromDayKey: string, toDayKey: string): string {
  if (fromDayKey === toDayKey) return formatDayFull(toDayKey);
  const isOneYear = fromDayKey.slice(0, 4) === toDayKey.slice(0, 4);
  return `${isOneYear ? formatDayShort(fromDayKey) : formatDayFull(fromDayKey)}–${formatDayFull(toDayKey)}`;
}

/** Not a number for a text of another shape. A day or month out of range rolls over. */
function utcMidnight(dayKey: string): number {
  const match = /^(\d{4})-(\d{2})-(\d{2})$/.exec(dayKey);
  return match ? new Date(0).setUTCFullYear(Number(match[1]), Number(match[2]) - 1, Number(match[3])) : Number.NaN;
}
