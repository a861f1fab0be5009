import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { abridge, shorten } from '../../../src/shared/base/text.js';

test('what is kept of a long text does not keep all of it in memory', () => {
  setFlagsFromString('--expose-gc');
  const collectGarbage: () => void = runInNewContext('gc');
  const heldBytes = () => {
    collectGarbage();
    return process.memoryUsage().heapUsed;
  };
  for (const cut of [shorten, abridge]) {
    const before = heldBytes();
    const kept = Array.from({ length: 50 }, (_, i) => cut(`${i}`.padEnd(1_000_000, 'x'), 200));
    assert.ok(heldBytes() - before < 10_000_000, cut.name);
    assert.equal(kept[49]?.length, 200);
  }
});
