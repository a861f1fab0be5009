import { shiftDayKey } from '../../i18n/formatters.js';
import type { BilingualText } from '../../i18n/texts.js';
import type { DayRange } from '../rangeAnalytics.js';
import { dayCount, isDayKey, mondayOf, weekdayOfKey } from './dayKeys.js';

export interface RangePresetGroup {
  readonly id: 'calendar' | 'rolling';
  readonly caption: BilingualText;
}

/** A period that follows the calendar: chosen on another day, it has other days. */
export interface RangePreset {
  readonly id: string;
  readonly group: RangePresetGroup['id'];
  readonly label: BilingualText;
  /** For its button, where the caption of the group says the rest. */
  readonly short?: BilingualText;
}

export const DEFAULT_PRESET = 'last-14';

export const RANGE_PRESET_GROUPS: readonly RangePresetGroup[] = [
  { id: 'calendar', caption: { de: 'Kalender', en: 'Calendar' } },
  { id: 'rolling', caption: { de: 'Bis heute', en: 'Up to today' } },
];

export const RANGE_PRESETS: readonly RangePreset[] = [
  { id: 'today', group: 'calendar', label: { de: 'Heute', en: 'Today' } },
  { id: 'yesterday', group: 'calendar', label: { de: 'Gestern', en: 'Yesterday' } },
  { id: 'this-week', group: 'calendar', label: { de: 'Diese Woche', en: 'This week' } },
  { id: 'last-week', group: 'calendar', label: { de: 'Letzte Woche', en: 'Last week' } },
  { id: 'this-month', group: 'calendar', label: { de: 'Dieser Monat', en: 'This month' } },
  { id: 'last-month', group: 'calendar', label: { de: 'Letzter Monat', en: 'Last month' } },
  {
    id: 'last-14',
    group: 'rolling',
    label: { de: 'Letzte 14 Tage', en: 'Last 14 days' },
    short: { de: '14 Tage', en: '14 days' },
  },
  {
    id: 'last-30',
    group: 'rolling',
    label: { de: 'Letzte 30 Tage', en: 'Last 30 days' },
    short: { de: '30 Tage', en: '30 days' },
  },
  {
    id: 'last-8-weeks',
    group: 'rolling',
    label: { de: 'Letzte 8 Wochen', en: 'Last 8 weeks' },
    short: { de: '8 Wochen', en: '8 weeks' },
  },
];

/** The days of a preset; those of the default for an id that names none. */
export function presetRange(preset: string, todayKey: string): DayRange {
  const upToToday = (fromDayKey: string) => ({ fromDayKey, toDayKey: todayKey });
  const monday = mondayOf(todayKey);
  switch (preset) {
    case 'today':
      return upToToday(todayKey);
    case 'yesterday':
      return shiftRange(upToToday(todayKey), -1);
    case 'this-week':
      return upToToday(monday);
    case 'last-week':
      return { fromDayKey: shiftDayKey(monday, -7), toDayKey: shiftDayKey(monday, -1) };
    case 'this-month':
      return upToToday(firstOfMonth(todayKey));
    case 'last-month':
      return monthBefore(todayKey);
    case 'last-30':
      return upToToday(shiftDayKey(todayKey, -29));
    case 'last-8-weeks':
      return upToToday(shiftDayKey(monday, -49));
    default:
      return upToToday(shiftDayKey(todayKey, -13));
  }
}

/**
 * What a range is compared with: a month or its beginning with the same of the month before, up to a week with the same
 * weekdays a week earlier, and anything else with as many days right before it.
 */
export function previousRange(range: DayRange): DayRange {
  const { fromDayKey, toDayKey } = range;
  if (fromDayKey !== firstOfMonth(toDayKey) || toDayKey <= fromDayKey) {
    return shiftRange(range, -Math.max(7, dayCount(fromDayKey, toDayKey)));
  }
  const month = monthBefore(fromDayKey);
  const isWholeMonth = shiftDayKey(toDayKey, 1).endsWith('-01');
  const sameDay = month.fromDayKey.slice(0, 8) + toDayKey.slice(8);
  return isWholeMonth || sameDay > month.toDayKey ? month : { ...month, toDayKey: sameDay };
}

/** Makes a range that can be asked for of one that was typed or stored. A range that is too long keeps its end. */
export function normalizeRange(range: DayRange, todayKey: string, maxDays: number): DayRange & { clamped: boolean } {
  const [first = todayKey, toDayKey = todayKey] = [range.fromDayKey, range.toDayKey]
    .map((dayKey) => (isDayKey(dayKey) && dayKey < todayKey ? dayKey : todayKey))
    .sort();
  const clamped = dayCount(first, toDayKey) > maxDays;
  return { fromDayKey: clamped ? shiftDayKey(toDayKey, 1 - maxDays) : first, toDayKey, clamped };
}

export function isSameRange(a: DayRange, b: DayRange): boolean {
  return a.fromDayKey === b.fromDayKey && a.toDayKey === b.toDayKey;
}

export function isWeekend({ weekday }: { readonly weekday: number }): boolean {
  return weekday === 0 || weekday === 6;
}

/** Hiding the weekends of such a range would leave nothing. */
export function isWeekendOnly({ fromDayKey, toDayKey }: DayRange): boolean {
  const days = dayCount(fromDayKey, toDayKey);
  return days >= 1 && days <= 2 && [fromDayKey, toDayKey].every((key) => isWeekend({ weekday: weekdayOfKey(key) }));
}

function shiftRange({ fromDayKey, toDayKey }: DayRange, days: number): DayRange {
  return { fromDayKey: shiftDayKey(fromDayKey, days), toDayKey: shiftDayKey(toDayKey, days) };
}

function firstOfMonth(dayKey: string): string {
  return `${dayKey.slice(0, 8)}01`;
}

function monthBefore(dayKey: string): DayRange {
  const toDayKey = shiftDayKey(firstOfMonth(dayKey), -1);
  return { fromDayKey: firstOfMonth(toDayKey), toDayKey };
}
