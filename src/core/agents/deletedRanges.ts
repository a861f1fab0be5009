import type { SignalStore } from '../store/contract.js';
import { asRecord } from './parseHelpers.js';
import type { AgentTranscriptSource } from './transcriptSource.js';

/** A range the user deleted from a source's sessions; `untilMs` is exclusive. */
export interface DeletedRange {
  readonly fromMs: number;
  readonly untilMs: number;
}

/** How many ranges one source remembers. */
export const MAX_DELETED_RANGES = 64;

type RangeSource = Pick<AgentTranscriptSource, 'deletedRangesKvKey'>;

/** Oldest first, without overlaps. */
export function readDeletedRanges(store: Pick<SignalStore, 'kvGet'>, source: RangeSource): DeletedRange[] {
  const stored = store.kvGet(source.deletedRangesKvKey);
  if (!Array.isArray(stored)) return [];
  return stored.flatMap((entry) => {
    const { fromMs, untilMs } = asRecord(entry) ?? {};
    return typeof fromMs === 'number' && typeof untilMs === 'number' && fromMs < untilMs ? [{ fromMs, untilMs }] : [];
  });
}

export function isDeletedAt(ranges: readonly DeletedRange[], atMs: number): boolean {
  return ranges.some(({ fromMs, untilMs }) => fromMs <= atMs && atMs < untilMs);
}

/** Every later scan takes the range out of what it writes, so that a transcript read again brings nothing back. */
export function rememberDeletedRange(
  store: Pick<SignalStore, 'kvGet' | 'kvSet'>,
  fromMs: number,
  untilMs: number,
  source: RangeSource,
): void {
  if (!(fromMs < untilMs)) return;
  const sorted = [...readDeletedRanges(store, source), { fromMs, untilMs }].sort((a, b) => a.fromMs - b.fromMs);
  const merged: DeletedRange[] = [];
  for (const range of sorted) {
    const last = merged.at(-1);
    if (last === undefined || range.fromMs > last.untilMs) merged.push(range);
    else merged[merged.length - 1] = { fromMs: last.fromMs, untilMs: Math.max(last.untilMs, range.untilMs) };
  }
  // The oldest only guard transcripts that would be read again from that far back.
  store.kvSet(source.deletedRangesKvKey, merged.slice(-MAX_DELETED_RANGES));
}
