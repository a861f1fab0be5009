import { formatDayWithWeekday } from '../../../../shared/analytics/aggregate/dayKeys.js';
import type { Days } from '../../../../shared/analytics/aggregate/totals.js';
import { amountOf, maxBy, rankRecord, sumRecords } from '../../../../shared/analytics/amounts.js';
import type { DayAnalytics } from '../../../../shared/analytics/dayAnalytics.js';
import type { FailedDay } from '../../../../shared/analytics/rangeAnalytics.js';
import { formatCounted, formatDayLong, signalLabel } from '../../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { SIGNAL_TYPES } from '../../../../shared/model/signals.js';
import { append, el } from '../../../shared/elements.js';
import { attachTooltip } from '../../../shared/tooltip.js';
import { chartCard } from '../charts/chartCard.js';
import { dataTable, numberColumn } from '../charts/dataTable.js';
import { intensity } from '../charts/heatmap.js';
import { count, duration, note, ofDaysText, totalOf } from './blocks.js';
import { DARK_PAGE } from './colourBook.js';
import type { Dashboard, DashboardContext } from './dashboardContext.js';

const CELL_LEVELS = 4;

const DAY: BilingualText = { de: 'Tag', en: 'Day' };
const PAUSED: BilingualText = { de: 'Pausiert', en: 'Paused' };

export const coverage: Dashboard = {
  id: 'datenbasis',
  title: { de: 'Datenbasis', en: 'Data coverage' },
  question: {
    de: 'Welche Quellen haben an welchem Tag geliefert – kann ich den Zahlen trauen?',
    en: 'Which sources delivered on which day – can I trust the numbers?',
  },
  method: [
    {
      de: 'Die Tabelle zählt die aufgezeichneten Zeilen je Signaltyp und Tag. Eine leere Zelle heißt: Von dieser Quelle kam an dem Tag nichts – weil sie aus war, nichts geschah oder etwas nicht funktioniert hat.',
      en: 'The table counts the recorded rows per signal type and day. An empty cell means that nothing came from this source on that day – because it was off, nothing happened or something did not work.',
    },
    {
      de: 'Aufzeichnungsfehler hat Novlet über sich selbst festgehalten: Eine Quelle fiel aus, ein Zugriff wurde verweigert. Es zählen die ernsten, die noch andauern oder mindestens eine Minute dauerten; kürzere Aussetzer, die von selbst endeten, stehen daneben. „Gekürzt“ heißt, dass der Tag mehr Zeilen hatte, als eine Berechnung liest; seine Zahlen sind eine Untergrenze. Tage, die nicht berechnet werden konnten, fehlen in allen Auswertungen.',
      en: 'Recording errors are what Novlet noted about itself: a source failed, an access was denied. The serious ones count, which are still open or lasted a minute or longer; shorter interruptions that ended by themselves are listed separately. “Truncated” means that the day had more rows than one computation reads; its numbers are a lower bound. Days that could not be computed are missing from all insights.',
    },
    {
      de: 'Pausiert ist die Zeit, in der du die Aufzeichnung angehalten hast. „Rechner an“ und „Gesperrt“ laufen auch dann weiter.',
      en: 'Paused is the time in which you stopped the recording. “Computer on” and “Locked” keep running even then.',
    },
  ],
  build(context) {
    const { days, range } = context.current;
    return [keyFigures(context), sourcesCard(days), range.failedDays.length > 0 && failedDaysCard(range.failedDays)];
  },
};

