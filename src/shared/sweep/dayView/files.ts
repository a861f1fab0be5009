import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

// An index is the place of a block among all folder blocks, the collective ones too; -1 for none.

export interface CommonFolder {
  readonly name: string;
  /** A second line on the block itself. */
  readonly line: string;
  /** What its tooltip says under "Alle Änderungen in". */
  readonly field: string;
  readonly lastVisible: boolean;
}

export interface FilesColumns {
  readonly folderBlocks: number;
  readonly folders: number;
  readonly folderNames: readonly string[];
  readonly labelled: number;
  readonly bands: readonly string[];
  readonly fileBarNames: readonly string[];
  readonly ticks: number;
  readonly nativeTitles: number;
  readonly commonFolders: readonly CommonFolder[];
}

/** The first of the collective blocks. */
export interface BurstBlock {
  readonly burstBlocks: number;
  readonly burstTitle: string;
  /** The cells of each are joined by a bar. */
  readonly burstFolderRows: readonly string[];
  readonly burstBlockIndex: number;
}

export interface FilesLegend {
  readonly legendEntries: number;
  readonly distinctColors: number;
  readonly paths: readonly string[];
  readonly unknownKeys: number;
  readonly colourMismatches: number;
  /** While the first entry has the focus. */
  readonly filtering: boolean;
  readonly highlighted: number;
  readonly expectedHighlighted: number;
  readonly wronglyUndimmed: number;
  readonly clearedAfterBlur: boolean;
}

/** The one that lists the most files. */
export interface FolderTooltip {
  readonly tooltipTitle: string;
  readonly tooltipNote: string;
  readonly tooltipColumns: readonly string[];
  /** -1 when none opened. */
  readonly tooltipFileRows: number;
  readonly tooltipFootHeaders: readonly string[];
  readonly tooltipBlockIndex: number;
}

export const FILES_SCRIPTS = scriptGroup<{
  readTrack(): PageAnswer<FilesColumns & BurstBlock & FilesLegend & FolderTooltip>;
}>('files');
