import type { BilingualText } from '../i18n/texts.js';
import { invalid, isPlainObject, type ValidationResult, valid } from './validation.js';

/** A few lines that the user wrote for a point in time or for a span. */
export interface Note {
  readonly id: string;
  /** The begin of a span, or the point. UTC epoch milliseconds, like every time of a note. */
  readonly time: number;
  /** Exclusive end of a span; null for a point. */
  readonly endMs: number | null;
  /** The user wants this point to stay a point. Never true together with an end. */
  readonly noEnd: boolean;
  readonly text: string;
  /** Key of the work context that the note belongs to. */
  readonly workspace: string | null;
  readonly createdMs: number;
  readonly updatedMs: number;
}

// Lengths count UTF-16 code units.
export const MAX_NOTE_TEXT_LENGTH = 4000;
export const MAX_NOTE_WORKSPACE_LENGTH = 200;
export const MAX_NOTE_ID_LENGTH = 100;

export const MAX_NOTE_SPAN_MS = 24 * 60 * 60 * 1000;

/** How far a note may lie after the clock: enough for a clock that is a few seconds ahead, not for a plan. */
export const MAX_NOTE_FUTURE_MS = 60_000;

const CONTROL_CHARACTER = /\p{Cc}/u;
/** Half a character: such a text cannot be stored as UTF-8. */
const LONE_SURROGATE = /\p{Cs}/u;
const CONTROL_CHARACTER_BESIDES_LF_AND_TAB = /[^\P{Cc}\n\t]/u;

const INVALID_TIME: BilingualText = { de: 'Ungültiger Zeitpunkt.', en: 'Invalid point in time.' };
const SPAN_TOO_LONG: BilingualText = {
  de: 'Eine Notiz darf höchstens 24 Stunden umfassen.',
  en: 'A note may span at most 24 hours.',
};

/** Answers the text with plain line ends and without blanks around it. */
export function validateNoteText(value: unknown): ValidationResult<string> {
  if (typeof value !== 'string') return invalid('text', { de: 'Kein Text angegeben.', en: 'No text given.' });
  const text = value.replace(/\r\n?/g, '\n').trim();
  if (text === '') return invalid('text', { de: 'Die Notiz ist leer.', en: 'The note is empty.' });
  if (text.length > MAX_NOTE_TEXT_LENGTH) {
    return invalid('text', {
      de: `Die Notiz darf höchstens ${MAX_NOTE_TEXT_LENGTH} Zeichen lang sein.`,
      en: `The note may be at most ${MAX_NOTE_TEXT_LENGTH} characters long.`,
    });
  }
  if (CONTROL_CHARACTER_BESIDES_LF_AND_TAB.test(text) || LONE_SURROGATE.test(text)) {
    return invalid('text', { de: 'Die Notiz enthält ungültige Zeichen.', en: 'The note contains invalid characters.' });
  }
  return valid(text);
}

export function validateNoteTime(value: unknown, nowMs: number, field = 'time'): ValidationResult<number> {
  if (!isEpochMs(value)) return invalid(field, INVALID_TIME);
  if (value > nowMs + MAX_NOTE_FUTURE_MS) {
    return invalid(field, {
      de: 'Der Zeitpunkt liegt in der Zukunft.',
      en: 'The point in time is in the future.',
    });
  }
  return valid(value);
}

export function validateNoteEnd(value: unknown, time: number): ValidationResult<number | null> {
  if (value === null) return valid(null);
  if (!isEpochMs(value)) return invalid('endMs', { de: 'Ungültiges Ende.', en: 'Invalid end.' });
  if (value <= time) {
    return invalid('endMs', { de: 'Das Ende muss nach dem Beginn liegen.', en: 'The end must be after the begin.' });
  }
  return value - time > MAX_NOTE_SPAN_MS ? invalid('endMs', SPAN_TOO_LONG) : valid(value);
}

/** Answers the key as it is, blanks included: it has to match the key of the context again. */
export function validateNoteWorkspace(value: unknown): ValidationResult<string | null> {
  if (value === null || value === undefined) return valid(null);
  const isKey =
    typeof value === 'string' &&
    value !== '' &&
    value.length <= MAX_NOTE_WORKSPACE_LENGTH &&
    !CONTROL_CHARACTER.test(value) &&
    !LONE_SURROGATE.test(value);
  return isKey ? valid(value) : invalid('workspace', { de: 'Ungültiger Arbeitsbereich.', en: 'Invalid workspace.' });
}

