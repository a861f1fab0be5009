import { MINUTE_MS } from '../../base/time.js';
import type { BilingualText } from '../../i18n/texts.js';
import { type Days, spanMs } from './totals.js';

export interface FocusBucket {
  readonly label: BilingualText;
  readonly fromMs: number;
  /** Excluded. */
  readonly toMs: number;
}

export const FOCUS_BUCKETS: readonly FocusBucket[] = [
  // No block is shorter than 25 minutes.
  { ...minutes(25, 45), fromMs: 0 },
  minutes(45, 60),
  minutes(60, 90),
  minutes(90, 120),
  { label: { de: 'über 2 h', en: 'over 2 h' }, fromMs: 120 * MINUTE_MS, toMs: Number.POSITIVE_INFINITY },
];

/** How many focus blocks each of `FOCUS_BUCKETS` holds. */
export function focusHistogram(days: Days): number[] {
  const lengths = days.flatMap((day) => day.focusBlocks).map(spanMs);
  return FOCUS_BUCKETS.map(({ fromMs, toMs }) => lengths.filter((ms) => ms >= fromMs && ms < toMs).length);
}

function minutes(from: number, to: number): FocusBucket {
  const label = `${from}–${to} min`;
  return { label: { de: label, en: label }, fromMs: from * MINUTE_MS, toMs: to * MINUTE_MS };
}
