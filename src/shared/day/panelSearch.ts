import type { Absent } from '../attribution/attrSignal.js';

/** A place in a text where a search term occurs, in UTF-16 units; `end` is exclusive. */
export interface MatchRange {
  readonly start: number;
  readonly end: number;
}

/** The text without accents and letter case: a query typed fast finds a word however it was written. */
export function foldText(text: unknown): string {
  return String(text ?? '')
    .normalize('NFD')
    .replace(/\p{M}+/gu, '')
    .toLowerCase();
}

/** The folded terms of a query, each once. A blank query has none. */
export function parseQuery(query: string): string[] {
  return [...new Set(foldText(query).split(/\s+/))].filter((term) => term !== '');
}

/** Tells whether every term occurs in one of the texts. Without terms everything matches. */
export function matchesQuery(terms: readonly string[], ...texts: readonly unknown[]): boolean {
  if (terms.length === 0) return true;
  const folded = texts.filter((text) => typeof text === 'string').map(foldText);
  return terms.every((term) => folded.some((text) => text.includes(term)));
}

/** `matchesQuery` over one text that the caller folded before, to test it against query after query. */
export function matchesFolded(terms: readonly string[], foldedText: string): boolean {
  return terms.every((term) => foldedText.includes(term));
}

/** Where the terms occur in the text as it is written, sorted; places that touch or overlap are one. */
export function matchRanges(text: string | Absent, terms: readonly string[]): MatchRange[] {
  if (!text || terms.length === 0) return [];
  const { folded, units } = foldByCharacter(text);
  const found: MatchRange[] = [];
  for (const term of terms) {
    if (term === '') continue;
    for (let at = folded.indexOf(term); at !== -1; at = folded.indexOf(term, at + 1)) {
      const first = units[at];
      const last = units[at + term.length - 1];
      if (first && last) found.push({ start: first.start, end: last.end });
    }
  }
  return mergeMatches(found);
}

/** Folds character by character, so that every unit of the folded text knows the character it came from. */
function foldByCharacter(text: string): { folded: string; units: MatchRange[] } {
  const units: { start: number; end: number }[] = [];
  let folded = '';
  let start = 0;
  for (const character of text) {
    const end = start + character.length;
    const form = foldText(character);
    folded += form;
    for (let i = 0; i < form.length; i += 1) units.push({ start, end });
    // An accent written on its own belongs to the letter before it.
    if (form === '') {
      const letterEnd = units.at(-1)?.end;
      for (let i = units.length - 1; i >= 0 && units[i]?.end === letterEnd; i -= 1) {
        const unit = units[i];
        if (unit) unit.end = end;
      }
    }
    start = end;
  }
  return { folded, units };
}

function mergeMatches(found: readonly MatchRange[]): MatchRange[] {
  const merged: { start: number; end: number }[] = [];
  for (const { start, end } of found.toSorted((a, b) => a.start - b.start || a.end - b.end)) {
    const last = merged.at(-1);
    if (last && start <= last.end) last.end = Math.max(last.end, end);
    else merged.push({ start, end });
  }
  return merged;
}
