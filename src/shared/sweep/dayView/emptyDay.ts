import { scriptGroup } from '../scriptGroup.js';

export interface TrackNote {
  readonly track: string;
  readonly text: string;
  /** Of the settings. */
  readonly section: string;
  /** It is a button to that section. */
  readonly action: boolean;
  readonly tip: string;
}

export interface EmptyNotes {
  readonly tracks: readonly TrackNote[];
  readonly panel: readonly { readonly text: string; readonly section: string }[];
}

export interface OpenedSettings {
  readonly settingsVisible: boolean;
  readonly current: string;
}

export const EMPTY_DAY_SCRIPTS = scriptGroup<{
  /** Null without the day view. */
  emptyNotes(): EmptyNotes | null;
  /** Null when the track of the files has no note to click. */
  openFilesNote(): Promise<OpenedSettings | null>;
}>('emptyDay');
