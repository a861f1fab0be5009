import type { UiDay } from '../../../../shared/bridge/day.js';
import type { TimelineView } from '../../../../shared/day/timeline.js';
import type { DayModel } from '../../../shared/dayModel.js';
import type { TrackId } from '../trackTable.js';
import type { RenderCounters } from '../viewState.js';

/** What a draw of the timeline hands to its tracks before the height of an hour is known. */
export interface HeadDraw {
  readonly day: UiDay;
  readonly model: DayModel;
  readonly counters: RenderCounters;
  /** Sentences about what went wrong while drawing. */
  readonly problems: string[];
}

export interface TrackDraw extends HeadDraw {
  readonly view: TimelineView;
}

/**
 * One track of the timeline. It lives as long as the window; every draw hands it new, empty elements and asks it in the
 * order of the members below. What it draws with a time goes into `drawn.snapSpans` of the day view.
 */
export interface Track {
  /** Its width by its sub-columns in px; null leaves it to the track table. */
  width?(draw: HeadDraw): number | null;
  /**
   * Completes its head, which holds the track's name in `.tl-head-label`. The height of the axis is measured right
   * after, so no head may grow later.
   */
  drawHead?(head: HTMLElement, draw: HeadDraw): void;
  /** Every column has its final width now. */
  fitHead?(): void;
  /** Draws into its column, which is in the document, and counts its marks under the track's id. */
  draw(column: HTMLElement, draw: TrackDraw, head: HTMLElement): void;
  /** How many signals the track should show. One that shows none of them is broken; one without any is empty. */
  expected(draw: TrackDraw): number;
}

export type Tracks = Readonly<Record<TrackId, Track>>;
