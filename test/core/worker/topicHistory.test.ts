import assert from 'node:assert/strict';
import { test } from 'node:test';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { TopicHistoryCache } from '../../../src/core/worker/topicHistory.js';
import type { SignalType } from '../../../src/shared/model/signals.js';
import { signal } from '../../support/signals.js';

process.env['TZ'] = 'Europe/Vienna';

const dayOf = (day: number) => new Date(2026, 10, day).getTime();
const TODAY = dayOf(10);
const NOW = new Date(2026, 10, 10, 12).getTime();

/** A store that counts the days it is asked for and the listeners it has. */
function history() {
  const store = SqliteStore.open(':memory:');
  const reads: number[] = [];
  let listeners = 0;
  const cache = new TopicHistoryCache({
    queryRange: (query) => {
      reads.push(query.fromMs);
      return store.queryRange(query);
    },
    onSignalsChanged: (listener) => {
      listeners += 1;
      const stop = store.onSignalsChanged(listener);
      return () => {
        listeners -= 1;
        stop();
      };
    },
  });
  const readsFor = async (dayStartMs: number) => {
    reads.length = 0;
    await cache.materials(dayStartMs, NOW);
    return [...reads];
  };
  return { store, cache, readsFor, listeners: () => listeners };
}

test('three weeks are read once, in whole local days across a change of the clock', async () => {
  const { cache, readsFor, listeners } = history();
  assert.equal(listeners(), 0);
  const days = Array.from({ length: 21 }, (_, i) => dayOf(10 - 21 + i));
  assert.deepEqual(await readsFor(TODAY), days);
  assert.deepEqual(await readsFor(TODAY), []);
  assert.deepEqual(
    (await cache.materials(TODAY, NOW)).map(({ dayStartMs }) => dayStartMs),
    days,
  );
  assert.equal(listeners(), 1);
});

test('a day that is not over is read every time', async () => {
  const { readsFor } = history();
  await readsFor(dayOf(11));
  assert.deepEqual(await readsFor(dayOf(11)), [TODAY]);
});

test('a changed row drops exactly its day', async () => {
  const { store, readsFor, listeners } = history();
  await readsFor(TODAY);
  const write = (type: SignalType, beginMs: number) => store.upsert(signal({ id: type, type, beginMs }));
  write('agent.block', dayOf(3));
  assert.deepEqual(await readsFor(TODAY), []);
  write('window.active', dayOf(3) + 5);
  assert.deepEqual(await readsFor(TODAY), [dayOf(3)]);
  // A row that moves changes the day it leaves as well.
  write('window.active', dayOf(5));
  assert.deepEqual(await readsFor(TODAY), [dayOf(3), dayOf(5)]);
  write('git.commit', dayOf(-11));
  assert.deepEqual(await readsFor(TODAY), [dayOf(-11)]);
  store.pruneBefore(dayOf(-10));
  assert.deepEqual(await readsFor(TODAY), [dayOf(-11)]);
  store.deleteAll();
  assert.equal(listeners(), 0);
  assert.equal((await readsFor(TODAY)).length, 21);
});
