import { errorResult, type RouteResult } from './routeResult.js';

/** Longest range of one request. */
const MAX_RANGE_MS = 62 * 86_400_000;

/** Half-open: the end does not belong to it. */
export interface TimeRange {
  readonly fromMs: number;
  readonly toMs: number;
}

/** A parameter's value, or the answer that refuses it. */
export type Parsed<T> =
  { readonly ok: true; readonly value: T } | { readonly ok: false; readonly refusal: RouteResult };

/** Nobody's local time: with `Z` or an offset, to the nanosecond at most. */
const ISO_INSTANT = /^\d{4}-\d\d-\d\dt\d\d:\d\d(:\d\d(\.\d{1,9})?)?(z|[+-]\d\d:\d\d)$/i;

export function parseIsoInstant(text: string | null): number | null {
  if (text === null || !ISO_INSTANT.test(text)) return null;
  const atMs = Date.parse(text.toUpperCase());
  return Number.isNaN(atMs) ? null : atMs;
}

export function parseRange(query: URLSearchParams): Parsed<TimeRange> {
  const fromMs = parseIsoInstant(query.get('from'));
  const toMs = parseIsoInstant(query.get('to'));
  if (fromMs === null || toMs === null) {
    return refuse('invalid_range', 'from and to are required and must be ISO 8601 instants with an offset or Z.');
  }
  if (fromMs >= toMs) return refuse('invalid_range', 'from must be earlier than to.');
  if (toMs - fromMs > MAX_RANGE_MS) return refuse('invalid_range', 'The requested range is longer than 62 days.');
  return { ok: true, value: { fromMs, toMs } };
}

export interface NameList<Name extends string> {
  readonly parameter: string;
  readonly names: readonly Name[];
  readonly errorCode: string;
  readonly unknownName: string;
  readonly noName: string;
}

/** A list such as `a,b`, each name once; null when the parameter is absent. An empty list never means "everything". */
export function parseNames<Name extends string>(query: URLSearchParams, list: NameList<Name>): Parsed<Name[] | null> {
  const text = query.get(list.parameter);
  if (text === null) return { ok: true, value: null };
  const found = new Set<Name>();
  for (const entry of text.split(',').map((each) => each.trim())) {
    if (entry === '') continue;
    const name = list.names.find((each) => each === entry);
    if (name === undefined) return refuse(list.errorCode, list.unknownName);
    found.add(name);
  }
  return found.size > 0 ? { ok: true, value: [...found] } : refuse(list.errorCode, list.noName);
}

function refuse(code: string, message: string): { readonly ok: false; readonly refusal: RouteResult } {
  return { ok: false, refusal: errorResult(400, code, message) };
}
