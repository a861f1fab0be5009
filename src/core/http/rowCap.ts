import type { SignalType, StoredSignal } from '../../shared/model/signals.js';
import type { SignalStore } from '../store/contract.js';
import { toIsoString } from './documents.js';
import type { Parsed, TimeRange } from './queryParameters.js';
import { errorResult, type RouteResult } from './routeResult.js';

/** Most signals, or notes, of one answer. */
export const MAX_ITEMS = 10_000;

/** The rows of a range, or the refusal of one with too many. What is computed from half a range looks right and is not. */
export function readRows(
  store: Pick<SignalStore, 'queryRange'>,
  range: TimeRange,
  types?: readonly SignalType[],
): Parsed<StoredSignal[]> {
  const rows = store.queryRange({ ...range, types, limit: MAX_ITEMS + 1 });
  const extra = rows[MAX_ITEMS];
  return extra === undefined
    ? { ok: true, value: rows }
    : { ok: false, refusal: tooManyItems('signals', extra.beginMs) };
}

/** The client asks again in two parts, up to `nextFrom` and from there on. */
export function tooManyItems(what: 'signals' | 'notes', nextFromMs: number): RouteResult {
  const code = 'too_many_items';
  const message = `The range contains more than ${MAX_ITEMS} ${what}.`;
  return { ...errorResult(413, code, message), body: { error: { code, message, nextFrom: toIsoString(nextFromMs) } } };
}
