import { isPlainObject } from '../../shared/model/validation.js';
import type { SignalStore } from '../store/contract.js';
import { keptKey } from '../store/kvKeys.js';

export const GIT_DELETED_RANGES_KV_KEY = keptKey('git.deletedRanges');

/** More deletions than anybody makes while git keeps a line of a reflog, which is 90 days. */
const MAX_RANGES = 1000;

/** A range that the user deleted; `untilMs` is exclusive. */
export interface DeletedGitRange {
  readonly fromMs: number;
  readonly untilMs: number;
  /** What was written later is new, even where it carries an older date. */
  readonly deletedMs: number;
}

/** Git rewrites its reflogs now and then, and they are read from their start again: this keeps deleted rows away. */
export function rememberDeletedGitRange(store: Pick<SignalStore, 'kvGet' | 'kvSet'>, range: DeletedGitRange): void {
  if (!(range.fromMs < range.untilMs)) return;
  const others = readDeletedGitRanges(store).filter(
    ({ fromMs, untilMs }) => fromMs < range.fromMs || untilMs > range.untilMs,
  );
  store.kvSet(GIT_DELETED_RANGES_KV_KEY, [...others, range].slice(-MAX_RANGES));
}

/** In the order of their deletion. */
export function readDeletedGitRanges(store: Pick<SignalStore, 'kvGet'>): DeletedGitRange[] {
  const stored = store.kvGet(GIT_DELETED_RANGES_KV_KEY);
  return Array.isArray(stored) ? stored.filter(isDeletedRange) : [];
}

/** Whether something of that time was deleted after it had been written. */
export function isDeleted(ranges: readonly DeletedGitRange[], atMs: number, writtenMs: number): boolean {
  return ranges.some(
    ({ fromMs, untilMs, deletedMs }) => atMs >= fromMs && atMs < untilMs && writtenMs < startOfSecond(deletedMs),
  );
}

/** Reflogs know whole seconds only. What was written in the same second as something else counts as later. */
export function startOfSecond(ms: number): number {
  return Math.floor(ms / 1000) * 1000;
}

function isDeletedRange(value: unknown): value is DeletedGitRange {
  return (
    isPlainObject(value) &&
    [value['fromMs'], value['untilMs'], value['deletedMs']].every((ms) => typeof ms === 'number')
  );
}
