import assert from 'node:assert/strict';
import { afterEach, beforeEach, test } from 'node:test';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import {
  resolveNoteTimes,
  runningNoteAt,
  validateNote,
  validateNoteText,
  validateNoteTime,
  validateNoteWorkspace,
} from '../../../src/shared/model/notes.js';
import type { ValidationResult } from '../../../src/shared/model/validation.js';
import { note } from '../../support/signals.js';

const DAY_MS = 24 * 60 * 60 * 1000;

beforeEach(() => setLanguage('en'));
afterEach(() => setLanguage('de'));

/** The value, or the field and the message of the failure. */
function outcome(result: ValidationResult<unknown>): unknown {
  return result.ok ? result.value : `${result.error.field}: ${result.error.message}`;
}

test('the text of a note is cleaned, bounded and printable', () => {
  const cases: [text: unknown, expected: string][] = [
    [' a\r\nb\r ', 'a\nb'],
    ['a\tb\v', 'a\tb'],
    ['a\vb', 'text: The note contains invalid characters.'],
    ['a\ud800', 'text: The note contains invalid characters.'],
    ['🙂'.repeat(2000), '🙂'.repeat(2000)],
    [`${'🙂'.repeat(2000)}\v!`, 'text: The note may be at most 4000 characters long.'],
    [' \n', 'text: The note is empty.'],
    [1, 'text: No text given.'],
  ];
  for (const [text, expected] of cases) assert.equal(outcome(validateNoteText(text)), expected);
});

test('a note lies in the past, or nearly', () => {
  assert.equal(outcome(validateNoteTime(61_000, 1000)), 61_000);
  assert.equal(outcome(validateNoteTime(61_001, 1000, 'at')), 'at: The point in time is in the future.');
  assert.equal(outcome(validateNoteTime('1000', 1000)), 'time: Invalid point in time.');
});

test('a begin makes a span of a point', () => {
  const cases: [input: { at: unknown; begin?: unknown }, expected: unknown][] = [
    [{ at: 5 }, { time: 5, endMs: null }],
    [
      { at: 5, begin: null },
      { time: 5, endMs: null },
    ],
    [
      { at: DAY_MS, begin: 0 },
      { time: 0, endMs: DAY_MS },
    ],
    [{ at: DAY_MS + 1, begin: 0 }, 'begin: A note may span at most 24 hours.'],
    [{ at: 5, begin: 5 }, 'begin: The begin must be before the point in time.'],
    [{ at: 5, begin: 1.5 }, 'begin: Invalid begin.'],
    [{ at: -1, begin: 1 }, 'at: Invalid point in time.'],
  ];
  for (const [input, expected] of cases) assert.deepEqual(outcome(resolveNoteTimes(input)), expected);
});

test('a whole note is checked field by field and rebuilt', () => {
  const { workspace, ...withoutWorkspace } = note();
  assert.deepEqual(outcome(validateNote({ ...withoutWorkspace, extra: 1 })), { ...withoutWorkspace, workspace });
  const refused: [fields: object, expected: string][] = [
    [{ id: '' }, 'id: Invalid note id.'],
    [{ endMs: undefined }, 'endMs: Invalid end.'],
    [{ endMs: 1000 }, 'endMs: The end must be after the begin.'],
    [{ endMs: 1001 + DAY_MS }, 'endMs: A note may span at most 24 hours.'],
    [{ noEnd: 1 }, 'noEnd: Invalid “without an end” flag.'],
    [{ noEnd: true, endMs: 2000 }, 'noEnd: A note with an end cannot be “without an end”.'],
    [{ text: 'a\r\nb' }, 'text: The text is not normalised.'],
    [{ updatedMs: null }, 'updatedMs: Invalid point in time.'],
  ];
  for (const [fields, expected] of refused) assert.equal(outcome(validateNote({ ...note(), ...fields })), expected);
  assert.equal(outcome(validateNote([])), 'note: No note given.');
  assert.equal(outcome(validateNoteWorkspace(' repo:x ')), ' repo:x ');
  assert.equal(outcome(validateNoteWorkspace('a\nb')), 'workspace: Invalid workspace.');
});

test('the running note is the newest open one of the day', () => {
  const at = (hour: number, minute = 0, day = 21) => new Date(2026, 8, day, hour, minute).getTime();
  const notes = [
    note({ id: 'evening before', time: at(23, 50, 20) }),
    note({ id: 'a', time: at(9) }),
    note({ id: 'b', time: at(9) }),
    note({ id: 'ended', time: at(10), endMs: at(11) }),
    note({ id: 'point', time: at(11), noEnd: true }),
    note({ id: 'now', time: at(12) }),
  ];
  assert.equal(runningNoteAt(notes, at(12))?.id, 'b');
  assert.equal(runningNoteAt(notes.toReversed(), at(12))?.id, 'b');
  assert.equal(runningNoteAt(notes, at(0, 10)), null);
});
