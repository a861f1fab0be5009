import type { SignalStore } from '../store/contract.js';
import { keptKey, keyBelow } from '../store/kvKeys.js';
import { deleteSourceData } from './scopedStore.js';

const REMOVED_HOST_PREFIX = keptKey('tracker.removedHost.');

/** What went with a removed host. */
export interface HostRemoval {
  readonly rows: number;
  readonly keys: number;
}

/**
 * Notes whether everything that a host recorded is to go when it leaves the configuration. It goes when the next runtime
 * starts: nothing can write any of it back then, and a deletion that failed is not forgotten together with the host.
 */
export function markHostRemoval(
  store: Pick<SignalStore, 'kvDelete' | 'kvSet'>,
  hostId: string,
  deleteData: boolean,
): void {
  const key = keyBelow(REMOVED_HOST_PREFIX, hostId);
  if (deleteData) store.kvSet(key, true);
  else store.kvDelete(key);
}

/**
 * Deletes what the marked hosts left, unless they are still configured; answers what went, by host. Belongs into the
 * transaction of a deletion.
 */
export function deleteMarkedHosts(store: SignalStore, configuredIds: readonly string[]): Map<string, HostRemoval> {
  const removals = new Map<string, HostRemoval>();
  for (const key of store.kvKeys(REMOVED_HOST_PREFIX)) {
    const hostId = key.slice(REMOVED_HOST_PREFIX.length);
    if (!configuredIds.includes(hostId)) removals.set(hostId, deleteSourceData(store, hostId));
    store.kvDelete(key);
  }
  return removals;
}
