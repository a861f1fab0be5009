import assert from 'node:assert/strict';
import { test } from 'node:test';
import { PairingActivationGuard } from '../../../src/ui/pairing/activationGuard.js';
import { countdownText } from '../../../src/ui/pairing/questionCard.js';

test('a press counts once the question could be read, and never while the user types', () => {
  const guard = new PairingActivationGuard();
  guard.show(['a'], 0);
  guard.show(['a', 'b'], 500);
  const accepted = (atMs: number) => ['a', 'b', 'unknown'].filter((request) => guard.accepts(request, atMs));
  assert.deepEqual(accepted(999), []);
  assert.deepEqual(accepted(1000), ['a']);
  guard.show(['b'], 1200);
  assert.deepEqual(accepted(2199), [], 'b has moved up');
  assert.deepEqual(accepted(2200), ['b']);
  guard.show(['b'], 3000);
  assert.deepEqual(accepted(3000), ['b'], 'the same list is no news');
  guard.revealed(5000);
  guard.typed(4000);
  assert.deepEqual([accepted(5999), accepted(6000)], [[], ['b']]);
  guard.typed(8000);
  assert.deepEqual([accepted(8999), accepted(9000)], [[], ['b']]);
});

test('a countdown ends at zero', () => {
  const cases: [number, string][] = [
    [3_600_000, '60:00'],
    [61_000, '1:01'],
    [59_001, '1:00'],
    [400, '0:01'],
    [0, '0:00'],
    [-5000, '0:00'],
  ];
  for (const [ms, text] of cases) assert.equal(countdownText(ms), text);
});
