import { formatFinePercent } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { FOCUS_BUCKETS, focusHistogram } from '../../../../shared/analytics/aggregate/focusHistogram.js';
import { perHour, spanMs, sumHours } from '../../../../shared/analytics/aggregate/totals.js';
import { maxBy, ratio, sum, sumBy } from '../../../../shared/analytics/amounts.js';
import type { Span } from '../../../../shared/attribution/spans.js';
import { HOUR_MS } from '../../../../shared/base/time.js';
import { formatCounted } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { chartCard } from '../charts/chartCard.js';
import { columnChart } from '../charts/columnChart.js';
import { count, decimal, duration, grid } from './blocks.js';
import type { Dashboard, DashboardContext } from './dashboardContext.js';
import { dayChart, hourChart } from './timeCharts.js';

export const focus: Dashboard = {
  id: 'fokus',
  title: { de: 'Fokus & Unterbrechungen', en: 'Focus & interruptions' },
  question: {
    de: 'Wie lange kann ich am Stück an einer Sache arbeiten, und wann werde ich unterbrochen?',
    en: 'How long can I work on one thing in a row, and when do I get interrupted?',
  },
  method: [
    {
      de: 'Ein Fokusblock ist eine Strecke von mindestens 25 Minuten, in der durchgehend ein Kontext führt; Lücken von bis zu zwei Minuten beenden ihn nicht. Ein Arbeitsbereichswechsel zählt, wenn ein anderer Kontext mindestens drei Minuten führt.',
      en: 'A focus block is a stretch of at least 25 minutes in which one context leads throughout; gaps of up to two minutes do not end it. A workspace switch counts when another context leads for at least three minutes.',
    },
    {
      de: 'App-Wechsel sind Wechsel der Anwendung im Vordergrund zwischen zwei Fenstern, die weniger als zwei Minuten auseinanderliegen: das Hin und Her, nicht der erste Klick am Morgen. Gezählt wird je Stunde Vordergrundzeit, damit eine kurze Stunde nicht ruhiger aussieht, als sie war.',
      en: 'App switches are changes of the app in the foreground between two windows less than two minutes apart: jumping back and forth, not the first click in the morning. They are counted per hour of foreground time, so that a short hour does not look calmer than it was.',
    },
    {
      de: 'Grenzen: Parallel laufende Agenten sind keine Wechsel, es zählt nur, was du im Vordergrund hattest. Wo sich die Abtastung der Fenster geändert hat, etwa in der Testphase, sind die App-Wechsel der Tage davor und danach nur bedingt vergleichbar.',
      en: 'Limits: agents running in parallel are no switches, only what you had in the foreground counts. Where the sampling of the windows has changed, as in the test phase, the app switches of the days before and after are only partly comparable.',
    },
  ],
  build: (context) => [
    keyFigures(context),
    perDayCard(context),
    grid(interruptionsCard(context), histogramCard(context)),
  ],
};

function keyFigures(context: DashboardContext): HTMLElement {
  return context.kpiRow(
    {
      label: t({ de: 'Fokusblöcke', en: 'Focus blocks' }),
      value: ({ totals }) => totals.focusBlocks,
      format: count,
      sub: duration(context.current.totals.focusMs),
    },
    {
      label: t({ de: 'Fokusanteil', en: 'Focus share' }),
      value: ({ totals }) => ratio(totals.focusMs, totals.presentMs),
      format: formatFinePercent,
      compare: 'points',
      hint: t({
        de: 'Zeit in Fokusblöcken an der Arbeitszeit',
        en: 'Time in focus blocks as a share of the working time',
      }),
    },
    {
      label: t({ de: 'Längster Fokusblock', en: 'Longest focus block' }),
      value: ({ totals }) => totals.longestFocusMs,
      format: duration,
    },
    {
      label: t({ de: 'Arbeitsbereichswechsel je Std.', en: 'Workspace switches per hr' }),
      value: ({ totals }) => perHour(totals.contextSwitches, totals.userActiveMs),
      format: decimal,
      hint: t({ de: 'je Stunde aktiver Zeit', en: 'per hour of active time' }),
    },
    {
      label: t({ de: 'App-Wechsel je Std.', en: 'App switches per hr' }),
      value: ({ totals }) => perHour(totals.appSwitches, totals.foregroundMs),
      format: decimal,
      hint: t({ de: 'je Stunde Vordergrundzeit', en: 'per hour of foreground time' }),
    },
  );
}

