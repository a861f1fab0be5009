import assert from 'node:assert/strict';
import { test } from 'node:test';
import { timerPeriodMs } from '../../../src/core/runtime/timerPeriod.js';

test('a period stays within what a timer can count', () => {
  const cases: [configured: number, real: number][] = [
    [100, 250],
    [1000.4, 1000],
    [3_000_000_000, 2_147_483_647],
  ];
  for (const [configured, real] of cases) {
    assert.equal(timerPeriodMs(configured), real);
  }
});
