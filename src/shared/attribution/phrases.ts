import { compareUnits } from '../day/compareText.js';
import type { KeywordToken } from './keywordTokens.js';

export const PHRASE_MIN_COUNT = 3;
/** Measured against the rarer word: a frequent one may stand alone elsewhere. */
export const PHRASE_MIN_SHARE = 0.8;
export const PHRASE_MAX_WORDS = 3;

/** Words of a day that nearly always stand together and so are one keyword. */
export interface Phrase {
  /** The words joined by blanks. */
  readonly word: string;
  readonly words: readonly string[];
  /** The form it was written in most often. */
  readonly display: string;
  readonly count: number;
}

/** The phrases by their first word, each list in the order in which they are tried. */
export type PhraseIndex = ReadonlyMap<string, readonly Phrase[]>;

interface Run {
  readonly words: readonly string[];
  count: number;
  readonly forms: Map<string, number>;
}

/** The phrases in the texts of a day, longest first. A text counts as often as it is in the list. */
export function findPhrases<Text>(texts: readonly Text[], tokensOf: (text: Text) => readonly KeywordToken[]): Phrase[] {
  const { wordCounts, runs } = countRuns(texts, tokensOf);
  const qualifying = [...runs.values()].filter(({ words, count }) => {
    const rarest = Math.min(...words.map((word) => wordCounts.get(word) ?? 0));
    return count >= PHRASE_MIN_COUNT && count / rarest >= PHRASE_MIN_SHARE;
  });

  const triples = qualifying.filter(({ words }) => words.length === PHRASE_MAX_WORDS);
  const countInTriples = new Map<string, number>();
  for (const { words, count } of triples) {
    for (const pair of [words.slice(0, 2), words.slice(1)]) add(countInTriples, pair.join(' '), count);
  }
  const pairs = qualifying.filter(({ words, count }) => {
    const inside = countInTriples.get(words.join(' ')) ?? 0;
    // Inside a triple the triple is taken anyway, so a pair has to be frequent elsewhere.
    return words.length === 2 && (inside === 0 || count - inside >= PHRASE_MIN_COUNT);
  });
  return [...triples, ...pairs]
    .map(({ words, count, forms }) => ({ word: words.join(' '), words, display: mostFrequent(forms), count }))
    .sort(byPhrasePriority);
}

export function phraseIndex(phrases: readonly Phrase[]): PhraseIndex {
  const index = new Map<string, Phrase[]>();
  for (const phrase of [...phrases].sort(byPhrasePriority)) {
    const [first] = phrase.words;
    if (first === undefined || phrase.words.length < 2) continue;
    const sameStart = index.get(first);
    if (sameStart === undefined) index.set(first, [phrase]);
    else sameStart.push(phrase);
  }
  return index;
}

/** The tokens with every phrase in them folded into one, from the left. */
export function applyPhrases(
  tokens: readonly KeywordToken[],
  phrases: readonly Phrase[] | PhraseIndex,
): KeywordToken[] {
  const index = 'get' in phrases ? phrases : phraseIndex(phrases);
  const folded: KeywordToken[] = [];
  let taken = 0;
  for (const [i, token] of tokens.entries()) {
    if (i < taken) continue;
    const phrase = index.get(token.word)?.find(({ words }) => standsAt(tokens, i, words));
    folded.push(phrase === undefined ? token : { ...token, word: phrase.word, display: phrase.display });
    taken = i + (phrase?.words.length ?? 1);
  }
  return folded;
}

/** The most frequent form; of equally frequent ones the first in the order of UTF-16 units. */
export function mostFrequent(forms: ReadonlyMap<string, number>): string {
  const [best] = [...forms].sort(([a, countA], [b, countB]) => countB - countA || compareUnits(a, b));
  return best?.[0] ?? '';
}

/** Counts the words and the runs of neighbouring words that no end of a clause cuts. */
function countRuns<Text>(texts: readonly Text[], tokensOf: (text: Text) => readonly KeywordToken[]) {
  const wordCounts = new Map<string, number>();
  const runs = new Map<string, Run>();
  const occurrences = new Map<Text, number>();
  for (const text of texts) add(occurrences, text, 1);
  for (const [text, times] of occurrences) {
    const tokens = tokensOf(text);
    for (const [i, { word }] of tokens.entries()) {
      add(wordCounts, word, times);
      for (let length = 2; length <= PHRASE_MAX_WORDS; length += 1) {
        const next = tokens[i + length - 1];
        if (next === undefined || next.breakBefore) break;
        const run = tokens.slice(i, i + length);
        const words = run.map((token) => token.word);
        const key = words.join(' ');
        const counted = runs.get(key) ?? { words, count: 0, forms: new Map<string, number>() };
        runs.set(key, counted);
        counted.count += times;
        add(counted.forms, run.map(({ display }) => display).join(' '), times);
      }
    }
  }
  return { wordCounts, runs };
}

function standsAt(tokens: readonly KeywordToken[], at: number, words: readonly string[]): boolean {
  return words.every((word, i) => {
    const token = tokens[at + i];
    return token?.word === word && (i === 0 || !token.breakBefore);
  });
}

function byPhrasePriority(a: Phrase, b: Phrase): number {
  return b.words.length - a.words.length || b.count - a.count || compareUnits(a.word, b.word);
}

function add<Key>(counts: Map<Key, number>, key: Key, times: number): void {
  counts.set(key, (counts.get(key) ?? 0) + times);
}
