import { startOfLocalDay } from '../../../shared/attribution/localDays.js';
import { formatClock, formatDateTime } from '../../../shared/i18n/formatters.js';
import { tf } from '../../../shared/i18n/texts.js';

const SECONDS = { de: (n: number) => `vor ${n} s`, en: (n: number) => `${n} s ago` };
const MINUTES = { de: (n: number) => `vor ${n} min`, en: (n: number) => `${n} min ago` };
const TIME = { de: (time: string) => `um ${time}`, en: (time: string) => `at ${time}` };

/** How long a moment is past: exact while it is fresh, then the time of day, then the date as well. */
export function ago(atMs: number, nowMs: number): string {
  const seconds = Math.max(0, Math.round((nowMs - atMs) / 1000));
  if (seconds < 60) return tf(SECONDS, seconds);
  if (seconds < 3600) return tf(MINUTES, Math.round(seconds / 60));
  const isToday = startOfLocalDay(atMs) === startOfLocalDay(nowMs);
  return isToday ? tf(TIME, formatClock(atMs)) : formatDateTime(atMs);
}
