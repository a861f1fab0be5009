import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dayTotals } from '../../../src/ui/shared/dayTotals.js';
import { at, span } from '../../support/at.js';
import { signal } from '../../support/signals.js';

const active = (times: string) => signal({ type: 'user.active', ...span(times) });
const locked = (times: string) => signal({ type: 'session.locked', ...span(times) });
const totals = (signals: ReturnType<typeof active>[], now = '24:00') =>
  dayTotals({ signals, fromMs: 0, toMs: at('24:00'), nowMs: at(now) });

test('a lock counts as a break only between the first and the last input', () => {
  const { activeMs, day } = totals([
    active('08:00-12:00'),
    active('13:00-17:00'),
    locked('12:05-12:55'),
    locked('18:00-23:00'),
  ]);
  assert.equal(activeMs, at('08:00'));
  assert.deepEqual(day, { firstMs: at('08:00'), lastMs: at('17:00'), lockedMs: at('00:50'), restMs: at('00:10') });
});

test('input counts once, inside the day and until now', () => {
  const evening = signal({ type: 'user.active', beginMs: at('00:00') - 1_800_000, endMs: at('00:20') });
  const open = signal({ type: 'user.active', beginMs: at('10:00') });
  const ahead = signal({ type: 'user.active', beginMs: at('13:00') });
  assert.equal(totals([evening]).activeMs, at('00:20'));
  assert.equal(totals([open, ahead], '12:00').activeMs, at('02:00'));
  assert.equal(totals([active('09:00-10:00'), active('09:30-10:30')]).activeMs, at('01:30'));
  assert.deepEqual(totals([locked('09:00-10:00')]), { activeMs: 0, day: null });
});
