import { MINUTE_MS } from '../../shared/base/time.js';
import type { NoteEndRequest, NoteSaveRequest, UiRunningNote } from '../../shared/bridge/noteApi.js';
import { endRefusal } from '../../shared/notes/noteTimes.js';
import { endBeforeBeginText, endSameMinuteText, TEXTS } from './noteTexts.js';

/** What the fields of the form say. A time is null while its field holds none. */
export interface NoteDraft {
  readonly running: UiRunningNote | null;
  readonly text: string;
  readonly hasText: boolean;
  readonly at: number | null;
  /** The note stays a point. */
  readonly noEnd: boolean;
  /** The begin field holds anything at all. */
  readonly beginTyped: boolean;
  readonly beginMs: number | null;
  /** The new note ends the running one. */
  readonly closes: boolean;
  readonly workspace: string | null;
}

export interface Refusal {
  readonly ok: false;
  /** The field to mend. */
  readonly field?: string;
  readonly message: string;
}

export type Submission =
  { readonly ok: true; readonly save: NoteSaveRequest } | { readonly ok: true; readonly end: NoteEndRequest } | Refusal;

/** What Enter sends: the new note, or without a text the end of the running one. */
export function submissionOf(draft: NoteDraft): Submission {
  const { running, text, hasText, at, noEnd, beginTyped, beginMs, closes, workspace } = draft;
  if (!hasText && running === null) return refusal('text', TEXTS.emptyText);
  if (at === null) return refusal('at', TEXTS.badAt);
  if (!hasText && running !== null) {
    const tooEarly = tooEarlyToEnd(running, at);
    return tooEarly === null ? { ok: true, end: { id: running.id, at } } : refusal('at', tooEarly);
  }
  // A begin belongs to a note that ends nothing and has an end of its own.
  const takesBegin = !closes && !noEnd;
  if (takesBegin && beginTyped && beginMs === null) return refusal('begin', TEXTS.badBegin);
  const closeId = closes && running !== null ? running.id : null;
  return { ok: true, save: { text, at, begin: takesBegin ? beginMs : null, closeId, workspace, noEnd } };
}

/** Why the running note cannot end at that point; null when it can. */
export function tooEarlyToEnd({ time }: UiRunningNote, at: number): string | null {
  const reason = endRefusal(time, at);
  if (reason === null) return null;
  return reason === 'before-begin' ? endBeforeBeginText(time) : endSameMinuteText(nextMinute(time));
}

function refusal(field: string, message: string): Refusal {
  return { ok: false, field, message };
}

function nextMinute(atMs: number): number {
  return (Math.floor(atMs / MINUTE_MS) + 1) * MINUTE_MS;
}
