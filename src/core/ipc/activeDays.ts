import { clipSpans, spansDuration } from '../../shared/attribution/spans.js';
import type { DayActiveTime, MsRange } from '../../shared/bridge/trackerApi.js';
import type { SignalStore } from '../store/contract.js';
import { dayKeyBounds } from './rangeRequests.js';

/** How long the user was active on each of the days, in their order. A stretch that goes on ends now. */
export function activeDays(
  store: Pick<SignalStore, 'queryRange'>,
  dayKeys: readonly string[],
  nowMs: number,
): DayActiveTime[] {
  const days = dayKeys.map((dayKey) => ({ dayKey, ...dayKeyBounds(dayKey) }));
  const spans = neighbouringDays(days)
    .flatMap((run) => store.queryRange({ ...run, types: ['user.active'] }))
    .map(({ beginMs, endMs }) => ({ beginMs, endMs: endMs ?? Math.max(beginMs, nowMs) }));
  return days.map(({ dayKey, fromMs, toMs }) => ({ dayKey, activeMs: spansDuration(clipSpans(spans, fromMs, toMs)) }));
}

/** One range per run of days without a gap: days far apart would read everything between them. */
function neighbouringDays(days: readonly MsRange[]): MsRange[] {
  const runs: MsRange[] = [];
  for (const { fromMs, toMs } of days.toSorted((a, b) => a.fromMs - b.fromMs)) {
    const last = runs.at(-1);
    if (last?.toMs === fromMs) runs.splice(-1, 1, { ...last, toMs });
    else runs.push({ fromMs, toMs });
  }
  return runs;
}
