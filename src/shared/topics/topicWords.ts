import {
  cachedApplicationStopwords,
  keywordTokens,
  MIN_WORD_LENGTH,
  tokenize,
  WORDS,
} from '../attribution/keywordTokens.js';
import { remembered } from '../attribution/remembered.js';
import { stripAppSuffix } from '../attribution/windowTitles.js';

/** Cuts a text into its distinct words. */
export type WordsOf = (text: unknown) => readonly string[];

// Web pages choose these titles, at any length. So each ending is found without the blanks in front of it, which are
// looked at afterwards: a pattern that begins with blanks would start over at each of them.

const BROWSER_PROFILE = /(?:work|personal|persönlich|privat|profile [0-9]+)$/i;
const OTHER_TABS = /(?:and [0-9]+ more (?:pages?|tabs?)|und [0-9]+ weitere (?:seiten?|registerkarten?))$/i;
/** A browser puts it into its own product name. */
const ZERO_WIDTH_SPACES = /\u200b/g;

/** A window title without what the application and the browser append to it. */
export function cleanWindowTitle(windowTitle: unknown, processName: unknown): string {
  const title = textOf(windowTitle).replace(ZERO_WIDTH_SPACES, '');
  return withoutAccount(withoutOtherTabs(withoutProfile(stripAppSuffix(title, textOf(processName))))).trim();
}

/** The application's name as the reasons show it. */
export function windowAppName(processName: unknown): string {
  return textOf(processName)
    .replace(/\.exe$/i, '')
    .trim();
}

/**
 * The words of the user's own names and organisation. They stand in nearly every mail title and company page and would
 * link unrelated work. A name in camel case counts whole as well.
 */
export function identityWordSet(texts: readonly unknown[]): Set<string> {
  const words = new Set<string>();
  for (const text of texts) {
    for (const { word } of tokenize(text)) words.add(word);
    for (const [run] of textOf(text).normalize().matchAll(WORDS)) {
      if (run.length >= MIN_WORD_LENGTH) words.add(run.toLowerCase());
    }
  }
  return words;
}

/** A word cutter that cuts each text once: three weeks repeat the same few thousand titles, paths and subjects. */
export function wordsOfFactory(identityWords: ReadonlySet<string>): WordsOf {
  const applicationWords = cachedApplicationStopwords();
  return remembered((text) => {
    const words = keywordTokens(text, applicationWords).map(({ word }) => word);
    return [...new Set(words)].filter((word) => !identityWords.has(word));
  });
}

/** Removes the profile of a browser window, such as " - Work". */
function withoutProfile(title: string): string {
  const begin = title.search(BROWSER_PROFILE);
  const separated = begin === -1 ? null : withoutBlanksAtEnd(title.slice(0, begin));
  if (!separated?.endsWith('-')) return title;
  return withoutBlanksAtEnd(separated.slice(0, -1)) ?? title;
}

/** Removes the count of a browser's other tabs, such as " and 3 more pages". */
function withoutOtherTabs(title: string): string {
  const begin = title.search(OTHER_TABS);
  return (begin === -1 ? null : withoutBlanksAtEnd(title.slice(0, begin))) ?? title;
}

/** Removes the address of the signed-in account after the last separator. */
function withoutAccount(title: string): string {
  const separator = Math.max(title.lastIndexOf('-'), title.lastIndexOf('|'));
  const account = title.slice(separator + 1);
  if (separator === -1 || !account.includes('@') || account.trimStart() === account) return title;
  return withoutBlanksAtEnd(title.slice(0, separator)) ?? title;
}

/** Null for a text that does not end in a blank. */
function withoutBlanksAtEnd(text: string): string | null {
  const trimmed = text.trimEnd();
  return trimmed === text ? null : trimmed;
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
