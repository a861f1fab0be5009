import type { SessionState } from '../../shared/agents/session.js';
import { HOUR_MS } from '../../shared/base/time.js';
import { eraseMarks } from './lineMarks.js';
import { subtractTotals } from './modelTotals.js';
import { usageHourKeyToMs } from './usageHours.js';

export interface EraseOptions {
  /**
   * Which hours of usage go: those that start inside the range, which is how days count them, or only those that the
   * range covers whole. The hour of a deletion goes on filling afterwards, so later scans may take only the latter.
   */
  readonly hourBuckets: 'starting' | 'covered';
}

export type EraseResult = 'unchanged' | 'changed' | 'empty';

/** Takes [fromMs, untilMs) out of a state in place. The lifetime totals and the days keep adding up. */
export function eraseSessionRange(
  state: SessionState,
  fromMs: number,
  untilMs: number,
  options: EraseOptions,
): EraseResult {
  if (!(fromMs < untilMs)) return 'unchanged';
  const isInside = (time: number) => fromMs <= time && time < untilMs;
  let changed = eraseMarks(state, fromMs, untilMs);
  if (state.copiedUntilMs !== undefined && isInside(state.copiedUntilMs)) {
    delete state.copiedUntilMs;
    changed = true;
  }

  const firstPromptMs = state.promptTimes.reduce((first, time) => Math.min(first, time), Number.POSITIVE_INFINITY);
  if (state.firstPrompt !== undefined && isInside(firstPromptMs)) delete state.firstPrompt;

  for (const field of ['messageTimes', 'promptTimes'] as const) {
    if (!state[field].some(isInside)) continue;
    state[field] = state[field].filter((time) => !isInside(time));
    changed = true;
  }
  for (const [messageId, usage] of Object.entries(state.usageByMessageId)) {
    if (!isInside(usage.atMs)) continue;
    delete state.usageByMessageId[messageId];
    changed = true;
  }
  for (const [hourKey, hour] of Object.entries(state.usageByHour)) {
    const startMs = usageHourKeyToMs(hourKey);
    if (startMs === null || !isInside(startMs)) continue;
    if (options.hourBuckets === 'covered' && startMs + HOUR_MS > untilMs) continue;
    subtractTotals(state.tokensByModel, hour.main);
    subtractTotals(state.subagentTokensByModel, hour.subagent);
    delete state.usageByHour[hourKey];
    changed = true;
  }

  if (!changed) return 'unchanged';
  const isEmpty =
    state.messageTimes.length === 0 &&
    state.promptTimes.length === 0 &&
    Object.keys(state.usageByMessageId).length === 0 &&
    Object.keys(state.usageByHour).length === 0;
  return isEmpty ? 'empty' : 'changed';
}
