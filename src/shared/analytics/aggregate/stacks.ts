import { t } from '../../i18n/texts.js';
import { amountOf, rankRecord, sumBy } from '../amounts.js';
import type { Amounts } from '../dayAnalytics.js';

/** The series of everything behind a top list. */
export const OTHER_KEY = '__weitere';

export interface StackPlan {
  /** The series in the order in which they are drawn. */
  readonly keys: readonly string[];
  /** What `OTHER_KEY` adds up. */
  readonly rest: readonly string[];
}

export function otherLabel(): string {
  return t({ de: 'Weitere', en: 'Other' });
}

/** The largest keys, then the rest as one series, then the tail keys that have a value. */
export function planStack(totals: Amounts, limit: number, tailKeys: readonly string[] = []): StackPlan {
  const ranked = rankRecord(totals)
    .map(([key]) => key)
    .filter((key) => !tailKeys.includes(key));
  const topCount = Math.max(0, limit);
  // A rest of one would hide its name for nothing.
  const rest = ranked.length > topCount + 1 ? ranked.splice(topCount) : [];
  const tail = tailKeys.filter((key) => amountOf(totals, key) > 0);
  return { keys: [...ranked, ...(rest.length > 0 ? [OTHER_KEY] : []), ...tail], rest };
}

/** One value per series of the plan. */
export function stackRow(amounts: Amounts, plan: StackPlan): number[] {
  return plan.keys.map((key) => sumBy(key === OTHER_KEY ? plan.rest : [key], (part) => amountOf(amounts, part)));
}
