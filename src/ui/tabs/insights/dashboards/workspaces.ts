import {
  type ContextRow,
  contextKindLabel,
  contextRows,
  contextsOfDay,
  foldContextKinds,
  WORKSPACE_STACK_TAIL,
} from '../../../../shared/analytics/aggregate/contextRows.js';
import { dayCount, formatDayShort } from '../../../../shared/analytics/aggregate/dayKeys.js';
import { formatFinePercent } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { otherLabel } from '../../../../shared/analytics/aggregate/stacks.js';
import { groupByWeek } from '../../../../shared/analytics/aggregate/totals.js';
import { amountOf, ratio, sum, sumBy, sumRecords } from '../../../../shared/analytics/amounts.js';
import type { Amounts } from '../../../../shared/analytics/dayAnalytics.js';
import { remembered } from '../../../../shared/attribution/remembered.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import { t } from '../../../../shared/i18n/texts.js';
import { chartCard } from '../charts/chartCard.js';
import { columnChart } from '../charts/columnChart.js';
import { dataTable, numberColumn } from '../charts/dataTable.js';
import {
  colouredName,
  contextNaming,
  count,
  daysText,
  decimal,
  duration,
  minutesToMs,
  note,
  stackOf,
} from './blocks.js';
import type { Dashboard, DashboardContext } from './dashboardContext.js';
import type { PeriodView } from './periodView.js';
import { dayChart } from './timeCharts.js';

const STACK_LIMIT = 8;
const TABLE_LIMIT = 25;
const WEEKLY_FROM_DAYS = 21;

/** A workspace with less time in the period was only looked at. */
const COUNTED_WORKSPACE_MINUTES = 30;
const PRESENT_DAY_MINUTES = 5;

export const workspaces: Dashboard = {
  id: 'arbeitsbereiche',
  title: { de: 'Arbeitsbereiche', en: 'Workspaces' },
  question: {
    de: 'Wofür ist meine Zeit draufgegangen, und wie oft habe ich gewechselt?',
    en: 'Where did my time go, and how often did I switch?',
  },
  method: [
    {
      de: 'Grundlage ist die Arbeitszeit: die Minuten, in denen du aktiv oder in einem Call warst. Jede Minute wird auf die Kontexte verteilt, auf die in ihr etwas hinweist – Fenstertitel, geänderte Dateien, Commits, Agent-Sitzungen, Calls –, gewichtet wie im Buchungsvorschlag der Tagesansicht. Minuten ohne Hinweis stehen unter „ohne Zuordnung“.',
      en: 'The basis is the working time: the minutes in which you were active or in a call. Each minute is split among the contexts that something in it points to – window titles, changed files, commits, agent sessions, calls – weighted as in the booking proposal of the day view. Minutes without a hint stand under “Unassigned”.',
    },
    {
      de: 'Ein Arbeitsbereich ist ein Repository oder ein Ordner, kein Projekt in Orvane. An einem Tag zählt er ab fünf Minuten. Commits und Dateiänderungen gehören zu ihrem Repository oder Ordner, Agent-Stunden zum Arbeitsordner der Sitzung; zwei Agenten parallel ergeben in einer Stunde zwei Agent-Stunden.',
      en: 'A workspace is a repository or a folder, not a project in Orvane. It counts on a day from five minutes on. Commits and file changes go to their repository or folder, agent hours to the working folder of the session; two agents in parallel make two agent hours in one hour.',
    },
    {
      de: 'Jeder Call ist ein eigener Kontext. Die Diagramme fassen deshalb alle Calls, alle Mail-Kontexte und alle Anwendungen ohne Arbeitsbereich zu je einer Gruppe zusammen; die Tabelle nennt sie einzeln.',
      en: 'Every call is a context of its own. So the charts combine all calls, all mail contexts and all apps without a workspace into one group each; the table lists them one by one.',
    },
    {
      de: 'Ein Arbeitsbereichswechsel zählt, wenn ein anderer Kontext mindestens drei Minuten führt. Die Farben sind die der Tagesansicht, solange nicht zwei Arbeitsbereiche dieselbe Farbe wollen.',
      en: 'A workspace switch counts when another context leads for at least three minutes. The colours are those of the day view as long as two workspaces do not want the same colour.',
    },
  ],
  build(context) {
    const rowsOf = remembered(({ range, days }: PeriodView) => contextRows(range, days));
    const { fromDayKey, toDayKey } = context.current.range;
    return [
      keyFigures(context, rowsOf),
      dailyCard(context),
      dayCount(fromDayKey, toDayKey) >= WEEKLY_FROM_DAYS && weeklyCard(context),
      tableCard(context, rowsOf(context.current)),
      switchesCard(context),
    ];
  },
};

