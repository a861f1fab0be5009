import assert from 'node:assert/strict';
import { test } from 'node:test';
import { CollectionGate } from '../../../src/core/runtime/collectionGate.js';

test('a deletion waits for every task in flight and lets no new one start', async () => {
  const gate = new CollectionGate();
  const order: string[] = [];
  const task = gate.run(async () => {
    order.push('task');
    throw new Error('scan failed');
  });
  assert.equal(gate.inFlight, 1);
  const first = gate.exclusive(async () => {
    order.push('first deletion');
    throw new Error('deletion failed');
  });
  const second = gate.exclusive(async () => {
    order.push('second deletion');
    assert.equal(gate.isClosed, true);
    return 'done';
  });
  assert.equal(await gate.run(async () => order.push('refused')), undefined);

  await assert.rejects(task, /scan failed/);
  await assert.rejects(first, /deletion failed/);
  assert.equal(await second, 'done');
  assert.deepEqual(order, ['task', 'first deletion', 'second deletion']);
  assert.equal(gate.isClosed, false);
  assert.equal(await gate.run(async () => 'again'), 'again');
  assert.equal(gate.inFlight, 0);
});
