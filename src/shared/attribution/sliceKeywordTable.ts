import { sourceBits, sourcesOfBits } from './keywordSources.js';
import { type KeywordHit, SLICE_MINUTES, type SliceKeywords } from './sliceKeywords.js';

/**
 * The keywords of a range's slices as they travel: every word stands once, slices refer to it by index. Naming words
 * and sources on every slice would make up most of the answer.
 */
export interface SliceKeywordTable {
  readonly sliceMs: number;
  /** Every word of the range once: the lower-case word and the form shown for it. */
  readonly words: readonly (readonly [word: string, display: string])[];
  /** The slices that hold a word, in time order. */
  readonly slices: readonly SliceKeywordRow[];
}

export interface SliceKeywordRow {
  readonly beginMs: number;
  /** Three numbers per word: its index in the table's `words`, its weight in this slice, its sources as bits. */
  readonly words: readonly number[];
}

const DEFAULT_SLICE_MS = SLICE_MINUTES * 60_000;

/** Packs slices in time order. A word shows the form of its first appearance. */
export function packSliceKeywords(slices: readonly SliceKeywords[]): SliceKeywordTable {
  const words: [word: string, display: string][] = [];
  const indexes = new Map<string, number>();
  const rows: SliceKeywordRow[] = [];
  for (const slice of slices) {
    if (slice.words.size === 0) continue;
    const row: number[] = [];
    for (const { word, display, weight, sources } of slice.words.values()) {
      let index = indexes.get(word);
      if (index === undefined) {
        index = words.push([word, display]) - 1;
        indexes.set(word, index);
      }
      row.push(index, weight, sourceBits(sources));
    }
    rows.push({ beginMs: slice.beginMs, words: row });
  }
  return { sliceMs: sliceLength(slices), words, slices: rows };
}

/** The slices of a table by their begin. A damaged triple loses one word of one slice and nothing more. */
export function unpackSliceKeywords(table: SliceKeywordTable): Map<number, SliceKeywords> {
  const sliceMs = Number.isFinite(table.sliceMs) && table.sliceMs > 0 ? table.sliceMs : DEFAULT_SLICE_MS;
  return keywordsBySlice(
    table.slices.map(({ beginMs, words: row }) => {
      const words = new Map<string, KeywordHit>();
      for (let i = 0; i + 2 < row.length; i += 3) {
        const [index = -1, weight = 0, bits = 0] = row.slice(i, i + 3);
        const entry = table.words[index];
        if (entry === undefined) continue;
        const [word, display] = entry;
        words.set(word, { word, display, weight, sources: sourcesOfBits(bits) });
      }
      return { beginMs, endMs: beginMs + sliceMs, words };
    }),
  );
}

export function keywordsBySlice(slices: readonly SliceKeywords[]): Map<number, SliceKeywords> {
  return new Map(slices.map((slice) => [slice.beginMs, slice]));
}

/** The length that the slices themselves show, five minutes when there is none. */
export function sliceLength(slices: Iterable<SliceKeywords>): number {
  for (const { beginMs, endMs } of slices) {
    if (endMs > beginMs) return endMs - beginMs;
  }
  return DEFAULT_SLICE_MS;
}
