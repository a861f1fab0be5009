import type { AttrSession } from '../attribution/attrSignal.js';
import type { ContextCatalog } from '../attribution/contextCatalog.js';
import { filePathWords, indexRoots } from '../attribution/filePathWords.js';
import { remembered } from '../attribution/remembered.js';
import { REPO_KEY_PREFIX } from '../attribution/workContext.js';
import type { ContextFolding } from './contextFolding.js';
import type { DayMaterial } from './dayMaterial.js';
import { addTo, type Tally } from './tally.js';
import type { WordsOf } from './topicWords.js';

/** How many texts tied to contexts a word needs before it can have an owner. */
export const OWNER_MIN_TEXTS = 3;
/** The share of those texts that one context must hold; a word split more evenly is noise. */
export const OWNER_MIN_SHARE = 0.8;
/** A word with too few tied texts is noise when it stands in more than this share of the distinct window titles. */
export const NOISE_WINDOW_SHARE = 0.004;

/** The context that most texts with a word belong to. */
export interface WordOwnership {
  readonly context: string;
  /** Its part of all those texts, from 0 to 1. */
  readonly share: number;
  readonly texts: number;
}

/** What three weeks of texts say about a word. */
export interface WordStatistics {
  /** The number of distinct window titles. */
  readonly windowTexts: number;
  /** In how many of them a word stands. */
  windowFrequency(word: string): number;
  rarity(word: string): number;
  isRare(word: string): boolean;
  ownership(word: string): WordOwnership | null;
  /** The one repository whose name holds the word. */
  repositoryOf(word: string): string | null;
  ownerOf(word: string): string | null;
  /** Whether the word says nothing about the work. */
  isNoise(word: string): boolean;
}

export interface WordStatisticsInput {
  readonly materials: readonly DayMaterial[];
  readonly sessions: readonly AttrSession[];
  readonly catalog: ContextCatalog;
  readonly folding: ContextFolding;
  readonly wordsOf: WordsOf;
}

export function buildWordStatistics(input: WordStatisticsInput): WordStatistics {
  const titles = new Set(input.materials.flatMap((material) => material.windowTexts));
  const frequencies: Tally = new Map();
  for (const title of titles) {
    for (const word of input.wordsOf(title)) addTo(frequencies, word);
  }
  const tiedTexts = countTiedTexts(input);
  const repositories = repositoryWords(input);

  const windowTexts = titles.size;
  const windowFrequency = (word: string) => frequencies.get(word) ?? 0;
  const isRare = (word: string) => windowFrequency(word) <= windowTexts * NOISE_WINDOW_SHARE;
  const repositoryOf = (word: string) => repositories.get(word) ?? null;
  const ownership = remembered((word: string) => ownershipOf(tiedTexts.get(word)));
  /** Whether enough texts are tied to say whose word it is, or that it is nobody's. */
  const owned = (word: string) => {
    const found = ownership(word);
    return found !== null && found.texts >= OWNER_MIN_TEXTS ? found : null;
  };
  return {
    windowTexts,
    windowFrequency,
    rarity: (word) => Math.log((windowTexts + 1) / (windowFrequency(word) + 1)),
    isRare,
    ownership,
    repositoryOf,
    ownerOf(word) {
      const repository = repositoryOf(word);
      if (repository !== null) return repository;
      const found = owned(word);
      return found !== null && found.share >= OWNER_MIN_SHARE ? found.context : null;
    },
    isNoise(word) {
      if (repositoryOf(word) !== null) return false;
      const found = owned(word);
      return found === null ? !isRare(word) : found.share < OWNER_MIN_SHARE;
    },
  };
}

/** Per word the number of texts with it that belong to each context: subjects, session titles, rows of files. */
function countTiedTexts({ materials, sessions, catalog, folding, wordsOf }: WordStatisticsInput) {
  const textsByWord = new Map<string, Tally>();
  const count = (context: string, words: readonly string[], texts: number) => {
    if (context === '') return;
    for (const word of words) {
      const textsByContext: Tally = textsByWord.get(word) ?? new Map();
      addTo(textsByContext, context, texts);
      textsByWord.set(word, textsByContext);
    }
  };

  const rowsByFile: Tally = new Map();
  for (const { git, files } of materials) {
    for (const { type, artifactUri, comment } of git) {
      if (type === 'git.commit') count(folding.keyForPath(artifactUri), wordsOf(comment), 1);
    }
    for (const [path, rows] of files) addTo(rowsByFile, path, rows);
  }
  const rootsOf = remembered((key: string) => indexRoots(catalog.byKey.get(key)?.roots ?? []));
  for (const [path, rows] of rowsByFile) {
    const key = catalog.keyForPath(path);
    if (key !== '') count(folding.fold(key), wordsOf(filePathWords(path, rootsOf(key))), rows);
  }
  for (const { project, title } of sessions) count(folding.keyForPath(project), wordsOf(title), 1);
  return textsByWord;
}

/** The repository that each word of a repository's name stands for; null where two share the word. */
function repositoryWords({ catalog, folding, wordsOf }: WordStatisticsInput): Map<string, string | null> {
  const repositories = new Map<string, string | null>();
  for (const { key, label } of catalog.contexts) {
    if (!key.startsWith(REPO_KEY_PREFIX)) continue;
    const repository = folding.fold(key);
    for (const word of wordsOf(label.replace(/[._-]/g, ' '))) {
      const known = repositories.get(word);
      repositories.set(word, known === undefined || known === repository ? repository : null);
    }
  }
  return repositories;
}

function ownershipOf(textsByContext: ReadonlyMap<string, number> | undefined): WordOwnership | null {
  let texts = 0;
  let context = '';
  let most = 0;
  for (const [key, count] of textsByContext ?? []) {
    texts += count;
    if (count <= most) continue;
    context = key;
    most = count;
  }
  return texts === 0 ? null : { context, share: most / texts, texts };
}
