import { KEYWORD_SOURCE_ORDER, type KeywordSource, SOURCE_WEIGHTS, sourcesOfBits } from './keywordSources.js';
import { cachedApplicationStopwords, type KeywordToken, keywordTokens } from './keywordTokens.js';
import { applyPhrases, findPhrases, mostFrequent, phraseIndex } from './phrases.js';
import { remembered } from './remembered.js';
import type { Span } from './spans.js';
import { collectTextSpans, type DayTexts, type TextSpan } from './textSpans.js';

/** The length of a slice. Slices count from the local midnight of their day. */
export const SLICE_MINUTES = 5;

export interface SliceKeywordInput extends DayTexts {
  /** Local midnight of the day. */
  readonly dayStartMs: number;
  readonly sliceMinutes?: number;
}

export interface KeywordHit {
  /** Lower case; the words of a phrase joined by blanks. */
  readonly word: string;
  /** The form shown for it, the same in every slice of the day. */
  readonly display: string;
  readonly weight: number;
  /** Heaviest first. */
  readonly sources: readonly KeywordSource[];
}

export interface SliceKeywords extends Span {
  /** In the order in which they were first met in the slice. */
  readonly words: ReadonlyMap<string, KeywordHit>;
}

/** Every word of a slice, with its sources as bits. */
type WordSources = Map<string, number>;

/** A range has a hundred thousand words in its slices, and there are only so many sets of sources. */
const SOURCES_BY_BITS = Array.from({ length: 1 << KEYWORD_SOURCE_ORDER.length }, (_, bits) => sourcesOfBits(bits));
const WEIGHT_BY_BITS = SOURCES_BY_BITS.map((sources) =>
  sources.reduce((weight, source) => weight + SOURCE_WEIGHTS[source], 0),
);

/** The words of every slice of the range, those without any included. */
export function buildSliceKeywords(input: SliceKeywordInput): SliceKeywords[] {
  const { dayStartMs, fromMs, toMs } = input;
  const sliceMs = Math.max(1, Math.floor(input.sliceMinutes ?? SLICE_MINUTES)) * 60_000;
  const first = Math.floor((fromMs - dayStartMs) / sliceMs);
  const last = Math.floor((toMs - 1 - dayStartMs) / sliceMs);
  const spans = collectTextSpans(input);
  const tokensOf = dayTokenizer(spans, fromMs, toMs);

  const slices: WordSources[] = Array.from({ length: last - first + 1 }, () => new Map());
  const sightings = new Map<string, Map<string, number>>();
  for (const { beginMs, endMs, source, text } of spans) {
    if (!(endMs > beginMs)) continue;
    const begin = Math.max(0, Math.floor((beginMs - dayStartMs) / sliceMs) - first);
    const covered = slices.slice(begin, Math.max(0, Math.ceil((endMs - dayStartMs) / sliceMs) - first));
    if (covered.length === 0) continue;
    const bit = 1 << KEYWORD_SOURCE_ORDER.indexOf(source);
    for (const { word, display } of tokensOf(text)) {
      for (const words of covered) words.set(word, (words.get(word) ?? 0) | bit);
      const forms = sightings.get(word) ?? new Map<string, number>();
      sightings.set(word, forms);
      forms.set(display, (forms.get(display) ?? 0) + covered.length);
    }
  }

  const displays = new Map([...sightings].map(([word, forms]) => [word, mostFrequent(forms)]));
  return slices.map((words, i) => ({
    beginMs: dayStartMs + (first + i) * sliceMs,
    endMs: dayStartMs + (first + i + 1) * sliceMs,
    words: toHits(words, displays),
  }));
}

function toHits(words: WordSources, displays: ReadonlyMap<string, string>): Map<string, KeywordHit> {
  const hits = new Map<string, KeywordHit>();
  for (const [word, bits] of words) {
    const sources = SOURCES_BY_BITS[bits] ?? [];
    hits.set(word, { word, display: displays.get(word) ?? word, weight: WEIGHT_BY_BITS[bits] ?? 0, sources });
  }
  return hits;
}

/** Cuts texts into keywords with the phrases of the day folded in. */
function dayTokenizer(
  spans: readonly TextSpan[],
  fromMs: number,
  toMs: number,
): (text: string) => readonly KeywordToken[] {
  const stopwords = cachedApplicationStopwords();
  const plainTokens = remembered((text: string) => keywordTokens(text, stopwords));
  const written = new Map<number, string>();
  for (const { beginMs, endMs, text, occurrence } of spans) {
    if (Math.min(endMs, toMs) > Math.max(beginMs, fromMs)) written.set(occurrence, text);
  }
  const phrases = phraseIndex(findPhrases([...written.values()], plainTokens));
  return remembered((text) => applyPhrases(plainTokens(text), phrases));
}
