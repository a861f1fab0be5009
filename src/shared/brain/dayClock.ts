import { MINUTE_MS } from '../base/time.js';

// Prompt and answer count the minutes since midnight, not the wall clock: so they agree when the clocks change.

export function dayClock(atMs: number, dayStartMs: number): string {
  return hoursAndMinutes(atMs - dayStartMs);
}

export function parseClock(value: unknown, dayStartMs: number): number | null {
  const match = typeof value === 'string' ? /^(\d\d?):([0-5]\d)$/.exec(value.trim()) : null;
  if (match === null) return null;
  const minutes = Number(match[1]) * 60 + Number(match[2]);
  return minutes > 24 * 60 ? null : dayStartMs + minutes * MINUTE_MS;
}

/** A length as `HH:MM`. */
export function hoursAndMinutes(ms: number): string {
  const minutes = Math.max(0, Math.round(ms / MINUTE_MS));
  return [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':');
}
