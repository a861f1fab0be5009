import type { StoredSignal } from '../../shared/model/signals.js';
import { REMOTE_PARTS, type RemotePart } from '../../shared/model/trackerErrors.js';
import { isPlainObject } from '../../shared/model/validation.js';
import { type DeletedRange, readDeletedRanges, rememberDeletedRange } from '../agents/deletedRanges.js';
import type { SignalStore } from '../store/contract.js';
import { droppedKey, type KvKey, keptKey, keyBelow } from '../store/kvKeys.js';
import { createScopedStore } from './scopedStore.js';

/** Keys that a remote host keeps in its own scope, beside those of its collectors. */
export const REMOTE_KV = {
  /** The home folder over there, as its connection last reported it. */
  home: droppedKey('remote.home'),
  /** Logins are recorded from this time on. */
  sessionsSince: keptKey('ssh.sinceMs'),
} as const;

const DELETIONS = { deletedRangesKvKey: keptKey('remote.deletedRanges') };
const DELETED_PAUSES = { deletedRangesKvKey: keptKey('remote.deletedPauses') };
const SEED_PENDING_PREFIX = keptKey('remote.seedPending.');
const INIT_PREFIX = keptKey('remote.init.');

/** Set while a part of a host still has to start at the end of what it can read. */
export function seedPendingKey(part: RemotePart): KvKey {
  return keyBelow(SEED_PENDING_PREFIX, part);
}

export function isSeedPending(scope: SignalStore, part: RemotePart): boolean {
  return scope.kvGet(seedPendingKey(part)) === true;
}

export function markSeeded(scope: SignalStore, part: RemotePart): void {
  scope.kvDelete(seedPendingKey(part));
}

/** Only then does it count whether the user asked for the history. */
export function isFirstStart(scope: SignalStore, part: RemotePart): boolean {
  return scope.kvGet(initKey(part)) === undefined;
}

export function markStarted(scope: SignalStore, part: RemotePart, atMs: number): void {
  if (isFirstStart(scope, part)) scope.kvSet(initKey(part), { atMs });
}

/** When the part was first read; null before that. */
export function firstStartMs(scope: SignalStore, part: RemotePart): number | null {
  const mark = scope.kvGet(initKey(part));
  return isPlainObject(mark) && typeof mark['atMs'] === 'number' ? mark['atMs'] : null;
}

/** Keeps the host's logins and file changes of a deleted range away. They may be read days later, and again and again. */
export function rememberHostDeletion(scope: SignalStore, { fromMs, untilMs }: DeletedRange): void {
  rememberDeletedRange(scope, fromMs, untilMs, DELETIONS);
}

export function readHostDeletions(scope: SignalStore): readonly DeletedRange[] {
  return readDeletedRanges(scope, DELETIONS);
}

/** The row of a pause goes whole, also when only its end is deleted. What changed over there meanwhile must stay out. */
export function rememberDeletedPauses(scope: SignalStore, pauses: readonly StoredSignal[]): void {
  for (const { beginMs, endMs } of pauses) rememberDeletedRange(scope, beginMs, endMs ?? beginMs, DELETED_PAUSES);
}

export function readDeletedPauses(scope: SignalStore): readonly DeletedRange[] {
  return readDeletedRanges(scope, DELETED_PAUSES);
}

/**
 * Makes a host start at the end of everything it can read, so that deleted data does not come back. The host does so
 * at its next ticks: it may be out of reach now.
 */
export function markRemoteWiped(base: SignalStore, hostId: string): void {
  const scope = createScopedStore(base, hostId);
  scope.transaction(() => {
    for (const part of REMOTE_PARTS) {
      // Every line of a reflog has its time: the remembered range is enough, and loses nothing that came since.
      if (part !== 'git') scope.kvSet(seedPendingKey(part), true);
    }
  });
}

function initKey(part: RemotePart): KvKey {
  return keyBelow(INIT_PREFIX, part);
}
