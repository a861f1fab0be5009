import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

/** Whether each key led where it should. */
export interface HeadKeys {
  readonly right: boolean;
  readonly end: boolean;
  readonly home: boolean;
  readonly left: boolean;
  /** The keys of the tracks did not take the focus off the heads. */
  readonly stayed: boolean;
  readonly stopFollows: boolean;
}

/** Where the first head stands after Home. */
export interface HomeCovered {
  /** How many of its pixels lie under the columns that stick. */
  readonly covered: number;
  readonly headLeft: number;
  readonly headWidth: number;
  readonly aktivRight: number;
  readonly gutterRight: number;
  readonly scrollAtEnd: number;
  readonly scrollAtHome: number;
}

/** The bars of a lane while its first head has the focus. */
export interface HeadHighlight {
  readonly lane: string;
  readonly key: string;
  readonly focused: boolean;
  readonly filtering: boolean;
  readonly bars: number;
  readonly ofKey: number;
  readonly undimmed: number;
  readonly wrong: number;
  readonly tooltip: boolean;
  /** After the focus has gone again. */
  readonly cleared: boolean;
}

export interface HeadClick {
  readonly key: string;
  readonly selected: boolean;
  readonly sticky: boolean;
  readonly clearedByEscape: boolean;
  readonly enter: boolean;
  readonly space: boolean;
  readonly twiceOff: boolean;
}

/** The machines in the head of the day, and what that of the remote host does under focus and clicks. */
export interface SourceChips {
  readonly count: number;
  readonly lanes: readonly string[];
  readonly labelled: number;
  readonly remote: boolean;
  readonly filtering: number;
  readonly dimmed: number;
  readonly kept: number;
  readonly cleared: boolean;
  readonly selected: boolean;
  readonly off: boolean;
}

export interface ColourButtons {
  readonly buttons: number;
  readonly lanes: readonly string[];
  readonly opened: boolean;
  readonly notFiltered: boolean;
  readonly closes: boolean;
  readonly focusBack: boolean;
}

/** The Zeichenerklärung behind the `?`. */
export interface SymbolHelp {
  readonly inTimeColumn: true;
  readonly popover: boolean;
  readonly popoverRows: number;
  readonly inside: boolean;
  readonly belowButton: boolean;
  readonly expanded: boolean;
  readonly closes: boolean;
  readonly focusBack: boolean;
  readonly reopened: boolean;
  readonly closedByClick: boolean;
}

export interface LegendHeads {
  readonly sidebars: number;
  /** Elements of a legend that stands apart from the columns. */
  readonly oldLegend: number;
  readonly headLeadsRow: boolean;
  /** The lanes from left to right. */
  readonly order: readonly string[];
  readonly lanes: Readonly<Record<string, { readonly heads: number; readonly keys: readonly string[] }>>;
  /** What is wrong with single heads. */
  readonly problems: readonly string[];
  readonly keyHeads: number;
  readonly stops: number;
  readonly firstIsStop: boolean;
  readonly keys: HeadKeys;
  readonly homeCovered: HomeCovered | null;
  readonly highlights: readonly HeadHighlight[];
  readonly click: HeadClick | null;
  readonly otherBand: { readonly present: boolean; readonly button: boolean; readonly label: string };
  readonly chips: SourceChips;
  readonly colour: ColourButtons;
  readonly help: SymbolHelp | null;
}

export const LEGEND_HEADS_SCRIPTS = scriptGroup<{
  /** Leaves nothing focused, highlighted or open, and the axis where it stood. */
  operateHeads(): PageAnswer<LegendHeads>;
  /** Whether it is open afterwards. */
  openHelp(): boolean;
  /** Clicks the first Fenster head; whether that marked it. */
  pickFirst(): boolean;
}>('legendHeads');
