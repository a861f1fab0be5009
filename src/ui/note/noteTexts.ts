import { formatClock, formatDuration, textTable } from '../../shared/i18n/formatters.js';
import { t } from '../../shared/i18n/texts.js';

export const TEXTS = textTable({
  title: { de: 'Notiz', en: 'Note' },
  close: {
    de: 'Schließen – der Text bleibt bis zum nächsten Öffnen',
    en: 'Close – the text stays until you open the window again',
  },
  textLabel: { de: 'Notiz', en: 'Note' },
  placeholder: {
    de: 'Woran arbeitest du gerade? z. B. Telefonat mit …',
    en: 'What are you working on? e.g. call with …',
  },
  placeholderRunning: {
    de: 'Was kommt als Nächstes? Leer lassen und Enter beendet die laufende Notiz.',
    en: 'What comes next? Leave it empty and Enter ends the running note.',
  },
  at: { de: 'Uhrzeit', en: 'Time' },
  now: { de: 'jetzt', en: 'now' },
  noEnd: { de: 'Ohne Dauer', en: 'No duration' },
  noEndHint: {
    de: 'Die Notiz bleibt ein Zeitpunkt: Sie läuft nicht und wird im Kalender kein Vorschlag.',
    en: 'The note stays a point in time: it does not run and becomes no proposal in the calendar.',
  },
  end: { de: 'Beenden', en: 'End' },
  begin: { de: 'Beginn', en: 'Begin' },
  optional: { de: 'optional', en: 'optional' },
  workspace: { de: 'Arbeitsbereich', en: 'Workspace' },
  noWorkspace: { de: 'Keiner', en: 'None' },
  save: { de: 'Speichern', en: 'Save' },
  saving: { de: 'Speichert…', en: 'Saving…' },
  keySave: { de: 'speichern', en: 'save' },
  keySaveAndEnd: { de: 'speichern und beenden', en: 'save and end' },
  keyEnd: { de: 'beenden', en: 'end' },
  keyKeep: { de: 'schließen, läuft weiter', en: 'close, keeps running' },
  keyNewLine: { de: 'neue Zeile', en: 'new line' },
  keyDiscard: { de: 'verwerfen', en: 'discard' },
  shift: { de: 'Umschalt', en: 'Shift' },
  emptyText: {
    de: 'Schreib ein paar Worte zur Notiz, dann Enter.',
    en: 'Write a few words for the note, then press Enter.',
  },
  badAt: { de: 'Gib eine Uhrzeit wie 11:00 ein.', en: 'Enter a time such as 11:00.' },
  badBegin: {
    de: 'Gib den Beginn als Uhrzeit wie 10:30 ein, oder lass ihn leer.',
    en: 'Enter the begin as a time such as 10:30, or leave it empty.',
  },
  notLoaded: {
    de: 'Nicht gespeichert. Dein Text bleibt hier; Enter versucht es noch einmal.',
    en: 'Not saved. Your text stays here; Enter tries again.',
  },
});

export function runningSinceText(since: number, at: number | null): string {
  const clock = formatClock(since);
  const length = at !== null && since < at ? ` · ${formatDuration(at - since)}` : '';
  return t({ de: `Läuft seit ${clock}${length}`, en: `Running since ${clock}${length}` });
}

export function closeRunningText(at: number): string {
  const clock = formatClock(at);
  return t({ de: `Laufende Notiz um ${clock} beenden`, en: `End the running note at ${clock}` });
}

export function endAtText(at: number | null): string {
  if (at === null) return TEXTS.end;
  const clock = formatClock(at);
  return t({ de: `Beenden um ${clock}`, en: `End at ${clock}` });
}

export function backAtDeskText(backAtMs: number): string {
  const clock = formatClock(backAtMs);
  return t({ de: `seit ${clock} · zurück am Platz`, en: `since ${clock} · back at the desk` });
}

export function minutesBeforeText(minutes: number): string {
  return minutes < 60 ? `−${minutes} min` : `−${minutes / 60} h`;
}

export function workspaceTodayText(label: string, minutes: number): string {
  const duration = formatDuration(minutes * 60_000);
  return t({ de: `${label}: heute ${duration}`, en: `${label}: ${duration} today` });
}

export function endBeforeBeginText(since: number): string {
  const clock = formatClock(since);
  return t({
    de: `Die laufende Notiz begann um ${clock}. Wähle eine spätere Uhrzeit zum Beenden.`,
    en: `The running note began at ${clock}. Choose a later time to end it.`,
  });
}

export function endSameMinuteText(from: number): string {
  const clock = formatClock(from);
  return t({
    de: `Die laufende Notiz begann erst in dieser Minute. Beenden geht ab ${clock}.`,
    en: `The running note began only this minute. It can be ended from ${clock}.`,
  });
}
