import {
  type AgentBlock,
  type AgentSession,
  emptyModelTotals,
  type SessionState,
} from '../../shared/agents/session.js';
import { shorten } from '../../shared/base/text.js';
import { MINUTE_MS } from '../../shared/base/time.js';
import type { AgentKind } from '../../shared/model/signals.js';
import type { AgentOptions } from './agentOptions.js';
import { addAllTotals, addTotals } from './modelTotals.js';
import { TITLE_MAX_LENGTH } from './sessionAccumulator.js';
import { withoutTexts } from './sessionState.js';

export type DeriveOptions = Pick<AgentOptions, 'blockGapMinutes'> & Partial<Pick<AgentOptions, 'titles'>>;

/** A session as everybody reads it. Derived at every read, so a new block gap needs no new scan. */
export function deriveSession(
  stored: Readonly<SessionState>,
  options: DeriveOptions,
  agent: AgentKind = 'claude-code',
): AgentSession {
  const state = options.titles === 'workspaceOnly' ? withoutTexts(stored) : stored;
  const times = sortedUnique(state.messageTimes);
  const prompts = sortedUnique(state.promptTimes);
  const tokens = emptyModelTotals();
  const subagentTokens = emptyModelTotals();
  addAllTotals(tokens, state.tokensByModel);
  addAllTotals(tokens, state.subagentTokensByModel);
  addAllTotals(subagentTokens, state.subagentTokensByModel);
  for (const usage of Object.values(state.usageByMessageId)) {
    addTotals(tokens, usage.model, usage);
    if (usage.sidechain) addTotals(subagentTokens, usage.model, usage);
  }
  return {
    id: state.sessionId,
    agent,
    project: state.project,
    title: sessionTitle(state),
    ...(state.firstPrompt ? { firstPrompt: state.firstPrompt } : {}),
    ...(state.client === undefined ? {} : { client: state.client }),
    blocks: blocksOf(times, prompts, Math.max(0, options.blockGapMinutes) * MINUTE_MS),
    prompts,
    turnEnds: turnEndsOf(times, prompts),
    tokens,
    subagentTokens,
  };
}

export function sessionTitle(state: Readonly<SessionState>): string {
  const { customTitle, summary, firstPrompt } = state;
  return customTitle ?? summary ?? (firstPrompt ? shorten(firstPrompt, TITLE_MAX_LENGTH) : workspaceName(state));
}

/** The folder may come from any machine, so both separators count on every platform. */
function workspaceName(state: Readonly<SessionState>): string {
  const name = state.project.split(/[\\/]+/).findLast((segment) => segment !== '');
  const isDrive = name !== undefined && /^[A-Za-z]:$/.test(name);
  return (isDrive ? undefined : name) ?? (state.projectSlug || state.sessionId);
}

function blocksOf(times: readonly number[], prompts: readonly number[], gapMs: number): AgentBlock[] {
  const blocks: { beginMs: number; endMs: number; promptCount: number }[] = [];
  let last: (typeof blocks)[number] | undefined;
  for (const time of times) {
    if (last !== undefined && time - last.endMs <= gapMs) {
      last.endMs = time;
    } else {
      last = { beginMs: time, endMs: time, promptCount: 0 };
      blocks.push(last);
    }
  }
  let next = 0;
  for (const prompt of prompts) {
    while ((blocks[next]?.endMs ?? Number.POSITIVE_INFINITY) < prompt) next += 1;
    const block = blocks[next];
    if (block !== undefined && block.beginMs <= prompt) block.promptCount += 1;
  }
  return blocks;
}

/** The last message of each prompt's turn, or the prompt itself when nothing followed. */
function turnEndsOf(times: readonly number[], prompts: readonly number[]): number[] {
  let next = 0;
  return prompts.map((prompt, index) => {
    const nextPrompt = prompts[index + 1] ?? Number.POSITIVE_INFINITY;
    while ((times[next] ?? Number.POSITIVE_INFINITY) < nextPrompt) next += 1;
    return Math.max(prompt, times[next - 1] ?? prompt);
  });
}

/** A sorted copy without repeats. Transcripts are written in order, so there is mostly nothing to sort. */
function sortedUnique(times: readonly number[]): number[] {
  if (isAscending(times)) return times.slice();
  return [...new Set(times.filter(Number.isFinite))].sort((a, b) => a - b);
}

function isAscending(times: readonly number[]): boolean {
  let previous = Number.NEGATIVE_INFINITY;
  for (const time of times) {
    if (!(time > previous)) return false;
    previous = time;
  }
  return previous < Number.POSITIVE_INFINITY;
}
