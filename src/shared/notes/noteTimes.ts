import { MINUTE_MS } from '../base/time.js';

/**
 * The moment of a typed time such as `09:05` on the local day of `dayMs`, always a whole minute; null for anything else.
 * In the hour that the clocks repeat it is the pass that `dayMs` lies in or is nearer to.
 */
export function fromTimeInputValue(value: string, dayMs: number): number | null {
  const match = /^(\d\d):(\d\d)(?::\d\d)?$/.exec(value.trim());
  if (match === null) return null;
  const [hours, minutes] = [Number(match[1]), Number(match[2])];
  if (hours > 23 || minutes > 59) return null;

  const first = new Date(new Date(dayMs).setHours(hours, minutes, 0, 0));
  const offsetChange = first.getTimezoneOffset() - new Date(dayMs).getTimezoneOffset();
  const second = new Date(first.getTime() - offsetChange * MINUTE_MS);
  const isRepeated = second.getHours() === hours && second.getMinutes() === minutes;
  return (isRepeated ? second : first).getTime();
}

/** The local time of a moment as a time field holds it: `HH:MM`. */
export function toTimeInputValue(atMs: number): string {
  const at = new Date(atMs);
  return [at.getHours(), at.getMinutes()].map((part) => String(part).padStart(2, '0')).join(':');
}

/** The begin that many minutes before a point; null when a time field of the point's day cannot hold it. */
export function beginBefore(point: number, minutes: number): number | null {
  const begin = point - minutes * MINUTE_MS;
  return fromTimeInputValue(toTimeInputValue(begin), point) === begin ? begin : null;
}

/** Why a note that began at `time` cannot end at the whole minute `at`; null when it can. */
export function endRefusal(time: number, at: number): 'before-begin' | 'same-minute' | null {
  const beginMinute = Math.floor(time / MINUTE_MS) * MINUTE_MS;
  if (at < beginMinute) return 'before-begin';
  return at < beginMinute + MINUTE_MS ? 'same-minute' : null;
}
