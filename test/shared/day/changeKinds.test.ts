import assert from 'node:assert/strict';
import { test } from 'node:test';
import { readChangeKinds, remainingChangeKinds, sumChangeKinds } from '../../../src/shared/day/changeKinds.js';

function kinds(create: number, update: number, deleted: number, unknown: number) {
  return { create, update, delete: deleted, unknown };
}

test('recorded kinds always add up to the count of the row', () => {
  const cases: [unknown, number, ReturnType<typeof kinds>][] = [
    [{ create: 4, update: 5, delete: 3 }, 10, kinds(4, 5, 1, 0)],
    [{ create: 2 }, 10, kinds(2, 0, 0, 8)],
    [{ create: 0, update: 5, delete: 1 }, 3, kinds(0, 3, 0, 0)],
    [{ create: 2.9, update: -3, delete: '4' }, 5, kinds(2, 0, 0, 3)],
    [{ create: 4 }, -2, kinds(0, 0, 0, 0)],
    [[1, 2], 3, kinds(0, 0, 0, 3)],
    [null, 3, kinds(0, 0, 0, 3)],
    ['create', 3, kinds(0, 0, 0, 3)],
  ];
  for (const [recorded, count, expected] of cases) assert.deepEqual(readChangeKinds(recorded, count), expected);
});

test('what is left of a row keeps its kinds as far as its parts left some', () => {
  assert.deepEqual(remainingChangeKinds(kinds(6, 4, 0, 0), [kinds(8, 0, 0, 0)], 2), kinds(0, 2, 0, 0));
  assert.deepEqual(remainingChangeKinds(kinds(1, 1, 0, 8), [kinds(0, 1, 0, 0)], 4), kinds(1, 0, 0, 3));
});

test('adding up leaves the items as they are', () => {
  const items = [{ kinds: kinds(1, 0, 0, 2) }, { kinds: kinds(1, 3, 0, 0) }];
  assert.deepEqual(sumChangeKinds(items), kinds(2, 3, 0, 2));
  assert.deepEqual(items[0], { kinds: kinds(1, 0, 0, 2) });
  assert.deepEqual(sumChangeKinds([]), kinds(0, 0, 0, 0));
});
