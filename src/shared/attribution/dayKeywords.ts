import { compareUnits } from '../day/compareText.js';
import { type KeywordSource, orderSources } from './keywordSources.js';
import type { SliceKeywords } from './sliceKeywords.js';
import { sliceLength } from './sliceKeywordTable.js';

/** One word of the tag cloud. */
export interface DayKeyword {
  /** Lower case; the words of a phrase joined by blanks. */
  readonly word: string;
  readonly display: string;
  readonly weight: number;
  /** How long the word was found, in whole minutes. */
  readonly minutes: number;
  /** Heaviest first. */
  readonly sources: readonly KeywordSource[];
  /** The begins of the slices that hold it, ascending. */
  readonly sliceKeys: readonly number[];
}

interface Sum {
  readonly display: string;
  weight: number;
  readonly sources: Set<KeywordSource>;
  readonly sliceKeys: Set<number>;
}

/** All words of the slices, heaviest first. The cloud of a selection comes from the selected slices alone. */
export function buildDayKeywords(keywordsBySlice: ReadonlyMap<unknown, SliceKeywords>): DayKeyword[] {
  const sums = new Map<string, Sum>();
  for (const { beginMs, words } of keywordsBySlice.values()) {
    for (const { word, display, weight, sources } of words.values()) {
      const sum = sums.get(word) ?? { display, weight: 0, sources: new Set(), sliceKeys: new Set() };
      sums.set(word, sum);
      sum.weight += weight;
      sum.sliceKeys.add(beginMs);
      for (const source of sources) sum.sources.add(source);
    }
  }
  const sliceMs = sliceLength(keywordsBySlice.values());
  return [...sums]
    .sort(([wordA, a], [wordB, b]) => b.weight - a.weight || compareUnits(wordA, wordB))
    .map(([word, { display, weight, sources, sliceKeys }]) => ({
      word,
      display,
      weight: Math.round(weight * 100) / 100,
      minutes: Math.round((sliceKeys.size * sliceMs) / 60_000),
      sources: orderSources(sources),
      sliceKeys: [...sliceKeys].sort((a, b) => a - b),
    }));
}
