import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  changeCount,
  createPathPlacer,
  deepestCommonFolder,
  displayPath,
  isRemoteGroupKey,
  placeFolderLanes,
} from '../../../src/shared/day/filePlacement.js';
import { commonSegments, relativeSegments } from '../../../src/shared/day/pathSegments.js';
import { span } from '../../support/at.js';

test('a file belongs to the innermost tracked folder that contains it', () => {
  const place = createPathPlacer(['C:\\Work', 'c:/work/', 'C:\\Work\\Repo', '', 7]);
  const work = { groupKey: 'ordner:c:/work', groupLabel: 'Work', rootPath: 'C:\\Work' };
  const repo = { groupKey: 'ordner:c:/work/repo', groupLabel: 'Repo', rootPath: 'C:\\Work\\Repo' };
  const outside = { groupKey: 'aussen:', groupLabel: 'außerhalb', rootPath: '' };
  const cases = [
    { path: 'C:\\Work\\Repo\\src\\a.txt', ...repo, folder: ['src'], name: 'a.txt' },
    { path: 'c:/WORK//notes.txt', ...work, folder: [], name: 'notes.txt' },
    { path: 'C:\\Work\\Repo-2\\a.txt', ...work, folder: ['Repo-2'], name: 'a.txt' },
    { path: 'C:\\Work', ...work, folder: [], name: '' },
    { path: 'C:\\Temp\\x.txt', ...outside, folder: ['C:', 'Temp'], name: 'x.txt' },
    { path: '/var/log/app.log', ...outside, folder: ['var', 'log'], name: 'app.log' },
  ];
  for (const { path, ...placement } of cases) assert.deepEqual(place(path), placement, path);
  assert.deepEqual(place('C:\\Work\\Repo\\src', true).folder, ['src']);
});

test('a path is shown in the separators of its root or its drive', () => {
  const cases: [string, string[], string][] = [
    ['C:\\Work', ['a', 'b'], 'C:\\Work\\a\\b'],
    ['/home/dev/', ['a', 'b'], '/home/dev/a/b'],
    ['C:', ['a'], 'C:\\a'],
    ['C:\\Work', [], 'C:\\Work'],
    ['', ['C:', 'Temp'], 'C:\\Temp'],
    ['', ['var', 'log'], 'var/log'],
  ];
  for (const [root, segments, shown] of cases) assert.equal(displayPath(root, segments), shown);
});

test('a row stands for one change unless it counts', () => {
  const counts = [undefined, {}, { count: -5 }, { count: 3.7 }, { count: '4' }, { count: 0 }].map(changeCount);
  assert.deepEqual(counts, [1, 1, 0, 3, 1, 0]);
});

test('only groups of other machines are remote', () => {
  const keys = ['aussen:', 'ordner:c:/work', 'aussen:build:', 'ordner@build:/srv'];
  assert.deepEqual(keys.map(isRemoteGroupKey), [false, false, true, true]);
});

test('the common folder is empty as soon as one change cannot say where it was', () => {
  assert.deepEqual(
    deepestCommonFolder([
      [
        ['src', 'app'],
        ['Src', 'lib'],
      ],
    ]),
    ['src'],
  );
  assert.deepEqual(deepestCommonFolder([[['src', 'app']], null]), []);
  assert.deepEqual(deepestCommonFolder([[['src', 'app']], [[]]]), []);
  assert.deepEqual(deepestCommonFolder([[['src', 'app']], []]), []);
  assert.deepEqual(
    commonSegments([
      ['Src', 'App'],
      ['src', 'app', 'x'],
    ]),
    ['Src', 'App'],
  );
  assert.deepEqual(relativeSegments('C:\\Work\\Repo\\a\\b', 'c:/work/repo'), ['a', 'b']);
  assert.deepEqual(relativeSegments('C:\\Work\\Repo', 'C:\\Work\\Rep'), null);
  assert.deepEqual(relativeSegments('C:\\Work', ' '), null);
});

test('a collective block lies over the folders and narrows none of them', () => {
  const block = (key: string, times: string, burst = false) => ({ key, ...span(times), burst });
  const blocks = [
    block('c', '10:10-10:12', true),
    block('b', '10:15-10:45'),
    block('d', '10:00-10:01', true),
    block('a', '10:00-10:30'),
  ];
  assert.deepEqual(
    placeFolderLanes(blocks).map(({ key, lane, laneCount }) => [key, lane, laneCount]),
    [
      ['a', 0, 2],
      ['d', 0, 1],
      ['c', 0, 1],
      ['b', 1, 2],
    ],
  );
});
