import type { ContextFolding } from './contextFolding.js';
import type { MinuteRow } from './minuteRow.js';
import { roundTo } from './rounding.js';
import { addTo, ranked, type Tally } from './tally.js';
import type { TopicList } from './topicList.js';
import type { WordStatistics } from './wordStatistics.js';

/** The rarity that the words shared with a topic's name must add up to for a title to join the topic. */
export const TITLE_MIN_RARITY = 3;
/** Minutes around a window's own in which prompts vote for one of several sessions, in the order of counting. */
export const REPO_TIME_OFFSETS: readonly number[] = [0, -1, 1, -2, 2, -5, 5, -10, 10];
/** How many minutes to either side of a window a session's prompts count for it. */
export const TIME_PROMPT_REACH = 2;
/** The share of a group's minutes that must lie near the prompts of one session alone. */
export const TIME_MIN_SHARE = 0.6;
export const TIME_MIN_MINUTES = 3;
/** How many words an open group is named after, and how many its reasons list. */
export const OPEN_NAME_WORDS = 3;
export const OPEN_DETAIL_WORDS = 6;

/** One distinct window of the day. */
export interface SeenWindow {
  readonly key: string;
  readonly app: string;
  readonly title: string;
  /** The indexes of the minutes in which it was in front. */
  readonly minutes: readonly number[];
  readonly words: readonly string[];
  /** The words of the title that say nothing about the work. */
  readonly ignoredWords: readonly string[];
}

export type TopicWindow = SeenWindow & WindowAttachment;

/** The topic that a window belongs to, and what decided it. */
export type WindowAttachment =
  | {
      readonly topic: string;
      readonly how: 'title';
      readonly detail: { readonly words: string[]; readonly rarity: number };
    }
  | { readonly topic: string; readonly how: 'repo'; readonly detail: RepositoryDetail }
  | {
      readonly topic: string;
      readonly how: 'repo-time';
      readonly detail: RepositoryDetail & { readonly candidates: { readonly topic: string; readonly votes: number }[] };
    }
  | { readonly topic: string; readonly how: 'time'; readonly detail: { readonly minutes: number; readonly of: number } }
  | { readonly topic: string; readonly how: 'open'; readonly detail: { readonly words: string[] } }
  | { readonly topic: null; readonly how: 'none'; readonly detail: Readonly<Record<string, never>> };

interface RepositoryDetail {
  /** Label of the owning context. */
  readonly context: string;
  readonly words: OwnedWord[];
}

export type OwnedWord =
  | { readonly word: string; readonly repositoryName: true }
  | { readonly word: string; readonly share: number; readonly texts: number };

interface Attaching {
  /** Grows while windows make topics of their own. */
  readonly topics: TopicList;
  readonly rows: readonly MinuteRow[];
  readonly statistics: WordStatistics;
  readonly folding: ContextFolding;
}

const NO_TOPIC: WindowAttachment = { topic: null, how: 'none', detail: {} };

/**
 * Finds the one topic of every window: by its title, by its repository, by time, or as an open group of titles. A window
 * never joins two topics, so no title links them.
 */
export function attachWindows(windows: readonly SeenWindow[], attaching: Attaching): TopicWindow[] {
  const attachments = new Map<SeenWindow, WindowAttachment>();
  for (const window of windows) {
    const attachment = byTitle(window, attaching) ?? byRepository(window, attaching);
    if (attachment) attachments.set(window, attachment);
  }
  const sessionByMinute = attaching.rows.map(({ index }) => onlySessionNear(index, attaching.rows));
  const waiting = windows.filter((window) => window.words.length > 0 && !attachments.has(window));
  let openGroups = 0;
  for (const group of groupByWords(waiting)) {
    let attachment = byTime(group, sessionByMinute);
    if (!attachment) {
      openGroups += 1;
      attachment = asOpenGroup(group, openGroups, attaching);
    }
    for (const window of group) attachments.set(window, attachment);
  }
  return windows.map((window) => ({ ...window, ...(attachments.get(window) ?? NO_TOPIC) }));
}

function byTitle(window: SeenWindow, { topics, statistics }: Attaching): WindowAttachment | null {
  const rareWords = window.words.filter(statistics.isRare);
  if (rareWords.length === 0) return null;
  let best: { topic: string; words: string[]; rarity: number } | null = null;
  for (const topic of topics.byId.values()) {
    const words = rareWords.filter((word) => topic.words.includes(word));
    const rarity = words.reduce((sum, word) => sum + statistics.rarity(word), 0);
    if (rarity > (best?.rarity ?? 0)) best = { topic: topic.id, words, rarity };
  }
  if (!best || best.rarity < TITLE_MIN_RARITY) return null;
  return { topic: best.topic, how: 'title', detail: { words: best.words, rarity: roundTo(best.rarity, 1) } };
}

