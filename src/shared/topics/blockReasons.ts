import type { ContextFolding } from './contextFolding.js';
import type { DayTopics } from './dayTopics.js';
import type { MinuteRow } from './minuteRow.js';
import type { MinuteScore, ScoreSource } from './minuteScore.js';
import { roundTo } from './rounding.js';
import { addTo, ranked, type Tally } from './tally.js';
import type { WordsOf } from './topicWords.js';
import type { TopicWindow } from './windowTopics.js';

/** The longest list of a block's reasons. The windows are all listed. */
export const REASON_LIST_MAX = 20;

const SOURCE_ORDER: readonly ScoreSource[] = [
  'note',
  'meeting',
  'window',
  'prompts',
  'commit',
  'agent',
  'files',
  'base',
];

/** A minute with the topic that it was given. */
export interface ChosenMinute {
  readonly row: MinuteRow;
  readonly topic: string;
  readonly score: MinuteScore;
}

/** Why a block has its topic. The calendar puts it into words. */
export interface TopicReasons {
  /** The points of the block's topic. */
  readonly points: number;
  readonly bySource: readonly { readonly source: ScoreSource; readonly points: number; readonly minutes: number }[];
  /** Minutes in which the topic earned nothing. */
  readonly carriedMinutes: number;
  /** The other topics with points. */
  readonly alternatives: readonly { readonly topic: string; readonly points: number }[];
  readonly meetings: readonly { readonly name: string; readonly topic: string; readonly minutes: number }[];
  /** The sessions in which the user was active. */
  readonly sessions: readonly SessionReason[];
  /** The sessions whose agent was busy. */
  readonly agents: readonly SessionReason[];
  readonly files: readonly { readonly context: string; readonly contextKey: string; readonly changes: number }[];
  /** Earliest first. */
  readonly commits: readonly {
    readonly context: string;
    readonly contextKey: string;
    readonly subject: string;
    readonly atMs: number;
  }[];
  /** The words of the windows and of the sessions' titles. */
  readonly words: readonly WordReason[];
  /** The words of the windows that say nothing about the work. */
  readonly ignoredWords: readonly WordReason[];
  /** Every window that was the top one of a minute. */
  readonly windows: readonly (Pick<TopicWindow, 'app' | 'title' | 'topic' | 'how' | 'detail' | 'ignoredWords'> & {
    readonly minutes: number;
  })[];
}

interface SessionReason {
  readonly topic: string;
  readonly title: string;
  readonly minutes: number;
}

interface WordReason {
  readonly word: string;
  readonly minutes: number;
}

export const NO_REASONS: TopicReasons = {
  points: 0,
  bySource: [],
  carriedMinutes: 0,
  alternatives: [],
  meetings: [],
  sessions: [],
  agents: [],
  files: [],
  commits: [],
  words: [],
  ignoredWords: [],
  windows: [],
};

export function blockReasons(
  day: DayTopics,
  topic: string,
  minutes: readonly ChosenMinute[],
  folding: ContextFolding,
  wordsOf: WordsOf,
): TopicReasons {
  const totals: Tally = new Map();
  const topWindows: Tally = new Map();
  const prompts: Tally = new Map();
  const agents: Tally = new Map();
  const meetings: Tally = new Map();
  const files: Tally = new Map();
  const commitIds = new Set<string>();
  for (const { row, score } of minutes) {
    for (const [scored, points] of score.total) addTo(totals, scored, points);
    if (row.topWindow !== '') addTo(topWindows, row.topWindow);
    for (const session of row.prompts) addTo(prompts, session);
    for (const session of row.agents) addTo(agents, session);
    if (row.meeting !== '') addTo(meetings, row.meeting);
    for (const [context, changes] of row.files) addTo(files, context, changes);
    for (const ids of row.commits.values()) for (const id of ids) commitIds.add(id);
  }

  const nameOf = (id: string) => day.topics.get(id)?.name ?? '';
  const sessionReasons = (tally: Tally) =>
    topOf(tally).map(([id, count]) => ({ topic: id, title: nameOf(id), minutes: count }));
  return {
    points: roundTo(totals.get(topic) ?? 0, 1),
    ...ownScore(topic, minutes),
    alternatives: ranked(totals)
      .filter(([id]) => id !== topic)
      .slice(0, REASON_LIST_MAX)
      .map(([id, points]) => ({ topic: id, points: roundTo(points, 1) })),
    meetings: topOf(meetings).map(([id, count]) => ({ name: nameOf(id), topic: id, minutes: count })),
    sessions: sessionReasons(prompts),
    agents: sessionReasons(agents),
    files: topOf(files).map(([key, changes]) => ({ context: folding.label(key), contextKey: key, changes })),
    commits: [...commitIds]
      .flatMap((id) => day.commits.get(id) ?? [])
      .map(({ context, subject, atMs }) => ({ context: folding.label(context), contextKey: context, subject, atMs }))
      .sort((a, b) => a.atMs - b.atMs)
      .slice(0, REASON_LIST_MAX),
    ...windowReasons(day, topWindows, prompts, wordsOf),
  };
}

/** Where the points of the block's own topic came from. */
function ownScore(topic: string, minutes: readonly ChosenMinute[]): Pick<TopicReasons, 'bySource' | 'carriedMinutes'> {
  const pointsBySource: Tally<ScoreSource> = new Map();
  const minutesBySource: Tally<ScoreSource> = new Map();
  let carriedMinutes = 0;
  for (const { score } of minutes) {
    const sources = score.bySource.get(topic);
    if (!sources) carriedMinutes += 1;
    for (const [source, points] of sources ?? []) {
      addTo(pointsBySource, source, points);
      addTo(minutesBySource, source);
    }
  }
  const bySource = SOURCE_ORDER.filter((source) => pointsBySource.has(source))
    .map((source) => ({
      source,
      points: roundTo(pointsBySource.get(source) ?? 0, 1),
      minutes: minutesBySource.get(source) ?? 0,
    }))
    .sort((a, b) => b.points - a.points || b.minutes - a.minutes);
  return { bySource, carriedMinutes };
}

function windowReasons(
  day: DayTopics,
  topWindows: Tally,
  prompts: Tally,
  wordsOf: WordsOf,
): Pick<TopicReasons, 'words' | 'ignoredWords' | 'windows'> {
  const words: Tally = new Map();
  const ignored: Tally = new Map();
  const windows: TopicReasons['windows'][number][] = [];
  for (const [key, minutes] of ranked(topWindows)) {
    const window = day.windows.get(key);
    if (!window) continue;
    for (const word of window.words) addTo(words, word, minutes);
    for (const word of window.ignoredWords) addTo(ignored, word, minutes);
    const { app, title, topic, how, detail, ignoredWords } = window;
    windows.push({ app, title, minutes, topic, how, detail, ignoredWords });
  }
  for (const [id, minutes] of prompts) {
    for (const word of wordsOf(day.topics.get(id)?.name)) addTo(words, word, minutes);
  }
  const toReasons = (tally: Tally) => topOf(tally).map(([word, minutes]) => ({ word, minutes }));
  return { words: toReasons(words), ignoredWords: toReasons(ignored), windows };
}

function topOf(tally: Tally): [key: string, value: number][] {
  return ranked(tally).slice(0, REASON_LIST_MAX);
}
