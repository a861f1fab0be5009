import { shiftDayKey, todayKey } from '../../../src/shared/i18n/formatters.js';
import { workingWeeks } from '../../support/workingWeeks.js';
import { computed, insightsAnswers, openInsights, showDashboard } from '../insightsPage.js';
import { click } from '../settingsPage.js';
import type { Scene } from './scenes.js';

const DASHBOARDS = 'ueberblick rhythmus arbeitsbereiche fokus meetings anwendungen agenten code orte datenbasis'.split(
  ' ',
);

/** A dashboard is much longer than a window. */
const LONG_SIZES = [1000, 1320, 1920].map((width) => ({ width, height: 2400 }));

type RangeOf = Parameters<typeof insightsAnswers>[0];

function insightsScene(name: string, rangeOf: RangeOf, preset = 'last-14', dashboard = 'ueberblick'): Scene {
  return {
    name: `insights-${name}`,
    options: (locale) => ({ answers: insightsAnswers(rangeOf, { 'tracker:locale': locale }) }),
    prepare: async (page) => {
      await openInsights(page);
      await click(page, `[data-preset="${preset}"]`);
      await computed(page);
      await showDashboard(page, dashboard);
    },
  };
}

function everyDashboard(name: string, rangeOf: RangeOf, preset?: string): Scene[] {
  return DASHBOARDS.map((id) => ({ ...insightsScene(`${name}-${id}`, rangeOf, preset, id), sizes: LONG_SIZES }));
}

const nothing: RangeOf = (range) => workingWeeks(range, '9999');

const withFailedDay: RangeOf = (range) => {
  const { days, ...rest } = workingWeeks(range);
  const failedDays = [{ dayKey: range.fromDayKey, message: 'Die Berechnung des Tages hat zu lange gedauert.' }];
  return { ...rest, days: days.slice(1), failedDays };
};

export const INSIGHTS_SCENES: readonly Scene[] = [
  ...everyDashboard('busy', (range) => workingWeeks(range), 'last-8-weeks'),
  ...everyDashboard('three-days', (range) => workingWeeks(range, shiftDayKey(todayKey(), -2))),
  insightsScene('fortnight', (range) => workingWeeks(range)),
  { ...insightsScene('zoomed', (range) => workingWeeks(range)), sizes: [{ width: 911, height: 700 }] },
  insightsScene('nothing', nothing),
  insightsScene('nothing-sources', nothing, 'last-14', 'datenbasis'),
  insightsScene('failed-day', withFailedDay, 'last-week', 'datenbasis'),
  insightsScene('failed', () => Promise.reject(new Error('database is locked'))),
  { ...insightsScene('loading', () => new Promise(() => {})), prepare: openInsights },
];
