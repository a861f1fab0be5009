import { formatDayWithWeekday } from '../../../../shared/analytics/aggregate/dayKeys.js';
import { formatFinePercent, formatMinutesOfDay } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { isWeekend } from '../../../../shared/analytics/aggregate/ranges.js';
import {
  averageClock,
  daysActiveAfter,
  EVENING_HOUR,
  LATE_HOUR,
  minutesOfDay,
  recoveryFindings,
  shareAfterHour,
  WEEKDAY_ORDER,
  weekdayHourAverages,
  weekendShare,
  workSegments,
} from '../../../../shared/analytics/aggregate/rhythm.js';
import { isActiveDay } from '../../../../shared/analytics/aggregate/totals.js';
import type { DayAnalytics } from '../../../../shared/analytics/dayAnalytics.js';
import { type Span, spansDuration } from '../../../../shared/attribution/spans.js';
import { formatDayLong, formatTimeOfDay, weekdayName } from '../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { chartCard } from '../charts/chartCard.js';
import { heatmap } from '../charts/heatmap.js';
import { type SpanRow, spanChart } from '../charts/spanChart.js';
import { count, daysText, duration, findingList, grid, note } from './blocks.js';
import type { Dashboard, DashboardContext } from './dashboardContext.js';
import { hourCategories } from './timeCharts.js';

export const rhythm: Dashboard = {
  id: 'rhythmus',
  title: { de: 'Arbeitsrhythmus', en: 'Work rhythm' },
  question: {
    de: 'Wann beginne und ende ich, und bleibt genug Erholung?',
    en: 'When do I start and stop, and is there enough time to recover?',
  },
  method: [
    {
      de: 'Beginn und Ende sind die erste und die letzte Eingabe eines Tages. Der Durchschnitt nimmt nur Tage mit mindestens fünf Minuten Aktivität. Eine kurze Eingabe am späten Abend verschiebt das Ende des Tages.',
      en: 'Start and end are the first and the last input of a day. The average takes only days with at least five minutes of activity. A short input late in the evening moves the end of the day.',
    },
    {
      de: 'Die Heatmap zeigt die durchschnittliche aktive Zeit je Wochentag und Stunde: die Summe aller Montage, geteilt durch die Zahl der Montage im Zeitraum, auch derer ohne Aktivität.',
      en: 'The heatmap shows the average active time per weekday and hour: the sum over all Mondays divided by the number of Mondays in the period, those without activity included.',
    },
    {
      de: 'Im Arbeitsfenster fehlen die Pausen ab 15 Minuten. Die violetten Striche darunter sind Calls.',
      en: 'The working window leaves out breaks of 15 minutes or more. The violet strokes under it are calls.',
    },
    {
      de: 'Die Hinweise zur Erholung sind neutrale Beobachtungen, keine rechtliche Bewertung: mehr als 10 Stunden zwischen erster und letzter Aktivität, weniger als 11 Stunden zwischen dem Ende eines Tages und dem Beginn des nächsten, mehr als 6 Stunden ohne eine Pause von mindestens 30 Minuten. Als Pause zählt jede Lücke ohne Eingabe und ohne Call, auch wenn der Rechner weiterlief.',
      en: 'The recovery notes are neutral observations, not a legal assessment: more than 10 hours between the first and the last activity, less than 11 hours between the end of one day and the start of the next, more than 6 hours without a break of at least 30 minutes. Any gap without input and without a call counts as a break, even when the computer kept running.',
    },
  ],
  build: (context) => [keyFigures(context), heatmapCard(context), windowCard(context), recoveryCard(context)],
};

function keyFigures(context: DashboardContext): HTMLElement {
  const evening = hourText(EVENING_HOUR);
  const late = hourText(LATE_HOUR);
  return context.kpiRow(
    {
      label: t({ de: 'Ø Beginn', en: 'Avg. start' }),
      value: ({ shown }) => averageClock(shown, 'first'),
      format: formatMinutesOfDay,
      compare: 'clock',
    },
    {
      label: t({ de: 'Ø Ende', en: 'Avg. end' }),
      value: ({ shown }) => averageClock(shown, 'last'),
      format: formatMinutesOfDay,
      compare: 'clock',
    },
    {
      label: t({ de: 'Abendanteil', en: 'Evening share' }),
      value: ({ shown }) => shareAfterHour(shown, EVENING_HOUR),
      format: formatFinePercent,
      compare: 'points',
      hint: t({ de: `Anteil der aktiven Zeit ab ${evening}`, en: `Share of the active time from ${evening} on` }),
    },
    {
      label: t({ de: 'Wochenendanteil', en: 'Weekend share' }),
      value: ({ days }) => weekendShare(days),
      format: formatFinePercent,
      compare: 'points',
      hint: t({
        de: 'Anteil der aktiven Zeit an Samstagen und Sonntagen',
        en: 'Share of the active time on Saturdays and Sundays',
      }),
    },
    {
      label: t({ de: `Tage nach ${late}`, en: `Days after ${late}` }),
      value: ({ shown }) => daysActiveAfter(shown, LATE_HOUR).length,
      format: count,
      hint: t({
        de: `Tage mit mindestens fünf Minuten Aktivität nach ${late}`,
        en: `Days with at least five minutes of activity after ${late}`,
      }),
    },
  );
}

function hourText(hour: number): string {
  return t({ de: `${hour} Uhr`, en: formatTimeOfDay(hour, 0) });
}

