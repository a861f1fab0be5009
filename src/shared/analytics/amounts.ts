import { collator } from '../i18n/texts.js';
import { addTo, type Tally } from '../topics/tally.js';
import type { Amounts } from './dayAnalytics.js';

/** The number under a name, 0 for none. */
export function amountOf(amounts: Amounts, key: string): number {
  return (Object.hasOwn(amounts, key) && amounts[key]) || 0;
}

/** A tally as plain data, without its zeros. */
export function toAmounts(tally: ReadonlyMap<string, number>): Amounts {
  return Object.fromEntries([...tally].filter(([, value]) => value !== 0));
}

/** Adds up the numbers of equal names. */
export function tallyAmounts(entries: Iterable<readonly [key: string, value: number]>): Amounts {
  const tally: Tally = new Map();
  for (const [key, value] of entries) {
    if (Number.isFinite(value)) addTo(tally, key, value);
  }
  return toAmounts(tally);
}

export function sumRecords<Item>(items: readonly Item[], pick: (item: Item) => Amounts): Amounts {
  return tallyAmounts(items.flatMap((item) => Object.entries(pick(item))));
}

/** The entries above 0, the largest first and equal ones by name. */
export function rankRecord(amounts: Amounts): [key: string, value: number][] {
  const names = collator();
  return Object.entries(amounts)
    .filter(([, value]) => Number.isFinite(value) && value > 0)
    .sort((a, b) => b[1] - a[1] || names.compare(a[0], b[0]));
}

/** The sum of the finite values. */
export function sum(values: readonly number[]): number {
  return sumBy(values, (value) => value);
}

export function sumBy<Item>(items: readonly Item[], pick: (item: Item) => number): number {
  return items.reduce((total, item) => {
    const value = pick(item);
    return Number.isFinite(value) ? total + value : total;
  }, 0);
}

/** The largest of the values, at least 0. */
export function maxBy<Item>(items: readonly Item[], pick: (item: Item) => number): number {
  return items.reduce((largest, item) => Math.max(largest, pick(item) || 0), 0);
}

/** The share of a part in a whole; 0 of nothing. */
export function ratio(part: number, whole: number): number {
  return whole > 0 && Number.isFinite(part) ? part / whole : 0;
}
