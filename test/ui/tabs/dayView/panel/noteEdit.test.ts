import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { UiNote } from '../../../../../src/shared/bridge/day.js';
import {
  type NoteFields,
  noteFields,
  nowEnd,
  readEdit,
  readEnd,
} from '../../../../../src/ui/tabs/dayView/panel/notes/noteEdit.js';

process.env['TZ'] = 'Europe/Vienna';

const on = (time: string, day = 14) => Date.parse(`2026-09-${day}T${time}+02:00`);
const SECOND_HALF_PAST_TWO = Date.parse('2026-10-25T02:30+01:00');

function note(time: number, endMs: number | null = null, noEnd = false): UiNote {
  return { id: 'n', time, endMs, noEnd, text: 'Text', workspace: 'w', updatedMs: 0 };
}

test('an edit sends only what the user changed', () => {
  const overnight = note(on('23:00'), on('01:00', 15));
  const cases: [UiNote, Partial<NoteFields>, object | RegExp][] = [
    [note(on('09:00:30')), { text: ' Text ' }, {}],
    [note(on('09:00:30')), { text: 'New', workspace: '' }, { text: 'New', workspace: null }],
    [note(SECOND_HALF_PAST_TWO), { text: 'New' }, { text: 'New' }],
    [note(SECOND_HALF_PAST_TWO), { begin: '02:31' }, { time: SECOND_HALF_PAST_TWO + 60_000 }],
    [overnight, { text: 'New' }, { text: 'New' }],
    [overnight, { end: '01:30' }, { endMs: on('01:30', 15) }],
    [overnight, { end: '23:30' }, { endMs: on('23:30') }],
    [overnight, { noEnd: true }, { endMs: null, noEnd: true }],
    [overnight, { end: ' ' }, { endMs: null }],
    [note(on('09:00'), on('10:00')), { end: '08:00' }, { endMs: on('08:00') }],
    [note(on('09:00'), null, true), { noEnd: false, end: '09:30' }, { endMs: on('09:30'), noEnd: false }],
    [overnight, { begin: '25:00', end: 'x' }, /^The begin/],
    [overnight, { end: 'x' }, /^The end/],
  ];
  for (const [opened, typed, expected] of cases) {
    const reading = readEdit(opened, { ...noteFields(opened), ...typed });
    if (expected instanceof RegExp) assert.match('error' in reading ? reading.error.en : '', expected);
    else assert.deepEqual(reading, { patch: expected }, JSON.stringify(typed));
  }
});

test('an untouched end line means the very minute it was filled with', () => {
  const running = note(Date.parse('2026-10-25T02:45+02:00'));
  assert.deepEqual(readEnd(running, '02:30', SECOND_HALF_PAST_TWO), { patch: { endMs: SECOND_HALF_PAST_TWO } });
  for (const typed of ['', '02:45', '2 pm']) assert.ok('error' in readEnd(running, typed, null), typed);
});

test('now ends a note only a full minute later, and on the shown day', () => {
  const day = { fromMs: on('00:00'), toMs: on('00:00', 15) };
  const ends = [on('09:00:59'), on('09:01:20'), on('00:00', 15)].map((now) => nowEnd(day, note(on('09:00')), now));
  assert.deepEqual(ends, [null, on('09:01'), null]);
});
