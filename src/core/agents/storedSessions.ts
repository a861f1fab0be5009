import {
  type AgentSession,
  compareSessions,
  type SessionRangeUsage,
  type SessionState,
} from '../../shared/agents/session.js';
import { HOUR_MS } from '../../shared/base/time.js';
import type { SignalStore } from '../store/contract.js';
import type { AgentOptions } from './agentOptions.js';
import { rememberDeletedRange } from './deletedRanges.js';
import { type DeriveOptions, deriveSession } from './deriveSession.js';
import { eraseSessionRange } from './eraseSessionRange.js';
import { storedEndMs, storeSessionBlocks } from './sessionBlocks.js';
import { ensureSessionState } from './sessionState.js';
import { sessionUsageIndex } from './sessionUsage.js';
import type { AgentTranscriptSource } from './transcriptSource.js';
import { usageHourKeyToMs } from './usageHours.js';

// What can be read and deleted of stored sessions without a collector, which a remote host may not have.

type SessionSource = Pick<AgentTranscriptSource, 'agent' | 'sessionKvPrefix'>;

/** Every session with a block in the range, in the order of `compareSessions`. */
export function readStoredSessions(
  store: Pick<SignalStore, 'kvGet' | 'kvKeys'>,
  options: DeriveOptions,
  fromMs: number,
  toMs: number,
  source: SessionSource,
): AgentSession[] {
  return sessionsInRange(readStoredStates(store, source), options, fromMs, toMs, source);
}

export function readStoredStates(store: Pick<SignalStore, 'kvGet' | 'kvKeys'>, source: SessionSource): SessionState[] {
  return store.kvKeys(source.sessionKvPrefix).map((key) => readStoredState(store, source, key));
}

export function readStoredState(
  store: Pick<SignalStore, 'kvGet'>,
  source: Pick<AgentTranscriptSource, 'sessionKvPrefix'>,
  key: string,
): SessionState {
  return ensureSessionState(store.kvGet(key), key.slice(source.sessionKvPrefix.length), '');
}

export function sessionsInRange(
  states: readonly Readonly<SessionState>[],
  options: DeriveOptions,
  fromMs: number,
  toMs: number,
  source: SessionSource,
): AgentSession[] {
  return states
    .map((state) => deriveSession(state, options, source.agent))
    .filter((session) => hasBlockIn(session, fromMs, toMs))
    .sort(compareSessions);
}

export function hasBlockIn({ blocks }: AgentSession, fromMs: number, toMs: number): boolean {
  return blocks.some((block) => block.beginMs < toMs && storedEndMs(block) > fromMs);
}

export function usageInRange(
  states: readonly Readonly<SessionState>[],
  fromMs: number,
  toMs: number,
): Map<string, SessionRangeUsage> {
  const usages = new Map<string, SessionRangeUsage>();
  for (const state of states) {
    const usage = sessionUsageIndex(state)(fromMs, toMs);
    if (Object.keys(usage.byModel).length > 0) usages.set(state.sessionId, usage);
  }
  return usages;
}

/**
 * Takes a range out of every session of the source and remembers it for later scans. The caller has deleted the rows
 * of the range; this writes the parts of their blocks that lie outside again.
 */
export function deleteSessionRange(
  store: SignalStore,
  options: Pick<AgentOptions, 'blockGapMinutes' | 'titles'>,
  fromMs: number,
  untilMs: number,
  source: SessionSource & Pick<AgentTranscriptSource, 'deletedRangesKvKey'>,
): { readonly changed: number; readonly removed: number } {
  if (!(fromMs < untilMs)) return { changed: 0, removed: 0 };
  return store.transaction(() => {
    let changed = 0;
    let removed = 0;
    for (const key of store.kvKeys(source.sessionKvPrefix)) {
      const state = readStoredState(store, source, key);
      const result = eraseSessionRange(state, fromMs, untilMs, { hourBuckets: 'starting' });
      if (result === 'unchanged') continue;
      if (result === 'empty') {
        store.kvDelete(key);
        removed += 1;
        continue;
      }
      store.kvSet(key, state);
      storeSessionBlocks(store, deriveSession(state, options, source.agent), options);
      changed += 1;
    }
    rememberDeletedRange(store, fromMs, untilMs, source);
    return { changed, removed };
  });
}

/** The latest moment a state knows of, or null. Responses that may still grow do not count. */
export function sessionLastActivityMs(state: Readonly<SessionState>): number | null {
  let last = state.copiedUntilMs ?? Number.NEGATIVE_INFINITY;
  for (const hourKey in state.lineMarks) last = Math.max(last, usageHourKeyToMs(hourKey) ?? last);
  for (const time of state.messageTimes) last = Math.max(last, time);
  for (const time of state.promptTimes) last = Math.max(last, time);
  for (const hourKey of Object.keys(state.usageByHour)) {
    const startMs = usageHourKeyToMs(hourKey);
    // A session may have waited for a subagent long after its own last message.
    if (startMs !== null) last = Math.max(last, startMs + HOUR_MS);
  }
  return Number.isFinite(last) ? last : null;
}
