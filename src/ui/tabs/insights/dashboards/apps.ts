import { APP_CATEGORIES } from '../../../../shared/analytics/aggregate/appCategories.js';
import { formatFinePercent } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { perHour } from '../../../../shared/analytics/aggregate/totals.js';
import { amountOf, maxBy, ratio, sumRecords } from '../../../../shared/analytics/amounts.js';
import type { Amounts } from '../../../../shared/analytics/dayAnalytics.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import { t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import { chartCard } from '../charts/chartCard.js';
import { rankingBars, sparkline } from '../charts/rankingBars.js';
import { appNaming, colouredName, count, decimal, duration, grid, rankedItems, totalOf, twoLines } from './blocks.js';
import { CATEGORY_COLOURS } from './colourBook.js';
import type { Dashboard, DashboardContext } from './dashboardContext.js';
import type { PeriodView } from './periodView.js';
import { dayChart } from './timeCharts.js';

const TOP_APPS = 15;

export const apps: Dashboard = {
  id: 'anwendungen',
  title: { de: 'Anwendungen', en: 'Apps' },
  question: { de: 'In welchen Programmen verbringe ich meine Zeit?', en: 'Which programs do I spend my time in?' },
  method: [
    {
      de: 'Es zählt die Zeit, in der eine Anwendung im Vordergrund war, nach ihrem Prozessnamen. Fenster, die du in den Einstellungen schwärzen lässt, stehen unter „geschwärzt“.',
      en: 'What counts is the time in which an app had the foreground, by its process name. Windows that you have redacted in the settings are listed as “redacted”.',
    },
    {
      de: 'Die Gruppen sind eine feste Liste bekannter Programme; was in keiner steht, zählt unter „Sonstige“. Ein Browser zählt immer als „Browser“, auch wenn darin Teams oder ein Ticket offen war.',
      en: 'The groups are a fixed list of known programs; whatever is in none counts under “Other”. A browser always counts as “Browser”, even when Teams or a ticket was open in it.',
    },
    {
      de: 'Der längste Lauf ist die längste Strecke ohne Wechsel der Anwendung im Vordergrund.',
      en: 'The longest run is the longest stretch without a change of the app in the foreground.',
    },
  ],
  build: (context) => [keyFigures(context), perDayCard(context), grid(topAppsCard(context), groupsCard(context))],
};

function appTimes({ days }: PeriodView): Amounts {
  return sumRecords(days, (day) => day.appMs);
}

function keyFigures(context: DashboardContext): HTMLElement {
  return context.kpiRow(
    {
      label: t({ de: 'Vordergrundzeit', en: 'Foreground time' }),
      value: ({ totals }) => totals.foregroundMs,
      format: duration,
    },
    {
      label: t({ de: 'Anwendungen', en: 'Apps' }),
      value: (view) => Object.values(appTimes(view)).filter((ms) => ms >= MINUTE_MS).length,
      format: count,
      hint: t({ de: 'mit mindestens einer Minute im Vordergrund', en: 'with at least one minute in the foreground' }),
    },
    {
      label: t({ de: 'Längster Lauf', en: 'Longest run' }),
      value: ({ days }) => maxBy(days, (day) => day.longestAppRunMs),
      format: duration,
      hint: t({
        de: 'die längste Strecke in einer Anwendung ohne Wechsel',
        en: 'the longest stretch in one app without switching',
      }),
    },
    {
      label: t({ de: 'App-Wechsel je Std.', en: 'App switches per hr' }),
      value: ({ totals }) => perHour(totals.appSwitches, totals.foregroundMs),
      format: decimal,
    },
  );
}

function perDayCard(context: DashboardContext): HTMLElement {
  return chartCard(
    t({ de: 'Gruppen je Tag', en: 'Groups per day' }),
    t({ de: 'Vordergrundzeit nach Art der Anwendung', en: 'Foreground time by kind of app' }),
    dayChart(context, {
      ariaLabel: t({
        de: 'Vordergrundzeit je Tag nach Gruppe der Anwendung',
        en: 'Foreground time per day by app group',
      }),
      unit: 'ms',
      series: APP_CATEGORIES.map(({ key, label }) => ({ label: t(label), colour: CATEGORY_COLOURS[key] })),
      values: context.current.shown.map((day) => APP_CATEGORIES.map(({ key }) => day.appCategoryMs[key])),
      height: 230,
    }),
  );
}

function topAppsCard(context: DashboardContext): HTMLElement {
  const times = appTimes(context.current);
  const items = rankedItems(times, appNaming(context))
    .slice(0, TOP_APPS)
    .map((item) => {
      const trend = context.current.shown.map((day) => amountOf(day.appMs, item.key));
      const name = t({ de: `Verlauf von ${item.label} je Tag`, en: `Trend of ${item.label} per day` });
      return { ...item, extra: sparkline(trend, item.colour, name) };
    });
  return chartCard(
    t({ de: `Top ${TOP_APPS} Anwendungen`, en: `Top ${TOP_APPS} apps` }),
    t({ de: 'Mit Verlauf über die Tage des Zeitraums', en: 'With the trend over the days of the period' }),
    rankingBars(items, {
      ariaLabel: t({ de: 'Anwendungen nach Vordergrundzeit', en: 'Apps by foreground time' }),
      format: duration,
      total: totalOf(times),
    }),
  );
}

function groupsCard({ current }: DashboardContext): HTMLElement {
  const times = sumRecords(current.days, (day) => day.appCategoryMs);
  const entries = APP_CATEGORIES.flatMap(({ key, label, explanation }) => {
    const ms = amountOf(times, key);
    const figures = `${duration(ms)} · ${formatFinePercent(ratio(ms, totalOf(times)))}`;
    return [
      append(el('dt'), colouredName(t(label), CATEGORY_COLOURS[key])),
      append(el('dd'), twoLines(figures, t(explanation))),
    ];
  });
  return chartCard(
    t({ de: 'Gruppen', en: 'Groups' }),
    t({ de: 'Was in welcher Gruppe landet', en: 'What ends up in which group' }),
    append(el('dl', 'ins-groups'), ...entries),
  );
}
