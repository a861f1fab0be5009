import { appNameWords } from './appFamily.js';
import { EXTENSIONS, STOPWORDS } from './stopwords.js';

export const MIN_WORD_LENGTH = 3;
export const MAX_WORD_LENGTH = 32;

export interface Word {
  /** Lower case: the identity of the word. */
  readonly word: string;
  /** As it stood in the text. */
  readonly display: string;
}

export interface KeywordToken extends Word {
  /** A clause ended between the token before and this one, so no phrase reaches across. */
  readonly breakBefore: boolean;
}

const NO_STOPWORDS: ReadonlySet<string> = new Set();

/** Runs of letters and digits. Accents and vowel signs belong to the letter before them. */
export const WORDS = /[\p{L}\p{N}][\p{L}\p{N}\p{M}]*/gu;
/** Those, and what separates them. */
const PIECES = new RegExp(String.raw`${WORDS.source}|[^\p{L}\p{N}]+`, 'gu');
const WORD_START = /^[\p{L}\p{N}]/u;
/** Separators that do not end a clause: blanks alone, or the marks inside names such as "Acme.Billing". */
const JOINING = /^(?:\s+|[-_.'’]+)$/;
const CAMEL_CASE = /(?<=[\p{Ll}\p{N}])(?=\p{Lu})|(?<=\p{Lu})(?=\p{Lu}\p{Ll})/u;
const ONLY_DIGITS = /^[0-9]+$/;
/** Commit hashes and build ids. */
const HASH_LIKE = /^(?=.*[0-9])[0-9a-f]{7,}$/;

let sharedApplicationStopwords: ReadonlySet<string> | undefined;

/** Every word of a text in text order, stop words included. */
export function tokenize(text: unknown): Word[] {
  return scanTokens(text).map(({ word, display }) => ({ word, display }));
}

/** The words of a text that can become keywords. `stopwords` are left out besides the fixed ones. */
export function keywordTokens(text: unknown, stopwords: ReadonlySet<string> = NO_STOPWORDS): KeywordToken[] {
  const tokens: KeywordToken[] = [];
  let breakBefore = false;
  for (const token of scanTokens(text)) {
    // The end of a clause in front of a stop word still counts for the word behind it.
    breakBefore ||= token.breakBefore;
    if (STOPWORDS.has(token.word) || stopwords.has(token.word)) continue;
    tokens.push({ ...token, breakBefore });
    breakBefore = false;
  }
  return tokens;
}

/** The words of all application names. They say nothing about the work, wherever they stand in a title. */
export function applicationStopwords(): Set<string> {
  return new Set(appNameWords().flatMap((name) => tokenize(name).map(({ word }) => word)));
}

/** The same set on every call, for the many texts of a day. */
export function cachedApplicationStopwords(): ReadonlySet<string> {
  sharedApplicationStopwords ??= applicationStopwords();
  return sharedApplicationStopwords;
}

function scanTokens(text: unknown): KeywordToken[] {
  const tokens: KeywordToken[] = [];
  if (typeof text !== 'string') return tokens;
  let breakBefore = false;
  // A Mac writes the dots of an umlaut as a character of their own.
  for (const [piece] of text.normalize().matchAll(PIECES)) {
    if (!WORD_START.test(piece)) {
      breakBefore ||= !JOINING.test(piece);
      continue;
    }
    for (const display of piece.split(CAMEL_CASE)) {
      const word = display.toLowerCase();
      if (!isWord(word)) continue;
      tokens.push({ word, display, breakBefore });
      breakBefore = false;
    }
  }
  return tokens;
}

function isWord(word: string): boolean {
  return (
    word.length >= MIN_WORD_LENGTH &&
    word.length <= MAX_WORD_LENGTH &&
    !ONLY_DIGITS.test(word) &&
    !HASH_LIKE.test(word) &&
    !EXTENSIONS.has(word)
  );
}
