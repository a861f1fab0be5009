import { REMOTE_PARTS, type RemotePart } from '../../shared/model/trackerErrors.js';
import type { SignalStore } from '../store/contract.js';
import { createScopedStore } from './scopedStore.js';

/** Keys that a remote host keeps in its own scope, beside those of its collectors. */
export const REMOTE_KV = {
  /** Newly found repositories start at that moment and import no history. */
  seedAtNow: 'tracker.seedAtNow',
  /** The home folder over there, as its connection last reported it. */
  home: 'remote.home',
} as const;

/** Set while a part of a host still has to start at the end of what it can read. */
export function seedPendingKey(part: RemotePart): string {
  return `remote.seedPending.${part}`;
}

/**
 * Makes a host start at the end of everything it can read, so that deleted data does not come back. The host does so
 * at its next ticks: it may be out of reach now.
 */
export function markRemoteWiped(base: SignalStore, hostId: string): void {
  const scope = createScopedStore(base, hostId);
  scope.transaction(() => {
    scope.kvSet(REMOTE_KV.seedAtNow, true);
    for (const part of REMOTE_PARTS) {
      scope.kvSet(seedPendingKey(part), true);
    }
  });
}
