import assert from 'node:assert/strict';
import { test } from 'node:test';
import { PAUSE_KV_KEY, PauseController, parsePersistedPause } from '../../../src/core/runtime/pauseState.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { FakeClock } from '../../../src/shared/model/clock.js';

const MINUTE_MS = 60_000;

function setUp() {
  const clock = new FakeClock();
  const store = new MemoryStore();
  const start = () => new PauseController(store, clock);
  const rows = () =>
    store
      .queryRange({ fromMs: 0, toMs: Number.MAX_SAFE_INTEGER })
      .map(({ beginMs, endMs, data }) => [beginMs / MINUTE_MS, (endMs ?? 0) / MINUTE_MS, data['reason']]);
  return { clock, store, start, rows };
}

test('a timed pause ends at its deadline, not at the tick that notices it', () => {
  const { clock, store, start, rows } = setUp();
  const controller = start();
  assert.equal(controller.pause(15).untilMs, 15 * MINUTE_MS);
  clock.set(10 * MINUTE_MS);
  assert.equal(controller.tick(), 'paused');
  clock.set(15 * MINUTE_MS + 20_000);
  assert.equal(controller.tick(), 'auto-resumed');
  assert.equal(controller.tick(), 'running');
  assert.deepEqual(rows(), [[0, 15, 'manual 15 min']]);
  assert.equal(store.kvGet(PAUSE_KV_KEY), undefined);
});

test('a second pause changes the deadline and keeps the begin', () => {
  const { clock, store, start, rows } = setUp();
  const controller = start();
  controller.pause(null);
  clock.set(5 * MINUTE_MS);
  controller.pause(0.4);
  assert.deepEqual(store.kvGet(PAUSE_KV_KEY), { beginMs: 0, untilMs: 6 * MINUTE_MS, reason: 'manual 1 min' });
  assert.equal(controller.resume(), true);
  assert.equal(controller.resume(), false);
  assert.deepEqual(rows(), [[0, 5, 'manual 1 min']]);
});

test('a pause survives the end of the process', () => {
  const { clock, start, rows } = setUp();
  const evening = start();
  evening.pause(null);
  clock.set(MINUTE_MS);
  evening.stop();
  assert.deepEqual(rows(), [[0, 1, 'manual until resume']]);

  clock.set(600 * MINUTE_MS);
  const morning = start();
  assert.equal(morning.restore(), true);
  assert.deepEqual(rows(), [[0, 600, 'manual until resume']]);
});

test('a pause that ran out while the tracker was off ends on time', () => {
  const { clock, store, start, rows } = setUp();
  start().pause(15);
  clock.set(75 * MINUTE_MS);
  const later = start();
  assert.equal(later.restore(), false);
  assert.equal(later.isPaused, false);
  assert.deepEqual(rows(), [[0, 15, 'manual 15 min']]);
  assert.equal(store.kvGet(PAUSE_KV_KEY), undefined);
});

test('a running pause does not bring deleted time back, not even after a restart', () => {
  const { clock, store, start, rows } = setUp();
  const controller = start();
  controller.pause(null);
  clock.set(10 * MINUTE_MS);
  store.deleteRange(0, 5 * MINUTE_MS);
  controller.restartAfterDeletion(0, 5 * MINUTE_MS);
  assert.equal(controller.beginMs, 5 * MINUTE_MS);
  clock.set(20 * MINUTE_MS);
  start().restore();
  assert.deepEqual(rows(), [[5, 20, 'manual until resume']]);
});

test('an unusable record counts as no pause', () => {
  for (const value of [null, 'x', {}, { beginMs: '1' }, { beginMs: 1, untilMs: '2' }]) {
    assert.equal(parsePersistedPause(value), null);
  }
  assert.deepEqual(parsePersistedPause({ beginMs: 1.4 }), { beginMs: 1, untilMs: null, reason: 'manual' });
});
