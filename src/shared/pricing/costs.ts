import type { ModelTotals, TokenTotals } from '../agents/session.js';
import { pricingForModel } from './modelPrices.js';

/** An amount in US dollars by what the tokens were. Both cache tiers count as `cacheWrite`. */
export interface CostByKind {
  readonly input: number;
  readonly output: number;
  readonly cacheRead: number;
  readonly cacheWrite: number;
}

export const NANO_AIU_PER_CREDIT = 1_000_000_000;

/** What a token written to the cache costs, as a multiple of the input price. */
export const CACHE_WRITE_5M_FACTOR = 1.25;
export const CACHE_WRITE_1H_FACTOR = 2;

type MaybeTotals = Readonly<Partial<TokenTotals>> | null | undefined;

/** What the tokens of one model would cost at list prices, or null for a model without a price. */
export function estimateCost(modelId: unknown, totals: MaybeTotals): number | null {
  const price = pricingForModel(modelId);
  if (price === null) return null;
  return (
    (countOf(totals?.input) * price.inputPerMillion +
      countOf(totals?.output) * price.outputPerMillion +
      countOf(totals?.cacheRead) * price.cacheReadPerMillion +
      countOf(totals?.cacheCreation5m) * price.inputPerMillion * CACHE_WRITE_5M_FACTOR +
      countOf(totals?.cacheCreation1h) * price.inputPerMillion * CACHE_WRITE_1H_FACTOR) /
    1_000_000
  );
}

/** The same estimate in its parts, which add up to the whole except for rounding. */
export function estimateCostByKind(modelId: unknown, totals: MaybeTotals): CostByKind | null {
  const price = pricingForModel(modelId);
  if (price === null) return null;
  return {
    input: (countOf(totals?.input) * price.inputPerMillion) / 1_000_000,
    output: (countOf(totals?.output) * price.outputPerMillion) / 1_000_000,
    cacheRead: (countOf(totals?.cacheRead) * price.cacheReadPerMillion) / 1_000_000,
    cacheWrite:
      (countOf(totals?.cacheCreation5m) * price.inputPerMillion * CACHE_WRITE_5M_FACTOR +
        countOf(totals?.cacheCreation1h) * price.inputPerMillion * CACHE_WRITE_1H_FACTOR) /
      1_000_000,
  };
}

export function totalTokens(totals: MaybeTotals): number {
  return (
    countOf(totals?.input) +
    countOf(totals?.output) +
    countOf(totals?.cacheRead) +
    countOf(totals?.cacheCreation5m) +
    countOf(totals?.cacheCreation1h)
  );
}

/** The count that every amount is made of: anything but a finite number above 0 counts as 0. */
export function countOf(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : 0;
}

/** The AI Credits of one model's usage, or null where it is not billed in credits. */
export function copilotCredits(totals: MaybeTotals): number | null {
  const nanoAiu = totals?.nanoAiu;
  if (nanoAiu === undefined || !Number.isFinite(nanoAiu) || nanoAiu < 0) return null;
  return nanoAiu / NANO_AIU_PER_CREDIT;
}

/** The AI Credits of all models, or null where none is billed in credits. */
export function creditsOfTokens(tokens: Readonly<ModelTotals> | null | undefined): number | null {
  let sum: number | null = null;
  for (const totals of Object.values(tokens ?? {})) {
    const credits = copilotCredits(totals);
    if (credits !== null) sum = (sum ?? 0) + credits;
  }
  return sum;
}

/** Adds the credits of a usage to a target, which gets the field only from a usage that has it. */
export function addCredits(target: Pick<TokenTotals, 'nanoAiu'>, source: MaybeTotals): void {
  const nanoAiu = source?.nanoAiu;
  if (typeof nanoAiu !== 'number' || !Number.isFinite(nanoAiu)) return;
  target.nanoAiu = (target.nanoAiu ?? 0) + Math.max(0, nanoAiu);
}
