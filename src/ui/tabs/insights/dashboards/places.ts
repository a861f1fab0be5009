import { formatFinePercent } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { isActiveDay } from '../../../../shared/analytics/aggregate/totals.js';
import { amountOf, rankRecord, ratio, sumRecords } from '../../../../shared/analytics/amounts.js';
import type { Amounts, DayAnalytics } from '../../../../shared/analytics/dayAnalytics.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import { type BilingualText, t } from '../../../../shared/i18n/texts.js';
import { wifiColour, wifiLabel } from '../../../shared/wifi.js';
import { chartCard } from '../charts/chartCard.js';
import { rankingBars } from '../charts/rankingBars.js';
import { count, duration, emptyState, type Naming, rankedItems, stackOf, totalOf } from './blocks.js';
import type { Dashboard, DashboardContext, KpiSpec } from './dashboardContext.js';
import type { PeriodView } from './periodView.js';
import { dayChart } from './timeCharts.js';

/** A network with less active time in the period is no place. */
const PLACE_MIN_MS = 15 * MINUTE_MS;

/** From this share of the time on, a period or a day was mainly spent in one place. */
const DOMINANT_SHARE = 0.5;

const STACK_LIMIT = 6;

const NETWORKS: Naming = { label: wifiLabel, colour: wifiColour };
const BY_NETWORK: BilingualText = { de: 'Aktive Zeit nach WLAN', en: 'Active time by Wi-Fi' };

export const placesDashboard: Dashboard = {
  id: 'orte',
  title: { de: 'Orte (WLAN)', en: 'Places (Wi-Fi)' },
  question: {
    de: 'Wo habe ich gearbeitet – im Büro, zu Hause, unterwegs?',
    en: 'Where did I work – at the office, at home, on the road?',
  },
  method: [
    {
      de: 'Als Ort gilt das WLAN, mit dem der Rechner verbunden war; ist keine Verbindung aufgezeichnet, das stärkste benannte Netz der letzten Suche höchstens 15 Minuten davor. Es zählt nur aktive Zeit. Am Netzwerkkabel oder ohne WLAN-Aufzeichnung hat sie keinen Ort.',
      en: 'The place is the Wi-Fi that the computer was connected to; where no connection is recorded, the strongest named network of the last scan at most 15 minutes before. Only active time counts. Over a network cable or without Wi-Fi recording it has no place.',
    },
    {
      de: 'Ein Netz zählt ab 15 Minuten im Zeitraum als Ort. Trägt eines mindestens die Hälfte der Zeit, ist es der Hauptort; „Tage woanders“ sind Tage mit Aktivität, an denen es weniger als die Hälfte hatte.',
      en: 'A network counts as a place from 15 minutes in the period on. One that carries at least half of the time is the main place; “Days elsewhere” are days with activity on which it had less than half.',
    },
    { de: 'Die Netznamen bleiben auf diesem Rechner.', en: 'The network names stay on this computer.' },
  ],
  hasData: hasWifi,
  build: (context) =>
    hasWifi(context.current) ? [keyFigures(context), perDayCard(context), placesCard(context)] : [noPlaces()],
};

function networkTimes({ days }: PeriodView): Amounts {
  return sumRecords(days, (day) => day.wifiActiveMs);
}

function hasWifi(view: PeriodView): boolean {
  return totalOf(networkTimes(view)) > 0;
}

function places(view: PeriodView): Amounts {
  return Object.fromEntries(Object.entries(networkTimes(view)).filter(([, ms]) => ms >= PLACE_MIN_MS));
}

function mainPlace(view: PeriodView): { readonly name: string; readonly share: number } | undefined {
  const times = places(view);
  const [first] = rankRecord(times);
  return first && { name: first[0], share: ratio(first[1], totalOf(times)) };
}

function noPlaces(): HTMLElement {
  return emptyState(
    t({ de: 'Keine Orte im Zeitraum', en: 'No places in this period' }),
    t({
      de: 'Die WLAN-Aufzeichnung ist aus, oder es gab nur ein Netz ohne Namen. Ist die WLAN-Erkennung in den Einstellungen eingeschaltet, steht hier, wo du wie viel gearbeitet hast.',
      en: 'Wi-Fi recording is off, or there was only a network without a name. With Wi-Fi detection turned on in the settings, this is where you see where you worked and how much.',
    }),
  );
}

function keyFigures(context: DashboardContext): HTMLElement {
  const main = mainPlace(context.current);
  return context.kpiRow(
    {
      label: t({ de: 'Orte', en: 'Places' }),
      value: (view) => Object.keys(places(view)).length,
      format: count,
      hint: t({ de: 'Netze mit mindestens 15 Minuten', en: 'Networks with at least 15 minutes' }),
    },
    {
      label: t({ de: 'Hauptort', en: 'Main place' }),
      value: (view) => mainPlace(view)?.share ?? 0,
      format: formatFinePercent,
      compare: 'points',
      sub: main && wifiLabel(main.name),
    },
    main && main.share >= DOMINANT_SHARE && daysElsewhere(main.name),
    {
      label: t({ de: 'Aktive Zeit ohne Ort', en: 'Active time without a place' }),
      value: (view) => Math.max(0, view.totals.userActiveMs - totalOf(networkTimes(view))),
      format: duration,
      hint: t({
        de: 'per Kabel, ohne WLAN oder ohne Aufzeichnung',
        en: 'by cable, without Wi-Fi or without recording',
      }),
    },
  );
}

/** The previous period is measured against the same place, or the two figures would not compare. */
function daysElsewhere(place: string): KpiSpec {
  const isElsewhere = ({ wifiActiveMs }: DayAnalytics) =>
    amountOf(wifiActiveMs, place) < DOMINANT_SHARE * totalOf(wifiActiveMs);
  return {
    label: t({ de: 'Tage woanders', en: 'Days elsewhere' }),
    value: ({ shown }) => shown.filter(isActiveDay).filter(isElsewhere).length,
    format: count,
    sub: t({ de: `nicht hauptsächlich in „${wifiLabel(place)}“`, en: `not mainly in “${wifiLabel(place)}”` }),
  };
}

function perDayCard(context: DashboardContext): HTMLElement {
  const records = context.current.shown.map((day) => day.wifiActiveMs);
  const { series, values } = stackOf(records, STACK_LIMIT, NETWORKS);
  const ariaLabel = t({ de: 'Aktive Zeit je Tag nach WLAN', en: 'Active time per day by Wi-Fi' });
  return chartCard(
    t({ de: 'Orte je Tag', en: 'Places per day' }),
    t(BY_NETWORK),
    dayChart(context, { ariaLabel, unit: 'ms', series, values }),
  );
}

function placesCard({ current }: DashboardContext): HTMLElement {
  const times = places(current);
  return chartCard(
    t({ de: 'Orte im Zeitraum', en: 'Places in this period' }),
    '',
    rankingBars(rankedItems(times, NETWORKS), { ariaLabel: t(BY_NETWORK), format: duration, total: totalOf(times) }),
  );
}
