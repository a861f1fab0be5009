import { scriptGroup } from '../scriptGroup.js';

/** The widths of the right panel, -1 without it. */
export interface SplitterTrip {
  readonly before: number;
  /** After Shift and the left arrow. */
  readonly wider: number;
  /** After Home. */
  readonly reset: number;
  readonly stored: string;
}

export const SPLITTER_SCRIPTS = scriptGroup<{
  /** Null without a splitter. */
  widenAndReset(): SplitterTrip | null;
}>('splitter');
