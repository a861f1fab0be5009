import type { RepoInfo } from '../model/repo.js';
import type { Absent, AttrSession, AttrSignal } from './attrSignal.js';
import { buildContextCatalog } from './contextCatalog.js';
import { DAY_BUCKET_MARGIN_MS, partitionByDay, sessionsForWindow } from './dayBuckets.js';
import { localDayStarts, startOfNextLocalDay } from './localDays.js';
import { buildSliceKeywords } from './sliceKeywords.js';
import { packSliceKeywords, type SliceKeywordTable } from './sliceKeywordTable.js';
import type { WorkContext } from './workContext.js';

export interface RangeContextInput {
  /** The rows of the range. WLAN rows are never read: leave them out. */
  readonly signals: readonly (AttrSignal | Absent)[];
  /** The agent sessions that touch the range. */
  readonly sessions: readonly (AttrSession | Absent)[];
  readonly repos?: readonly RepoInfo[];
  readonly fromMs: number;
  readonly toMs: number;
}

/** What a range could be booked on, and the words of its slices. Plain data: it crosses threads as a copy. */
export interface RangeContext {
  readonly contexts: readonly WorkContext[];
  readonly keywordsBySlice: SliceKeywordTable;
}

/**
 * One catalog for the whole range, so that a context has the same key on each of its days, and the keywords day by day,
 * since slices count from each local midnight.
 */
export function buildRangeContext({ signals, sessions, repos = [], fromMs, toMs }: RangeContextInput): RangeContext {
  const catalog = buildContextCatalog({ signals, sessions, repos });
  const days = localDayStarts(fromMs, toMs);
  const buckets = partitionByDay(signals, days);
  const slices = days.flatMap((dayStartMs, i) => {
    const dayEndMs = startOfNextLocalDay(dayStartMs);
    return buildSliceKeywords({
      signals: buckets[i] ?? [],
      sessions: sessionsForWindow(sessions, dayStartMs - DAY_BUCKET_MARGIN_MS, dayEndMs + DAY_BUCKET_MARGIN_MS),
      catalog,
      dayStartMs,
      fromMs: Math.max(fromMs, dayStartMs),
      toMs: Math.min(toMs, dayEndMs),
    });
  });
  return { contexts: catalog.contexts, keywordsBySlice: packSliceKeywords(slices) };
}
