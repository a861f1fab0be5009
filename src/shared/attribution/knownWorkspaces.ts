import { compareUnits } from '../day/compareText.js';
import { WORDS } from './keywordTokens.js';

/** A workspace name that may stand in a window title. */
export interface KnownWorkspace {
  readonly name: string;
  readonly label?: string;
}

/** Known names prepared for many titles. Made by `indexKnownWorkspaces`. */
export interface KnownWorkspaceIndex<T extends KnownWorkspace> {
  /** The names by the longest word in them. */
  readonly byWord: ReadonlyMap<string, readonly Candidate<T>[]>;
  /** The names without any letter or digit. */
  readonly wordless: readonly Candidate<T>[];
}

interface Candidate<T> {
  readonly entry: T;
  /** Lower case. */
  readonly name: string;
  /** Where its longest word begins in the name. */
  readonly wordAt: number;
  /** The lowest wins. */
  readonly rank: number;
}

/**
 * Sorts the names once. The longest name in a title wins, so that "Acme.Billing" is not taken for "Billing". Of names
 * that differ in letter case alone the first in the list counts.
 */
export function indexKnownWorkspaces<T extends KnownWorkspace>(known: readonly T[]): KnownWorkspaceIndex<T> {
  const distinct = new Map<string, { entry: T; name: string }>();
  for (const entry of known) {
    const name = typeof entry.name === 'string' ? entry.name.trim() : '';
    const lower = name.normalize().toLowerCase();
    if (name !== '' && !distinct.has(lower)) distinct.set(lower, { entry, name });
  }
  const ranked = [...distinct].sort(([, a], [, b]) => b.name.length - a.name.length || compareUnits(a.name, b.name));

  const byWord = new Map<string, Candidate<T>[]>();
  const wordless: Candidate<T>[] = [];
  for (const [rank, [name, { entry }]] of ranked.entries()) {
    // The first one is often the same in all names, such as that of the company.
    const [word] = [...name.matchAll(WORDS)].sort((a, b) => b[0].length - a[0].length);
    const candidate = { entry, name, wordAt: word?.index ?? 0, rank };
    const sameWord = word === undefined ? wordless : byWord.get(word[0]);
    if (sameWord !== undefined) sameWord.push(candidate);
    else if (word !== undefined) byWord.set(word[0], [candidate]);
  }
  return { byWord, wordless };
}

/** The known workspace that a title names as whole words, whatever the letter case, or null. */
export function matchKnownWorkspace<T extends KnownWorkspace>(
  title: string,
  known: readonly T[] | KnownWorkspaceIndex<T>,
): T | null {
  const { byWord, wordless } = 'byWord' in known ? known : indexKnownWorkspaces(known);
  const text = title.normalize().toLowerCase();
  let best: Candidate<T> | undefined;
  for (const word of text.matchAll(WORDS)) {
    const found = byWord
      .get(word[0])
      ?.find(({ name, wordAt, rank }) => rank < (best?.rank ?? Infinity) && standsAt(text, name, word.index - wordAt));
    best = found ?? best;
  }
  for (const candidate of wordless) {
    if (candidate.rank < (best?.rank ?? Infinity) && standsIn(text, candidate.name)) best = candidate;
  }
  return best?.entry ?? null;
}

function standsIn(text: string, name: string): boolean {
  for (let at = text.indexOf(name); at !== -1; at = text.indexOf(name, at + 1)) {
    if (standsAt(text, name, at)) return true;
  }
  return false;
}

/** Whether the name stands there and neither continues a word nor is continued by one. */
function standsAt(text: string, name: string, begin: number): boolean {
  if (begin < 0 || !text.startsWith(name, begin)) return false;
  const end = begin + name.length;
  // Two units on each side hold a whole character also beyond the basic plane.
  return (
    !/[\p{L}\p{N}]$/u.test(text.slice(Math.max(0, begin - 2), begin)) &&
    !/^[\p{L}\p{N}\p{M}]/u.test(text.slice(end, end + 2))
  );
}
