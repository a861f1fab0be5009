import type { DayModel } from '../../../shared/dayModel.js';
import { COLUMN_TRACK_MIN_PX, FENSTER_COLUMN_PX } from '../constants.js';
import type { ColumnBand } from './nameBands.js';
import type { HeadDraw } from './track.js';

/** One group of sub-columns of a track: its band, and the figure in its head. */
export interface TrackColumn extends ColumnBand {
  readonly key: string;
  readonly head: string;
}

/** The width of a track of that many sub-columns; null for none. The last 2 px close the grid. */
export function columnTrackWidth(count: number, minPx = COLUMN_TRACK_MIN_PX): number | null {
  return count > 0 ? Math.max(minPx, count * FENSTER_COLUMN_PX + 2) : null;
}

/** Keeps what a track computes for its width, for the head and the bars of the same draw. */
export function oncePerDraw<Result>(compute: (draw: HeadDraw) => Result): (draw: HeadDraw) => Result {
  const results = new WeakMap<DayModel, Result>();
  return (draw) => {
    const known = results.get(draw.model);
    if (known !== undefined) return known;
    const result = compute(draw);
    results.set(draw.model, result);
    return result;
  };
}
