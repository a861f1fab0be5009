import type { Absent, AttrSession, AttrSignal } from '../attribution/attrSignal.js';
import { buildContextCatalog } from '../attribution/contextCatalog.js';
import { MINUTE_MS } from '../base/time.js';
import type { RepoInfo } from '../model/repo.js';
import type { ChosenMinute } from './blockReasons.js';
import { buildBlocks, type TopicBlock } from './buildBlocks.js';
import { type ContextFolding, contextFolding } from './contextFolding.js';
import { COMMIT_REACH_MINUTES } from './dayEvidence.js';
import { collectDayMaterial, type DayMaterial, materialGitSignals } from './dayMaterial.js';
import { buildDayTopics, type DayTopics } from './dayTopics.js';
import type { MinuteRow } from './minuteRow.js';
import { type MinuteScore, SWITCH_COST, scoreMinute, TOPIC_WEIGHTS, UNCLEAR_SCORE } from './minuteScore.js';
import { addTo, type Tally } from './tally.js';
import type { Topic, TopicBlocksOutline } from './topic.js';
import type { DayTopic } from './topicList.js';
import { identityWordSet, type WordsOf, wordsOfFactory } from './topicWords.js';
import { viterbiPath } from './viterbiPath.js';
import { buildWordStatistics } from './wordStatistics.js';

export const TOPIC_BLOCKS_FORMAT = 'orvane.topic-blocks';
/** 2 added notes and blocks that continue across a short absence, 3 commits as evidence. */
export const TOPIC_BLOCKS_VERSION = 3;
/** How many days before the requested one the word statistics read. */
export const STATISTICS_DAYS = 21;
/** What the blocks were computed with, as the API serves it. */
export const TOPIC_BLOCKS_PARAMETERS = {
  statisticsDays: STATISTICS_DAYS,
  switchCost: SWITCH_COST,
  unclearScore: UNCLEAR_SCORE,
  commitReachMinutes: COMMIT_REACH_MINUTES,
  weights: { ...TOPIC_WEIGHTS },
} as const;

export interface TopicBlocksInput {
  /** The day's rows, with an hour of margin on both sides. */
  readonly signals: readonly (AttrSignal | Absent)[];
  /** The sessions of the day and of the days before it that the statistics read. */
  readonly sessions: readonly AttrSession[];
  /** The repositories that the git collectors know. */
  readonly repos?: readonly RepoInfo[];
  /** The material of the days before, oldest first. */
  readonly history: readonly DayMaterial[];
  readonly dayStartMs: number;
  readonly nextDayMs: number;
  /** The requested part of the day. */
  readonly fromMs: number;
  readonly toMs: number;
  /** Ends a call that is still running. */
  readonly nowMs?: number;
  /** Texts whose words are the user's own: the user name, the organisation. */
  readonly identity: readonly string[];
  /** The notes that claim minutes. */
  readonly notes?: readonly TopicNote[];
  /** Left out, the reasons are computed. */
  readonly withReasons?: boolean;
}

/** A note with a span. The one that runs now ends now. */
export interface TopicNote {
  readonly id: string;
  readonly beginMs: number;
  readonly endMs: number;
  readonly text: string;
  /** Key of its work context. */
  readonly workspace: string | null;
  readonly running: boolean;
}

export interface TopicBlocksResult {
  /** Most time first, those without any block included. */
  readonly topics: readonly Topic[];
  /** In time order, never overlapping. */
  readonly blocks: readonly TopicBlock[];
}

/**
 * Gives every minute in which the user was present one topic, out of what the recorded signals themselves name, and
 * joins them to blocks. Notes come first: their minutes are theirs, whatever the signals say.
 */
