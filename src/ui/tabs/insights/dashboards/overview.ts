import { type ContextRow, contextRows } from '../../../../shared/analytics/aggregate/contextRows.js';
import { formatRangeLabel } from '../../../../shared/analytics/aggregate/dayKeys.js';
import { formatFinePercent } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { summarySentences } from '../../../../shared/analytics/aggregate/summarySentences.js';
import { averagePerActiveDay, callMs, hasAgentData } from '../../../../shared/analytics/aggregate/totals.js';
import { sumBy } from '../../../../shared/analytics/amounts.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { keyedButton } from '../../../shared/focusKeys.js';
import { chartCard } from '../charts/chartCard.js';
import { rankingBars } from '../charts/rankingBars.js';
import { count, daysText, duration, grid, note, ofDaysText } from './blocks.js';
import type { Dashboard, DashboardContext } from './dashboardContext.js';
import { dayChart } from './timeCharts.js';

const TOP_WORKSPACES = 5;

export const overview: Dashboard = {
  id: 'ueberblick',
  title: { de: 'Überblick', en: 'Overview' },
  question: {
    de: 'Wie viel habe ich im Zeitraum gearbeitet, und woran?',
    en: 'How much did I work in this period, and on what?',
  },
  method: [
    {
      de: '„Aktive Zeit“ ist die Zeit mit Eingaben an Tastatur oder Maus, wie die Spur „Aktiv“ der Tagesansicht. „Rechner an“ zählt auch die Zeit, in der der Rechner ohne Eingaben lief.',
      en: '“Active time” is the time with keyboard or mouse input, like the track “Active” of the day view. “Computer on” also counts the time in which the computer ran without input.',
    },
    {
      de: 'Ein Tag zählt ab fünf Minuten aktiver Zeit als Tag mit Aktivität. Der Durchschnitt je Arbeitstag teilt durch diese Tage, nicht durch alle Tage des Zeitraums. Ausgeblendete Wochenenden fehlen im Tagesdiagramm und im Durchschnitt, nicht in den Summen.',
      en: 'A day counts as a day with activity from five minutes of active time on. The average per working day divides by these days, not by all days of the period. Hidden weekends are left out of the daily chart and the average, not out of the totals.',
    },
    {
      de: 'Die Arbeitsbereiche sind die Kontexte der Tagesansicht. Die Arbeitszeit – Minuten mit Eingaben oder einem Call – wird auf die Kontexte verteilt, auf die in der Minute etwas hinweist: Fenstertitel, Dateien, Commits, Agenten. Minuten ohne Hinweis stehen unter „ohne Zuordnung“.',
      en: 'The workspaces are the contexts of the day view. The working time – minutes with input or a call – is split among the contexts that something in the minute points to: window titles, files, commits, agents. Minutes without a hint stand under “Unassigned”.',
    },
    {
      de: 'Die Pfeile vergleichen mit dem gleich langen Zeitraum direkt davor. Ein Zeitraum von höchstens einer Woche wird mit denselben Wochentagen der Vorwoche verglichen, ein Monat mit dem Vormonat.',
      en: 'The arrows compare with the equally long period right before. A period of up to a week is compared with the same weekdays of the week before, a month with the month before.',
    },
  ],
  build(context) {
    const rows = contextRows(context.current.range, context.current.days);
    const top = rows.filter(({ kind, minutes }) => kind === 'workspace' && minutes > 0).slice(0, TOP_WORKSPACES);
    return [
      keyFigures(context),
      activeTimeCard(context),
      grid(topWorkspaces(context, rows, top), summaryCard(context, top)),
    ];
  },
};

function keyFigures(context: DashboardContext): HTMLElement {
  const { totals, days } = context.current;
  return context.kpiRow(
    { label: t({ de: 'Aktive Zeit', en: 'Active time' }), value: (view) => view.totals.userActiveMs, format: duration },
    {
      label: t({ de: 'Ø je Arbeitstag', en: 'Avg. per working day' }),
      value: ({ shown }) => averagePerActiveDay(shown, (day) => day.userActiveMs),
      format: duration,
      hint: t({
        de: 'Durchschnitt über die Tage mit mindestens fünf Minuten Aktivität',
        en: 'Average over the days with at least five minutes of activity',
      }),
    },
    {
      label: t({ de: 'Tage mit Aktivität', en: 'Days with activity' }),
      value: (view) => view.totals.activeDays,
      format: count,
      sub: ofDaysText(totals.days),
    },
    { label: 'Calls', value: (view) => view.totals.meetings, format: count, sub: duration(totals.callMs) },
    {
      label: t({ de: 'Fokusblöcke', en: 'Focus blocks' }),
      value: (view) => view.totals.focusBlocks,
      format: count,
      sub: duration(totals.focusMs),
      hint: t({
        de: 'mindestens 25 Minuten am Stück an einem Kontext',
        en: 'at least 25 minutes in a row on one context',
      }),
    },
    hasAgentData(days) && {
      label: t({ de: 'Agent-Stunden', en: 'Agent hours' }),
      value: (view) => view.totals.agentHoursMs,
      format: duration,
    },
    totals.commits > 0 && { label: 'Commits', value: (view) => view.totals.commits, format: count },
  );
}

