import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

/** The heads of the Claude track, of which the leftmost and the rightmost get the focus. */
export interface CostEntries {
  readonly entries: number;
  readonly focused: boolean;
  readonly visible: boolean;
  readonly nativeTitle: string;
  readonly tooltipWidth: number;
  /** The edges of the window that the tooltip crosses, and by how much. */
  readonly outsideLeftmost: string;
  readonly outsideRightmost: string;
}

/** Of the leftmost head. */
export interface CostTooltip {
  readonly title: string;
  readonly range: string;
  readonly note: string;
  readonly headerCells: number;
  readonly headerLabels: readonly string[];
  readonly modelRows: number;
  /** The models whose row of costs ends in an amount, or says that there is none. */
  readonly costCells: number;
  readonly apiTotal: string;
  readonly subagentTags: number;
  readonly layers: number;
  /** Of all header cells, those of the rows too. */
  readonly scopedHeaders: number;
  readonly headerCount: number;
  readonly cacheWriteNote: boolean;
  /** The one about list prices. */
  readonly hasFootnote: boolean;
  readonly footnotes: number;
  readonly amounts: number;
}

/** What the day says about its totals and the gaps of the recording. */
export interface DayRecording {
  readonly totals: readonly string[];
  readonly recordingValue: string;
  readonly recordingHint: string;
  /** The marks in the strip of the Aktiv track, a bar, and whether the program has a track of its own. */
  readonly trackerHead: string;
  readonly errorTooltip: string;
}

export const COST_SCRIPTS = scriptGroup<{
  /** The leftmost head keeps the focus, and its tooltip stays open. */
  readCost(): PageAnswer<CostEntries & CostTooltip & DayRecording>;
}>('cost');