export interface NoteTimes {
  readonly time: number;
  readonly endMs: number | null;
}

/** The times of a note written at the point `at`: with a begin it covers the span up to that point. */
export function resolveNoteTimes(input: {
  readonly at: unknown;
  readonly begin?: unknown;
}): ValidationResult<NoteTimes> {
  const { at, begin } = input;
  if (!isEpochMs(at)) return invalid('at', INVALID_TIME);
  if (begin === undefined || begin === null) return valid({ time: at, endMs: null });
  if (!isEpochMs(begin)) return invalid('begin', { de: 'Ungültiger Beginn.', en: 'Invalid begin.' });
  if (begin >= at) {
    return invalid('begin', {
      de: 'Der Beginn muss vor dem Zeitpunkt liegen.',
      en: 'The begin must be before the point in time.',
    });
  }
  return at - begin > MAX_NOTE_SPAN_MS ? invalid('begin', SPAN_TOO_LONG) : valid({ time: begin, endMs: at });
}

/** Checks a whole note as a store keeps it and answers a fresh one. Without a clock it may lie in the future. */
export function validateNote(value: unknown, nowMs?: number): ValidationResult<Note> {
  if (!isPlainObject(value)) return invalid('note', { de: 'Keine Notiz angegeben.', en: 'No note given.' });
  const { id, noEnd, createdMs, updatedMs } = value;
  if (typeof id !== 'string' || id === '' || id.length > MAX_NOTE_ID_LENGTH || CONTROL_CHARACTER.test(id)) {
    return invalid('id', { de: 'Ungültige Notiz-ID.', en: 'Invalid note id.' });
  }
  const time = validateNoteTime(value['time'], nowMs ?? Number.POSITIVE_INFINITY);
  if (!time.ok) return time;
  const endMs = validateNoteEnd(value['endMs'], time.value);
  if (!endMs.ok) return endMs;
  if (typeof noEnd !== 'boolean') {
    return invalid('noEnd', { de: 'Ungültige Angabe „Ohne Ende“.', en: 'Invalid “without an end” flag.' });
  }
  if (noEnd && endMs.value !== null) {
    return invalid('noEnd', {
      de: 'Eine Notiz mit Ende kann nicht „ohne Ende“ sein.',
      en: 'A note with an end cannot be “without an end”.',
    });
  }
  const text = validateNoteText(value['text']);
  if (!text.ok) return text;
  if (text.value !== value['text']) {
    return invalid('text', { de: 'Der Text ist nicht bereinigt.', en: 'The text is not normalised.' });
  }
  const workspace = validateNoteWorkspace(value['workspace']);
  if (!workspace.ok) return workspace;
  if (!isEpochMs(createdMs)) return invalid('createdMs', INVALID_TIME);
  if (!isEpochMs(updatedMs)) return invalid('updatedMs', INVALID_TIME);
  return valid({
    id,
    time: time.value,
    endMs: endMs.value,
    noEnd,
    text: text.value,
    workspace: workspace.value,
    createdMs,
    updatedMs,
  });
}

export function newNoteId(): string {
  return crypto.randomUUID();
}

/** Whether the note is a point that can still become a span. */
export function canEndNote(note: Pick<Note, 'endMs' | 'noEnd'>): boolean {
  return note.endMs === null && !note.noEnd;
}

/** The newest note of the day before `atMs` that can still get an end, or null. No note runs past midnight. */
export function runningNoteAt<T extends Note>(notes: readonly T[], atMs: number): T | null {
  const day = new Date(atMs).toDateString();
  let running: T | null = null;
  for (const note of notes) {
    if (!canEndNote(note) || note.time >= atMs || new Date(note.time).toDateString() !== day) continue;
    // The id decides between equal times, so that every caller picks the same note whatever the order.
    const isNewer = !running || note.time > running.time || (note.time === running.time && note.id > running.id);
    if (isNewer) running = note;
  }
  return running;
}

function isEpochMs(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}
