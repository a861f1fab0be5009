import {
  cachedApplicationStopwords,
  keywordTokens,
  MIN_WORD_LENGTH,
  tokenize,
  WORDS,
} from '../attribution/keywordTokens.js';
import { remembered } from '../attribution/remembered.js';
import { stripAppSuffix, stripBrowserState, withoutBlanksAtEnd } from '../attribution/windowTitles.js';

/** Cuts a text into its distinct words. */
export type WordsOf = (text: unknown) => readonly string[];

/** A window title without what the application and the browser append to it. */
export function cleanWindowTitle(windowTitle: unknown, processName: unknown): string {
  return withoutAccount(stripBrowserState(stripAppSuffix(textOf(windowTitle), textOf(processName)))).trim();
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

/** Removes the address of the signed-in account after the last separator. */
function withoutAccount(title: string): string {
  const separator = Math.max(title.lastIndexOf('-'), title.lastIndexOf('|'));
  const account = title.slice(separator + 1);
  if (separator === -1 || !account.includes('@') || account.trimStart() === account) return title;
  return withoutBlanksAtEnd(title.slice(0, separator)) ?? title;
}

function textOf(value: unknown): string {
  return typeof value === 'string' ? value : '';
}
