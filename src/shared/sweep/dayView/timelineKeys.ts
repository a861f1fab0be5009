import { type PageAnswer, scriptGroup } from '../scriptGroup.js';

export interface KeyStructure {
  /** The columns that have entries. */
  readonly tracks: number;
  readonly bodyStops: number;
  /** The tracks without exactly one tab stop. */
  readonly badStops: number;
  readonly unnamedTracks: number;
  /** The timeline is a region, and a heading names it. */
  readonly region: boolean;
  readonly totals: number;
  readonly totalsReachable: number;
}

export interface FocusedEntry {
  readonly inTimeline: true;
  readonly track: string;
  readonly top: number;
  /** Its middle. */
  readonly x: number;
  readonly first: boolean;
  readonly last: boolean;
  readonly stop: boolean;
  readonly name: string;
  readonly role: string;
  readonly ringAround: boolean;
}

export type KeyState = FocusedEntry | { readonly inTimeline: false; readonly inHeads: boolean };

export const TIMELINE_KEYS_SCRIPTS = scriptGroup<{
  /** Leaves the focus on the tab stop of a track with several entries. */
  enter(): PageAnswer<KeyStructure>;
  state(): KeyState;
  /** As the refresh of today does. */
  redraw(): void;
}>('timelineKeys');
