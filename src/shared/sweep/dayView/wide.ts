import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

/** No width of the window changes theirs. */
export const FIXED_TRACKS = ['aktiv', 'fenster', 'git', 'claude', 'codex', 'dateien', 'wlan'] as const;

/** -1 for a track without a column. */
export type TrackWidths = Readonly<Record<(typeof FIXED_TRACKS)[number], number>>;

export interface WideLayout {
  /** Of the window. */
  readonly width: number;
  readonly timelineWidth: number;
  /** How far the timeline ends off the gap before the right panel. */
  readonly timelineEdgeDelta: number;
  readonly draftWidth: number;
  readonly draftBottomGap: number;
  /** How far the row ends left of the edge of the area. */
  readonly rowRightGap: number;
  readonly tracks: TrackWidths;
  readonly misaligned: readonly string[];
  /** The lanes of the Dateien track, and the width of the first. */
  readonly fileColumns: number;
  readonly fileColumn: number;
}

export const WIDE_SCRIPTS = scriptGroup<{ layout(): PageAnswer<WideLayout> }>('wide');
