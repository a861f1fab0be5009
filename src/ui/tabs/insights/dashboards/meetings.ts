import { formatFinePercent } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { longestMeetingFreeMs } from '../../../../shared/analytics/aggregate/rhythm.js';
import { isActiveDay, sumHours } from '../../../../shared/analytics/aggregate/totals.js';
import { ratio } from '../../../../shared/analytics/amounts.js';
import { t } from '../../../../shared/i18n/texts.js';
import { chartCard } from '../charts/chartCard.js';
import type { ChartSeries } from '../charts/columnChart.js';
import { appNaming, count, duration, grid, note, ofDaysText, stackOf } from './blocks.js';
import type { Dashboard, DashboardContext } from './dashboardContext.js';
import { dayChart, hourChart } from './timeCharts.js';

const STACK_LIMIT = 5;

export const meetings: Dashboard = {
  id: 'meetings',
  title: { de: 'Meetings & Kommunikation', en: 'Meetings & communication' },
  question: {
    de: 'Wie viel meiner Zeit geht in Calls und Chat, und wie viel bleibt am Stück?',
    en: 'How much of my time goes into calls and chat, and how much is left in one piece?',
  },
  method: [
    {
      de: 'Ein Call ist die Zeit, in der eine Anwendung für Besprechungen oder ein Browser das Mikrofon benutzt hat. Lücken von wenigen Minuten gehören zum selben Call, wie in der Tagesansicht. Ein Termin vor Ort oder ein Telefonat ohne den Rechner erscheint hier nicht. Die Mikrofonzeit zählt jede Anwendung, auch für Diktate, Aufnahmen und Geräuschfilter.',
      en: 'A call is the time in which a meeting app or a browser used the microphone. Gaps of a few minutes belong to the same call, as in the day view. A meeting in person or a phone call without the computer does not show up here. The microphone time counts every app, also for dictation, recordings and noise filters.',
    },
    {
      de: 'Der Anteil bezieht sich auf die Arbeitszeit: die Minuten, in denen du aktiv oder in einem Call warst. Meetingfrei ist ein Tag mit Aktivität und ohne Call.',
      en: 'The share refers to the working time: the minutes in which you were active or in a call. A meeting-free day is a day with activity and without a call.',
    },
    {
      de: 'Kommunikations-Apps sind Teams, Zoom, Slack, Outlook und ähnliche im Vordergrund, also Lesen und Schreiben auch ohne Call. Der längste meetingfreie Block ist die längste Strecke zwischen erster und letzter Aktivität ohne Call und ohne Pause ab 15 Minuten.',
      en: 'Communication apps are Teams, Zoom, Slack, Outlook and the like in the foreground, so reading and writing also without a call. The longest meeting-free block is the longest stretch between the first and the last activity without a call and without a break of 15 minutes or more.',
    },
  ],
  hasData: ({ totals, days }) => totals.meetings > 0 || days.some((day) => day.appCategoryMs.communication > 0),
  build: (context) => [
    keyFigures(context),
    context.current.totals.meetingMs === 0 &&
      note(
        t({
          de: 'Im Zeitraum lief kein Mikrofon. Ist die Mikrofon-Erkennung in den Einstellungen aus, bleiben die Diagramme zu Calls leer.',
          en: 'No microphone was running in this period. If microphone detection is off in the settings, the call charts stay empty.',
        }),
      ),
    perDayCard(context),
    grid(byHourCard(context), communicationCard(context)),
    meetingFreeCard(context),
  ],
};

function keyFigures(context: DashboardContext): HTMLElement {
  const ofActiveDays = ofDaysText(context.current.shown.filter(isActiveDay).length);
  return context.kpiRow(
    {
      label: t({ de: 'Zeit in Calls', en: 'Time in calls' }),
      value: ({ totals }) => totals.callMs,
      format: duration,
    },
    {
      label: t({ de: 'Anteil an der Arbeitszeit', en: 'Share of working time' }),
      value: ({ totals }) => ratio(totals.callMs, totals.presentMs),
      format: formatFinePercent,
      compare: 'points',
    },
    { label: 'Calls', value: ({ totals }) => totals.meetings, format: count },
    {
      label: t({ de: 'Ø Dauer', en: 'Avg. length' }),
      value: ({ totals }) => (totals.meetings > 0 ? totals.callMs / totals.meetings : null),
      format: duration,
    },
    {
      label: t({ de: 'Meetingfreie Tage', en: 'Meeting-free days' }),
      value: ({ shown }) => shown.filter((day) => isActiveDay(day) && day.meetings.length === 0).length,
      format: count,
      sub: t({ de: `${ofActiveDays} mit Aktivität`, en: `${ofActiveDays} with activity` }),
    },
  );
}

