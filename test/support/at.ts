/** A time such as `09:30` or `09:30:15.5` as milliseconds after a midnight at 0. */
export function at(time: string): number {
  const [hours = 0, minutes = 0, seconds = 0] = time.split(':').map(Number);
  return Math.round(((hours * 60 + minutes) * 60 + seconds) * 1000);
}

/** A stretch such as `09:00-10:30`. */
export function span(times: string): { beginMs: number; endMs: number } {
  const [begin = '', end = ''] = times.split('-');
  return { beginMs: at(begin), endMs: at(end) };
}
