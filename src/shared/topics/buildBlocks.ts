import { ANALYTICS_BREAK_MIN_MS } from '../analytics/constants.js';
import { MINUTE_MS } from '../base/time.js';
import { blockReasons, type ChosenMinute, NO_REASONS, type TopicReasons } from './blockReasons.js';
import type { ContextFolding } from './contextFolding.js';
import type { DayTopics } from './dayTopics.js';
import type { WordsOf } from './topicWords.js';

const BREAK_MINUTES = ANALYTICS_BREAK_MIN_MS / MINUTE_MS;

export interface TopicBlock {
  readonly beginMs: number;
  readonly endMs: number;
  /** Id of the topic. */
  readonly topic: string;
  readonly reasons: TopicReasons;
}

export interface BlocksInput {
  readonly day: DayTopics;
  /** In time order. */
  readonly chosen: readonly ChosenMinute[];
  readonly folding: ContextFolding;
  readonly wordsOf: WordsOf;
  /** The bounds of the blocks. */
  readonly fromMs: number;
  readonly toMs: number;
  readonly withReasons?: boolean;
}

/**
 * Joins the chosen minutes to blocks like a stopwatch that is left running: a short absence stays inside a block, a
 * break or a minute of another topic ends it.
 */
export function buildBlocks({ day, chosen, folding, wordsOf, fromMs, toMs, withReasons }: BlocksInput): TopicBlock[] {
  return segmentsOf(chosen).map(({ topic, first, last, minutes }) => ({
    beginMs: Math.max(fromMs, first.beginMs),
    endMs: Math.min(toMs, last.beginMs + MINUTE_MS),
    topic,
    reasons: withReasons === false ? NO_REASONS : blockReasons(day, topic, minutes, folding, wordsOf),
  }));
}

function segmentsOf(chosen: readonly ChosenMinute[]) {
  const segments: {
    readonly topic: string;
    readonly first: ChosenMinute['row'];
    last: ChosenMinute['row'];
    readonly minutes: ChosenMinute[];
  }[] = [];
  for (const minute of chosen) {
    const { row, topic } = minute;
    const segment = segments.at(-1);
    if (segment && segment.topic === topic && row.index - segment.last.index - 1 < BREAK_MINUTES) {
      segment.last = row;
      segment.minutes.push(minute);
    } else segments.push({ topic, first: row, last: row, minutes: [minute] });
  }
  return segments;
}
