import { formatDecimal, formatDurationOrZero } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { OTHER_KEY, otherLabel, planStack, stackRow } from '../../../../shared/analytics/aggregate/stacks.js';
import { rankRecord, sum, sumRecords } from '../../../../shared/analytics/amounts.js';
import { REDACTED_APP } from '../../../../shared/analytics/constants.js';
import type { Amounts } from '../../../../shared/analytics/dayAnalytics.js';
import { MINUTE_MS } from '../../../../shared/base/time.js';
import { formatCount } from '../../../../shared/i18n/formatters.js';
import { contextDisplayLabel, t } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import type { Optional } from '../charts/chartCard.js';
import type { RankingItem } from '../charts/rankingBars.js';
import { swatch } from '../charts/shapes.js';
import { OTHER_COLOUR } from './colourBook.js';
import type { DashboardContext } from './dashboardContext.js';

// The short names of what nearly every line of a dashboard writes.
export const duration = formatDurationOrZero;
export const count = formatCount;
export const decimal = (value: number) => formatDecimal(value);

/** What the keys of some amounts are called, and their colours. */
export interface Naming {
  label(key: string): string;
  colour(key: string): string;
}

export function contextNaming(context: DashboardContext): Naming {
  return { label: (key) => context.label(key), colour: (key) => context.colours.context(key) };
}

export function appNaming({ colours }: DashboardContext): Naming {
  return { label: appLabel, colour: (name) => colours.app(name) };
}

export function appLabel(name: string): string {
  return name === REDACTED_APP ? contextDisplayLabel('geschwaerzt', name) : name;
}

/** Such as "1 Tag" or "3 days". */
export function daysText(days: number): string {
  return days === 1 ? t({ de: '1 Tag', en: '1 day' }) : t({ de: `${days} Tage`, en: `${days} days` });
}

/** Such as "von 14 Tagen". */
export function ofDaysText(days: number): string {
  return days === 1 ? t({ de: 'von 1 Tag', en: 'of 1 day' }) : t({ de: `von ${days} Tagen`, en: `of ${days} days` });
}

/** The series and values of a stacked chart with one column per record: a top list, the rest and the tail. */
export function stackOf(records: readonly Amounts[], limit: number, naming: Naming, tailKeys: readonly string[] = []) {
  const totals = sumRecords(records, (record) => record);
  const plan = planStack(totals, limit, tailKeys);
  const series = plan.keys.map((key) =>
    key === OTHER_KEY
      ? { label: otherLabel(), colour: OTHER_COLOUR }
      : { label: naming.label(key), colour: naming.colour(key) },
  );
  return { plan, series, values: records.map((record) => stackRow(record, plan)) };
}

/** The items of a ranking, the largest first. */
export function rankedItems(amounts: Amounts, naming: Naming): (RankingItem & { readonly key: string })[] {
  return rankRecord(amounts).map(([key, value]) => ({
    key,
    value,
    label: naming.label(key),
    colour: naming.colour(key),
  }));
}

export function totalOf(amounts: Amounts): number {
  return sum(Object.values(amounts));
}

export function minutesToMs(minutes: Amounts): Amounts {
  return Object.fromEntries(Object.entries(minutes).map(([key, value]) => [key, value * MINUTE_MS]));
}

/** Cards side by side, as far as they fit. */
export function grid(...cards: readonly Optional<HTMLElement>[]): HTMLElement {
  return append(el('div', 'ins-grid'), ...cards);
}

export function note(text: string): HTMLElement {
  return el('p', 'hint ins-note', text);
}

export function emptyState(title: string, text: string): HTMLElement {
  return append(el('div', 'ins-empty'), el('strong', '', title), note(text));
}

export function findingList(items: readonly string[], none: string): HTMLElement {
  return items.length === 0 ? note(none) : append(el('ul', 'ins-findings'), ...items.map((item) => el('li', '', item)));
}

export function colouredName(name: string, colour: string): HTMLElement {
  return append(el('span', 'ins-name'), swatch(colour), el('span', '', name));
}

/** A value with a muted line under it. */
export function twoLines(first: string, second: string): HTMLElement {
  return append(el('span', 'ins-lines'), el('span', '', first), el('span', 'ins-second-line', second));
}
