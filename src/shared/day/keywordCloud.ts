import type { TimeRange } from './rangeSelection.js';
import { normalizeRowLimit, type RowLimitSpec } from './rowLimit.js';

/** How many of the heaviest words show their time. */
export const CLOUD_TIMED_WORDS = 10;

export const KEYWORD_LIMIT_DEFAULT = 30;
export const KEYWORD_LIMIT_STEP = 10;
export const KEYWORD_LIMIT_MIN = 10;
/** The same rule as in the calendar's cloud, so that a step changes both alike. */
export const KEYWORD_LIMIT_SPEC: RowLimitSpec = {
  initial: KEYWORD_LIMIT_DEFAULT,
  step: KEYWORD_LIMIT_STEP,
  min: KEYWORD_LIMIT_MIN,
};

/**
 * The slices that the selection touches; all of them without a selection. A slice counts whole: that a word was there
 * cannot be divided.
 */
export function filterSliceKeywords<Key, Slice extends TimeRange>(
  slices: ReadonlyMap<Key, Slice>,
  ranges: readonly TimeRange[],
): ReadonlyMap<Key, Slice> {
  if (ranges.length === 0) return slices;
  return new Map(
    [...slices].filter(([, slice]) =>
      ranges.some((range) => slice.beginMs < range.endMs && slice.endMs > range.beginMs),
    ),
  );
}

/** The ink of a word by its place in the whole cloud, so that every cloud has heavy words, however light its day. */
export function cloudInkTier(rank: number, total: number): 1 | 2 | 3 {
  if (!Number.isInteger(rank) || rank < 0 || rank >= total) return 1;
  if (rank < total / 6) return 3;
  return rank < total / 2 ? 2 : 1;
}

export function normalizeKeywordLimit(stored: unknown): number {
  return normalizeRowLimit(stored, KEYWORD_LIMIT_SPEC);
}

/** The heaviest words, and the marked one wherever it stands: its slices are highlighted on the axis. */
export function limitKeywords<Keyword extends { readonly word: string }>(
  words: readonly Keyword[],
  limit: number,
  keep: string | null,
): Keyword[] {
  const shown = Math.max(0, Math.floor(limit));
  const marked = words.slice(shown).filter(({ word }) => word === keep);
  return [...words.slice(0, shown), ...marked];
}
