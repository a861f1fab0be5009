export type Tally<Key = string> = Map<Key, number>;

export function addTo<Key>(tally: Tally<Key>, key: Key, amount = 1): void {
  tally.set(key, (tally.get(key) ?? 0) + amount);
}

/** The entries by their value, largest first. Equal ones keep the order in which they came. */
export function ranked<Key>(tally: ReadonlyMap<Key, number>): [key: Key, value: number][] {
  return [...tally].sort((a, b) => b[1] - a[1]);
}
