import type { PageText } from '../../../../shared/sweep/areas/appearance.js';
import {
  FIXTURE_CODEX_SESSION_TITLE,
  FIXTURE_COMMIT_SUBJECTS,
  FIXTURE_FIRST_PROMPTS,
  FIXTURE_NOTE_TEXTS,
  FIXTURE_REMOTE_FIRST_PROMPT,
  FIXTURE_SESSION_TITLES,
} from '../syntheticDay/facts.js';

const GERMAN_WORDS = `und oder nicht der die das mit für kein keine ist ein eine einen nur noch auf bei zum zur vom wird
  werden alle bitte Einstellungen Speichern Änderungen Rechner Fenster Dateien Datei Ordner Sitzung Zeit Minuten
  Tagesansicht Auswertungen Heute Woche Stunden aufzeichnen`.split(/\s+/);
const GERMAN = new RegExp(`[äöüß]|\\b(?:${GERMAN_WORDS.join('|')})\\b`, 'i');

/** What was recorded is never translated. */
const FIXTURE_GERMAN_ALLOWLIST = [
  ...FIXTURE_SESSION_TITLES,
  FIXTURE_CODEX_SESSION_TITLE,
  ...FIXTURE_FIRST_PROMPTS,
  FIXTURE_REMOTE_FIRST_PROMPT,
  ...FIXTURE_COMMIT_SUBJECTS,
  ...FIXTURE_NOTE_TEXTS,
  // In the titles of two browser windows.
  'Übersicht',
  'Änderung 12',
  // In the keys of the columns of the files.
  'ordner:',
  '__andere-ordner',
];

const LONGEST_FINDING = 200;

/** How many of the texts say anything, and which of them read as German once the recorded data are taken out. */
export function findGerman(texts: readonly PageText[]): { readonly count: number; readonly findings: string[] } {
  const judged = texts
    .map(([kind, text]) => ({ kind, text: text.replace(/\s+/g, ' ').trim() }))
    .filter(({ text }) => text !== '');
  const findings = judged
    .filter(({ text }) =>
      GERMAN.test(FIXTURE_GERMAN_ALLOWLIST.reduce((rest, data) => rest.replaceAll(data, ' '), text)),
    )
    .map(({ kind, text }) => `${kind}: ${text.slice(0, LONGEST_FINDING)}`);
  return { count: judged.length, findings: [...new Set(findings)] };
}
