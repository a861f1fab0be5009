import type { UiLocale } from './status.js';

/** What the note window needs to know about this moment. */
export interface UiNoteContext {
  /** The main process's clock: the "now" of the form. */
  readonly nowMs: number;
  readonly platform: string;
  /** The note that runs now and can be ended. */
  readonly running: UiRunningNote | null;
  /** Work contexts to file the note under, the most used first. */
  readonly workspaces: readonly NoteWorkspace[];
  /** Key of the context in front, when it is among `workspaces`. */
  readonly foreground: string | null;
  /** When the user came back after the last break of today. */
  readonly backAtMs: number | null;
}

export interface UiRunningNote {
  readonly id: string;
  readonly time: number;
  readonly text: string;
}

export interface NoteWorkspace {
  readonly key: string;
  readonly label: string;
  readonly colour: NoteColour;
  /** Whole minutes in front today. */
  readonly minutes: number;
}

/** A slot of the palette, or a colour of its own for the light and the dark page. */
export type NoteColour = { readonly slot: number } | { readonly hex: string; readonly darkHex: string };

export interface NoteSaveRequest {
  readonly text: string;
  /** The point in time, or the end of a span. */
  readonly at: number;
  /** The begin of a span. */
  readonly begin?: number | null;
  /** Id of the running note that this note ends. */
  readonly closeId?: string | null;
  /** Key of a work context. */
  readonly workspace?: string | null;
  /** The note stays a point without a duration. */
  readonly noEnd?: boolean;
}

export type NoteSaveAnswer =
  | {
      readonly ok: true;
      readonly time: number;
      readonly endMs: number | null;
      /** The note that this save ended. */
      readonly closed: { readonly text: string; readonly minutes: number } | null;
    }
  /** `field` names the input that was refused; `note` when it was none of them. */
  | { readonly ok: false; readonly field: string; readonly message: string };

export interface NoteEndRequest {
  readonly id: string;
  readonly at: number;
}

export type NoteEndAnswer =
  { readonly ok: true; readonly minutes: number } | { readonly ok: false; readonly message: string };

/** `novletNote`, the bridge object of the note window. */
export interface NoteApi {
  getLocale(): Promise<UiLocale>;
  getContext(): Promise<UiNoteContext>;
  save(request: NoteSaveRequest): Promise<NoteSaveAnswer>;
  end(request: NoteEndRequest): Promise<NoteEndAnswer>;
  /** The text that was last kept: the page may have ended since. */
  getDraft(): Promise<string>;
  keepDraft(text: string): Promise<void>;
  close(): Promise<void>;
  /** Fits the window to the height of the page. */
  resize(height: number): Promise<void>;
  /** A hidden window was shown again: the page starts over. */
  onOpened(listener: (() => void) | null): void;
}