/** For windows whose words all belong to one context, and clearly so. */
function byRepository(window: SeenWindow, attaching: Attaching): WindowAttachment | null {
  const { topics, statistics, folding } = attaching;
  const ownedWords = window.words.filter((word) => statistics.ownerOf(word) !== null);
  const [owner, ...others] = new Set(ownedWords.map(statistics.ownerOf));
  if (!owner || others.length > 0) return null;
  if (ownedWords.length < 2 && !window.words.some((word) => statistics.repositoryOf(word) === owner)) return null;

  const detail = { context: folding.label(owner), words: ownedWords.map((word) => ownedWord(word, statistics)) };
  const candidates = topics.byContext.get(owner) ?? [];
  const [only] = candidates;
  if (only && candidates.length === 1) return { topic: only.id, how: 'repo', detail };
  const votes = promptVotes(window, new Set(candidates.map(({ id }) => id)), attaching);
  const [elected] = votes;
  if (elected) {
    const rounded = votes.map((vote) => ({ topic: vote.topic, votes: roundTo(vote.votes, 1) }));
    return { topic: elected.topic, how: 'repo-time', detail: { ...detail, candidates: rounded } };
  }
  const { id } = topics.ensure({ id: `r:${owner}`, kind: 'repo', name: detail.context, context: owner });
  return { topic: id, how: 'repo', detail };
}

function ownedWord(word: string, statistics: WordStatistics): OwnedWord {
  if (statistics.repositoryOf(word) !== null) return { word, repositoryName: true };
  const { share, texts } = statistics.ownership(word) ?? { share: 0, texts: 0 };
  return { word, share: roundTo(share, 2), texts };
}

/** The prompts around a window's minutes vote for their sessions, the nearer the heavier. Most votes first. */
function promptVotes(window: SeenWindow, candidates: ReadonlySet<string>, { rows }: Attaching) {
  const votesByTopic: Tally = new Map();
  for (const minute of window.minutes) {
    for (const offset of REPO_TIME_OFFSETS) {
      for (const topic of rows[minute + offset]?.prompts ?? []) {
        if (!candidates.has(topic)) continue;
        addTo(votesByTopic, topic, 1 / (1 + Math.abs(offset)));
      }
    }
  }
  return ranked(votesByTopic).map(([topic, votes]) => ({ topic, votes }));
}

/** Windows that share a word, directly or through others, in the order of the first window of each group. */
function groupByWords(windows: readonly SeenWindow[]): SeenWindow[][] {
  const parents = windows.map((_, index) => index);
  const rootOf = (index: number): number => {
    let root = index;
    for (let parent = parents[root] ?? root; parent !== root; parent = parents[root] ?? root) {
      parents[root] = parents[parent] ?? parent;
      root = parent;
    }
    return root;
  };
  const windowByWord = new Map<string, number>();
  for (const [index, { words }] of windows.entries()) {
    for (const word of words) {
      const known = windowByWord.get(word);
      if (known === undefined) windowByWord.set(word, index);
      else parents[rootOf(index)] = rootOf(known);
    }
  }
  const groups = new Map<number, SeenWindow[]>();
  for (const [index, window] of windows.entries()) {
    const root = rootOf(index);
    const group = groups.get(root);
    if (group) group.push(window);
    else groups.set(root, [window]);
  }
  return [...groups.values()];
}

/** For a group that stood in front mostly while the user was in one session, and in no other. */
function byTime(
  group: readonly SeenWindow[],
  sessionByMinute: readonly (string | undefined)[],
): WindowAttachment | null {
  const minutes = group.flatMap((window) => window.minutes);
  const votes: Tally = new Map();
  for (const minute of minutes) {
    const session = sessionByMinute[minute];
    if (session !== undefined) addTo(votes, session);
  }
  const [elected] = ranked(votes);
  if (!elected || minutes.length < TIME_MIN_MINUTES || elected[1] < minutes.length * TIME_MIN_SHARE) return null;
  return { topic: elected[0], how: 'time', detail: { minutes: elected[1], of: minutes.length } };
}

/** The session that the user prompted around a minute, if it was only one. */
function onlySessionNear(minute: number, rows: readonly MinuteRow[]): string | undefined {
  const near = rows.slice(Math.max(0, minute - TIME_PROMPT_REACH), minute + TIME_PROMPT_REACH + 1);
  const [session, ...others] = new Set(near.flatMap(({ prompts }) => [...prompts]));
  return others.length === 0 ? session : undefined;
}

/** Makes the group a topic of its own, named after the words that were rare and long in front. */
function asOpenGroup(
  group: readonly SeenWindow[],
  number: number,
  { topics, statistics }: Attaching,
): WindowAttachment {
  const weights: Tally = new Map();
  for (const { words, minutes } of group) {
    for (const word of words) {
      addTo(weights, word, minutes.length * statistics.rarity(word));
    }
  }
  const words = ranked(weights).map(([word]) => word);
  const name = words.slice(0, OPEN_NAME_WORDS).join(' ');
  const { id } = topics.ensure({ id: `o:${number}`, kind: 'open', name, context: '' });
  return { topic: id, how: 'open', detail: { words: words.slice(0, OPEN_DETAIL_WORDS) } };
}
