import { emptyModelTotals, type ModelTotals, type TokenTotals } from '../../shared/agents/session.js';
import { addCredits } from '../../shared/pricing/costs.js';
import { asCount, asRecord } from './parseHelpers.js';

/** Adds the usage of one model to a map made by `emptyModelTotals`. */
export function addTotals(target: ModelTotals, model: string, source: Readonly<TokenTotals>): void {
  let totals = target[model];
  if (totals === undefined) {
    totals = { input: 0, output: 0, cacheRead: 0, cacheCreation5m: 0, cacheCreation1h: 0 };
    target[model] = totals;
  }
  totals.input += source.input;
  totals.output += source.output;
  totals.cacheRead += source.cacheRead;
  totals.cacheCreation5m += source.cacheCreation5m;
  totals.cacheCreation1h += source.cacheCreation1h;
  addCredits(totals, source);
}

export function addAllTotals(target: ModelTotals, source: Readonly<ModelTotals>): void {
  for (const model in source) {
    const totals = source[model];
    if (totals !== undefined) addTotals(target, model, totals);
  }
}

/** Takes a usage out again. A count never falls below 0, and a model without any count left goes. */
export function subtractTotals(target: ModelTotals, source: Readonly<ModelTotals>): void {
  for (const model in source) {
    const totals = target[model];
    const less = source[model];
    if (totals === undefined || less === undefined) continue;
    totals.input = Math.max(0, totals.input - less.input);
    totals.output = Math.max(0, totals.output - less.output);
    totals.cacheRead = Math.max(0, totals.cacheRead - less.cacheRead);
    totals.cacheCreation5m = Math.max(0, totals.cacheCreation5m - less.cacheCreation5m);
    totals.cacheCreation1h = Math.max(0, totals.cacheCreation1h - less.cacheCreation1h);
    if (totals.nanoAiu !== undefined) totals.nanoAiu = Math.max(0, totals.nanoAiu - (less.nanoAiu ?? 0));
    if (Object.values(totals).every((count) => count === 0)) delete target[model];
  }
}

/** The totals of a stored map, as a copy without a prototype. */
export function readModelTotals(stored: unknown): ModelTotals {
  const totals = emptyModelTotals();
  for (const [model, counts] of Object.entries(asRecord(stored) ?? {})) totals[model] = readTotals(counts);
  return totals;
}

export function readTotals(stored: unknown): TokenTotals {
  const counts = asRecord(stored);
  const totals: TokenTotals = {
    input: asCount(counts?.['input']),
    output: asCount(counts?.['output']),
    cacheRead: asCount(counts?.['cacheRead']),
    cacheCreation5m: asCount(counts?.['cacheCreation5m']),
    cacheCreation1h: asCount(counts?.['cacheCreation1h']),
  };
  const nanoAiu = counts?.['nanoAiu'];
  if (typeof nanoAiu === 'number' && Number.isFinite(nanoAiu)) totals.nanoAiu = nanoAiu;
  return totals;
}