function keyFigures(context: DashboardContext, rowsOf: (view: PeriodView) => readonly ContextRow[]): HTMLElement {
  const ofKind = (view: PeriodView, kind: ContextRow['kind']) => rowsOf(view).filter((row) => row.kind === kind);
  const [unassigned] = ofKind(context.current, 'unklar');
  return context.kpiRow(
    {
      label: t({ de: 'Arbeitsbereiche', en: 'Workspaces' }),
      value: (view) => ofKind(view, 'workspace').filter(({ minutes }) => minutes >= COUNTED_WORKSPACE_MINUTES).length,
      format: count,
      hint: t({
        de: 'Arbeitsbereiche mit mindestens 30 Minuten im Zeitraum',
        en: 'Workspaces with at least 30 minutes in the period',
      }),
    },
    {
      label: t({ de: 'Größter Arbeitsbereich', en: 'Largest workspace' }),
      value: (view) => ofKind(view, 'workspace')[0]?.share ?? 0,
      format: formatFinePercent,
      compare: 'points',
      sub: ofKind(context.current, 'workspace').find(({ minutes }) => minutes > 0)?.label,
      hint: t({
        de: 'Anteil des Arbeitsbereichs mit der meisten Zeit an der Arbeitszeit',
        en: 'Share of the working time of the workspace with the most time',
      }),
    },
    {
      label: t({ de: 'In Calls', en: 'In calls' }),
      value: (view) => sumBy(ofKind(view, 'meeting'), ({ share }) => share),
      format: formatFinePercent,
      compare: 'points',
      hint: t({
        de: 'Arbeitszeit, die den Calls selbst zugeordnet ist',
        en: 'Working time assigned to the calls themselves',
      }),
    },
    {
      label: t({ de: 'Ohne Zuordnung', en: 'Unassigned' }),
      value: (view) => ofKind(view, 'unklar')[0]?.share ?? 0,
      format: formatFinePercent,
      compare: 'points',
      sub: unassigned && duration(unassigned.minutes * MINUTE_MS),
    },
    { label: t({ de: 'Ø Wechsel je Tag', en: 'Avg. switches per day' }), value: switchesPerDay, format: decimal },
  );
}

function switchesPerDay({ shown }: PeriodView): number {
  const switches = shown.filter((day) => day.presentMinutes >= PRESENT_DAY_MINUTES).map((day) => day.contextSwitches);
  return ratio(sum(switches), switches.length);
}

/** One column per entry of `minutes`. */
function workspaceStack(context: DashboardContext, minutes: readonly Amounts[]) {
  const records = minutes.map((record) => minutesToMs(foldContextKinds(record, context.current.range.contexts)));
  return stackOf(records, STACK_LIMIT, contextNaming(context), WORKSPACE_STACK_TAIL);
}

function dailyCard(context: DashboardContext): HTMLElement {
  const minutes = context.current.shown.map((day) => day.contextMinutes);
  const { plan, series, values } = workspaceStack(context, minutes);
  return chartCard(
    t({ de: 'Zeit je Arbeitsbereich und Tag', en: 'Time per workspace and day' }),
    t({
      de: `Die ${STACK_LIMIT} größten Arbeitsbereiche, der Rest unter „Weitere“; Calls, Mail und Anwendungen als Gruppen`,
      en: `The ${STACK_LIMIT} largest workspaces, the rest under “Other”; calls, mail and apps as groups`,
    }),
    dayChart(context, {
      ariaLabel: t({
        de: `Arbeitszeit je Tag nach Arbeitsbereich, ${series.length} Gruppen`,
        en: `Working time per day by workspace, ${series.length} groups`,
      }),
      unit: 'ms',
      series,
      values,
      height: 240,
      footnotes: (day) => {
        const names = plan.rest
          .filter((key) => amountOf(day.contextMinutes, key) >= 1)
          .map((key) => context.label(key));
        return names.length > 0 ? [`${otherLabel()}: ${names.join(', ')}`] : [];
      },
    }),
  );
}

