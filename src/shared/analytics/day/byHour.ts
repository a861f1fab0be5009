import type { Span } from '../../attribution/spans.js';
import type { ByHour } from '../dayAnalytics.js';

/** Time zones differ from UTC by whole quarter hours, so none of them lies in two local hours. */
const QUARTER_HOUR_MS = 900_000;

/** The lengths of the spans by local hour. Overlapping spans add up. */
export function timeByHour(spans: readonly Span[]): ByHour {
  const hours = new Array<number>(24).fill(0);
  for (const { beginMs, endMs } of spans) {
    for (let atMs = beginMs; atMs < endMs; ) {
      const nextMs = Math.min(endMs, (Math.floor(atMs / QUARTER_HOUR_MS) + 1) * QUARTER_HOUR_MS);
      addAt(hours, atMs, nextMs - atMs);
      atMs = nextMs;
    }
  }
  return hours;
}

/** How many of the instants lie in each local hour. */
export function countByHour(instants: readonly number[]): ByHour {
  const hours = new Array<number>(24).fill(0);
  for (const atMs of instants) addAt(hours, atMs, 1);
  return hours;
}

function addAt(hours: number[], atMs: number, amount: number): void {
  const hour = new Date(atMs).getHours();
  hours[hour] = (hours[hour] ?? 0) + amount;
}
