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

/** Local wall time with milliseconds and offset, in ISO 8601. The API serves it, so its form is a contract. */
export function localIsoTime(atMs: number, offsetMinutes = -new Date(atMs).getTimezoneOffset()): string {
  const wallTime = new Date(atMs + offsetMinutes * MINUTE_MS).toISOString().slice(0, -1);
  const offset = Math.abs(offsetMinutes);
  const [hours, minutes] = [Math.floor(offset / 60), offset % 60].map((part) => String(part).padStart(2, '0'));
  return `${wallTime}${offsetMinutes < 0 ? '-' : '+'}${hours}:${minutes}`;
}
