import { hash } from 'node:crypto';
import type { SessionState } from '../../shared/agents/session.js';
import { HOUR_MS } from '../../shared/base/time.js';
import { MAX_USAGE_HOURS } from './sessionAccumulator.js';
import { usageHourKeyToMs, usageHourStartMs } from './usageHours.js';

// A mark is what a session remembers of a line that it counted: the second inside its hour, and a digest of its id.
// The marks of an hour are one text, which takes a fraction of the memory that a list would.

const SECOND_LENGTH = 3;
const DIGEST_LENGTH = 6;
const MARK_LENGTH = SECOND_LENGTH + DIGEST_LENGTH;

export function lineMark(lineId: string, atMs: number): string {
  const second = Math.floor((atMs - usageHourStartMs(atMs)) / 1000);
  return second.toString(36).padStart(SECOND_LENGTH, '0') + hash('sha1', lineId, 'base64').slice(0, DIGEST_LENGTH);
}

export function marksOfHour(state: Readonly<SessionState>, hourKey: string): string[] {
  const text = state.lineMarks?.[hourKey] ?? '';
  const marks: string[] = [];
  for (let at = 0; at < text.length; at += MARK_LENGTH) marks.push(text.slice(at, at + MARK_LENGTH));
  return marks;
}

/** Lets a state keep marks from now on. What it has counted so far has none. */
export function beginMarks(state: SessionState): void {
  if (state.lineMarks !== undefined) return;
  state.lineMarks = Object.create(null);
  for (const atMs of state.messageTimes) leaveUnmarked(state, atMs);
  for (const { atMs } of Object.values(state.usageByMessageId)) leaveUnmarked(state, atMs);
}

/** Whether the session may have counted a line of that time without keeping a mark of it. */
export function isUnmarkedAt(state: Readonly<SessionState>, atMs: number): boolean {
  return state.lineMarks === undefined || atMs <= (state.unmarkedUntilMs ?? Number.NEGATIVE_INFINITY);
}

/** Only after `beginMarks`. */
export function addMark(state: SessionState, hourKey: string, mark: string): void {
  const { lineMarks = {} } = state;
  const former = lineMarks[hourKey];
  lineMarks[hourKey] = (former ?? '') + mark;
  if (former !== undefined) return;
  for (const oldest of Object.keys(lineMarks).sort().slice(0, -MAX_USAGE_HOURS)) {
    delete lineMarks[oldest];
    leaveUnmarked(state, (usageHourKeyToMs(oldest) ?? 0) + HOUR_MS);
  }
}

/** Takes the marks of [fromMs, untilMs) out of a state; answers whether there were any. */
export function eraseMarks(state: SessionState, fromMs: number, untilMs: number): boolean {
  const { lineMarks = {}, unmarkedUntilMs } = state;
  const isInside = (time: number) => fromMs <= time && time < untilMs;
  if (unmarkedUntilMs !== undefined && isInside(unmarkedUntilMs)) state.unmarkedUntilMs = fromMs - 1;
  let changed = false;
  for (const [hourKey, text] of Object.entries(lineMarks)) {
    const startMs = usageHourKeyToMs(hourKey);
    if (startMs === null || startMs >= untilMs || startMs + HOUR_MS <= fromMs) continue;
    const rest = marksOfHour(state, hourKey)
      .filter((mark) => !isInside(startMs + Number.parseInt(mark.slice(0, SECOND_LENGTH), 36) * 1000))
      .join('');
    changed ||= rest !== text;
    if (rest === '') delete lineMarks[hourKey];
    else lineMarks[hourKey] = rest;
  }
  return changed;
}

function leaveUnmarked(state: SessionState, untilMs: number): void {
  state.unmarkedUntilMs = Math.max(state.unmarkedUntilMs ?? untilMs, untilMs);
}
