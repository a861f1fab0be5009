import { clipSpans, spansDuration } from '../../shared/attribution/spans.js';
import type { UiDay } from '../../shared/bridge/day.js';

/** The figures of a working day. */
export interface DayTotals {
  /** Time with input at this computer. */
  readonly activeMs: number;
  /** From the first to the last input; null on a day without any. */
  readonly day: {
    readonly firstMs: number;
    readonly lastMs: number;
    /** The screen was locked between the two: the night before and after is no break. */
    readonly lockedMs: number;
    /** Neither input nor a locked screen. */
    readonly restMs: number;
  } | null;
}

export function dayTotals(day: Pick<UiDay, 'signals' | 'fromMs' | 'toMs' | 'nowMs'>): DayTotals {
  const { signals, fromMs, toMs, nowMs } = day;
  const spansOf = (type: string) =>
    clipSpans(
      signals
        .filter((signal) => signal.type === type)
        .map(({ beginMs, endMs }) => ({ beginMs, endMs: endMs ?? Math.max(beginMs, nowMs) })),
      fromMs,
      toMs,
    );
  const active = spansOf('user.active');
  const activeMs = spansDuration(active);
  const firstMs = active[0]?.beginMs;
  const lastMs = active.at(-1)?.endMs;
  if (firstMs === undefined || lastMs === undefined) return { activeMs, day: null };
  const lockedMs = spansDuration(clipSpans(spansOf('session.locked'), firstMs, lastMs));
  // Input inside a lock shortens the rest, never the day.
  const restMs = Math.max(0, lastMs - firstMs - activeMs - lockedMs);
  return { activeMs, day: { firstMs, lastMs, lockedMs, restMs } };
}
