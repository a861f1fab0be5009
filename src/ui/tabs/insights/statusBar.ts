import { dayCount, formatRangeLabel } from '../../../shared/analytics/aggregate/dayKeys.js';
import { isWeekendOnly, previousRange } from '../../../shared/analytics/aggregate/ranges.js';
import { hasAnyData, isComparablePeriod } from '../../../shared/analytics/aggregate/totals.js';
import type { DayRange, RangeAnalytics } from '../../../shared/analytics/rangeAnalytics.js';
import { formatClock } from '../../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../../shared/i18n/texts.js';
import { append, el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { attachHint } from '../../shared/tooltip.js';
import { daysText } from './dashboards/blocks.js';
import type { PeriodState } from './periodLoader.js';
import type { PeriodChoice } from './storedChoices.js';

/** From this many days on the user is told that it takes a while. */
const MANY_DAYS = 30;

export interface StatusBarActions {
  hideWeekends(isHidden: boolean): void;
  recompute(): void;
}

/** What the figures are of, the two controls that change it, and what went wrong. */
export class StatusBar {
  readonly elements: readonly HTMLElement[];
  readonly #spinner = el('span', 'ins-spinner');
  readonly #line = el('span');
  readonly #toggle = el('label', 'ins-weekend-toggle');
  readonly #checkbox = el('input');
  readonly #recompute: HTMLButtonElement;
  readonly #messages = el('div', 'ins-messages');

  constructor(actions: StatusBarActions) {
    const status = append(el('p', 'ins-status'), this.#spinner, this.#line);
    status.role = 'status';
    this.#messages.role = 'alert';

    this.#checkbox.type = 'checkbox';
    this.#checkbox.addEventListener('change', () => actions.hideWeekends(this.#checkbox.checked));
    this.#toggle.append(this.#checkbox, t({ de: 'Wochenenden ausblenden', en: 'Hide weekends' }));
    attachHint(this.#toggle, () => t(this.#checkbox.disabled ? WEEKEND_ONLY_HINT : WEEKEND_HINT));

    this.#recompute = keyedButton('btn', t({ de: 'Neu berechnen', en: 'Recompute' }), 'recompute', actions.recompute);
    attachHint(
      this.#recompute,
      t({
        de: 'Die Tage des Zeitraums neu aus den Signalen berechnen',
        en: 'Compute the days of the period again from the signals',
      }),
    );

    const controls = append(el('div', 'actions'), this.#toggle, this.#recompute);
    this.elements = [append(el('div', 'ins-status-bar'), status, controls), this.#messages];
  }

  /** @param rangeNotice says that the entered range was shortened */
  draw(choice: PeriodChoice, state: PeriodState, rangeNotice: string | null): void {
    const { loading, error, current, previous } = state;
    this.#spinner.hidden = !loading && previous !== 'pending';
    const parts = statusParts(choice, state).flatMap((part) => [' · ', el('span', 'ins-status-part', part)]);
    this.#line.replaceChildren(...parts.slice(1));
    this.#recompute.disabled = loading;
    this.#checkbox.checked = choice.hideWeekends;
    this.#checkbox.disabled = isWeekendOnly(choice);
    this.#toggle.classList.toggle('is-disabled', this.#checkbox.disabled);

    const failedDays = loading ? 0 : (current?.failedDays.length ?? 0);
    const banners = [
      rangeNotice !== null && el('p', 'banner is-warn', rangeNotice),
      error !== null && el('p', 'banner is-error', error),
      failedDays > 0 && el('p', 'banner is-warn', failedDaysText(failedDays)),
    ].filter((banner) => banner !== false);
    // A screen reader would say the same message again at every drawing.
    if (banners.map(({ textContent }) => textContent).join('') !== this.#messages.textContent) {
      this.#messages.replaceChildren(...banners);
    }
  }
}

function statusParts(range: DayRange, { loading, current, previous }: PeriodState): string[] {
  const days = dayCount(range.fromDayKey, range.toDayKey);
  const parts = [formatRangeLabel(range.fromDayKey, range.toDayKey), daysText(days)];
  if (loading) return [...parts, t(days >= MANY_DAYS ? COMPUTING_LONG : COMPUTING)];
  if (current === null || previous === null) return parts;
  const time = formatClock(current.computedAtMs);
  return [...parts, t({ de: `berechnet um ${time}`, en: `computed at ${time}` }), t(comparisonText(current, previous))];
}

function comparisonText(current: RangeAnalytics, previous: NonNullable<PeriodState['previous']>): BilingualText {
  if (previous === 'failed') return { de: 'Vergleich nicht verfügbar', en: 'comparison not available' };
  const { fromDayKey, toDayKey } = previousRange(current);
  const span = formatRangeLabel(fromDayKey, toDayKey);
  if (previous === 'pending') {
    return { de: `Vergleich mit ${span} wird berechnet …`, en: `computing the comparison with ${span} …` };
  }
  if (!hasAnyData(previous.days)) {
    return { de: `für ${span} gibt es keine Daten zum Vergleich`, en: `there is no data for ${span} to compare with` };
  }
  return isComparablePeriod(previous.days, current.days)
    ? { de: `Pfeile: Vergleich mit ${span}`, en: `arrows: compared with ${span}` }
    : {
        de: `für ${span} gibt es zu wenige Daten zum Vergleich`,
        en: `there is too little data for ${span} to compare with`,
      };
}

function failedDaysText(days: number): string {
  const missing =
    days === 1
      ? t({
          de: 'Ein Tag konnte nicht berechnet werden und fehlt in allen Auswertungen.',
          en: 'One day could not be computed and is missing from all insights.',
        })
      : t({
          de: `${days} Tage konnten nicht berechnet werden und fehlen in allen Auswertungen.`,
          en: `${days} days could not be computed and are missing from all insights.`,
        });
  return `${missing} ${t({ de: 'Die Gründe stehen unter „Datenbasis“.', en: 'The reasons are under “Data coverage”.' })}`;
}

const COMPUTING: BilingualText = { de: 'wird berechnet …', en: 'computing …' };
const COMPUTING_LONG: BilingualText = {
  de: 'wird berechnet … (bei vielen Tagen einige Sekunden)',
  en: 'computing … (a few seconds for many days)',
};
const WEEKEND_HINT: BilingualText = {
  de: 'Nimmt Samstag und Sonntag aus den Tagesdiagrammen und Durchschnitten, nicht aus den Summen',
  en: 'Leaves Saturday and Sunday out of the daily charts and the averages, not out of the totals',
};
const WEEKEND_ONLY_HINT: BilingualText = {
  de: 'Der Zeitraum hat nur Wochenendtage; sie bleiben in den Diagrammen',
  en: 'The period has weekend days only; they stay in the charts',
};
