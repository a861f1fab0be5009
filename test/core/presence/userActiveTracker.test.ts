import assert from 'node:assert/strict';
import { test } from 'node:test';
import { UserActiveTracker } from '../../../src/core/presence/userActiveTracker.js';
import { at } from '../../support/at.js';
import { recorded, recorder } from '../../support/recorded.js';

function setUp() {
  const { store, clock, setClock } = recorder();
  const tracker = new UserActiveTracker({ store, clock, idleThresholdSec: 300, pollSec: 5 });
  return {
    store,
    tracker,
    setClock,
    rows: () => recorded(store, 'user.active', (data) => data['endReason']),
    /** Polls every five seconds up to a time, with the last input at another one. */
    pollUntil(time: string, lastInput = time, locked: boolean | null = false) {
      while (clock.now() < at(time)) {
        clock.advance(Math.min(5000, at(time) - clock.now()));
        tracker.poll(Math.max(0, clock.now() - at(lastInput)) / 1000, locked);
      }
    },
  };
}

test('a stretch of activity ends at the last input', () => {
  const { tracker, rows, pollUntil } = setUp();
  tracker.start();
  tracker.poll(0, false);
  assert.deepEqual(rows(), [], 'a single poll proves nothing');
  pollUntil('09:10');
  pollUntil('09:14:59', '09:10');
  assert.ok(tracker.isActive());
  pollUntil('09:20', '09:10');
  assert.ok(!tracker.isActive());
  pollUntil('09:21');
  assert.deepEqual(rows(), ['09:00:00-09:10:00 idle', '09:20:05-09:21:00 null']);
});

test('what ended a stretch decides how far it is vouched for', () => {
  const cases = [
    ['lock', ({ tracker }) => tracker.onPowerEvent('lock'), '09:09:00 lock'],
    [
      'a poll that finds the session locked',
      ({ pollUntil }) => pollUntil('09:10:05', '09:10:02', true),
      '09:10:02 lock',
    ],
    ['suspend', ({ tracker }) => tracker.onPowerEvent('suspend'), '09:09:00 suspend'],
    ['shutdown', ({ tracker }) => tracker.onPowerEvent('shutdown'), '09:09:00 quit'],
    ['a pause', ({ tracker }) => tracker.stop(), '09:09:00 quit'],
    [
      'a process that stood still',
      ({ setClock, tracker }) => {
        setClock('09:10:15.001');
        tracker.poll(400, false);
      },
      '09:09:00 missedSuspend',
    ],
    ['an idle time that cannot be', ({ tracker }) => tracker.poll(1e6, true), '09:09:00 lock'],
  ] as const satisfies readonly (readonly [string, (day: ReturnType<typeof setUp>) => void, string])[];
  for (const [name, end, expected] of cases) {
    const day = setUp();
    day.tracker.start();
    day.tracker.poll(0, false);
    day.pollUntil('09:09');
    day.pollUntil('09:10', '09:09');
    end(day);
    assert.deepEqual(day.rows(), [`09:00:00-${expected}`], name);
  }
});

test('input from before the end of a pause, or inside a deleted range, is not recorded afterwards', () => {
  const paused = setUp();
  paused.tracker.start();
  paused.pollUntil('09:05');
  paused.tracker.stop();
  paused.setClock('10:00');
  paused.tracker.start();
  paused.pollUntil('10:00:10', '09:58');
  paused.pollUntil('10:01');
  assert.deepEqual(paused.rows(), ['09:00:05-09:05:00 quit', '10:00:00-10:01:00 null']);

  // The program started inside a pause: its tracker was started and never polled until the pause ended.
  const restarted = setUp();
  restarted.tracker.start();
  restarted.setClock('10:00');
  restarted.tracker.start();
  restarted.pollUntil('10:00:10', '09:58');
  restarted.pollUntil('10:01');
  assert.deepEqual(restarted.rows(), ['10:00:00-10:01:00 null']);

  const deleted = setUp();
  deleted.tracker.start();
  deleted.pollUntil('10:30', '08:00');
  deleted.tracker.restartAfterDeletion(at('10:00'), at('11:00'));
  deleted.pollUntil('10:30:02', '10:29:52');
  deleted.pollUntil('10:31');
  assert.deepEqual(deleted.rows(), ['10:30:00-10:31:00 null']);
});

test('a sleep shorter than the idle threshold is no activity, announced or not', () => {
  for (const isAnnounced of [true, false]) {
    const { tracker, rows, pollUntil, setClock } = setUp();
    tracker.start();
    pollUntil('09:01');
    if (isAnnounced) tracker.onPowerEvent('suspend');
    // An announced sleep may be too short for the polls to notice.
    const [woke, idleSeconds] = isAnnounced ? ['09:01:10', 10] : ['09:05:00', 240];
    setClock(woke);
    if (isAnnounced) tracker.onPowerEvent('resume');
    tracker.poll(idleSeconds, false);
    pollUntil('09:06');
    assert.deepEqual(rows().slice(1), [`${woke}-09:06:00 null`]);
  }
});
