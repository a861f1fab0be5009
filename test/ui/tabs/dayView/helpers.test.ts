import assert from 'node:assert/strict';
import { test } from 'node:test';
import { dataFields, fileColumnKey } from '../../../../src/ui/tabs/dayView/helpers.js';
import { signal } from '../../../support/signals.js';

test('a block of files stands in the column of its folder, and never in that of another machine', () => {
  const columns = [
    { key: 'ordner:c:/work/repo|', title: 'C:\\Work\\Repo · 12 Änderungen' },
    { key: 'host-ordner:box:/srv|', title: '/srv · 3 Änderungen' },
    { key: 'ordner:/srv|', title: '/srv · 3 Änderungen' },
  ];
  const block = { legendKey: 'burst:x', groupKey: 'x', rootPath: '' };
  const cases: [Partial<typeof block> & { sources?: string[] }, string | null][] = [
    [{ legendKey: 'ordner:/srv|' }, 'ordner:/srv|'],
    [{ groupKey: 'ordner:/srv', rootPath: '/srv' }, 'ordner:/srv|'],
    [{ groupKey: 'host-ordner:box:/srv', rootPath: '/srv', sources: ['box'] }, 'host-ordner:box:/srv|'],
    [{ groupKey: 'host-ordner:pi:/srv', rootPath: '/srv', sources: ['pi'] }, null],
    [{ rootPath: 'c:/work//repo/' }, 'ordner:c:/work/repo|'],
    [{}, null],
  ];
  for (const [different, key] of cases) {
    assert.equal(fileColumnKey({ ...block, ...different }, columns), key, JSON.stringify(different));
  }
});

test('the fields of a tooltip leave out what is empty and cut what is long', () => {
  const data = { none: null, empty: '', zero: 0, off: false, list: [1, 2], long: 'x'.repeat(300) };
  assert.deepEqual(dataFields(signal({ data })), [
    ['zero', '0'],
    ['off', 'false'],
    ['list', '[1,2]'],
    ['long', 'x'.repeat(200)],
  ]);
  const many = Object.fromEntries(Array.from({ length: 15 }, (_, i) => [`field${i}`, i]));
  assert.equal(dataFields(signal({ data: many })).length, 12);
});
