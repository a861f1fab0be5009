import type { ModelTotals, TokenTotals } from '../../shared/agents/session.js';
import { type CostByKind, estimateCost, estimateCostByKind } from '../../shared/pricing/costs.js';

type Tokens = Readonly<ModelTotals>;

/** What the priced models cost together, or null when there are tokens and none of their models has a price. */
export function costOfTokens(tokens: Tokens): { readonly costUsd: number | null; readonly unknownModels: string[] } {
  const { priced, unpriced } = priceEach(tokens, estimateCost);
  const costUsd = priced.reduce((sum, cost) => sum + cost, 0);
  return { costUsd: priced.length === 0 && unpriced.length > 0 ? null : costUsd, unknownModels: unpriced.sort() };
}

export function costByKindOfTokens(tokens: Tokens): CostByKind | null {
  const { priced, unpriced } = priceEach(tokens, estimateCostByKind);
  if (priced.length === 0 && unpriced.length > 0) return null;
  return priced.reduce(
    (sum, cost) => ({
      input: sum.input + cost.input,
      output: sum.output + cost.output,
      cacheRead: sum.cacheRead + cost.cacheRead,
      cacheWrite: sum.cacheWrite + cost.cacheWrite,
    }),
    { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
  );
}

/** Null for a model without a price. */
export function costByModel(tokens: Tokens): Record<string, number | null> {
  return mapModels(tokens, estimateCost);
}

export function costByKindByModel(tokens: Tokens): Record<string, CostByKind | null> {
  return mapModels(tokens, estimateCostByKind);
}

type Estimate<T> = (model: string, totals: TokenTotals) => T | null;

function priceEach<T>(tokens: Tokens, estimate: Estimate<T>): { priced: T[]; unpriced: string[] } {
  const priced: T[] = [];
  const unpriced: string[] = [];
  for (const [model, totals] of Object.entries(tokens)) {
    const cost = estimate(model, totals);
    if (cost === null) unpriced.push(model);
    else priced.push(cost);
  }
  return { priced, unpriced };
}

function mapModels<T>(tokens: Tokens, estimate: Estimate<T>): Record<string, T | null> {
  // Model ids come from outside: a prototype would give some of them a meaning.
  const costs: Record<string, T | null> = Object.create(null);
  for (const [model, totals] of Object.entries(tokens)) costs[model] = estimate(model, totals);
  return costs;
}
