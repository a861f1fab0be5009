import type { AgentKind } from '../model/signals.js';

/** Token counts of one model. */
export interface TokenTotals {
  /** Input tokens neither read from nor written to the prompt cache. */
  input: number;
  output: number;
  cacheRead: number;
  /** Cache writes kept for five minutes; every cache write of an agent with one cache tier. */
  cacheCreation5m: number;
  cacheCreation1h: number;
  /** Billionths of an AI Credit. Absent for agents that are not billed in credits; 0 is a value. */
  nanoAiu?: number;
}

/**
 * Totals by model id. Model ids come from outside: build one with `emptyModelTotals`, which has no
 * prototype that a model named `__proto__` could reach.
 */
export type ModelTotals = Record<string, TokenTotals>;

export function emptyModelTotals(): ModelTotals {
  return Object.create(null);
}

/** A stretch of activity without a pause longer than the block gap. */
export interface AgentBlock {
  readonly beginMs: number;
  /** Time of the last message; equals `beginMs` for a block of one message. */
  readonly endMs: number;
  readonly promptCount: number;
}

/** One session of a coding agent as the window, the API and the attribution read it. */
export interface AgentSession {
  readonly id: string;
  readonly agent: AgentKind;
  /** Working folder; may be empty. */
  readonly project: string;
  readonly title: string;
  readonly firstPrompt?: string;
  readonly client?: string;
  /** Ascending. */
  readonly blocks: readonly AgentBlock[];
  /** Ascending, without repeats. */
  readonly prompts: readonly number[];
  /** One per prompt, in the order of `prompts`. */
  readonly turnEnds: readonly number[];
  /** Lifetime usage, subagents included. */
  readonly tokens: Readonly<ModelTotals>;
  /** The subagents' share of `tokens`. */
  readonly subagentTokens: Readonly<ModelTotals>;
  /** Id of the remote host the session ran on; absent for this machine. */
  readonly source?: string;
}

/** Token usage of one session inside a range. */
export interface SessionRangeUsage {
  /** Subagents included. */
  readonly byModel: Readonly<ModelTotals>;
  /** The subagents' share of `byModel`. */
  readonly subagentByModel: Readonly<ModelTotals>;
}

/** The usage of one model response that may still grow. */
export interface PendingUsage extends TokenTotals {
  model: string;
  /** 0 when the line had no time. */
  atMs: number;
  sidechain: boolean;
}

/** Folded usage of one UTC hour. */
export interface HourUsage {
  main: ModelTotals;
  subagent: ModelTotals;
}

/** What is stored of a session: only what cannot be computed again from the rest. */
export interface SessionState {
  version: number;
  sessionId: string;
  project: string;
  /** Name of Claude Code's project folder; empty for the other agents. */
  projectSlug: string;
  /** Whole seconds in the order of arrival, not sorted. */
  messageTimes: number[];
  promptTimes: number[];
  /** Responses that may still grow, by response id. */
  usageByMessageId: Record<string, PendingUsage>;
  tokensByModel: ModelTotals;
  /** Not contained in `tokensByModel`. */
  subagentTokensByModel: ModelTotals;
  /** By UTC hour, such as `2026-09-15T08`. */
  usageByHour: Record<string, HourUsage>;
  /** By UTC hour: what tells the lines that this session counted when a fork repeats them. */
  lineMarks?: Record<string, string>;
  /** Lines up to this time may have been counted without a mark. */
  unmarkedUntilMs?: number;
  /** The latest line that this session repeats of another. A fork that never goes on has no other time. */
  copiedUntilMs?: number;
  customTitle?: string;
  summary?: string;
  firstPrompt?: string;
  client?: string;
}

/** Longest first prompt that is stored of a session, in UTF-16 units. */
export const FIRST_PROMPT_MAX_LENGTH = 200;

/** The order of sessions everywhere: by the begin of the first block, then by id. */
export function compareSessions(
  a: Pick<AgentSession, 'id' | 'blocks'>,
  b: Pick<AgentSession, 'id' | 'blocks'>,
): number {
  const byBegin = (a.blocks[0]?.beginMs ?? 0) - (b.blocks[0]?.beginMs ?? 0);
  if (byBegin !== 0) return byBegin;
  if (a.id === b.id) return 0;
  return a.id < b.id ? -1 : 1;
}
