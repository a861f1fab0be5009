import { formatClock, formatDuration } from '../i18n/formatters.js';
import { t } from '../i18n/texts.js';

/** What the note form holds at the moment, as the save would send it. */
export interface NoteOutcomeInput {
  /** The begin of the running note. */
  readonly runningSince: number | null;
  /** The point in time; null while its field holds none. */
  readonly at: number | null;
  readonly hasText: boolean;
  /** The note stays a point. */
  readonly noEnd: boolean;
  /** The begin field holds anything at all. */
  readonly beginTyped: boolean;
  /** The begin as read from that field. */
  readonly beginMs: number | null;
  /** The new note ends the running one. */
  readonly closes: boolean;
}

/** One line that says what Enter will do; empty where it would only refuse. */
export function noteOutcome(input: NoteOutcomeInput): string {
  const { runningSince, at, hasText, closes } = input;
  if (at === null) return '';
  if (!hasText) return runningSince === null ? '' : endSentence(runningSince, at);

  const isBeforeRunning = runningSince !== null && !closes && runningSince >= at;
  const sentence = newNoteSentence(input, at, isBeforeRunning);
  if (sentence === '' || runningSince === null || isBeforeRunning) return sentence;
  const running = closes
    ? endSentence(runningSince, at)
    : t({ de: 'Die laufende Notiz bleibt offen.', en: 'The running note stays open.' });
  return `${running} ${sentence}`;
}

function newNoteSentence(
  { runningSince, noEnd, beginTyped, beginMs, closes }: NoteOutcomeInput,
  at: number,
  isBeforeRunning: boolean,
): string {
  const clock = formatClock(at);
  if (noEnd) {
    return t({
      de: `Ein Zeitpunkt um ${clock}, ohne Dauer.`,
      en: `A point in time at ${clock}, no duration.`,
    });
  }
  if (!closes && beginTyped) {
    if (beginMs === null || beginMs >= at) return '';
    const [begin, length] = [formatClock(beginMs), formatDuration(at - beginMs)];
    return t({
      de: `Gilt von ${begin} bis ${clock} (${length}) und läuft nicht weiter.`,
      en: `Covers ${begin} to ${clock} (${length}) and does not run on.`,
    });
  }
  if (isBeforeRunning) {
    return t({
      de: `Die laufende Notiz läuft weiter; die neue beginnt um ${clock} und bleibt offen.`,
      en: `The running note keeps running; the new one begins at ${clock} and stays open.`,
    });
  }
  if (runningSince === null) {
    return t({
      de: `Startet um ${clock} und läuft, bis du sie beendest oder die nächste Notiz schreibst.`,
      en: `Starts at ${clock} and runs until you end it or write the next note.`,
    });
  }
  return t({
    de: `Die neue Notiz startet um ${clock} und läuft.`,
    en: `The new note starts at ${clock} and runs.`,
  });
}

function endSentence(runningSince: number, at: number): string {
  const clock = formatClock(at);
  const length = runningSince < at ? ` (${formatDuration(at - runningSince)})` : '';
  return t({
    de: `Beendet die laufende Notiz um ${clock}${length}.`,
    en: `Ends the running note at ${clock}${length}.`,
  });
}
