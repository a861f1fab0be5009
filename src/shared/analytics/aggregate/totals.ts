import { type Span, spansDuration } from '../../attribution/spans.js';
import { HOUR_MS, MINUTE_MS } from '../../base/time.js';
import { t } from '../../i18n/texts.js';
import { maxBy, ratio, sum, sumBy } from '../amounts.js';
import type { ByHour, DayAnalytics } from '../dayAnalytics.js';
import { isoWeek, mondayOf } from './dayKeys.js';
import { isWeekend } from './ranges.js';

/** A laptop that woke up for some seconds makes no active day. */
export const ACTIVE_DAY_MIN_MS = 5 * MINUTE_MS;

/** A period with fewer recorded days than this share of another is no comparison for it. */
const COMPARABLE_SHARE = 0.75;

export type Days = readonly DayAnalytics[];

export type RangeTotals = Readonly<ReturnType<typeof rangeTotals>>;

export function rangeTotals(days: Days) {
  const total = (pick: (day: DayAnalytics) => number) => sumBy(days, pick);
  const focusBlocks = days.flatMap((day) => day.focusBlocks);
  return {
    days: days.length,
    activeDays: days.filter(isActiveDay).length,
    userActiveMs: total((day) => day.userActiveMs),
    computerOnMs: total((day) => day.computerOnMs),
    lockedMs: total((day) => day.lockedMs),
    pausedMs: total((day) => day.pausedMs),
    presentMs: total((day) => day.presentMinutes) * MINUTE_MS,
    meetingMs: total((day) => day.meetingMs),
    meetings: total((day) => day.meetings.length),
    callMs: total(callMs),
    focusBlocks: focusBlocks.length,
    focusMs: sumBy(focusBlocks, spanMs),
    longestFocusMs: maxBy(focusBlocks, spanMs),
    contextSwitches: total((day) => day.contextSwitches),
    appSwitches: total((day) => day.appSwitches),
    foregroundMs: total((day) => sum(day.foregroundByHour)),
    commits: total((day) => day.commits),
    checkouts: total((day) => day.checkouts),
    fileChanges: total((day) => day.fileChanges),
    burstChanges: total((day) => day.burstChanges),
    agentHoursMs: total(({ agents }) => agents.agentHoursMs),
    agentWallMs: total(({ agents }) => agents.wallMs),
    agentSessions: total(({ agents }) => agents.sessions),
    prompts: total(({ agents }) => agents.prompts),
    agentWhileAwayMs: total(({ agents }) => agents.whileUserAwayMs),
    trackerErrors: total((day) => day.trackerErrors),
    trackerBriefErrors: total((day) => day.trackerBriefErrors),
    truncatedDays: days.filter((day) => day.truncated).length,
  };
}

export function spanMs({ beginMs, endMs }: Span): number {
  return Math.max(0, endMs - beginMs);
}

/** The time in calls, two at once counted once. A microphone also runs for dictation, recordings and noise filters. */
export function callMs({ meetings }: DayAnalytics): number {
  return spansDuration(meetings);
}

export function isActiveDay(day: DayAnalytics): boolean {
  return day.userActiveMs >= ACTIVE_DAY_MIN_MS;
}

export function visibleDays(days: Days, hideWeekends: boolean): DayAnalytics[] {
  return days.filter((day) => !(hideWeekends && isWeekend(day)));
}

export function hasAnyData(days: Days): boolean {
  return days.some((day) => day.computerOnMs > 0 || day.userActiveMs > 0 || day.presentMinutes > 0);
}

export function hasAgentData(days: Days): boolean {
  return days.some(({ agents }) => agents.sessions > 0 || agents.agentHoursMs > 0);
}

/** Against the two days of the week of the installation, a rise would only measure when that was. */
export function isComparablePeriod(previous: Days, current: Days): boolean {
  const recorded = (days: Days) => days.filter((day) => day.computerOnMs > 0).length;
  return recorded(previous) >= Math.max(1, COMPARABLE_SHARE * recorded(current));
}

export function averagePerActiveDay(days: Days, pick: (day: DayAnalytics) => number): number {
  const active = days.filter(isActiveDay);
  return ratio(sumBy(active, pick), active.length);
}

/** How often per hour; 0 in less than a minute. */
export function perHour(count: number, ms: number): number {
  return ms >= MINUTE_MS ? count / (ms / HOUR_MS) : 0;
}

export function sumHours(days: Days, pick: (day: DayAnalytics) => ByHour): number[] {
  return sumLists(days.map(pick), 24);
}

/** The wall time of agents by how many ran at once, as in a day's `concurrencyMs`. */
export function concurrencyTotals(days: Days): number[] {
  return sumLists(
    days.map(({ agents }) => agents.concurrencyMs),
    5,
  );
}

function sumLists(lists: readonly (readonly number[])[], length: number): number[] {
  return Array.from({ length }, (_, index) => sumBy(lists, (list) => list[index] ?? 0));
}

export interface WeekGroup {
  /** Such as "2026-W41". */
  readonly key: string;
  readonly label: string;
  readonly mondayKey: string;
  readonly days: Days;
}

/** In the order in which their first days came. */
export function groupByWeek(days: Days): WeekGroup[] {
  return [...Map.groupBy(days, ({ dayKey }) => mondayOf(dayKey))].map(([mondayKey, ofWeek]) => {
    const { year, week } = isoWeek(mondayKey);
    const key = `${year}-W${String(week).padStart(2, '0')}`;
    return { key, label: `${t({ de: 'KW', en: 'CW' })} ${week}`, mondayKey, days: ofWeek };
  });
}
