/** The localhost API accepts 62 days for one request; a few more are walked for safety. */
const MAX_DAYS = 70;

/** The local midnight of the day an instant falls in. */
export function startOfLocalDay(atMs: number): number {
  return new Date(atMs).setHours(0, 0, 0, 0);
}

/** The local midnight of the following day: 23, 24 or 25 hours after the day's own. */
export function startOfNextLocalDay(atMs: number): number {
  const day = new Date(startOfLocalDay(atMs));
  day.setDate(day.getDate() + 1);
  return day.setHours(0, 0, 0, 0);
}

/** The local midnights of every day that the range touches, in order. */
export function localDayStarts(fromMs: number, toMs: number, maxDays = MAX_DAYS): number[] {
  const starts: number[] = [];
  if (!Number.isFinite(fromMs) || !Number.isFinite(toMs) || toMs <= fromMs) return starts;
  let day = startOfLocalDay(fromMs);
  while (day < toMs && starts.length < maxDays) {
    starts.push(day);
    const next = startOfNextLocalDay(day);
    // Beyond the last instant that a date can hold there is no next day.
    if (!(next > day)) break;
    day = next;
  }
  return starts;
}
