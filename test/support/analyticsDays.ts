import { buildDayAnalytics } from '../../src/shared/analytics/day/buildDayAnalytics.js';
import type { DayAnalytics, DayWindow } from '../../src/shared/analytics/dayAnalytics.js';
import { dayKeysToRange } from '../../src/shared/i18n/formatters.js';

export function dayWindow(dayKey: string): DayWindow {
  return { dayKey, fromMs: 0, toMs: 0, ...dayKeysToRange(dayKey, dayKey) };
}

/** The numbers of a day on which nothing happened but what the fields say. */
export function analyticsDay(dayKey: string, fields: Partial<DayAnalytics> = {}): DayAnalytics {
  const input = { ...dayWindow(dayKey), signals: [], sessions: [], nowMs: 0, truncated: false };
  return { ...buildDayAnalytics(input).analytics, ...fields };
}
