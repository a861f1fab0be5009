import assert from 'node:assert/strict';
import { test } from 'node:test';
import { beginBefore, endRefusal, fromTimeInputValue, toTimeInputValue } from '../../../src/shared/notes/noteTimes.js';

process.env['TZ'] = 'Europe/Vienna';

const MINUTE_MS = 60_000;
const day = (hours: number, minutes = 0, seconds = 0) => new Date(2026, 6, 6, hours, minutes, seconds).getTime();

test('a typed time is a whole minute of the day, or none', () => {
  const cases: [typed: string, time: number | null][] = [
    [' 09:05 ', day(9, 5)],
    ['10:12:59', day(10, 12)],
    ['9:05', null],
    ['24:00', null],
    ['12:60', null],
    ['', null],
  ];
  for (const [typed, time] of cases) assert.equal(fromTimeInputValue(typed, day(15)), time, typed);
  assert.equal(toTimeInputValue(day(8, 3, 45)), '08:03');
});

test('in the hour that the clocks repeat, a time is read in the pass of its day', () => {
  const firstPass = Date.UTC(2026, 9, 25, 0, 30);
  const secondPass = Date.UTC(2026, 9, 25, 1, 30);
  assert.deepEqual([firstPass, secondPass].map(toTimeInputValue), ['02:30', '02:30']);
  for (const nowMs of [firstPass, secondPass]) assert.equal(fromTimeInputValue('02:30', nowMs), nowMs);
  const afternoon = new Date(2026, 9, 25, 15).getTime();
  for (const typed of ['01:30', '03:30', '14:00']) {
    assert.equal(toTimeInputValue(fromTimeInputValue(typed, afternoon) ?? 0), typed);
  }
  // The hour that spring leaves out.
  const spring = new Date(2026, 2, 29, 15).getTime();
  assert.equal(toTimeInputValue(fromTimeInputValue('02:30', spring) ?? 0), '03:30');
});

test('a begin that its field could not hold is none', () => {
  assert.equal(beginBefore(day(11), 30), day(10, 30));
  assert.equal(beginBefore(day(0, 20), 30), null);
  const afterTheChange = Date.UTC(2026, 9, 25, 1, 20);
  assert.equal(beginBefore(afterTheChange, 15), afterTheChange - 15 * MINUTE_MS);
  assert.equal(beginBefore(afterTheChange, 60), null);
});

test('a note ends in a later minute than it began', () => {
  const began = day(10, 12, 30);
  assert.equal(endRefusal(began, day(10, 11)), 'before-begin');
  assert.equal(endRefusal(began, day(10, 12)), 'same-minute');
  assert.equal(endRefusal(began, day(10, 13)), null);
});