function perDayCard(context: DashboardContext): HTMLElement {
  const { shown, totals } = context.current;
  const records = shown.map((day) => day.meetingByAppMs);
  const { series, values } = stackOf(records, STACK_LIMIT, appNaming(context));
  const total = duration(totals.meetingMs);
  return chartCard(
    t({ de: 'Calls je Tag', en: 'Calls per day' }),
    t({ de: 'Mikrofonzeit nach Anwendung', en: 'Microphone time by app' }),
    dayChart(context, {
      ariaLabel: t({ de: `Mikrofonzeit je Tag, insgesamt ${total}`, en: `Microphone time per day, ${total} in total` }),
      unit: 'ms',
      series: series.length > 0 ? series : [microphoneSeries()],
      values,
      footnotes: ({ meetings: { length } }) => {
        const calls = length === 1 ? { de: '1 Call', en: '1 call' } : { de: `${length} Calls`, en: `${length} calls` };
        return length > 0 ? [t(calls)] : [];
      },
    }),
  );
}

function microphoneSeries(): ChartSeries {
  return { label: t({ de: 'Mikrofon', en: 'Microphone' }), colour: 'var(--mic)' };
}

function byHourCard(context: DashboardContext): HTMLElement {
  return chartCard(
    t({ de: 'Calls nach Tageszeit', en: 'Calls by time of day' }),
    t({ de: 'Summe der Mikrofonzeit je Stunde im Zeitraum', en: 'Total microphone time per hour in the period' }),
    hourChart(context, {
      ariaLabel: t({ de: 'Mikrofonzeit nach Stunde des Tages', en: 'Microphone time by hour of the day' }),
      unit: 'ms',
      series: microphoneSeries(),
      values: sumHours(context.current.shown, (day) => day.meetingByHour),
    }),
  );
}

function communicationCard(context: DashboardContext): HTMLElement {
  return chartCard(
    t({ de: 'Kommunikations-Apps und Calls', en: 'Communication apps and calls' }),
    t({
      de: 'Vordergrundzeit in Kommunikations-Apps neben der Mikrofonzeit',
      en: 'Foreground time in communication apps next to the microphone time',
    }),
    dayChart(context, {
      ariaLabel: t({
        de: 'Zeit in Kommunikations-Apps und Mikrofonzeit je Tag',
        en: 'Time in communication apps and microphone time per day',
      }),
      unit: 'ms',
      mode: 'grouped',
      series: [
        { label: t({ de: 'Kommunikations-Apps', en: 'Communication apps' }), colour: 'var(--w8)' },
        microphoneSeries(),
      ],
      values: context.current.shown.map((day) => [day.appCategoryMs.communication, day.meetingMs]),
      height: 190,
    }),
  );
}

function meetingFreeCard(context: DashboardContext): HTMLElement {
  return chartCard(
    t({ de: 'Längster meetingfreier Block je Tag', en: 'Longest meeting-free block per day' }),
    t({
      de: 'Die längste Strecke ohne Call und ohne Pause ab 15 Minuten',
      en: 'The longest stretch without a call and without a break of 15 minutes or more',
    }),
    dayChart(context, {
      ariaLabel: t({ de: 'Längster Block ohne Call je Tag', en: 'Longest block without a call per day' }),
      unit: 'ms',
      series: [{ label: t({ de: 'ohne Call am Stück', en: 'without a call in a row' }), colour: 'var(--w4)' }],
      values: context.current.shown.map((day) => [longestMeetingFreeMs(day)]),
      height: 180,
    }),
  );
}
