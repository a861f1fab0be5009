import { MINUTE_MS } from '../../../../shared/base/time.js';
import type { UiDay } from '../../../../shared/bridge/day.js';
import { minutesOfDay, type TimelineSpan, workSpan } from '../../../../shared/day/timeline.js';
import { todayKey } from '../../../../shared/i18n/formatters.js';
import { NON_SPANNING_TYPES, SCROLL_LEAD_MINUTES, SCROLL_TODAY_LEAD_MINUTES } from '../constants.js';
import { byType } from '../helpers.js';
import type { MinuteRange } from '../viewState.js';

// Where on the axis a day took place.

const USUAL_DAY_MINUTES = 1440;

/**
 * Every day has the same axis, so that another day keeps the height of an hour and the minute at the upper edge. Only
 * the day on which the clocks go back needs a longer one.
 */
export function axisMinutesOf({ fromMs, toMs }: Pick<UiDay, 'fromMs' | 'toMs'>): number {
  return Math.max(USUAL_DAY_MINUTES, (toMs - fromMs) / MINUTE_MS);
}

/** The stretch that the automatic zoom fits into the window; null on a day without activity. */
export function workSpanOf(day: UiDay): MinuteRange | null {
  const isLive = day.dayKey === todayKey();
  const dayMinutes = axisMinutesOf(day);
  const minutesOf = ({ beginMs, endMs }: TimelineSpan) => ({
    beginMinute: minutesOfDay(beginMs, day.fromMs, dayMinutes),
    endMinute: minutesOfDay(Math.min(endMs ?? (isLive ? day.nowMs : beginMs), day.toMs), day.fromMs, dayMinutes),
  });
  const work = [...byType(day.signals, 'user.active'), ...agentBlocks(day)];
  const spans = work.length > 0 ? work : spanningSignals(day);
  const now = isLive && spans.length > 0 ? [{ beginMs: day.nowMs, endMs: day.nowMs }] : [];
  return workSpan([...spans, ...now].map(minutesOf), dayMinutes);
}

/** The minute at the upper edge of an axis that nothing else places. It may lie before midnight. */
export function openingMinuteOf(day: UiDay): number {
  if (day.dayKey === todayKey()) return minutesOfDay(day.nowMs, day.fromMs) - SCROLL_TODAY_LEAD_MINUTES;
  const firstMs = [...spanningSignals(day), ...agentBlocks(day)].reduce(
    (first, { beginMs }) => Math.min(first, beginMs),
    Number.POSITIVE_INFINITY,
  );
  return minutesOfDay(firstMs, day.fromMs) - SCROLL_LEAD_MINUTES;
}

function agentBlocks({ sessions }: UiDay): TimelineSpan[] {
  return sessions.flatMap(({ blocks }) => blocks);
}

function spanningSignals({ signals }: UiDay): TimelineSpan[] {
  return signals.filter(({ type }) => !NON_SPANNING_TYPES.has(type));
}
