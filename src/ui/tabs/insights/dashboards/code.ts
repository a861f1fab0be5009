import { sumHours } from '../../../../shared/analytics/aggregate/totals.js';
import { rankRecord, sumRecords } from '../../../../shared/analytics/amounts.js';
import type { Amounts, DayAnalytics } from '../../../../shared/analytics/dayAnalytics.js';
import { formatCounted } from '../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { chartCard } from '../charts/chartCard.js';
import { rankingBars } from '../charts/rankingBars.js';
import { contextNaming, count, grid, note, rankedItems, totalOf } from './blocks.js';
import type { Dashboard, DashboardContext } from './dashboardContext.js';
import type { PeriodView } from './periodView.js';
import { dayChart, hourChart } from './timeCharts.js';

const TOP_CONTEXTS = 10;
const TOP_EXTENSIONS = 12;

const COMMITS = { label: 'Commits', colour: 'var(--w3)' };
const NO_FILE_CHANGES: BilingualText = { de: 'Keine Dateiänderungen.', en: 'No file changes.' };

export const code: Dashboard = {
  id: 'code',
  title: { de: 'Code & Dateien', en: 'Code & files' },
  question: {
    de: 'Wann und woran entsteht Code, und welche Dateien ändern sich?',
    en: 'When and on what is code written, and which files change?',
  },
  method: [
    {
      de: 'Commits und Branchwechsel stammen aus den Reflogs der beobachteten Git-Repositorys, auch auf entfernten Rechnern. Ein Commit zählt in dem Repository, in dem er entstanden ist.',
      en: 'Commits and branch switches come from the reflogs of the watched Git repositories, also on remote machines. A commit counts in the repository it was made in.',
    },
    {
      de: 'Dateiänderungen sind die geänderten Dateien der beobachteten Ordner, nach Endung und nach Kontext. Massenänderungen – eine Installation von Paketen, ein Checkout, ein Build – werden als „Burst“ erkannt und gezählt, gelten hier aber nicht als Arbeit.',
      en: 'File changes are the changed files of the watched folders, by extension and by context. Mass changes – an installation of packages, a checkout, a build – are recognised as a “Burst” and counted, but not treated as work here.',
    },
  ],
  hasData: hasCode,
  build: (context) => [
    keyFigures(context),
    !hasCode(context.current) &&
      note(
        t({
          de: 'Im Zeitraum gab es weder Commits noch Dateiänderungen in beobachteten Ordnern. Welche Ordner und Repositorys beobachtet werden, steht in den Einstellungen.',
          en: 'There were neither commits nor file changes in watched folders in this period. Which folders and repositories are watched is set in the settings.',
        }),
      ),
    grid(perDayCard(context), byHourCard(context)),
    grid(
      byContextCard(context, (day) => day.commitsByContext, {
        title: { de: 'Commits nach Repository', en: 'Commits by repository' },
        empty: { de: 'Keine Commits.', en: 'No commits.' },
      }),
      byExtensionCard(context),
    ),
    byContextCard(context, (day) => day.fileChangesByContext, {
      title: { de: 'Dateiänderungen nach Arbeitsbereich', en: 'File changes by workspace' },
      empty: NO_FILE_CHANGES,
    }),
  ],
};

function hasCode({ totals }: PeriodView): boolean {
  return totals.commits > 0 || totals.fileChanges > 0;
}

function keyFigures(context: DashboardContext): HTMLElement {
  return context.kpiRow(
    { label: 'Commits', value: ({ totals }) => totals.commits, format: count },
    {
      label: t({ de: 'Repositorys mit Commits', en: 'Repositories with commits' }),
      value: ({ days }) => Object.keys(sumRecords(days, (day) => day.commitsByContext)).length,
      format: count,
    },
    {
      label: t({ de: 'Dateiänderungen', en: 'File changes' }),
      value: ({ totals }) => totals.fileChanges,
      format: count,
    },
    {
      label: t({ de: 'Branchwechsel', en: 'Branch switches' }),
      value: ({ totals }) => totals.checkouts,
      format: count,
    },
    {
      label: t({ de: 'In Bursts (nicht gezählt)', en: 'In bursts (not counted)' }),
      value: ({ totals }) => totals.burstChanges,
      format: count,
      compare: 'none',
      hint: t({
        de: 'Dateiänderungen in Massenänderungen wie npm install oder Checkout',
        en: 'File changes in mass changes such as npm install or a checkout',
      }),
    },
  );
}

function perDayCard(context: DashboardContext): HTMLElement {
  const { shown, totals } = context.current;
  return chartCard(
    t({ de: 'Commits je Tag', en: 'Commits per day' }),
    '',
    dayChart(context, {
      ariaLabel: t({
        de: `Commits je Tag, insgesamt ${totals.commits}`,
        en: `Commits per day, ${totals.commits} in total`,
      }),
      unit: 'count',
      series: [COMMITS],
      values: shown.map((day) => [day.commits]),
      height: 190,
      footnotes: ({ fileChanges, checkouts }) => [
        t({
          de: `${formatCounted(fileChanges, 'Dateiänderung', 'Dateiänderungen')}, ${count(checkouts)} Branchwechsel`,
          en: `${formatCounted(fileChanges, 'file change', 'file changes')}, ${formatCounted(checkouts, 'branch switch', 'branch switches')}`,
        }),
      ],
    }),
  );
}

function byHourCard(context: DashboardContext): HTMLElement {
  return chartCard(
    t({ de: 'Commits nach Tageszeit', en: 'Commits by time of day' }),
    '',
    hourChart(context, {
      ariaLabel: t({ de: 'Commits nach Stunde des Tages', en: 'Commits by hour of the day' }),
      unit: 'count',
      series: COMMITS,
      values: sumHours(context.current.shown, (day) => day.commitsByHour),
    }),
  );
}

function byContextCard(
  context: DashboardContext,
  pick: (day: DayAnalytics) => Amounts,
  { title, empty }: { readonly title: BilingualText; readonly empty: BilingualText },
): HTMLElement {
  const counts = sumRecords(context.current.days, pick);
  const items = rankedItems(counts, contextNaming(context)).slice(0, TOP_CONTEXTS);
  const options = { ariaLabel: t(title), format: count, total: totalOf(counts), emptyText: t(empty) };
  return chartCard(t(title), '', rankingBars(items, options));
}

function byExtensionCard({ current }: DashboardContext): HTMLElement {
  const title = t({ de: 'Dateiänderungen nach Endung', en: 'File changes by extension' });
  const items = rankRecord(sumRecords(current.days, (day) => day.fileChangesByExt))
    .slice(0, TOP_EXTENSIONS)
    .map(([extension, value], rank) => ({
      label: extension === '' ? t({ de: '(ohne Endung)', en: '(no extension)' }) : `.${extension}`,
      value,
      colour: rank < 3 ? 'var(--w2)' : 'var(--w0)',
    }));
  return chartCard(
    title,
    t({ de: `Die ${TOP_EXTENSIONS} häufigsten Endungen`, en: `The ${TOP_EXTENSIONS} most frequent extensions` }),
    rankingBars(items, {
      ariaLabel: title,
      format: count,
      total: current.totals.fileChanges,
      emptyText: t(NO_FILE_CHANGES),
    }),
  );
}
