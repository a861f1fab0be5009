import { createHash } from 'node:crypto';
import { HOUR_MS, MINUTE_MS, parseTime } from '../../../shared/base/time.js';
import type { BoardLongParts, BoardTurn } from '../../../shared/taskboard/board.js';
import { asText, type JsonRecord } from '../../agents/parseHelpers.js';

/** The longest silence in which a turn without an end still counts as running. */
export const FRESH_ACTIVITY_MS = 5 * MINUTE_MS;
/** The same while a tool call is open: a build adds nothing to the file until it returns. */
export const OPEN_TOOL_MS = HOUR_MS;

export const TITLE_MAX = 160;
export const MESSAGE_MAX = 3000;
export const RESULT_MAX = 64_000;

/** A larger number is a time in milliseconds, a smaller one in seconds. */
const SECONDS_MAX = 1e12;

/** What a session file says at one moment. */
export interface SessionHistory extends BoardTurn, BoardLongParts {
  /** These four as a transcript names them; empty where the agent keeps them elsewhere. */
  readonly sessionId: string;
  readonly cwd: string;
  readonly model: string;
  readonly title: string;
  /** The session that has taken this one over; empty for none, and once this one goes on itself. */
  readonly continuedIn: string;
}

/** What the living process of a session says of itself. */
export interface AgentProcess {
  /** It has a question or a request for a permission on its screen. */
  readonly asks: boolean;
  readonly isBusy: boolean;
  /** Since when it is in this state; 0 for unknown. */
  readonly sinceMs: number;
}

/** Keeps what the records of one file say, never the records. No content makes it fail. */
export interface HistoryParser {
  /** In the order of the file. `fallbackMs` is the time of a record that carries none. */
  record(record: JsonRecord, fallbackMs: number): void;
  /** Decides what depends on the clock: a session goes quiet while its file stays the same. Changes nothing. */
  result(nowMs: number, fileMtimeMs: number, living?: AgentProcess): SessionHistory;
}

/** The latest result of a session. It outlives the start of the next turn. */
export type Completion = Pick<
  SessionHistory,
  'completionId' | 'completedAt' | 'completionMessage' | 'completionTruncated'
>;

export const NO_COMPLETION: Completion = {
  completionId: null,
  completedAt: 0,
  completionMessage: '',
  completionTruncated: false,
};

/** The user's ticks are stored under this id: its recipe must never change. */
export function completionIdOf(name: string, record: JsonRecord, message: string): string {
  const digest = createHash('sha256')
    .update(`${asText(record['timestamp'])}\n${message}`)
    .digest('hex');
  return `${name}:${digest.slice(0, 20)}`;
}

/** Counts the records of a file and knows the latest of their times. */
export class RecordClock {
  /** The number of the record in hand, from 1. */
  ordinal = 0;
  #greatestMs: number | null = null;
  #lastMs: number | null = null;

  /** Answers the time of the next record. */
  take(record: JsonRecord, fallbackMs: number): number {
    this.ordinal += 1;
    const at = recordTime(record);
    if (at === null) return fallbackMs;
    this.#greatestMs = Math.max(this.#greatestMs ?? 0, at);
    this.#lastMs = at;
    return at;
  }

  /** Null while no record had a time. One from a clock that ran ahead must not hide those that followed it. */
  latestMs(nowMs: number): number | null {
    return this.#greatestMs !== null && isAhead(nowMs, this.#greatestMs) ? this.#lastMs : this.#greatestMs;
  }
}

export function recordTime({ timestamp }: JsonRecord): number | null {
  if (typeof timestamp !== 'number') return parseTime(timestamp) ?? null;
  return asMoment(timestamp > SECONDS_MAX ? timestamp : timestamp * 1000);
}

/** Null for what no date can hold: the window could not write it. */
export function asMoment(ms: unknown): number | null {
  return typeof ms === 'number' && !Number.isNaN(new Date(ms).getTime()) ? ms : null;
}

export function isFresh(nowMs: number, latestMs: number): boolean {
  return isWithin(nowMs, latestMs, FRESH_ACTIVITY_MS);
}

export function isWorking(nowMs: number, latestMs: number, openToolCalls: number): boolean {
  return isWithin(nowMs, latestMs, openToolCalls > 0 ? OPEN_TOOL_MS : FRESH_ACTIVITY_MS);
}

/** A moment far ahead is not recent: one wrong clock would keep a session at work for ever. */
export function isWithin(nowMs: number, atMs: number, spanMs: number): boolean {
  return nowMs - atMs <= spanMs && !isAhead(nowMs, atMs);
}

function isAhead(nowMs: number, atMs: number): boolean {
  return atMs - nowMs > FRESH_ACTIVITY_MS;
}
