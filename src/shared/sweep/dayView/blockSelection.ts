import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

interface Outcome {
  /** The selection is exactly the span, or the spans, that it should be. */
  readonly same: boolean;
}

interface Named extends Outcome {
  readonly header: string;
  readonly expectedHeader: string;
}

/** What was selected after each gesture on two blocks of the Claude track, in the order of the gestures. */
export interface BlockClicks {
  readonly plainFirst: Named & { readonly ringed: boolean };
  readonly plainSecond: Outcome & { readonly firstRinged: boolean; readonly secondRinged: boolean };
  readonly ctrlAdd: Named & { readonly bothRinged: boolean };
  readonly ctrlRemove: Outcome & { readonly firstRinged: boolean };
  readonly userBar:
    | { readonly found: false }
    | (Outcome & { readonly found: true; readonly blockRinged: boolean; readonly userRinged: boolean });
  /** The number of ranges. */
  readonly ctrlEmpty: number;
  readonly plainEmpty: { readonly ranges: number; readonly header: string; readonly rings: number };
  readonly enter: boolean;
  readonly selectable: Readonly<
    Record<'sessions' | 'wifi' | 'ssh' | 'folders', readonly [selectable: number, all: number]>
  >;
  /** Those that can be selected. */
  readonly commits: number;
  readonly context: number;
}

/** A drag in the time column from just after the minute `edge` to the minute `far`. */
export interface SnapPoints {
  readonly x: number;
  readonly from: number;
  readonly to: number;
  readonly edge: number;
  readonly far: number;
  readonly pixelsPerHour: number;
}

export type MinuteRanges = readonly (readonly number[])[];

export const BLOCK_SELECTION_SCRIPTS = scriptGroup<{
  /** Leaves nothing selected. */
  clickBlocks(): PageAnswer<BlockClicks>;
  /** Scrolls the drag into view, and selects a range far from it for the drag to replace. */
  prepareDrag(): PageAnswer<SnapPoints>;
  guide(): { readonly shown: boolean; readonly minute: number | null };
  selection(): MinuteRanges;
}>('blockSelection');
