import { isDeletedAt } from '../../agents/deletedRanges.js';
import { FileChangeAggregator, type FileChangeAggregatorOptions } from '../../files/fileChangeAggregator.js';
import type { FileChangeEvent } from '../../providers/ports.js';
import type { SignalStore } from '../../store/contract.js';
import { readHostDeletions } from '../remoteState.js';

/**
 * Adds polled changes to the rows of their buckets. After a night without a connection they are hours old and in no
 * order, so each bucket takes over its stored rows, is written and is forgotten: nothing waits in memory.
 */
export function writeFileChanges(
  events: readonly FileChangeEvent[],
  options: FileChangeAggregatorOptions & { readonly store: SignalStore },
): void {
  const deleted = readHostDeletions(options.store);
  const wanted = events.filter(({ atMs }) => !isDeletedAt(deleted, atMs));
  const aggregator = new FileChangeAggregator(options);
  for (const [startMs, bucket] of Map.groupBy(wanted, ({ atMs }) => aggregator.bucketStartOf(Math.round(atMs)))) {
    aggregator.add(bucket);
    aggregator.flush(startMs);
    aggregator.clear();
  }
}
