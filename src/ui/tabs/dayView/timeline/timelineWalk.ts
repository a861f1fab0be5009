// Which entry of the tracks an arrow key leads to. Places are in px of the timeline's body.

/** Entries whose centres are at most this far apart stand in the same sub-column. */
const LANE_TOLERANCE_PX = 2;
/** Upper edges that are at most this far apart differ only by the rounding of the layout. */
const EDGE_TOLERANCE_PX = 0.25;

export interface Place {
  readonly top: number;
  readonly bottom: number;
  /** Its centre across. */
  readonly x: number;
}

/** The entry that overlaps the stretch or comes closest to it; among equals the one nearest to its middle. */
export function nearestInTime<Entry extends Place>(
  entries: readonly Entry[],
  top: number,
  bottom: number,
): Entry | null {
  const gapOf = (entry: Place) => Math.max(0, entry.top - bottom, top - entry.bottom);
  const offCentre = (entry: Place) => Math.abs(entry.top + entry.bottom - top - bottom);
  return firstLeast(entries, (a, b) => gapOf(a) - gapOf(b) || offCentre(a) - offCentre(b));
}

/** In the sub-column nearest to the place, the entry nearest to its time. */
export function nearestTo<Entry extends Place>(entries: readonly Entry[], { top, bottom, x }: Place): Entry | null {
  return nearestInTime(subColumnAt(entries, x), top, bottom);
}

/** In the sub-column nearest to the place, the entries that begin where it does. Layers and details often share that. */
export function beginningAt<Entry extends Place>(entries: readonly Entry[], { top, x }: Place): Entry[] {
  return subColumnAt(entries, x).filter((entry) => Math.abs(entry.top - top) <= EDGE_TOLERANCE_PX);
}

/** The neighbour in the next sub-column to the left (-1) or right (1); null at the outer edge. */
export function sideways<Entry extends Place>(entries: readonly Entry[], from: Place, direction: number): Entry | null {
  const beyond = entries.filter(({ x }) => (x - from.x) * direction > LANE_TOLERANCE_PX);
  return nearestTo(beyond, from);
}

function subColumnAt<Entry extends Place>(entries: readonly Entry[], x: number): Entry[] {
  const closest = firstLeast(entries, (a, b) => Math.abs(a.x - x) - Math.abs(b.x - x));
  return closest ? entries.filter((entry) => Math.abs(entry.x - closest.x) <= LANE_TOLERANCE_PX) : [];
}

function firstLeast<Entry>(entries: readonly Entry[], compare: (a: Entry, b: Entry) => number): Entry | null {
  return entries.reduce<Entry | null>(
    (best, entry) => (best === null || compare(entry, best) < 0 ? entry : best),
    null,
  );
}
