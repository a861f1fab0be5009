import type { SessionState } from '../../shared/agents/session.js';
import { deepFreeze } from '../../shared/model/deepFreeze.js';
import type { SignalStore } from '../store/contract.js';
import { keyBelow } from '../store/kvKeys.js';
import { inStretches } from './inStretches.js';
import { ensureSessionState } from './sessionState.js';
import { readStoredState, sessionLastActivityMs } from './storedSessions.js';
import type { AgentTranscriptSource } from './transcriptSource.js';

/** A stored state, frozen because every reader gets the same object. */
export interface KeptState {
  readonly sessionId: string;
  readonly state: Readonly<SessionState>;
  /** Infinity for a state without messages. */
  readonly firstMessageMs: number;
  readonly lastMessageMs: number;
}

/**
 * The stored sessions of one source. Each is parsed once and kept; a read between two writes costs no query.
 * After a transaction that was rolled back the cache may be ahead of the store, so `clear` it then.
 */
export class SessionStateCache {
  readonly #store: SignalStore;
  readonly #source: AgentTranscriptSource;
  /** By session id. Null until the first read of all states, so that a collector nobody asks keeps nothing. */
  #kept: Map<string, KeptState> | null = null;
  #lastAnswer: { readonly generation: number; readonly states: readonly KeptState[] } | null = null;

  constructor(store: SignalStore, source: AgentTranscriptSource) {
    this.#store = store;
    this.#source = source;
  }

  /** Parses in short steps what the first `all` would parse in one go. */
  async load(): Promise<void> {
    if (this.#lastAnswer !== null) return;
    const { sessionKvPrefix } = this.#source;
    const reading = { transaction: <T>(read: () => T) => read() };
    await inStretches(reading, this.#store.kvKeys(sessionKvPrefix), (key) => {
      const sessionId = key.slice(sessionKvPrefix.length);
      this.#kept ??= new Map();
      const stored = this.#kept.has(sessionId) ? undefined : this.#store.kvGet(key);
      if (stored !== undefined) this.#kept.set(sessionId, keep(sessionId, ensureSessionState(stored, sessionId, '')));
    });
    this.all();
  }

  all(): readonly KeptState[] {
    const { generation } = this.#store;
    if (this.#lastAnswer?.generation === generation) return this.#lastAnswer.states;
    const former = this.#kept;
    this.#kept = new Map();
    for (const key of this.#store.kvKeys(this.#source.sessionKvPrefix)) {
      const sessionId = key.slice(this.#source.sessionKvPrefix.length);
      const kept = former?.get(sessionId) ?? keep(sessionId, readStoredState(this.#store, this.#source, key));
      this.#kept.set(sessionId, kept);
    }
    this.#lastAnswer = { generation, states: [...this.#kept.values()] };
    return this.#lastAnswer.states;
  }

  /** The states whose messages begin before the end of the range and last into it. */
  reaching(fromMs: number, toMs: number): Readonly<SessionState>[] {
    return this.all()
      .filter(({ firstMessageMs, lastMessageMs }) => firstMessageMs < toMs && lastMessageMs + 1 > fromMs)
      .map(({ state }) => state);
  }

  /** The state of one session as it is stored, of whatever version; undefined when there is none. */
  stored(sessionId: string): unknown {
    return this.#kept?.get(sessionId)?.state ?? this.#store.kvGet(this.#source.sessionKvPrefix + sessionId);
  }

  /** Stores a state, which must not change any more. */
  store(sessionId: string, state: SessionState): void {
    this.#store.kvSet(keyBelow(this.#source.sessionKvPrefix, sessionId), state);
    this.#kept?.set(sessionId, keep(sessionId, state));
  }

  delete(sessionId: string): void {
    this.#store.kvDelete(this.#source.sessionKvPrefix + sessionId);
    this.#kept?.delete(sessionId);
  }

  /**
   * Deletes the sessions without activity since the cutoff, and answers how many. Keeps none that it had to parse: there
   * may be thousands, and nobody has asked for them.
   */
  async pruneBefore(cutoffMs: number): Promise<number> {
    let deleted = 0;
    await inStretches(this.#store, this.#store.kvKeys(this.#source.sessionKvPrefix), (key) => {
      const sessionId = key.slice(this.#source.sessionKvPrefix.length);
      const state = this.#kept?.get(sessionId)?.state ?? readStoredState(this.#store, this.#source, key);
      if ((sessionLastActivityMs(state) ?? cutoffMs) >= cutoffMs) return;
      this.delete(sessionId);
      deleted += 1;
    });
    return deleted;
  }

  /** Forgets everything, for a store that was changed without this cache. */
  clear(): void {
    this.#kept = null;
    this.#lastAnswer = null;
  }
}

function keep(sessionId: string, state: SessionState): KeptState {
  let firstMessageMs = Number.POSITIVE_INFINITY;
  let lastMessageMs = Number.NEGATIVE_INFINITY;
  for (const time of state.messageTimes) {
    firstMessageMs = Math.min(firstMessageMs, time);
    lastMessageMs = Math.max(lastMessageMs, time);
  }
  return { sessionId, state: deepFreeze(state), firstMessageMs, lastMessageMs };
}
