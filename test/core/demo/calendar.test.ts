import assert from 'node:assert/strict';
import { test } from 'node:test';
import { demoWeeksRange, localDayRange, localTime, placeDay } from '../../../src/core/demo/calendar.js';
import { makeRandom, stableUuid } from '../../../src/core/demo/random.js';
import { HOUR_MS } from '../../../src/shared/base/time.js';

process.env['TZ'] = 'Europe/Vienna';

test('days count from the Monday of the anchor, on the local calendar', () => {
  assert.equal(placeDay('2026-03-04', -1, 'sun'), '2026-03-01');
  assert.equal(placeDay('2026-03-01', 0, 'mon'), '2026-02-23');
  assert.equal(placeDay('2026-01-01', -52, 'fri'), '2025-01-03');
  assert.throws(() => placeDay('2026-02-30', 0, 'mon'), /^RangeError: not a calendar day: "2026-02-30"$/);
  assert.throws(() => placeDay('2026-3-4', 0, 'mon'), /^RangeError: expected a date "YYYY-MM-DD", got "2026-3-4"$/);
  assert.equal(localTime('2026-03-29', '08:10', 49.0006), Date.parse('2026-03-29T08:10:49.001+02:00'));
  const { fromMs, toMs } = localDayRange('2026-03-29');
  assert.equal(toMs - fromMs, 23 * HOUR_MS);
});

test('the weeks of the demo leave the days of the background out', () => {
  const background = { date: '2026-02-25', featured: false };
  const days = ['2026-03-10', background, { date: '2026-03-04', featured: true }];
  assert.deepEqual(demoWeeksRange(days), { from: '2026-03-02', to: '2026-03-15' });
  assert.equal(demoWeeksRange([background]), null);
});

test('a text always gives the same draws and the same id', () => {
  const random = makeRandom('abc');
  assert.deepEqual([random(), random(), random()], [0.9388288827612996, 0.3821462250780314, 0.18136598309502006]);
  assert.equal(stableUuid('abc'), 'a9993e36-4706-416a-aa3e-25717850c26c');
});
