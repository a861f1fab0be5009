import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

/** Of the Claude track. A head is the title of a tooltip. */
export interface SessionBars {
  readonly bars: number;
  readonly opened: number;
  readonly nativeTitles: number;
  readonly heads: readonly string[];
  readonly userBars: number;
  /** User bars that do not lie on a block of their session, and those with another tooltip than that block. */
  readonly userOffset: number;
  readonly userForeignTooltip: number;
}

export interface CodexBars {
  readonly codexBars: number;
  readonly codexUserBars: number;
  readonly codexHeads: readonly string[];
  readonly codexInClaude: number;
  /** -1 without a Codex track. */
  readonly foreignInCodex: number;
  /** Bars that are marked as if both agents shared a track. */
  readonly legacyMarked: number;
  /** Those in the colour of the Claude bars of their workspace. */
  readonly sharedColours: number;
}

export interface AgentHeads {
  readonly claudeHead: string;
  readonly codexHead: string;
  /** Its fill and its size, as in `currentColor 11x11`. */
  readonly claudeIcon: string;
  readonly codexIcon: string;
  readonly distinctLogos: boolean;
}

/** The columns of the Claude track, and the bands that name them. */
export interface SessionColumns {
  /** From the left, how many neighbouring columns belong to one workspace. */
  readonly laneFolders: readonly number[];
  readonly scatteredFolders: number;
  readonly folderBands: number;
  readonly multiLaneFolders: number;
  readonly stackedColumns: number;
  readonly bandsOffLanes: number;
  readonly badgesOff: number;
  readonly sessionBands: number;
  readonly sessionBandsOff: number;
  /** Native titles in the heads of the agent tracks, and in the whole day view. */
  readonly headTitles: number;
  readonly panelTitles: number;
  readonly panelTitleSamples: readonly string[];
}

/** The first workspace with several sessions, folded and unfolded in three ways. */
export interface WorkspaceFold {
  /** The toggles in the head. */
  readonly cells: number;
  readonly key: string;
  /** Widths of the track, around a click on the head. */
  readonly before: number;
  readonly folded: number;
  readonly restored: number;
  /** The columns of the workspace. */
  readonly leftsBefore: number;
  readonly leftsFolded: number;
  readonly expandedBefore: string;
  readonly expandedFolded: string;
  /** The width after a double click on the head. */
  readonly cellDouble: number;
  readonly bandFoldable: boolean;
  /** The widths after one and two double clicks on the band. */
  readonly bandFolded: number;
  readonly bandRestored: number;
  readonly badgeFolded: string;
  readonly bandsBefore: number;
  readonly bandsFolded: number;
  readonly badgeByCell: string;
  /** The toggle is a group of one cell per session. */
  readonly group: boolean;
  readonly groupCells: number;
  readonly groupSessions: number;
  readonly groupCellWidths: string;
  readonly cellsOffBars: number;
  /** Its content, position, style and width above, style below, and height. */
  readonly bracket: string;
  readonly bracketColour: boolean;
  readonly foldedIsCell: boolean;
  readonly foldedBracket: boolean;
  readonly foldedGroups: number;
  /** Heights of the head of the timeline, and of the row of cells in it. */
  readonly headBefore: number;
  readonly headFolded: number;
  readonly rowBefore: number;
  readonly rowFolded: number;
  readonly titlesFolded: number;
}

/** Two pixels thick or more, open below, and four high: it fits into the padding of the cells. */
export const WHOLE_BRACKET = /^(?!none )\S+ absolute solid ([2-9]|\d\d)[\d.]*px none 4px$/;

export const SESSION_TITLES_SCRIPTS = scriptGroup<{
  readTracks(): PageAnswer<SessionBars & CodexBars & AgentHeads & SessionColumns & { readonly fold: WorkspaceFold }>;
}>('sessionTitles');
