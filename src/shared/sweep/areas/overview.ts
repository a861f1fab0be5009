import { scriptGroup } from '../scriptGroup.js';

export interface AblaufReading {
  readonly lines: number;
  readonly magnifiers: number;
  readonly sums: number;
  readonly sentence: boolean;
  readonly rasters: number;
  readonly raster: string;
  readonly layouts: readonly string[];
}

export const OVERVIEW_SCRIPTS = scriptGroup<{
  ablauf(): AblaufReading;
  /** Opens the first row that can be opened, and scrolls it into view. */
  openRow(): { readonly blocks: number; readonly expanded: boolean; readonly inAblauf: boolean } | null;
  rowButtons(): { readonly rows: number; readonly open: number };
  /** Answers how many rows there are then; null when the segment is not pressed afterwards. */
  pickRaster(index: number): number | null;
  /** Whether there was such a segment. */
  pickLayout(index: number): boolean;
  openTopic(): { readonly rows: number; readonly hasBlock: boolean };
  /** Widens the panel until the overview has only so much room. Nothing of it is remembered. */
  narrowTo(px: number): void;
  pressOnEdge(key: string, shiftKey: boolean): void;
  pane(): { readonly paneShown: boolean; readonly frameWidth: number; readonly splitter: boolean };
}>('overview');