function heatmapCard({ current, surface }: DashboardContext): HTMLElement {
  const { values, occurrences } = weekdayHourAverages(current.days);
  // Saturday and Sunday come last, so the other rows keep their places.
  const weekdays = WEEKDAY_ORDER.filter((weekday) => !(current.hideWeekends && isWeekend({ weekday })));
  return chartCard(
    t({ de: 'Wann bist du aktiv?', en: 'When are you active?' }),
    t({ de: 'Ø aktive Minuten je Wochentag und Stunde', en: 'Avg. active minutes per weekday and hour' }),
    heatmap(surface, {
      ariaLabel: t({
        de: 'Durchschnittliche aktive Zeit je Wochentag und Stunde',
        en: 'Average active time per weekday and hour',
      }),
      rows: weekdays.map((weekday) => ({ label: weekdayName(weekday, 'short'), title: weekdayName(weekday, 'long') })),
      columns: hourCategories(),
      values: values.slice(0, weekdays.length),
      format: (ms) => t({ de: `Ø ${duration(ms)} aktiv`, en: `avg. ${duration(ms)} active` }),
      footnote: (row) => {
        const days = daysText(occurrences[row] ?? 0);
        return t({ de: `Durchschnitt über ${days} im Zeitraum`, en: `Average over ${days} in the period` });
      },
    }),
  );
}

function windowCard({ current, surface }: DashboardContext): HTMLElement {
  return chartCard(
    t({ de: 'Arbeitsfenster je Tag', en: 'Working window per day' }),
    t({
      de: 'Von der ersten bis zur letzten Aktivität, Pausen ab 15 Minuten ausgeschnitten; violett: Calls',
      en: 'From the first to the last activity, breaks of 15 minutes or more left out; violet: calls',
    }),
    current.shown.length === 0
      ? note(t({ de: 'Keine Tage im Zeitraum.', en: 'No days in this period.' }))
      : spanChart(surface, {
          ariaLabel: t({
            de: 'Arbeitsfenster je Tag mit Pausen und Calls',
            en: 'Working window per day with breaks and calls',
          }),
          rows: current.shown.map(windowRow),
          barColour: 'var(--ok)',
          markColour: 'var(--mic)',
        }),
  );
}

function windowRow(day: DayAnalytics): SpanRow {
  const inMinutes = ({ beginMs, endMs }: Span) => ({
    beginMin: minutesOfDay(day, beginMs),
    endMin: minutesOfDay(day, endMs),
  });
  return {
    label: formatDayWithWeekday(day.dayKey),
    title: formatDayLong(day.dayKey),
    weekend: isWeekend(day),
    segments: workSegments(day).map(inMinutes),
    marks: day.meetings.map(inMinutes),
    fields: windowFields(day),
  };
}

function windowFields(day: DayAnalytics): SpanRow['fields'] {
  const { firstActiveMs, lastActiveMs, breaks, meetings } = day;
  const active = t({ de: 'Aktiv', en: 'Active' });
  if (!isActiveDay(day) || firstActiveMs === null || lastActiveMs === null) {
    return [[active, t({ de: 'keine Aktivität', en: 'no activity' })]];
  }
  const counted = (spans: readonly Span[]) =>
    spans.length === 0 ? t({ de: 'keine', en: 'none' }) : `${spans.length} · ${duration(spansDuration(spans))}`;
  return [
    [t({ de: 'Beginn', en: 'Start' }), formatMinutesOfDay(minutesOfDay(day, firstActiveMs))],
    [t({ de: 'Ende', en: 'End' }), formatMinutesOfDay(minutesOfDay(day, lastActiveMs))],
    [t({ de: 'Spanne', en: 'Span' }), duration(lastActiveMs - firstActiveMs)],
    [active, duration(day.userActiveMs)],
    [t({ de: 'Pausen', en: 'Breaks' }), counted(breaks)],
    ['Calls', counted(meetings)],
  ];
}

function recoveryCard({ current }: DashboardContext): HTMLElement {
  const { longSpans, shortRests, noBreak } = recoveryFindings(current.shown);
  const finding = (ms: number, ...dayKeys: string[]) =>
    `${dayKeys.map(formatDayWithWeekday).join(' → ')} · ${duration(ms)}`;
  const section = (title: BilingualText, items: readonly string[]) =>
    append(
      el('div', 'ins-finding-box'),
      el('h4', '', t(title)),
      findingList(items, t({ de: 'Keine im Zeitraum.', en: 'None in this period.' })),
    );
  return chartCard(
    t({ de: 'Erholung', en: 'Recovery' }),
    t({
      de: 'Neutrale Hinweise aus den Aktivitätsdaten – keine rechtliche Bewertung.',
      en: 'Neutral notes from the activity data – not a legal assessment.',
    }),
    grid(
      section(
        { de: 'Lange Tage (über 10 h Spanne)', en: 'Long days (span over 10 h)' },
        longSpans.map((day) => finding(day.spanMs, day.dayKey)),
      ),
      section(
        { de: 'Kurze Nächte (unter 11 h Ruhe)', en: 'Short nights (under 11 h of rest)' },
        shortRests.map((night) => finding(night.restMs, night.fromDayKey, night.toDayKey)),
      ),
      section(
        { de: 'Über 6 h ohne Pause ≥ 30 min', en: 'Over 6 h without a break ≥ 30 min' },
        noBreak.map((day) => finding(day.stretchMs, day.dayKey)),
      ),
    ),
    note(
      t({
        de: 'Als Pause zählt jede Lücke ohne Eingabe und ohne Call am Rechner. Ein Telefonat am Handy oder ein Termin vor Ort sieht hier deshalb wie eine Pause aus.',
        en: 'Any gap without input and without a call on the computer counts as a break. So a call on your mobile or a meeting in person looks like a break here.',
      }),
    ),
  );
}
