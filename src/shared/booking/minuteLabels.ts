import type { Span } from '../attribution/spans.js';
import { MINUTE_MS } from '../base/time.js';
import { compareUnits } from '../day/compareText.js';
import { addTo, type Tally } from '../topics/tally.js';

/** Stands in for a template in a minute that none fits. */
export const UNKNOWN_KEY = 'unbekannt';
/** The label of a minute in which the user was not there. */
export const ABSENT_KEY = 'abwesend';

/** What one minute was decided to be about. */
export interface MinuteLabel {
  readonly minuteMs: number;
  /** The key of a template, `UNKNOWN_KEY` or `ABSENT_KEY`. */
  readonly key: string;
  /** From 0 to 1. */
  readonly confidence: number;
  /** The tokens that speak for it, the most telling first. */
  readonly evidence: readonly string[];
}

/** Neighbouring minutes with the same key. */
export interface LabelSegment extends Span {
  readonly key: string;
  /** Every token that its labels name, the most frequent first. */
  readonly evidence: readonly string[];
}

/** @param labels in time order */
export function segmentsOf(labels: readonly MinuteLabel[]): LabelSegment[] {
  const segments: { readonly beginMs: number; endMs: number; readonly key: string; readonly tokens: Tally }[] = [];
  for (const { minuteMs, key, evidence } of labels) {
    let segment = segments.at(-1);
    if (segment?.key !== key || segment.endMs !== minuteMs) {
      segment = { beginMs: minuteMs, endMs: minuteMs, key, tokens: new Map() };
      segments.push(segment);
    }
    segment.endMs = minuteMs + MINUTE_MS;
    for (const token of evidence) addTo(segment.tokens, token);
  }
  return segments.map(({ beginMs, endMs, key, tokens }) => ({
    beginMs,
    endMs,
    key,
    evidence: [...tokens].sort((a, b) => b[1] - a[1] || compareUnits(a[0], b[0])).map(([token]) => token),
  }));
}
