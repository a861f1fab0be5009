import { startOfNextLocalDay } from '../../shared/attribution/localDays.js';
import { type Span, unionSpans } from '../../shared/attribution/spans.js';
import { dayKeyOf } from '../../shared/i18n/formatters.js';

/** A stretch of one local day. */
export interface UsagePiece extends Span {
  /** `YYYY-MM-DD`. */
  readonly dayKey: string;
  /** The local midnights that begin its calendar month and the next one. */
  readonly monthStartMs: number;
  readonly monthEndMs: number;
}

/** The time that the ranges cover, cut at every local midnight. */
export function usagePieces(ranges: readonly Span[]): UsagePiece[] {
  return unionSpans(ranges).flatMap(({ beginMs, endMs }) => {
    const pieces: UsagePiece[] = [];
    let cursor = beginMs;
    while (cursor < endMs) {
      const midnight = startOfNextLocalDay(cursor);
      const end = midnight > cursor ? Math.min(midnight, endMs) : endMs;
      pieces.push({ beginMs: cursor, endMs: end, ...localDay(cursor) });
      cursor = end;
    }
    return pieces;
  });
}

function localDay(atMs: number): Omit<UsagePiece, keyof Span> {
  const day = new Date(atMs);
  return {
    dayKey: dayKeyOf(atMs),
    monthStartMs: new Date(day.getFullYear(), day.getMonth(), 1).getTime(),
    monthEndMs: new Date(day.getFullYear(), day.getMonth() + 1, 1).getTime(),
  };
}
