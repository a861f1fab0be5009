import { MINUTE_MS } from '../../base/time.js';
import { formatCount, formatTimeOfDay, weekdayName } from '../../i18n/formatters.js';
import { t } from '../../i18n/texts.js';
import { ratio } from '../amounts.js';
import type { RangeAnalytics } from '../rangeAnalytics.js';
import { contextRows } from './contextRows.js';
import { formatDayShort, formatRangeLabel } from './dayKeys.js';
import { formatDecimal, formatDurationOrZero, formatFinePercent } from './figureTexts.js';
import { daysActiveAfter, LATE_HOUR } from './rhythm.js';
import { averagePerActiveDay, type Days, type RangeTotals, rangeTotals } from './totals.js';

export interface SummaryInput {
  readonly range: Pick<RangeAnalytics, 'fromDayKey' | 'toDayKey' | 'contexts'>;
  readonly days: Days;
}

/** A range in short sentences, fit for a status report. A sentence whose number would be 0 is left out. */
export function summarySentences(input: SummaryInput): string[] {
  const { range, days } = input;
  const totals = rangeTotals(days);
  const period = formatRangeLabel(range.fromDayKey, range.toDayKey);
  if (totals.activeDays === 0) {
    return [
      t({
        de: `Im Zeitraum ${period} wurde keine Aktivität aufgezeichnet.`,
        en: `No activity was recorded in the period ${period}.`,
      }),
    ];
  }
  const lateDays = daysActiveAfter(days, LATE_HOUR).length;
  return [
    activeTime(period, totals, days),
    totals.activeDays > 1 && longestDay(days),
    topWorkspace(input),
    totals.meetings > 0 && calls(totals),
    totals.focusBlocks > 0 && focus(totals),
    lateDays > 0 && evenings(lateDays),
    totals.agentHoursMs > 0 && agents(totals),
    totals.commits > 0 && commits(totals),
  ].filter((sentence) => typeof sentence === 'string');
}

function activeTime(period: string, { activeDays, userActiveMs }: RangeTotals, days: Days): string {
  const total = formatDurationOrZero(userActiveMs);
  if (activeDays === 1) {
    return t({
      de: `Im Zeitraum ${period} warst du an 1 Tag aktiv, insgesamt ${total}.`,
      en: `In the period ${period} you were active on 1 day, ${total} in total.`,
    });
  }
  const perDay = formatDurationOrZero(averagePerActiveDay(days, (day) => day.userActiveMs));
  return t({
    de: `Im Zeitraum ${period} warst du an ${activeDays} Tagen aktiv, insgesamt ${total} (Ø ${perDay} je Tag).`,
    en: `In the period ${period} you were active on ${activeDays} days, ${total} in total (${perDay} per day on average).`,
  });
}

function longestDay(days: Days): string {
  const day = days.reduce((longest, other) => (other.userActiveMs > longest.userActiveMs ? other : longest));
  const name = `${weekdayName(day.weekday, 'long')}, ${formatDayShort(day.dayKey)}`;
  const time = formatDurationOrZero(day.userActiveMs);
  return t({
    de: `Der längste Tag war ${name}, mit ${time} aktiver Zeit.`,
    en: `Your longest day was ${name}, with ${time} of active time.`,
  });
}

function topWorkspace({ range, days }: SummaryInput): string | null {
  const row = contextRows(range, days).find(({ kind, minutes }) => kind === 'workspace' && minutes > 0);
  if (row === undefined) return null;
  const time = formatDurationOrZero(row.minutes * MINUTE_MS);
  const share = formatFinePercent(row.share);
  return t({
    de: `Der Arbeitsbereich mit der meisten Zeit war „${row.label}“: ${time} (${share} der Arbeitszeit).`,
    en: `The workspace with the most time was “${row.label}”: ${time} (${share} of your working time).`,
  });
}

function calls({ meetings, callMs, presentMs }: RangeTotals): string {
  const share = formatFinePercent(ratio(callMs, presentMs));
  const count = formatCount(meetings);
  const time = formatDurationOrZero(callMs);
  return t({
    de: `${share} der Arbeitszeit warst du in Calls (${count} ${meetings === 1 ? 'Call' : 'Calls'}, zusammen ${time}).`,
    en: `You spent ${share} of your working time in calls (${count} ${meetings === 1 ? 'call' : 'calls'}, ${time} in total).`,
  });
}

function focus({ focusBlocks, longestFocusMs }: RangeTotals): string {
  const count = formatCount(focusBlocks);
  const longest = formatDurationOrZero(longestFocusMs);
  return focusBlocks === 1
    ? t({
        de: `1 Fokusblock von mindestens 25 Minuten, der längste dauerte ${longest}.`,
        en: `1 focus block of at least 25 minutes, lasting ${longest}.`,
      })
    : t({
        de: `${count} Fokusblöcke von mindestens 25 Minuten, der längste dauerte ${longest}.`,
        en: `${count} focus blocks of at least 25 minutes; the longest lasted ${longest}.`,
      });
}

function evenings(count: number): string {
  const clock = formatTimeOfDay(LATE_HOUR, 0);
  return t({
    de: `An ${count === 1 ? 'einem Abend' : `${count} Abenden`} warst du nach ${LATE_HOUR} Uhr noch aktiv.`,
    en: `On ${count === 1 ? 'one evening' : `${count} evenings`} you were still active after ${clock}.`,
  });
}

function agents({ agentHoursMs, userActiveMs }: RangeTotals): string {
  const time = formatDurationOrZero(agentHoursMs);
  const factor = formatDecimal(ratio(agentHoursMs, userActiveMs));
  return t({
    de: `KI-Agenten haben ${time} gearbeitet – das ${factor}-Fache deiner aktiven Zeit.`,
    en: `AI agents worked ${time} – ${factor}× your active time.`,
  });
}

function commits(totals: RangeTotals): string {
  const count = formatCount(totals.commits);
  return totals.commits === 1
    ? t({ de: '1 Commit im Zeitraum.', en: '1 commit in this period.' })
    : t({ de: `${count} Commits im Zeitraum.`, en: `${count} commits in this period.` });
}
