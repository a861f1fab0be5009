import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

/** The axis as it stands. Lengths are pixels, times are minutes after midnight. */
export interface ZoomLayout {
  readonly mode: string;
  /** The working day that "Auto" fitted; -1 without one. */
  readonly fitStart: number;
  readonly fitEnd: number;
  readonly headHeight: number;
  /** As the view reports it. */
  readonly pixelsPerHour: number;
  /** As it was drawn. */
  readonly bodyPixelsPerHour: number;
  readonly startMinutes: number;
  readonly endMinutes: number;
  readonly mainBottomGap: number;
  readonly draftBottomGap: number;
  /** The right panel stands under the timeline. */
  readonly stacked: boolean;
  readonly scrollTop: number;
  readonly scrollHeight: number;
  readonly clientHeight: number;
  readonly headBodyWidthDelta: number;
  readonly misaligned: readonly string[];
  /** Where the middle of the label 12:00 is, and where it belongs; -1 without it. */
  readonly labelTop: number;
  readonly labelExpected: number;
  /** The middle of what is seen of the axis, and the minute there. */
  readonly pointerX: number;
  readonly pointerY: number;
  readonly pointerMinute: number;
  readonly storedZoom: string;
}

/** The axis at its right end. */
export interface SidewaysEnd {
  readonly ok: true;
  readonly overflow: number;
  readonly scrollLeft: number;
  readonly lastTrack: string;
  readonly lastVisible: boolean;
  readonly misaligned: readonly string[];
  readonly timeColumnStays: boolean;
}

export type Sideways = SidewaysEnd | { readonly ok: false };

export const ZOOM_SCRIPTS = scriptGroup<{
  layout(): PageAnswer<ZoomLayout>;
  /** To the right end and back. */
  scrollSideways(): Sideways;
}>('zoom');
