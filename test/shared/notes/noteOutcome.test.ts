import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setFormatLocale, setLanguage } from '../../../src/shared/i18n/texts.js';
import { type NoteOutcomeInput, noteOutcome } from '../../../src/shared/notes/noteOutcome.js';

const at = (hours: number, minutes = 0) => new Date(2026, 6, 6, hours, minutes).getTime();

test('the line says what Enter does, and nothing where Enter refuses', (t) => {
  t.after(() => setLanguage('de'));
  setLanguage('en');
  setFormatLocale('de-AT');
  const point = 'A point in time at 11:00, no duration.';
  const span = 'Covers 10:30 to 11:00 (30 min) and does not run on.';
  const runs = 'The new note starts at 11:00 and runs.';
  const ends = 'Ends the running note at 11:00 (1 h 15 min).';
  const staysOpen = 'The running note stays open.';
  const running = { runningSince: at(9, 45) };
  const later = { runningSince: at(11) };
  const withBegin = { beginTyped: true, beginMs: at(10, 30) };
  const cases: [Partial<NoteOutcomeInput>, string][] = [
    [{ hasText: false }, ''],
    [{ noEnd: true, ...withBegin }, point],
    [{}, 'Starts at 11:00 and runs until you end it or write the next note.'],
    [withBegin, span],
    [{ beginTyped: true, beginMs: at(11) }, ''],
    [{ beginTyped: true }, ''],
    [{ at: null }, ''],
    [{ ...running, hasText: false }, ends],
    [{ ...later, hasText: false }, 'Ends the running note at 11:00.'],
    [{ ...running, closes: true, noEnd: true }, `${ends} ${point}`],
    [{ ...running, closes: true, ...withBegin }, `${ends} ${runs}`],
    [{ ...running, noEnd: true }, `${staysOpen} ${point}`],
    [{ ...running, ...withBegin }, `${staysOpen} ${span}`],
    [running, `${staysOpen} ${runs}`],
    [{ ...running, beginTyped: true }, ''],
    [{ ...later, noEnd: true }, point],
    [{ ...later, ...withBegin }, span],
    [later, 'The running note keeps running; the new one begins at 11:00 and stays open.'],
  ];
  for (const [fields, line] of cases) {
    const input = {
      runningSince: null,
      at: at(11),
      hasText: true,
      noEnd: false,
      beginTyped: false,
      beginMs: null,
      closes: false,
      ...fields,
    };
    assert.equal(noteOutcome(input), line, JSON.stringify(fields));
  }
});