export function buildTopicBlocks(input: TopicBlocksInput): TopicBlocksResult {
  const { signals, sessions, repos, history, dayStartMs, nextDayMs, notes = [], nowMs, withReasons } = input;
  const catalog = buildContextCatalog({
    signals: [...materialGitSignals(history), ...signals],
    sessions,
    ...(repos && { repos }),
  });
  const folding = contextFolding(catalog);
  const wordsOf = wordsOfFactory(identityWordSet(input.identity));
  const materials = [...history, collectDayMaterial(signals, dayStartMs, nextDayMs)];
  const statistics = buildWordStatistics({ materials, sessions, catalog, folding, wordsOf });

  const fromMs = Math.min(nextDayMs, Math.max(dayStartMs, input.fromMs));
  const toMs = Math.max(fromMs, Math.min(nextDayMs, input.toMs));
  const gridFromMs = dayStartMs + Math.floor((fromMs - dayStartMs) / MINUTE_MS) * MINUTE_MS;
  const minuteCount = Math.ceil((toMs - gridFromMs) / MINUTE_MS);
  const range = { gridFromMs, minuteCount, ...(nowMs !== undefined && { nowMs }) };
  const day = buildDayTopics({ signals, sessions, folding, statistics, wordsOf, ...range });

  const claims = claimMinutes(day.rows, notes);
  const noteTopics = [...new Set(claims.values())].map((note) => noteTopic(note, folding, wordsOf));
  const chosen = [...chooseTopics(day, claims), ...claimedMinutes(claims)].sort((a, b) => a.row.index - b.row.index);
  const blocks = buildBlocks({
    day,
    chosen,
    folding,
    wordsOf,
    fromMs,
    toMs,
    ...(withReasons !== undefined && { withReasons }),
  });
  return { topics: byTime([...day.topics.values(), ...noteTopics], blocks, folding), blocks };
}

/** The result as the window needs it, which shows only where the blocks are. */
export function outlineTopicBlocks({ topics, blocks }: TopicBlocksResult): TopicBlocksOutline {
  return { topics, blocks: blocks.map(({ beginMs, endMs, topic }) => ({ beginMs, endMs, topic })) };
}

/** The note of every minute that one claims. Where two overlap, the minute belongs to the one that begins later. */
function claimMinutes(rows: readonly MinuteRow[], notes: readonly TopicNote[]): Map<MinuteRow, TopicNote> {
  const claims = new Map<MinuteRow, TopicNote>();
  const sorted = notes.toSorted((a, b) => a.beginMs - b.beginMs || (a.id < b.id ? -1 : Number(a.id > b.id)));
  for (const note of sorted) {
    for (const row of rows) {
      if (row.beginMs < note.endMs && row.beginMs + MINUTE_MS > note.beginMs) claims.set(row, note);
    }
  }
  return claims;
}

function noteTopicId({ id }: TopicNote): string {
  return `n:${id}`;
}

function noteTopic(note: TopicNote, folding: ContextFolding, wordsOf: WordsOf): DayTopic {
  const name =
    note.text
      .split('\n')
      .find((line) => line.trim() !== '')
      ?.trim() ?? '';
  return {
    id: noteTopicId(note),
    kind: 'note',
    name,
    context: folding.fold(note.workspace ?? ''),
    noteId: note.id,
    running: note.running,
    words: wordsOf(name),
  };
}

function claimedMinutes(claims: ReadonlyMap<MinuteRow, TopicNote>): ChosenMinute[] {
  return [...claims].map(([row, note]) => {
    const topic = noteTopicId(note);
    const score: MinuteScore = { total: new Map([[topic, 1]]), bySource: new Map([[topic, new Map([['note', 1]])]]) };
    return { row, topic, score };
  });
}

/** One topic for every present minute that no note claims. */
function chooseTopics(day: DayTopics, claims: ReadonlyMap<MinuteRow, TopicNote>): ChosenMinute[] {
  const minutes = day.rows
    .filter((row) => row.present && !claims.has(row))
    .map((row) => ({ row, score: scoreMinute(row, day) }));
  const path = viterbiPath(
    [...day.topics.keys()],
    minutes.map(({ score }) => score.total),
    SWITCH_COST,
  );
  return minutes.flatMap(({ row, score }, step) => {
    const topic = path[step];
    return topic === undefined ? [] : [{ row, topic, score }];
  });
}

function byTime(topics: readonly DayTopic[], blocks: readonly TopicBlock[], folding: ContextFolding): Topic[] {
  const msByTopic: Tally = new Map();
  for (const { topic, beginMs, endMs } of blocks) addTo(msByTopic, topic, endMs - beginMs);
  return topics
    .toSorted((a, b) => (msByTopic.get(b.id) ?? 0) - (msByTopic.get(a.id) ?? 0))
    .map(({ context, id, kind, name, words, ...optional }) => ({
      id,
      kind,
      name,
      ...(context !== '' && { context: folding.label(context), contextKey: context }),
      ...optional,
      words,
    }));
}
