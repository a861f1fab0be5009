import { formatDayFull, formatDayShort } from '../../../../shared/analytics/aggregate/dayKeys.js';
import { isWeekend } from '../../../../shared/analytics/aggregate/ranges.js';
import type { Days } from '../../../../shared/analytics/aggregate/totals.js';
import type { DayAnalytics } from '../../../../shared/analytics/dayAnalytics.js';
import { formatTimeOfDay, weekdayName } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { type ChartSeries, type ColumnCategory, type ColumnChartOptions, columnChart } from '../charts/columnChart.js';
import { count, decimal, duration } from './blocks.js';
import type { DashboardContext } from './dashboardContext.js';

const FORMATS = { ms: duration, count, rate: decimal };

type DayChartOptions = Omit<ColumnChartOptions, 'categories' | 'format' | 'footnotes'> & {
  readonly footnotes?: (day: DayAnalytics) => readonly string[];
};

type HourChartOptions = Pick<ColumnChartOptions, 'ariaLabel' | 'unit' | 'footnotes'> & {
  readonly series: ChartSeries;
  /** One per hour. */
  readonly values: readonly number[];
};

/** One column per shown day. */
export function dayChart({ surface, current }: DashboardContext, { footnotes, ...options }: DayChartOptions) {
  return columnChart(surface, {
    ...options,
    categories: dayCategories(current.shown),
    format: FORMATS[options.unit],
    footnotes: (index) => {
      const day = current.shown[index];
      return (day && footnotes?.(day)) ?? [];
    },
  });
}

/** One column per hour of the day. */
export function hourChart({ surface }: DashboardContext, { series, values, ...options }: HourChartOptions) {
  return columnChart(surface, {
    ...options,
    categories: hourCategories(),
    series: [series],
    values: values.map((value) => [value]),
    format: FORMATS[options.unit],
    height: 190,
  });
}

export function dayCategories(days: Days): ColumnCategory[] {
  return days.map((day) => ({
    label: weekdayName(day.weekday, 'short'),
    sublabel: formatDayShort(day.dayKey),
    title: `${weekdayName(day.weekday, 'long')}, ${formatDayFull(day.dayKey)}`,
    weekend: isWeekend(day),
  }));
}

export function hourCategories(): ColumnCategory[] {
  return Array.from({ length: 24 }, (_, hour) => ({ label: String(hour), title: hourTitle(hour) }));
}

function hourTitle(hour: number): string {
  return t({ de: `${hour}–${hour + 1} Uhr`, en: `${formatTimeOfDay(hour, 0)}–${formatTimeOfDay((hour + 1) % 24, 0)}` });
}