function keyFigures(context: DashboardContext): HTMLElement {
  const { days: computedDays, trackerBriefErrors } = context.current.totals;
  return context.kpiRow(
    {
      label: t({ de: 'Tage mit Daten', en: 'Days with data' }),
      value: ({ days }) => days.filter((day) => totalOf(day.signalCounts) > 0).length,
      format: count,
      compare: 'none',
      sub: ofDaysText(computedDays + context.current.range.failedDays.length),
    },
    {
      label: t({ de: 'Aufzeichnungsfehler', en: 'Recording errors' }),
      value: ({ totals }) => totals.trackerErrors,
      format: count,
      sub:
        trackerBriefErrors > 0
          ? t({
              de: `und ${formatCounted(trackerBriefErrors, 'kurzer Aussetzer', 'kurze Aussetzer')}`,
              en: `and ${formatCounted(trackerBriefErrors, 'brief interruption', 'brief interruptions')}`,
            })
          : '',
    },
    { label: t(PAUSED), value: ({ totals }) => totals.pausedMs, format: duration },
    { label: t({ de: 'Gesperrt', en: 'Locked' }), value: ({ totals }) => totals.lockedMs, format: duration },
    {
      label: t({ de: 'Gekürzte Tage', en: 'Truncated days' }),
      value: ({ totals }) => totals.truncatedDays,
      format: count,
      compare: 'none',
    },
    {
      label: t({ de: 'Nicht berechnet', en: 'Not computed' }),
      value: ({ range }) => range.failedDays.length,
      format: count,
      compare: 'none',
    },
  );
}

function sourcesCard(days: Days): HTMLElement {
  const recorded = rankRecord(sumRecords(days, (day) => day.signalCounts)).map(([type]) => type);
  // Rows of another version of the program may have a type that this one does not know.
  const types = [...new Set([...SIGNAL_TYPES.filter((type) => recorded.includes(type)), ...recorded])];
  // More of the accent darkens a light sheet and lights a dark one.
  const stronger = t(DARK_PAGE.matches ? { de: 'heller', en: 'lighter' } : { de: 'dunkler', en: 'darker' });
  return chartCard(
    t({ de: 'Quellen je Tag', en: 'Sources per day' }),
    t({
      de: `Aufgezeichnete Zeilen je Signaltyp; je ${stronger}, desto mehr im Vergleich zu den anderen Tagen`,
      en: `Recorded rows per signal type; the ${stronger}, the more compared with the other days`,
    }),
    days.length === 0 ? note(t({ de: 'Keine Tage.', en: 'No days.' })) : matrix(days, types),
    days.length > 0 &&
      types.length === 0 &&
      note(t({ de: 'Im Zeitraum wurde nichts aufgezeichnet.', en: 'Nothing was recorded in this period.' })),
  );
}

function matrix(days: Days, types: readonly string[]): HTMLElement {
  const sources = types.map((type) => ({ type, most: maxBy(days, (day) => amountOf(day.signalCounts, type)) }));
  const heads = [...types.map(signalLabel), t(PAUSED), t({ de: 'Gekürzt', en: 'Truncated' })];
  const table = dataTable(
    [{ label: t(DAY) }, ...heads.map(numberColumn)],
    days.map((day) => [
      formatDayWithWeekday(day.dayKey),
      ...sources.map(({ type, most }) => countCell(day, type, most)),
      day.pausedMs > 0 ? el('td', 'is-warn', duration(day.pausedMs)) : '',
      day.truncated ? el('td', 'is-warn', t({ de: 'ja', en: 'yes' })) : '',
    ]),
  );
  table.classList.add('ins-matrix');
  return table;
}

function countCell(day: DayAnalytics, type: string, most: number): HTMLElement {
  const rows = amountOf(day.signalCounts, type);
  const isError = type === 'tracker.error' && day.trackerErrors > 0;
  const cell = el(
    'td',
    isError ? 'is-error' : `is-level-${intensity(rows, most, CELL_LEVELS)}`,
    rows > 0 ? count(rows) : '',
  );
  attachTooltip(cell, () => ({
    title: signalLabel(type),
    fields: [
      [t(DAY), formatDayWithWeekday(day.dayKey)],
      [t({ de: 'Zeilen', en: 'Rows' }), count(rows)],
    ],
  }));
  return cell;
}

function failedDaysCard(failedDays: readonly FailedDay[]): HTMLElement {
  const entries = failedDays.map(({ dayKey, message }) =>
    append(el('li'), el('strong', '', formatDayLong(dayKey)), el('p', 'hint is-selectable', message)),
  );
  return chartCard(
    t({ de: 'Nicht berechnete Tage', en: 'Days not computed' }),
    '',
    append(el('ul', 'ins-failed'), ...entries),
  );
}
