export const MINUTE_MS = 60_000;
export const HOUR_MS = 60 * MINUTE_MS;
/** 24 hours. A day of the calendar is an hour shorter or longer when the clocks change. */
export const DAY_MS = 24 * HOUR_MS;

/** The epoch milliseconds of an ISO 8601 text. */
export function parseTime(value: unknown): number | undefined {
  if (typeof value !== 'string') return undefined;
  const ms = Date.parse(value);
  return Number.isFinite(ms) ? ms : undefined;
}
