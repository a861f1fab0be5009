import { HOUR_MS } from '../../shared/base/time.js';

const HOUR_KEY = /^\d{4}-\d{2}-\d{2}T\d{2}$/;

/** The start of the UTC hour a time falls into; 0 for no time. */
export function usageHourStartMs(atMs: number): number {
  return Number.isFinite(atMs) ? Math.floor(atMs / HOUR_MS) * HOUR_MS : 0;
}

/** The key of a UTC hour, such as `2026-09-15T08`. Keys sort as texts in the order of time. */
export function usageHourKey(atMs: number): string {
  return new Date(usageHourStartMs(atMs)).toISOString().slice(0, 13);
}

/** The start of the hour a key names, or null for a text that names none. */
export function usageHourKeyToMs(key: string): number | null {
  if (!HOUR_KEY.test(key)) return null;
  const ms = Date.parse(`${key}:00:00.000Z`);
  return Number.isFinite(ms) ? ms : null;
}
