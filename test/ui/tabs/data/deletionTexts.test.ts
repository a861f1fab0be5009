import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setLanguage } from '../../../../src/shared/i18n/texts.js';
import { deletionOutcome, deletionQuestion } from '../../../../src/ui/tabs/data/deletionTexts.js';

const ONE_OF_EACH = { deletedRows: 1, deletedNotes: 1, deletedBackups: 1, clearedStateKeys: 0, seededAtNow: false };

test('the question names rows, notes, backups, and for everything the read marks', () => {
  setLanguage('de');
  assert.match(
    deletionQuestion('range', { rows: 0, notes: 2 }, true),
    /^0 Zeilen im gewählten Zeitraum endgültig löschen\?\n\nDazu 2 Notizen, ebenfalls endgültig\.\n\nDie täglichen [^\n]+$/,
  );
  setLanguage('en');
  assert.match(
    deletionQuestion('all', { rows: 1, notes: 0 }, false),
    /^Permanently delete 1 row from the whole database\?\n\nYour notes are kept\.\n\nAll daily .+\n\nThe read marks /,
  );
  assert.match(deletionQuestion('today', { rows: 2, notes: 0 }, true), /2 rows of today\?\n\nThere are no notes/);
});

test('the outcome counts what went, and warns when it will be read in again', () => {
  setLanguage('de');
  assert.deepEqual(deletionOutcome('today', ONE_OF_EACH), {
    kind: 'ok',
    text: '1 Zeilen gelöscht, 0 Zustände und 1 Sicherung entfernt. 1 Notiz gelöscht.',
  });
  setLanguage('en');
  assert.deepEqual(deletionOutcome('all', { ...ONE_OF_EACH, deletedNotes: 0, seededAtNow: true }), {
    kind: 'ok',
    text: '1 row deleted, 0 states and 1 backup removed. The read marks are now at the end of the files.',
  });
  const { kind, text } = deletionOutcome('all', ONE_OF_EACH);
  assert.equal(kind, 'warn');
  assert.match(text, /1 note deleted\. Note: the read marks could not be set/);
  assert.deepEqual(deletionOutcome('all', { ...ONE_OF_EACH, deletedNotes: 0, seededAtNow: null }), {
    kind: 'ok',
    text: '1 row deleted, 0 states and 1 backup removed.',
  });
  const held = deletionOutcome('today', { ...ONE_OF_EACH, isStillInFile: true });
  assert.match(`${held.kind} ${held.text}`, /^warn .* What was deleted is still in the database file/);
});
