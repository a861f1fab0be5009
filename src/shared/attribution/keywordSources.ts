/** Where a keyword was found. */
export type KeywordSource = 'commit' | 'session' | 'meeting' | 'file' | 'window';

/**
 * From heaviest to lightest. A position is also the source's bit in the table that clients read: append new sources,
 * never move one.
 */
export const KEYWORD_SOURCE_ORDER: readonly KeywordSource[] = ['commit', 'session', 'meeting', 'file', 'window'];

/** What a source adds to a word's weight in a slice, however many of its texts name the word. */
export const SOURCE_WEIGHTS: Readonly<Record<KeywordSource, number>> = {
  commit: 3,
  session: 3,
  meeting: 3,
  file: 2,
  window: 1,
};

/** The known sources among the given ones, each once, heaviest first. */
export function orderSources(sources: Iterable<string>): KeywordSource[] {
  const given = new Set(sources);
  return KEYWORD_SOURCE_ORDER.filter((source) => given.has(source));
}

export function sourceBits(sources: Iterable<string>): number {
  let bits = 0;
  for (const source of sources) {
    const position = (KEYWORD_SOURCE_ORDER as readonly string[]).indexOf(source);
    if (position !== -1) bits |= 1 << position;
  }
  return bits;
}

export function sourcesOfBits(bits: number): KeywordSource[] {
  return KEYWORD_SOURCE_ORDER.filter((_, position) => (bits & (1 << position)) !== 0);
}
