import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ErrorIntervalTracker } from '../../../src/core/errors/errorIntervals.js';
import { CollectionGate } from '../../../src/core/runtime/collectionGate.js';
import { TickGuard } from '../../../src/core/runtime/tickGuard.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import { later } from './machine.js';

function setUp() {
  const errors = new ErrorIntervalTracker({ store: new MemoryStore(), clock: new FakeClock() });
  const gate = new CollectionGate();
  let notified = 0;
  const guard = new TickGuard(errors, gate, () => {
    notified += 1;
  });
  const fail = (message: string) => () => {
    throw new Error(message);
  };
  const codeOf = (collector: 'git' | 'store' | 'wifi') => errors.openFor(collector)?.code;
  return { errors, gate, guard, fail, codeOf, notified: () => notified };
}

test('a failure that repeats is one interval and one notification', async () => {
  const { errors, guard, fail, notified } = setUp();
  for (let i = 0; i < 10; i++) await guard.run('git', 'poll_failed', fail('no disk'));
  assert.deepEqual([errors.openFor('git')?.failureCount, errors.openFor('git')?.detail], [10, 'Error: no disk']);
  assert.equal(notified(), 1);
  await guard.run('git', 'discover_failed', fail('no disk'));
  assert.equal(notified(), 2);
  await guard.run('git', 'poll_failed', () => {});
  assert.equal(errors.hasErrors, false);
  assert.equal(notified(), 3);
});

test('an action does not overlap itself, nor a deletion', async () => {
  const { gate, guard, fail, codeOf } = setUp();
  const slow = later();
  const first = guard.runGated('git', 'poll_failed', () => slow.promise, { key: 'git' });
  await guard.run('git', 'poll_failed', fail('ran twice'), { key: 'git' });
  const deletion = gate.exclusive(async () => {});
  await guard.runGated('git', 'poll_failed', fail('ran during a deletion'));
  slow.resolve();
  await Promise.all([first, deletion]);
  assert.equal(codeOf('git'), undefined);
  await guard.runGated('git', 'poll_failed', fail('runs again'), { key: 'git' });
  assert.equal(codeOf('git'), 'poll_failed');
});

test('a held error of the database survives every success until it is released', async () => {
  const { guard, fail, codeOf } = setUp();
  guard.holdStoreError('database_recovered', 'rebuilt');
  await guard.run('store', 'prune_failed', () => {});
  assert.equal(codeOf('store'), 'database_recovered');
  await guard.run('store', 'backup_failed', fail('disk full'));
  assert.equal(codeOf('store'), 'backup_failed');
  await guard.run('store', 'prune_failed', () => {});
  assert.equal(codeOf('store'), 'database_recovered');
  guard.releaseStoreError('integrity_check_failed');
  assert.equal(codeOf('store'), 'database_recovered');
  guard.releaseStoreError('database_recovered');
  assert.equal(codeOf('store'), undefined);
});

test('a collector that reports for itself keeps its error through a run that does not throw', async () => {
  const { errors, guard, fail, codeOf } = setUp();
  errors.fail('wifi', 'wifi_no_permission');
  await guard.run('wifi', 'poll_failed', () => {}, { selfReporting: true });
  assert.equal(codeOf('wifi'), 'wifi_no_permission');
  await guard.run('wifi', 'poll_failed', fail('store'), { selfReporting: true });
  await guard.run('wifi', 'poll_failed', () => {}, { selfReporting: true });
  assert.equal(codeOf('wifi'), undefined);
});

test('what is under way when the runtime stops ends unreported', async () => {
  const { errors, guard, notified } = setUp();
  const slow = later();
  const run = guard.run('git', 'poll_failed', async () => {
    await slow.promise;
    throw new Error('the store is closed');
  });
  guard.stop();
  slow.resolve();
  await run;
  assert.deepEqual([errors.hasErrors, notified()], [false, 0]);
});
