import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ErrorIntervalTracker, errorGapMs } from '../../../src/core/errors/errorIntervals.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { parseConfig } from '../../../src/shared/config/schema.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import type { CollectorId } from '../../../src/shared/model/trackerErrors.js';

const START_MS = 1_000_000;
const MINUTE_MS = 60_000;

function setUp() {
  const clock = new FakeClock(START_MS);
  const store = new MemoryStore();
  const config = parseConfig({});
  const changes: string[] = [];
  const faulty = { locked: false };
  const tracker = new ErrorIntervalTracker({
    store: {
      upsert(signal) {
        if (faulty.locked) throw new Error('database is locked');
        store.upsert(signal);
      },
    },
    clock,
    gapMs: (collector) => errorGapMs(config, collector, { filesFlushSec: 30 }),
    onChange: ({ kind, interval }) => {
      changes.push(`${kind} ${interval.code}`);
      throw new Error('a listener that fails');
    },
  });
  const rows = () =>
    store
      .queryRange({ fromMs: 0, toMs: Number.MAX_SAFE_INTEGER })
      .map(({ beginMs, endMs, data }) => [beginMs - START_MS, (endMs ?? 0) - START_MS, data['code']]);
  return { clock, store, changes, faulty, tracker, rows };
}

test('a condition is one interval from its first failure to its first success', () => {
  const { clock, changes, tracker, rows } = setUp();
  tracker.fail('windows', 'window_poll_failed', 'first');
  assert.deepEqual(rows(), [[0, 1, 'window_poll_failed']]);
  for (let i = 0; i < 9; i++) {
    clock.advance(MINUTE_MS);
    tracker.fail('windows', 'window_poll_failed');
  }
  assert.deepEqual(tracker.openFor('windows'), {
    collector: 'windows',
    code: 'window_poll_failed',
    beginMs: START_MS,
    endMs: START_MS + 9 * MINUTE_MS,
    failureCount: 10,
  });
  clock.advance(1000);
  assert.equal(tracker.succeed('windows'), true);
  assert.equal(tracker.succeed('windows'), false);
  assert.deepEqual(rows(), [[0, 9 * MINUTE_MS + 1000, 'window_poll_failed']]);
  assert.deepEqual(changes, ['opened window_poll_failed', 'closed window_poll_failed']);
});

test('another code or a long silence begins a new interval', () => {
  const { clock, changes, tracker, rows } = setUp();
  tracker.fail('git', 'poll_failed');
  clock.advance(5000);
  tracker.fail('git', 'git_unavailable');
  clock.advance(120_000);
  tracker.fail('git', 'git_unavailable');
  clock.advance(120_001);
  tracker.fail('git', 'git_unavailable');
  assert.deepEqual(rows(), [
    [0, 5000, 'poll_failed'],
    [5000, 125_000, 'git_unavailable'],
    [245_001, 245_002, 'git_unavailable'],
  ]);
  assert.deepEqual(changes.slice(0, 3), ['opened poll_failed', 'closed poll_failed', 'opened git_unavailable']);
});

test('a polled error ends with its last failure, a held one when it is over', () => {
  for (const end of ['succeed', 'suspend'] as const) {
    const { clock, tracker, rows } = setUp();
    tracker.fail('windows', 'window_poll_failed');
    tracker.fail('store', 'database_locked');
    clock.advance(10 * MINUTE_MS);
    if (end === 'suspend') {
      assert.deepEqual(
        tracker.closeAllAtLastObservation().map(({ collector }) => collector),
        ['windows', 'store'],
      );
    } else {
      tracker.succeed('windows');
      tracker.succeed('store');
    }
    assert.deepEqual(
      new Set(rows()),
      new Set([
        [0, 1, 'window_poll_failed'],
        [0, 10 * MINUTE_MS, 'database_locked'],
      ]),
    );
  }
});

test('a row that the store refuses is written with the next report', () => {
  const { clock, changes, faulty, tracker, rows } = setUp();
  faulty.locked = true;
  assert.equal(tracker.fail('store', 'checkpoint_failed').failureCount, 1);
  tracker.fail('git', 'poll_failed');
  clock.advance(1000);
  assert.equal(tracker.succeed('git'), true);
  assert.deepEqual([rows(), changes], [[], []]);

  faulty.locked = false;
  clock.advance(1000);
  tracker.succeed('store');
  assert.deepEqual(
    new Set(rows()),
    new Set([
      [0, 2000, 'checkpoint_failed'],
      [0, 1000, 'poll_failed'],
    ]),
  );
  assert.deepEqual(changes, [
    'opened checkpoint_failed',
    'opened poll_failed',
    'closed poll_failed',
    'closed checkpoint_failed',
  ]);
});

test('deleted time does not return with the next failure', () => {
  const { clock, store, faulty, tracker, rows } = setUp();
  tracker.fail('api', 'listen_failed', 'port in use');
  faulty.locked = true;
  tracker.fail('git', 'poll_failed');
  tracker.succeed('git');
  faulty.locked = false;
  clock.advance(MINUTE_MS);

  assert.equal(tracker.restartAfterDeletion(START_MS + 2 * MINUTE_MS, START_MS + 3 * MINUTE_MS), 0);
  store.deleteAll();
  assert.equal(tracker.restartAfterDeletion(0, START_MS + 1000), 1);
  tracker.fail('api', 'listen_failed', 'port in use');
  assert.deepEqual(rows(), [[1000, MINUTE_MS, 'listen_failed']]);
  assert.equal(tracker.openFor('api')?.failureCount, 2);
});

test('the gap of a collector follows its period', () => {
  const config = parseConfig({
    claude: { scanSec: 100 },
    remote: { hosts: [{ id: 'a', sshAlias: 'a', label: 'A' }] },
  });
  const cases: [CollectorId, number][] = [
    ['store', Number.POSITIVE_INFINITY],
    ['remote:a', Number.POSITIVE_INFINITY],
    ['remote:a:other', Number.POSITIVE_INFINITY],
    ['remote:a:sessions', 600_000],
    ['remote:a:claude', 200_000],
    ['remote:gone:claude', 120_000],
    ['remote:gone:git', 120_000],
    ['wifi', 600_000],
    ['microphone', 120_000],
    ['claude', 200_000],
  ];
  for (const [collector, gapMs] of cases) {
    assert.equal(errorGapMs(config, collector, { filesFlushSec: 30 }), gapMs, collector);
  }
});
