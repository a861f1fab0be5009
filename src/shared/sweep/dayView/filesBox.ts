import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

/** What a gesture was made on. */
export interface Touched {
  /** The name of the block, the label of the row, or the word. */
  readonly clicked: string;
  readonly clickedKey: string;
  /** The block wears the ring of a selection. */
  readonly clickedRinged: boolean;
  /** The band on the axis while a row is pointed at. */
  readonly hoverHighlight: string;
  readonly hoverBoxes: number;
}

export interface FilesTrackState {
  /** Its lanes, and the width of the first. */
  readonly columns: number;
  readonly fileColumnPx: number;
  readonly trackWidth: number;
  readonly claudeWidth: number;
  /** What offers to open something. */
  readonly buttons: number;
  readonly closeButtons: number;
  readonly folderBlocks: number;
  readonly folderButtons: number;
  readonly headCells: number;
  readonly headTitle: string;
  readonly misaligned: readonly string[];
  /** The bars that an open file lights. */
  readonly hotBars: number;
}

export interface PanelState {
  readonly cloud: boolean;
  readonly box: boolean;
  readonly afterAi: boolean;
  readonly draftBottomGap: number;
  readonly panelOrder: readonly string[];
  readonly titleRows: number;
  readonly appRows: number;
  readonly appSwatches: number;
  /** The selection as the panel names it. */
  readonly scope: string;
}

export interface FilesTreeState {
  /** The figure of the box as it is written, and as a number. */
  readonly count: string;
  readonly changes: number;
  readonly hint: string;
  readonly rows: number;
  readonly folderRows: number;
  readonly fileRows: number;
  readonly budget: number;
  readonly manual: boolean;
  readonly labels: readonly string[];
  /** The sum of the top rows. */
  readonly fileTopChanges: number;
  /** The stretches of work under open files. */
  readonly detailLines: number;
  readonly hotRows: number;
  readonly boxHeight: number;
  readonly scrolls: boolean;
  readonly focusedIndex: number;
  /** Of the row of the gesture, in whichever tree. */
  readonly clickedExpanded: string;
  readonly clickedSelected: boolean;
}

/** The Sammeländerungen. */
export interface BurstTreeState {
  readonly burstTree: boolean;
  readonly burstCaption: string;
  readonly burstCaptionTitle: string;
  readonly burstRows: number;
  readonly burstChanges: number;
  /** Of the top rows: the new files in their bars, and how many tell the kinds of change apart. */
  readonly burstTopCreated: number;
  readonly burstKindSplit: number;
  readonly burstLabels: readonly string[];
  readonly burstBudget: number;
}

export interface AxisState {
  /** The selected ranges. */
  readonly selected: number;
  readonly keyword: string;
  readonly keywordLayer: boolean;
  readonly markedWords: number;
  /** The id of the band. */
  readonly highlight: string;
  readonly bandBoxes: number;
  readonly gutterTitle: string;
}

export type FilesBoxState = Touched & FilesTrackState & PanelState & FilesTreeState & BurstTreeState & AxisState;

export type FilesBoxAction =
  | { readonly kind: 'measure' | 'word-click' }
  | { readonly kind: 'track-click'; readonly name: string; readonly ctrl?: true }
  | { readonly kind: 'select-minutes'; readonly from: number; readonly to: number }
  // On the chevron; without a key, on that of the first row that opens.
  | { readonly kind: 'burst-click'; readonly key?: string }
  | { readonly kind: 'row-click'; readonly which: 'closed-folder' | 'file' | 'key'; readonly key?: string }
  // Beside the chevron.
  | { readonly kind: 'row-band' | 'row-hover'; readonly key: string }
  // A key of the keyboard, on the row that has the focus or else on the first.
  | { readonly kind: 'row-key'; readonly key: string };

/** Where a drag on the time column goes, in the coordinates of the window. */
export type GutterPoints = Readonly<Record<'x' | 'from' | 'to', number>>;

export const FILES_BOX_SCRIPTS = scriptGroup<{
  /** Makes one gesture, measures, and lets the page draw before the next. */
  act(action: FilesBoxAction): Promise<PageAnswer<FilesBoxState>>;
  /** Scrolls the range into view, as far as it fits. */
  gutterPoints(fromMinutes: number, toMinutes: number): GutterPoints | null;
}>('filesBox');
