import assert from 'node:assert/strict';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { RemoteFilePoller, type RemoteFilePollerOptions } from '../../../../src/core/remote/files/filePoller.js';
import { writeFileChanges } from '../../../../src/core/remote/files/writeFileChanges.js';
import { MemoryStore } from '../../../../src/core/store/memoryStore.js';
import { HOUR_MS, MINUTE_MS } from '../../../../src/shared/base/time.js';
import { FakeClock } from '../../../../src/shared/model/clock.js';
import { RemoteMachine } from '../../../support/remoteMachine.js';

const START_MS = 1_800_000_000_000;

test('a change is reported once, also when it falls into a listing or the poller is a new one', async (t) => {
  const { machine, poll, restart } = polling(t);
  machine.append('a/old', 'x', START_MS - 5000);
  assert.deepEqual(await poll(0), []);
  machine.append('a/during', 'x', START_MS - 4000);
  machine.append('a/ahead', 'x', START_MS + HOUR_MS);
  machine.append('a/x.tmp', 'x', START_MS + 1000);
  machine.append('a/dist/x', 'x', START_MS + 1000);
  assert.deepEqual(await poll(2000), ['ahead 2000', 'during -4000']);
  restart();
  assert.deepEqual(await poll(3000), []);
  machine.append('a/ahead', 'x', START_MS + 4000);
  assert.deepEqual(await poll(9000), ['ahead 4000']);
});

test('after a clock that ran ahead was corrected, changes are found and none comes twice', async (t) => {
  const { machine, poll } = polling(t);
  await poll(0);
  machine.append('a/early', 'x', START_MS + HOUR_MS);
  assert.equal((await poll(2 * HOUR_MS)).length, 1);
  await poll(3 * HOUR_MS);
  await poll(MINUTE_MS);
  machine.append('a/new', 'x', START_MS + 90_000);
  assert.deepEqual(await poll(2 * MINUTE_MS), ['new 90000']);
});

test('hours of changes in two folders all get their rows, and a write that fails loses and doubles none', async (t) => {
  const { machine, poll, poller, store } = polling(t);
  await poll(0);
  for (let i = 1; i <= 36; i++) machine.append(`${i % 2 ? 'a' : 'b'}/${i}`, 'x', START_MS + i * 5 * MINUTE_MS);
  machine.setTime(START_MS + 4 * HOUR_MS);
  const write = (failsIn = '') =>
    poller().poll((events) => {
      writeFileChanges(events, { store, bucketMinutes: 60, burstThreshold: 200 });
      if (events[0]?.root === failsIn) throw new Error('disk full');
    });
  await assert.rejects(write(`${machine.home}/b`), /disk full/);
  assert.equal(store.count(), 18);
  await write();
  const counts = store.queryRange({ fromMs: 0, toMs: 2 * START_MS }).map(({ data }) => data['count']);
  assert.deepEqual(counts, Array(36).fill(1));
});

test('a missing folder and a cut listing are told, and quiet polls rarely write', async (t) => {
  const { machine, poll, poller, store, clock } = polling(t, { maxEntries: 2 }, ['a', 'none']);
  await poll(0);
  for (const name of ['1', '2', '3']) machine.append(`a/${name}`, 'x', START_MS + 1000);
  machine.setTime(START_MS + MINUTE_MS);
  const { changes, missing, truncated } = await poller().poll(() => {});
  assert.deepEqual([changes, missing, truncated], [2, [`${machine.home}/none`], [`${machine.home}/a`]]);
  const { generation } = store;
  for (let minute = 1; minute <= 10; minute++) {
    clock.advance(MINUTE_MS);
    await poller().poll(() => {});
  }
  assert.equal(store.generation - generation, 1);
});

function polling(t: TestContext, options: Partial<RemoteFilePollerOptions> = {}, folders = ['a', 'b']) {
  const machine = RemoteMachine.of(t);
  for (const folder of ['a', 'b']) machine.append(`${folder}/.keep`, '', 0);
  const shared = { store: new MemoryStore(), clock: new FakeClock() };
  const roots = folders.map((folder) => `${machine.home}/${folder}`);
  const all = { ...shared, executor: machine.shell(), roots, excludeGlobs: ['**/*.tmp', '**/dist/**'], ...options };
  let poller = new RemoteFilePoller(all);
  return {
    ...shared,
    machine,
    poller: () => poller,
    restart: () => {
      poller = new RemoteFilePoller(all);
    },
    /** The names and times of what a poll at this time over there reports. */
    poll: async (afterMs: number) => {
      machine.setTime(START_MS + afterMs);
      const found: string[] = [];
      await poller.poll((events) => found.push(...events.map((e) => `${path.basename(e.path)} ${e.atMs - START_MS}`)));
      return found.sort();
    },
  };
}
