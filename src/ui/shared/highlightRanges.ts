import type { UiAgentSession } from '../../shared/bridge/day.js';
import { clipSpanToRanges, mergeRanges, type TimeRange } from '../../shared/day/rangeSelection.js';
import type { TimelineSpan } from '../../shared/day/timeline.js';

// What a row of the right panel marks on the axis.

/** Names a selection; empty for none. */
export function selectionKey(ranges: readonly TimeRange[]): string {
  return ranges.map(({ beginMs, endMs }) => `${beginMs}-${endMs}`).join(',');
}

/** The parts of the spans inside the day and the selection, merged. */
export function scopeRanges(
  spans: readonly TimeRange[],
  fromMs: number,
  toMs: number,
  selection: readonly TimeRange[],
): TimeRange[] {
  const onDay = spans
    .filter(({ beginMs, endMs }) => Number.isFinite(beginMs) && Number.isFinite(endMs))
    .map(({ beginMs, endMs }) => ({ beginMs: Math.max(beginMs, fromMs), endMs: Math.min(endMs, toMs) }))
    .filter(({ beginMs, endMs }) => endMs > beginMs);
  return mergeRanges(mergeRanges(onDay).flatMap((span) => clipSpanToRanges(span, selection)));
}

/** The whole slices that the times touch, so that a saved file marks more than a hairline. */
export function sliceRanges(times: readonly TimelineSpan[], originMs: number, sliceMs: number): TimeRange[] {
  if (!(sliceMs > 0) || !Number.isFinite(originMs)) return [];
  const sliceBegin = (atMs: number) => originMs + Math.floor((atMs - originMs) / sliceMs) * sliceMs;
  return mergeRanges(
    times
      .filter(({ beginMs }) => Number.isFinite(beginMs))
      .map(({ beginMs, endMs }) => {
        const lastMs = typeof endMs === 'number' && Number.isFinite(endMs) && endMs > beginMs ? endMs - 1 : beginMs;
        return { beginMs: sliceBegin(beginMs), endMs: sliceBegin(lastMs) + sliceMs };
      }),
  );
}

/** The blocks of the sessions with these ids, inside the day and the selection. */
export function sessionRanges(
  sessions: readonly Pick<UiAgentSession, 'id' | 'blocks'>[],
  ids: Iterable<string>,
  fromMs: number,
  toMs: number,
  selection: readonly TimeRange[],
): TimeRange[] {
  const wanted = new Set(ids);
  const blocks = sessions.filter(({ id }) => wanted.has(id)).flatMap((session) => session.blocks);
  return scopeRanges(blocks, fromMs, toMs, selection);
}
