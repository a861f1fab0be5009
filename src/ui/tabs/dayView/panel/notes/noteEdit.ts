import { MINUTE_MS } from '../../../../../shared/base/time.js';
import type { UiDay, UiNote } from '../../../../../shared/bridge/day.js';
import type { NotePatch } from '../../../../../shared/bridge/trackerApi.js';
import { dayKeyOf } from '../../../../../shared/i18n/formatters.js';
import type { BilingualText } from '../../../../../shared/i18n/texts.js';
import { fromTimeInputValue, toTimeInputValue } from '../../../../../shared/notes/noteTimes.js';

// What the forms of a note send.

const INVALID_BEGIN = { de: 'Der Beginn ist keine gültige Uhrzeit.', en: 'The begin is not a valid time.' };
const INVALID_END = { de: 'Das Ende ist keine gültige Uhrzeit.', en: 'The end is not a valid time.' };
const END_TOO_EARLY = { de: 'Das Ende muss nach dem Beginn liegen.', en: 'The end must be after the begin.' };

/** What the fields of the edit form hold. */
export interface NoteFields {
  readonly text: string;
  /** `HH:MM`; the end may be empty. */
  readonly begin: string;
  readonly end: string;
  readonly noEnd: boolean;
  /** Empty for none. */
  readonly workspace: string;
}

export type FormReading = { readonly patch: NotePatch } | { readonly error: BilingualText };

export function noteFields({ text, time, endMs, noEnd, workspace }: UiNote): NoteFields {
  const end = endMs === null ? '' : toTimeInputValue(endMs);
  return { text, begin: toTimeInputValue(time), end, noEnd, workspace: workspace ?? '' };
}

/**
 * Only what the user changed: the note may have been ended elsewhere meanwhile, and a time field cannot say which pass
 * of a repeated hour it means.
 *
 * @param opened the note as it was when the form opened
 */
export function readEdit(opened: UiNote, typed: NoteFields): FormReading {
  const before = noteFields(opened);
  const time = typed.begin.trim() === before.begin ? opened.time : fromTimeInputValue(typed.begin, opened.time);
  if (time === null) return { error: INVALID_BEGIN };
  const end = typed.noEnd ? '' : typed.end.trim();
  const endMs = end === before.end ? opened.endMs : typedEnd(end, time, opened.endMs);
  if (endMs === null && end !== '') return { error: INVALID_END };
  return {
    patch: {
      ...(typed.text.trim() !== opened.text && { text: typed.text }),
      ...(time !== opened.time && { time }),
      ...(endMs !== opened.endMs && { endMs }),
      ...(typed.noEnd !== opened.noEnd && { noEnd: typed.noEnd }),
      ...(typed.workspace !== before.workspace && { workspace: typed.workspace || null }),
    },
  };
}

/** @param filledMs the minute that the field was filled with, which it still means while it is untouched */
export function readEnd({ time }: UiNote, typed: string, filledMs: number | null): FormReading {
  const isUntouched = filledMs !== null && typed.trim() === toTimeInputValue(filledMs);
  const endMs = isUntouched ? filledMs : fromTimeInputValue(typed, time);
  if (endMs === null) return { error: INVALID_END };
  return endMs > time ? { patch: { endMs } } : { error: END_TOO_EARLY };
}

/** The minute that "end now" saves; null when now is no end of this note on the shown day. */
export function nowEnd(
  { fromMs, toMs }: Pick<UiDay, 'fromMs' | 'toMs'>,
  { time }: UiNote,
  nowMs: number,
): number | null {
  const minute = Math.floor(nowMs / MINUTE_MS) * MINUTE_MS;
  return nowMs >= fromMs && nowMs < toMs && minute > time ? minute : null;
}

export function noNowReason({ toMs }: Pick<UiDay, 'toMs'>, nowMs: number): BilingualText {
  return nowMs >= toMs
    ? {
        de: 'Dieser Tag ist vorbei, „jetzt“ liegt nicht mehr auf ihm. Wähle eine Uhrzeit des Tages.',
        en: 'This day is over, “now” no longer lies on it. Choose a time of the day.',
      }
    : {
        de: 'Seit dem Beginn ist noch keine volle Minute vergangen. Wähle eine Uhrzeit.',
        en: 'Not a full minute has passed since the begin. Choose a time.',
      };
}

/** On the day of the begin, unless it would come too early there and the note ended after midnight before. */
function typedEnd(typed: string, beginMs: number, storedEndMs: number | null): number | null {
  const endMs = fromTimeInputValue(typed, beginMs);
  if (endMs === null || endMs > beginMs || storedEndMs === null) return endMs;
  return dayKeyOf(storedEndMs) === dayKeyOf(beginMs) ? endMs : fromTimeInputValue(typed, storedEndMs);
}
