import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SessionLockedTracker } from '../../../src/core/presence/sessionLockedTracker.js';
import { recorded, recorder } from '../../support/recorded.js';

test('a lock lasts from its event or first poll to its end, over a suspend too', () => {
  const { store, clock, setClock } = recorder();
  const tracker = new SessionLockedTracker({ store, clock });
  const steps = [
    ['12:00', () => tracker.poll(null)],
    ['12:00', () => tracker.onPowerEvent('lock')],
    ['12:00:00.5', () => tracker.onPowerEvent('unlock')],
    ['13:00', () => tracker.onPowerEvent('lock')],
    ['13:05', () => tracker.onPowerEvent('suspend')],
    ['17:00', () => tracker.onPowerEvent('resume')],
    ['17:00:01', () => tracker.poll(null)],
    ['17:10', () => tracker.poll(false)],
    ['18:00', () => tracker.poll(true)],
    ['18:30', () => tracker.stop()],
    ['18:40', () => tracker.poll(true)],
  ] as const;
  tracker.start();
  for (const [time, step] of steps) {
    setClock(time);
    step();
  }
  assert.deepEqual(recorded(store, 'session.locked'), ['13:00:00-17:10:00', '18:00:00-18:30:00']);
});
