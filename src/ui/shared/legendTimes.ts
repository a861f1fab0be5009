import { MINUTE_MS } from '../../shared/base/time.js';
import type { UiAgentSession, UiDay } from '../../shared/bridge/day.js';
import { type TimelineSpan, unionDuration } from '../../shared/day/timeline.js';
import { formatHm } from './agentUsageTexts.js';

type Sessions = readonly Pick<UiAgentSession, 'id' | 'blocks'>[];

/** A time for the narrow head of a column, such as `2:05`. No time above zero reads as none. */
export function formatLegendDuration(ms: number): string {
  if (!Number.isFinite(ms) || ms <= 0) return '–';
  if (ms < MINUTE_MS) return '<0:01';
  return formatHm(ms);
}

/** The time of the workspaces on the day, in which sessions that ran side by side count once. */
export function sessionTimeByWorkspace(
  day: Pick<UiDay, 'fromMs' | 'toMs'>,
  sessions: Sessions,
  legendKeyBySessionId: ReadonlyMap<string, string>,
): Map<string, number> {
  const spansByKey = new Map<string, TimelineSpan[]>();
  for (const { id, blocks } of sessions) {
    const key = legendKeyBySessionId.get(id) ?? id;
    const spans = spansByKey.get(key) ?? [];
    spansByKey.set(key, spans);
    for (const block of blocks) {
      const span = { beginMs: Math.max(block.beginMs, day.fromMs), endMs: Math.min(block.endMs, day.toMs) };
      if (span.endMs > span.beginMs) spans.push(span);
    }
  }
  return new Map([...spansByKey].map(([key, spans]) => [key, unionDuration(spans)]));
}

export function sessionTimeById(day: Pick<UiDay, 'fromMs' | 'toMs'>, sessions: Sessions): Map<string, number> {
  return sessionTimeByWorkspace(day, sessions, new Map());
}
