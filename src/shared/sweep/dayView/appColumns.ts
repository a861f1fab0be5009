import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

/** The Fenster track, folded or not. A number is -1 where its element is missing. */
export interface FoldState {
  readonly columns: number;
  readonly bands: number;
  /** At how many left edges its bars stand. */
  readonly lefts: number;
  readonly barWidths: string;
  readonly minHeight: number;
  readonly width: number;
  readonly expanded: string;
  /** The toggle over the heads is drawn as a bracket. */
  readonly bracket: boolean;
  readonly bracketColours: string;
  readonly name: string;
  readonly icon: boolean;
  readonly headHeight: number;
  readonly clipped: boolean;
}

/** As found, after two double-clicks, and after two clicks on the bracket. */
export type FoldTrip = Readonly<
  Record<'before' | 'folded' | 'restored' | 'bracketFolded' | 'bracketRestored', FoldState>
>;

export interface AppColumns {
  readonly bars: number;
  readonly labelled: number;
  readonly redactedBars: number;
  readonly bands: readonly string[];
  readonly columns: number;
  readonly headTimes: readonly string[];
  readonly widths: readonly string[];
  readonly trackWidth: number;
  readonly expectedTrackWidth: number;
  readonly fold: FoldTrip;
}

export const APP_COLUMNS_SCRIPTS = scriptGroup<{
  /** Begins with a double-click, which the track does not heed right after a click on its bracket. */
  measureAndFold(): PageAnswer<AppColumns>;
}>('appColumns');