function weeklyCard(context: DashboardContext): HTMLElement {
  const weeks = groupByWeek(context.current.shown);
  const minutes = weeks.map(({ days }) => sumRecords(days, (day) => day.contextMinutes));
  const { series, values } = workspaceStack(context, minutes);
  const categories = weeks.map(({ label, mondayKey, days }) => {
    const monday = formatDayShort(mondayKey);
    const title = t({
      de: `${label} (ab ${monday}, ${daysText(days.length)} im Zeitraum)`,
      en: `${label} (from ${monday}, ${daysText(days.length)} in the period)`,
    });
    return { label, sublabel: monday, title };
  });
  return chartCard(
    t({ de: 'Zeit je Arbeitsbereich und Woche', en: 'Time per workspace and week' }),
    t({
      de: 'Kalenderwochen nach ISO; angeschnittene Wochen am Rand sind kürzer',
      en: 'ISO calendar weeks; weeks cut off at the edges are shorter',
    }),
    columnChart(context.surface, {
      ariaLabel: t({
        de: 'Arbeitszeit je Kalenderwoche nach Arbeitsbereich',
        en: 'Working time per calendar week by workspace',
      }),
      unit: 'ms',
      categories,
      series,
      values,
      format: duration,
      height: 240,
    }),
  );
}

function tableCard({ colours }: DashboardContext, rows: readonly ContextRow[]): HTMLElement {
  const columns = [
    { label: t({ de: 'Kontext', en: 'Context' }) },
    { label: t({ de: 'Art', en: 'Kind' }) },
    numberColumn(t({ de: 'Zeit', en: 'Time' })),
    numberColumn(t({ de: 'Anteil', en: 'Share' })),
    numberColumn(t({ de: 'Tage', en: 'Days' })),
    numberColumn('Commits'),
    numberColumn(t({ de: 'Dateiänd.', en: 'File chg.' })),
    numberColumn(t({ de: 'Agent-Std.', en: 'Agent hrs' })),
  ];
  const cells = (row: ContextRow) => [
    colouredName(row.label, colours.context(row.key)),
    contextKindLabel(row.kind),
    duration(row.minutes * MINUTE_MS),
    formatFinePercent(row.share),
    count(row.days),
    row.commits > 0 ? count(row.commits) : '–',
    row.fileChanges > 0 ? count(row.fileChanges) : '–',
    row.agentMs > 0 ? duration(row.agentMs) : '–',
  ];
  return chartCard(
    t({ de: 'Alle Kontexte', en: 'All contexts' }),
    t({
      de: 'Arbeitsbereiche, Calls, Mail und Anwendungen, nach Zeit sortiert',
      en: 'Workspaces, calls, mail and apps, sorted by time',
    }),
    rows.length === 0
      ? note(t({ de: 'Keine Kontexte im Zeitraum.', en: 'No contexts in this period.' }))
      : dataTable(columns, rows.slice(0, TABLE_LIMIT).map(cells)),
    rows.length > TABLE_LIMIT &&
      note(
        t({
          de: `Die ${TABLE_LIMIT} größten von ${rows.length} Kontexten.`,
          en: `The ${TABLE_LIMIT} largest of ${rows.length} contexts.`,
        }),
      ),
  );
}

function switchesCard(context: DashboardContext): HTMLElement {
  const { shown } = context.current;
  const total = sumBy(shown, (day) => day.contextSwitches);
  const average = decimal(switchesPerDay(context.current));
  return chartCard(
    t({ de: 'Arbeitsbereichswechsel je Tag', en: 'Workspace switches per day' }),
    t({
      de: `Wechsel des führenden Kontexts; im Schnitt ${average} je Tag`,
      en: `Changes of the leading context; ${average} per day on average`,
    }),
    dayChart(context, {
      ariaLabel: t({
        de: `Arbeitsbereichswechsel je Tag, insgesamt ${total}`,
        en: `Workspace switches per day, ${total} in total`,
      }),
      unit: 'count',
      series: [{ label: t({ de: 'Wechsel', en: 'Switches' }), colour: 'var(--accent)' }],
      values: shown.map((day) => [day.contextSwitches]),
      height: 170,
      footnotes: (day) => {
        const contexts = contextsOfDay(day);
        return [
          t({
            de: `${contexts} ${contexts === 1 ? 'Kontext' : 'Kontexte'} mit mindestens fünf Minuten`,
            en: `${contexts} ${contexts === 1 ? 'context' : 'contexts'} with at least five minutes`,
          }),
        ];
      },
    }),
  );
}
