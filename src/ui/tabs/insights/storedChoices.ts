import { isDayKey } from '../../../shared/analytics/aggregate/dayKeys.js';
import {
  DEFAULT_PRESET,
  normalizeRange,
  presetRange,
  RANGE_PRESETS,
} from '../../../shared/analytics/aggregate/ranges.js';
import { ANALYTICS_MAX_DAYS } from '../../../shared/analytics/constants.js';
import type { DayRange } from '../../../shared/analytics/rangeAnalytics.js';
import { todayKey } from '../../../shared/i18n/formatters.js';
import { readStored, readStoredRecord, writeStored } from '../../shared/storage.js';
import { DASHBOARDS } from './dashboards/allDashboards.js';
import type { Dashboard } from './dashboards/dashboardContext.js';

const RANGE_KEY = 'insights.range.v1';
const DASHBOARD_KEY = 'insights.dashboard.v1';

/** In place of a preset's id, for days that the user entered. */
export const CUSTOM_RANGE = 'custom';

/** What earlier versions stored. */
const RENAMED_DASHBOARDS: ReadonlyMap<string, string> = new Map([['projekte', 'arbeitsbereiche']]);

export interface PeriodChoice extends DayRange {
  readonly preset: string;
  readonly hideWeekends: boolean;
}

/** The last choice, as it applies today. */
export function readPeriodChoice(): PeriodChoice {
  const { preset, fromDayKey, toDayKey, hideWeekends: storedToggle } = readStoredRecord(RANGE_KEY);
  const hideWeekends = storedToggle === true;
  if (preset === CUSTOM_RANGE && isKey(fromDayKey) && isKey(toDayKey)) {
    const { clamped: _untold, ...range } = normalizeRange({ fromDayKey, toDayKey }, todayKey(), ANALYTICS_MAX_DAYS);
    return { preset, ...range, hideWeekends };
  }
  const id = RANGE_PRESETS.find((known) => known.id === preset)?.id ?? DEFAULT_PRESET;
  return { preset: id, ...presetRange(id, todayKey()), hideWeekends };
}

export function writePeriodChoice({ preset, fromDayKey, toDayKey, hideWeekends }: PeriodChoice): void {
  writeStored(RANGE_KEY, JSON.stringify({ preset, fromDayKey, toDayKey, hideWeekends }));
}

export function readDashboard(): Dashboard {
  const stored = readStored(DASHBOARD_KEY) ?? '';
  const renamed = RENAMED_DASHBOARDS.get(stored);
  if (renamed !== undefined) writeStored(DASHBOARD_KEY, renamed);
  return DASHBOARDS.find(({ id }) => id === (renamed ?? stored)) ?? DASHBOARDS[0];
}

export function writeDashboard({ id }: Dashboard): void {
  writeStored(DASHBOARD_KEY, id);
}

function isKey(value: unknown): value is string {
  return typeof value === 'string' && isDayKey(value);
}
