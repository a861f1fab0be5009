import { normalizePath } from '../../shared/attribution/paths.js';
import { LOCAL_SOURCE, type StoredSignal } from '../../shared/model/signals.js';
import type { SignalStore } from '../store/contract.js';

/** Rows written or looked up before the event loop gets a turn: a first import brings thousands. */
export const ROWS_PER_TURN = 500;

/**
 * The commits of this machine, or of the remote host whose store it is. Those of another machine may name repositories
 * under the same paths.
 */
export function storedCommits(store: SignalStore, fromMs: number): StoredSignal[] {
  return store.queryRange({ fromMs, toMs: Number.MAX_SAFE_INTEGER, types: ['git.commit'], source: LOCAL_SOURCE });
}

/** The full hash; empty for a row without one. */
export function commitSha({ data }: StoredSignal): string {
  return typeof data['Id'] === 'string' ? data['Id'] : '';
}

/** Empty for a row that names none. */
export function workTreeOf({ data }: StoredSignal): string {
  return typeof data['ArtifactUri'] === 'string' ? data['ArtifactUri'] : '';
}

export function workTreeKey(row: StoredSignal): string {
  return normalizePath(workTreeOf(row));
}

/** The rows by key, each group in their order. Rows with an empty key are left out. */
export function groupRows(
  rows: readonly StoredSignal[],
  keyOf: (row: StoredSignal) => string,
): Map<string, StoredSignal[]> {
  const groups = new Map<string, StoredSignal[]>();
  for (const row of rows) {
    const key = keyOf(row);
    if (key === '') continue;
    const group = groups.get(key);
    if (group) group.push(row);
    else groups.set(key, [row]);
  }
  return groups;
}
