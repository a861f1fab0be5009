import { isPlainObject } from '../../shared/model/validation.js';
import { sha1Hex } from '../model/signalIds.js';
import type { SignalStore } from '../store/contract.js';
import { droppedKey, type KvKey, keyBelow } from '../store/kvKeys.js';
import type { PendingCommit } from './reflogRows.js';

export const REPO_KV_PREFIX = droppedKey('git.repo.');

/** What is remembered of a repository from its first poll on. */
export interface RepoState {
  readonly workTree: string;
  readonly gitDir: string;
  /** The first poll that saw it. */
  readonly backfilledMs: number;
  /** What HEAD is on at the end of its reflog, once a line told. */
  readonly branch?: string;
  /** Commits whose line is read and whose row is still to be written. */
  readonly pending?: readonly PendingCommit[];
}

/** The stored states of the repositories. Nobody else writes them, so each is read from the store once. */
export class RepoStates {
  readonly #states = new Map<string, RepoState | null>();

  constructor(private readonly store: SignalStore) {}

  /** Null for a repository that was never polled. */
  get(workTree: string): RepoState | null {
    let state = this.#states.get(workTree);
    if (state === undefined) {
      const stored = this.store.kvGet(keyOf(workTree));
      state = isPlainObject(stored) ? (stored as unknown as RepoState) : null;
      this.#states.set(workTree, state);
    }
    return state;
  }

  /** Stores the state together with the writes of `work`, all or none. */
  save(state: RepoState, work: () => void): void {
    this.store.transaction(() => {
      work();
      if (JSON.stringify(state) !== JSON.stringify(this.get(state.workTree))) {
        this.store.kvSet(keyOf(state.workTree), state);
      }
    });
    this.#states.set(state.workTree, state);
  }
}

function keyOf(workTree: string): KvKey {
  return keyBelow(REPO_KV_PREFIX, sha1Hex(workTree));
}
