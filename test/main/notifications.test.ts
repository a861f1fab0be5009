import assert from 'node:assert/strict';
import { test } from 'node:test';
import { closeToTrayNotice, noteExcerpt, noteSavedNotice } from '../../src/main/notifications.js';
import { setFormatLocale, setLanguage } from '../../src/shared/i18n/texts.js';
import type { Note } from '../../src/shared/model/notes.js';

test('an excerpt is the first line, cut at a whole character', () => {
  assert.equal(noteExcerpt('first\nsecond'), 'first');
  assert.equal(noteExcerpt('x'.repeat(60)), 'x'.repeat(60));
  assert.equal(noteExcerpt('x'.repeat(61)), `${'x'.repeat(59)}…`);
  assert.equal(noteExcerpt(`${'x'.repeat(58)}😀yy`), `${'x'.repeat(58)}…`);
});

test('a saved note names itself, or the note it ended', () => {
  setLanguage('en');
  setFormatLocale('de-AT');
  const at = new Date(2026, 4, 5, 9, 10).getTime();
  const note: Note = {
    id: 'n1',
    time: at,
    endMs: null,
    noEnd: false,
    text: 'Standup',
    workspace: null,
    createdMs: at,
    updatedMs: at,
  };
  assert.equal(noteSavedNotice(note, null).body, '09:10 · Standup');
  const closed = { ...note, time: at - 76 * 60_000, endMs: at, text: 'Planning' };
  assert.equal(noteSavedNotice(note, closed).body, '09:10 · “Planning” ended, 1 h 16 min');
});

test('the first closing tells the way back that this desktop has', () => {
  setLanguage('en');
  assert.match(closeToTrayNotice('linux', false).body, /icon › Quit/);
  assert.match(closeToTrayNotice('linux', true).body, /^Start Novlet again .* until you log out\.$/);
});
