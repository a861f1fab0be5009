import { isWeekendOnly } from '../../../../shared/analytics/aggregate/ranges.js';
import {
  type Days,
  hasAnyData,
  type RangeTotals,
  rangeTotals,
  visibleDays,
} from '../../../../shared/analytics/aggregate/totals.js';
import type { RangeAnalytics } from '../../../../shared/analytics/rangeAnalytics.js';

/** A period as the dashboards read it. Hiding the weekends changes charts and averages, never sums. */
export interface PeriodView {
  readonly range: RangeAnalytics;
  readonly days: Days;
  /** The days of the daily charts and of the averages. */
  readonly shown: Days;
  /** Of all days. */
  readonly totals: RangeTotals;
  readonly hasData: boolean;
  /** False for a period of weekend days only, whatever the user chose. */
  readonly hideWeekends: boolean;
}

export function makeView(range: RangeAnalytics, wantsNoWeekends: boolean): PeriodView {
  const { days } = range;
  const hideWeekends = wantsNoWeekends && !isWeekendOnly(range);
  const shown = visibleDays(days, hideWeekends);
  return { range, days, shown, totals: rangeTotals(days), hasData: hasAnyData(days), hideWeekends };
}
