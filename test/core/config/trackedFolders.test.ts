import assert from 'node:assert/strict';
import { test } from 'node:test';
import { demoTrackedFolders } from '../../../src/core/config/trackedFolders.js';

test('a demo tracks the deepest folder that holds its repositories', () => {
  const cases: readonly (readonly [readonly string[], string | undefined])[] = [
    [['C:\\dev\\repos\\shop', 'c:\\Dev\\repos\\tools\\cli', '/home/kim/shop'], 'C:\\dev\\repos'],
    [['C:\\dev\\shop', 'C:\\dev\\shop-api'], 'C:\\dev'],
    [['C:\\dev\\shop'], 'C:\\dev'],
    [['C:\\dev\\shop', 'D:\\dev\\shop'], undefined],
    [[], undefined],
  ];
  for (const [workTrees, expected] of cases) {
    assert.deepEqual(demoTrackedFolders(workTrees), expected === undefined ? [] : [{ path: expected, level: 1 }]);
  }
});
