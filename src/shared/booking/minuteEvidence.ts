import { clipSpan } from '../attribution/foreground.js';
import { startOfNextLocalDay } from '../attribution/localDays.js';
import type { Span } from '../attribution/spans.js';
import { MINUTE_MS } from '../base/time.js';
import { EVIDENCE_SOURCE_ORDER, EVIDENCE_WEIGHTS } from './evidenceSources.js';
import { callsInRange, rowSpan, type TokenSpansInput, tokenSpans } from './tokenSpans.js';

export interface EvidenceInput extends TokenSpansInput {
  /** The local midnight that begins the day. */
  readonly dayStartMs: number;
}

/** What spoke for one minute of a day. */
export interface MinuteEvidence {
  /** The begin of the minute, a whole number of minutes after the day's midnight. */
  readonly minuteMs: number;
  /** The user was active at the machine or in a call. */
  readonly present: boolean;
  /** The weight of every token that was named: the sum over the sources that named it. */
  readonly tokens: ReadonlyMap<string, number>;
}

/** One entry for every minute that the range shares with the day, in time order. */
export function buildMinuteEvidence(input: EvidenceInput): MinuteEvidence[] {
  const { dayStartMs, signals, nowMs } = input;
  const range = clipSpan(input.fromMs, input.toMs, dayStartMs, startOfNextLocalDay(dayStartMs));
  if (range === null) return [];
  const clipped = { ...input, fromMs: range.beginMs, toMs: range.endMs };

  const firstMs = dayStartMs + Math.floor((range.beginMs - dayStartMs) / MINUTE_MS) * MINUTE_MS;
  const minutes = Array.from({ length: Math.ceil((range.endMs - firstMs) / MINUTE_MS) }, (_, i) => ({
    minuteMs: firstMs + i * MINUTE_MS,
    present: false,
    // One bit per source: many signals of one source say a thing only once per minute.
    sources: new Map<string, number>(),
  }));
  /** The minutes that a span inside the range touches. */
  const touched = ({ beginMs, endMs }: Span) =>
    minutes.slice(Math.floor((beginMs - firstMs) / MINUTE_MS), Math.ceil((endMs - firstMs) / MINUTE_MS));

  const calls = callsInRange(clipped);
  for (const span of tokenSpans(clipped, calls)) {
    const bit = 1 << EVIDENCE_SOURCE_ORDER.indexOf(span.source);
    for (const { sources } of touched(span)) sources.set(span.token, (sources.get(span.token) ?? 0) | bit);
  }
  const activity = signals.flatMap((signal) => (signal?.type === 'user.active' ? rowSpan(signal, nowMs) : []));
  for (const { beginMs, endMs } of [...activity, ...calls]) {
    const span = clipSpan(beginMs, endMs, range.beginMs, range.endMs);
    for (const minute of span === null ? [] : touched(span)) minute.present = true;
  }
  return minutes.map(({ minuteMs, present, sources }) => ({
    minuteMs,
    present,
    tokens: new Map([...sources].map(([token, bits]) => [token, weightOf(bits)])),
  }));
}

function weightOf(bits: number): number {
  return EVIDENCE_SOURCE_ORDER.reduce(
    (sum, source, bit) => (bits & (1 << bit) ? sum + EVIDENCE_WEIGHTS[source] : sum),
    0,
  );
}
