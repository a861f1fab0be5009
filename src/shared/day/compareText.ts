/** The order of names: without regard to letter case, then by exact text, so that only identical texts are equal. */
export function compareText(a: string, b: string): number {
  return compareUnits(a.toLowerCase(), b.toLowerCase()) || compareUnits(a, b);
}

/** The order of UTF-16 units, the same on every machine and in every regional format. */
export function compareUnits(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
