import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ComputerActiveTracker } from '../../../src/core/presence/computerActiveTracker.js';
import { at } from '../../support/at.js';
import { recorded, recorder } from '../../support/recorded.js';
import { signal } from '../../support/signals.js';

function setUp({ boot = '06:00', platform = 'linux' }: { boot?: string; platform?: NodeJS.Platform } = {}) {
  const { store, clock, setClock } = recorder();
  const getUptimeSec = () => (clock.now() - at(boot)) / 1000;
  const tracker = new ComputerActiveTracker({ store, clock, heartbeatSec: 30, getUptimeSec, platform });
  const rows = () => recorded(store, 'computer.active', (data) => `${data['beginSource']} ${data['endReason']}`);
  return { store, tracker, rows, setClock };
}

test('a run begins at the boot, or where the previous run of the same boot ended', () => {
  // the end of the previous row and its reason, the boot, the platform, the row of this run
  const cases = [
    [null, null, '06:00', 'linux', '06:00:00-09:00:00 boot null'],
    ['08:50', 'quit', '06:00', 'linux', '08:50:00-09:00:00 trackerStart null'],
    ['05:50', 'quit', '06:00', 'linux', '06:00:00-09:00:00 boot null'],
    ['08:50', null, '06:00', 'linux', '08:50:00-09:00:00 trackerStart null'],
    ['11:00', 'quit', '06:00', 'linux', '09:00:00-09:00:00 trackerStart null'],
    // Windows goes on counting its uptime through a shutdown.
    ['05:00', 'shutdown', '01:00', 'win32', '09:00:00-09:00:00 trackerStart null'],
    ['05:00', 'shutdown', '01:00', 'linux', '05:00:00-09:00:00 trackerStart null'],
    ['08:50', 'quit', '06:00', 'win32', '08:50:00-09:00:00 trackerStart null'],
  ] as const;
  for (const [end, endReason, boot, platform, expected] of cases) {
    const { store, tracker, rows } = setUp({ boot, platform });
    if (end) store.upsert(signal({ type: 'computer.active', beginMs: 0, endMs: at(end), data: { endReason } }));
    tracker.start();
    assert.equal(rows().at(-1), expected, `after ${end} ${endReason} on ${platform}`);
    if (end && endReason === null) assert.match(rows()[0] ?? '', /unclean$/);
  }
});

test('a machine that was away leaves a hole, announced or not', () => {
  const { tracker, rows, setClock } = setUp({ boot: '09:00' });
  const beat = (time: string) => {
    setClock(time);
    tracker.heartbeat();
  };
  tracker.start();
  beat('09:01:30');
  beat('09:03:00.001');
  setClock('09:04');
  tracker.onPowerEvent('lock');
  tracker.onPowerEvent('suspend');
  setClock('13:00');
  tracker.onPowerEvent('resume');
  beat('13:00:30');
  setClock('14:00');
  tracker.onPowerEvent('resume');
  tracker.onPowerEvent('suspend');
  beat('15:00');
  setClock('15:01');
  tracker.onPowerEvent('shutdown');
  beat('15:02');
  tracker.stop();
  assert.deepEqual(rows(), [
    '09:00:00-09:01:30 boot suspend',
    '09:03:00.001-09:04:00 resume suspend',
    '13:00:00-13:00:30 resume suspend',
    '14:00:00-14:00:00 resume suspend',
    '15:00:00-15:01:00 resume shutdown',
  ]);
});

test('after everything was deleted the recording goes on from that moment', () => {
  const { store, tracker, rows, setClock } = setUp();
  tracker.start();
  setClock('10:00');
  store.deleteAll();
  tracker.restartAfterDeletion(Number.MIN_SAFE_INTEGER, Number.MAX_SAFE_INTEGER);
  setClock('10:00:30');
  tracker.heartbeat();
  assert.deepEqual(rows(), ['10:00:00-10:00:30 trackerStart null']);
});

test('a night without an event is no part of the row that a quit or a suspend ends', () => {
  for (const end of ['quit', 'suspend'] as const) {
    const { tracker, rows, setClock } = setUp({ boot: '09:00' });
    tracker.start();
    setClock('09:01');
    tracker.heartbeat();
    setClock('17:00');
    if (end === 'quit') tracker.stop();
    else tracker.onPowerEvent('suspend');
    const atQuit = end === 'quit' ? ['17:00:00-17:00:00 resume quit'] : [];
    assert.deepEqual(rows(), ['09:00:00-09:01:00 boot suspend', ...atQuit]);
  }
});