function activeTimeCard(context: DashboardContext): HTMLElement {
  const { shown, totals } = context.current;
  const total = duration(totals.userActiveMs);
  return chartCard(
    t({ de: 'Aktive Zeit je Tag', en: 'Active time per day' }),
    t({
      de: 'Kräftig: Eingaben an Tastatur oder Maus. Blass dahinter: Rechner an.',
      en: 'Strong: keyboard or mouse input. Pale behind it: computer on.',
    }),
    dayChart(context, {
      ariaLabel: t({ de: `Aktive Zeit je Tag, insgesamt ${total}`, en: `Active time per day, ${total} in total` }),
      unit: 'ms',
      series: [{ label: t({ de: 'aktiv', en: 'active' }), colour: 'var(--ok)' }],
      values: shown.map((day) => [day.userActiveMs]),
      backdrop: {
        label: t({ de: 'Rechner an', en: 'Computer on' }),
        colour: 'var(--neutral)',
        values: shown.map((day) => day.computerOnMs),
      },
      footnotes: (day) =>
        day.meetings.length > 0
          ? [`${t({ de: 'davon in Calls', en: 'of which in calls' })}: ${duration(callMs(day))}`]
          : [],
    }),
  );
}

function topWorkspaces({ colours }: DashboardContext, rows: readonly ContextRow[], top: readonly ContextRow[]) {
  const items = top.map(({ key, label, minutes, days }) => ({
    label,
    value: minutes * MINUTE_MS,
    colour: colours.context(key),
    sub: daysText(days),
  }));
  const unassigned = rows.find(({ kind, minutes }) => kind === 'unklar' && minutes > 0);
  return chartCard(
    t({ de: 'Top 5 Arbeitsbereiche', en: 'Top 5 workspaces' }),
    t({
      de: 'Anteil an der Arbeitszeit des Zeitraums; Calls, Mail und Anwendungen ohne Arbeitsbereich zählen nicht als Arbeitsbereich',
      en: 'Share of the working time of the period; calls, mail and apps without a workspace do not count as workspaces',
    }),
    rankingBars(items, {
      ariaLabel: t({
        de: 'Die fünf Arbeitsbereiche mit der meisten Zeit',
        en: 'The five workspaces with the most time',
      }),
      format: duration,
      total: sumBy(rows, ({ minutes }) => minutes) * MINUTE_MS,
      emptyText: t({
        de: 'Im Zeitraum wurde keiner Arbeit ein Arbeitsbereich zugeordnet.',
        en: 'No work was assigned to a workspace in this period.',
      }),
    }),
    unassigned && unassignedNote(unassigned),
  );
}

function unassignedNote({ minutes, share }: ContextRow): HTMLElement {
  const label = t({ de: 'Ohne Zuordnung', en: 'Unassigned' });
  return note(`${label}: ${duration(minutes * MINUTE_MS)} (${formatFinePercent(share)}).`);
}

function summaryCard({ current, copy }: DashboardContext, top: readonly ContextRow[]): HTMLElement {
  const title = t({ de: 'Zusammenfassung', en: 'Summary' });
  const sentences = summarySentences(current);
  const lines = [`${title} ${formatRangeLabel(current.range.fromDayKey, current.range.toDayKey)}`, '', ...sentences];
  if (top.length > 0) {
    lines.push('', t({ de: 'Arbeitsbereiche:', en: 'Workspaces:' }));
    lines.push(...top.map(({ label, minutes }) => `- ${label}: ${duration(minutes * MINUTE_MS)}`));
  }

  const status = el('span', 'hint');
  status.role = 'status';
  const button = keyedButton('btn', t({ de: 'Als Text kopieren', en: 'Copy as text' }), 'copy-summary', async () => {
    status.textContent = await copy(lines.join('\n')).then(
      () => t({ de: 'Kopiert', en: 'Copied' }),
      () => t({ de: 'Kopieren hat nicht geklappt', en: 'Copying did not work' }),
    );
  });
  return chartCard(
    title,
    t({ de: 'Zum Beispiel als Wochennotiz', en: 'For example as a weekly note' }),
    el('p', 'ins-summary is-selectable', sentences.join(' ')),
    append(el('div', 'actions'), button, status),
  );
}