function perDayCard(context: DashboardContext): HTMLElement {
  const { shown, totals } = context.current;
  const total = duration(totals.focusMs);
  return chartCard(
    t({ de: 'Fokuszeit je Tag', en: 'Focus time per day' }),
    t({
      de: 'Zeit in Blöcken von mindestens 25 Minuten an einem Kontext',
      en: 'Time in blocks of at least 25 minutes on one context',
    }),
    dayChart(context, {
      ariaLabel: t({ de: `Fokuszeit je Tag, insgesamt ${total}`, en: `Focus time per day, ${total} in total` }),
      unit: 'ms',
      series: [{ label: t({ de: 'Fokuszeit', en: 'Focus time' }), colour: 'var(--w4)' }],
      values: shown.map((day) => [sumBy(day.focusBlocks, spanMs)]),
      footnotes: ({ focusBlocks, contextSwitches }) => [
        longestBlockText(focusBlocks),
        t({
          de: `${contextSwitches} Arbeitsbereichswechsel`,
          en: `${contextSwitches} workspace ${contextSwitches === 1 ? 'switch' : 'switches'}`,
        }),
      ],
    }),
  );
}

function longestBlockText(focusBlocks: readonly Span[]): string {
  const blocks = blocksText(focusBlocks.length);
  if (focusBlocks.length === 0) return blocks;
  const longest = duration(maxBy(focusBlocks, spanMs));
  return t({
    de: `${blocks}, der längste ${longest}`,
    en: focusBlocks.length === 1 ? `${blocks} of ${longest}` : `${blocks}, the longest ${longest}`,
  });
}

function blocksText(blocks: number): string {
  return blocks === 1 ? t({ de: '1 Block', en: '1 block' }) : t({ de: `${blocks} Blöcke`, en: `${blocks} blocks` });
}

function interruptionsCard(context: DashboardContext): HTMLElement {
  const switches = sumHours(context.current.shown, (day) => day.appSwitchesByHour);
  const foreground = sumHours(context.current.shown, (day) => day.foregroundByHour);
  return chartCard(
    t({ de: 'Wann wirst du unterbrochen?', en: 'When do you get interrupted?' }),
    t({
      de: 'App-Wechsel je Stunde Vordergrundzeit, nach Tageszeit',
      en: 'App switches per hour of foreground time, by time of day',
    }),
    hourChart(context, {
      ariaLabel: t({
        de: 'App-Wechsel je Stunde Vordergrundzeit nach Stunde des Tages',
        en: 'App switches per hour of foreground time by hour of the day',
      }),
      unit: 'rate',
      series: { label: t({ de: 'Wechsel je Stunde', en: 'Switches per hour' }), colour: 'var(--w7)' },
      values: foreground.map((ms, hour) => perHour(switches[hour] ?? 0, ms)),
      footnotes: (hour) => rateNotes(switches[hour] ?? 0, foreground[hour] ?? 0),
    }),
  );
}

function rateNotes(switches: number, ms: number): string[] {
  const basis = t({
    de: `${count(switches)} Wechsel in ${duration(ms)} Vordergrundzeit`,
    en: `${formatCounted(switches, 'switch', 'switches')} in ${duration(ms)} of foreground time`,
  });
  const warning = t({
    de: 'Wenig Zeit in dieser Stunde – der Wert schwankt stark.',
    en: 'Little time in this hour – the value varies a lot.',
  });
  return ms < HOUR_MS ? [basis, warning] : [basis];
}

function histogramCard({ current, surface }: DashboardContext): HTMLElement {
  const counts = focusHistogram(current.shown);
  const blocks = blocksText(sum(counts));
  return chartCard(
    t({ de: 'Wie lang sind deine Fokusblöcke?', en: 'How long are your focus blocks?' }),
    t({ de: 'Anzahl der Blöcke nach Länge', en: 'Number of blocks by length' }),
    columnChart(surface, {
      ariaLabel: t({ de: `Verteilung der Fokusblöcke nach Länge, ${blocks}`, en: `Focus blocks by length, ${blocks}` }),
      unit: 'count',
      categories: FOCUS_BUCKETS.map(({ label }) => ({ label: t(label), title: t(label) })),
      series: [{ label: t({ de: 'Blöcke', en: 'Blocks' }), colour: 'var(--w4)' }],
      values: counts.map((value) => [value]),
      format: count,
      height: 190,
      labelWidth: 60,
      table: false,
    }),
  );
}
