import { scriptGroup } from '../scriptGroup.js';

/** Names the row of a note, which is its form while it is edited, or something in that row. */
export function rowSelector(id: string, inside = ''): string {
  return `.notesbox [data-note-id="${id}"] ${inside}`;
}

export interface OpenNotes {
  readonly running: boolean;
  readonly finishNow: boolean;
  readonly morningFinish: boolean;
  /** Of all rows. */
  readonly finishCount: number;
}

/** What "Ende um" shows. */
export interface EndPicker {
  readonly end: string;
  readonly error: string;
  readonly focused: boolean;
}

export const NOTES_PANEL_SCRIPTS = scriptGroup<{
  count(selector: string): number;
  openNotes(eveningId: string, morningId: string): OpenNotes;
  /** With one short line of text, where the buttons of a row are closest. */
  runningLayout(id: string): { readonly overlap: boolean; readonly textGap: number } | null;
  /** In the open form of a note without duration; false when that does not look like one. */
  giveEnd(id: string, end: string): Promise<boolean>;
  rewrite(id: string, text: string, end: string): boolean;
  /** Waits for it. */
  endPicker(id: string): Promise<EndPicker | null>;
}>('notesPanel');
