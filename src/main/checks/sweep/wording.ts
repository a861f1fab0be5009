const MAX_LINE_LENGTH = 600;

/** How a record or a list stands in a line. */
export function json(value: unknown): string {
  return JSON.stringify(value ?? null);
}

/** Minutes after midnight as the window writes them; the end of the day is 24:00. */
export function clockOfMinutes(minutes: number): string {
  return [Math.floor(minutes / 60), minutes % 60].map((part) => String(part).padStart(2, '0')).join(':');
}

/** For a line that ends in a record of any length. */
export function cutLine(line: string): string {
  return line.slice(0, MAX_LINE_LENGTH);
}
