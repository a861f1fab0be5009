import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildBurstTree } from '../../../src/shared/day/burstTree.js';
import { buildFileForest } from '../../../src/shared/day/fileForest.js';
import type { FolderNode } from '../../../src/shared/day/folderNode.js';
import {
  buildFilesTree,
  countFiles,
  entryFullPath,
  fileStretches,
  rowsInSelection,
} from '../../../src/ui/shared/folderPanel.js';
import {
  buildFolderRows,
  collapseOneLevel,
  defaultExpansion,
  type Expansion,
  expandOneLevel,
  treeKeyAction,
  treeLevels,
} from '../../../src/ui/shared/folderRows.js';
import { span } from '../../support/at.js';
import { fileRow } from '../../support/dayRows.js';

const ALL = Number.MAX_SAFE_INTEGER;

/** One change for each path, below the tracked folders `/a`, `/b` and `/c`. */
function treeOf(...paths: string[]) {
  const rows = paths.map((path) => fileRow('09:00-09:00', path));
  return buildFilesTree(buildFileForest(rows, ['/a', '/b', '/c']), 'outside');
}

const files = (folder: string, count: number) => Array.from({ length: count }, (_, n) => `${folder}/f${n}`);
const outline = (root: FolderNode, open: Expansion | null) =>
  buildFolderRows(root, open ?? new Set()).map(({ entry, depth }) => `${depth} ${entry.label}`);

test('rows are chains of folders and files: the busiest first, then folders, then by name', () => {
  const { root, treeOf: trees } = treeOf('/a/x/y/one', '/a/Beta', '/a/alpha', '/a/z', '/a/z', '/tmp/loose');
  const open = defaultExpansion(root, ALL);
  assert.deepEqual(outline(root, open), [
    '1 a',
    '2 z',
    '2 x/y',
    '3 one',
    '2 alpha',
    '2 Beta',
    '1 outside/tmp',
    '2 loose',
  ]);
  const paths = buildFolderRows(root, open).map(({ entry }) => entryFullPath(entry, trees, 'outside'));
  assert.deepEqual(paths.slice(0, 4), ['/a', '/a/z', '/a/x/y', '/a/x/y/one']);
  assert.deepEqual([root.changes, countFiles(root), treeLevels(root)], [6, 5, 3]);
});

test('collective changes stay out of the files, and a chain stops before a row that holds nothing', () => {
  const burst = { ...span('09:00-09:05'), data: { FilePath: '/a', count: 900, burst: true } };
  const forest = buildFileForest([burst], ['/a']);
  const { root } = buildFilesTree(forest, 'outside');
  assert.deepEqual([root.children, root.changes, root.firstMs, root.lastMs, treeLevels(root)], [[], 0, 0, 0, 0]);
  const bursts = buildBurstTree(forest, { outside: 'outside', unknown: 'unknown' })?.root ?? root;
  assert.deepEqual(outline(bursts, defaultExpansion(bursts, ALL)), ['1 a', '2 unknown']);
});

test('the default opens the busiest folders that fit the budget', () => {
  const { root } = treeOf(...files('/a', 12), ...files('/b', 4), ...files('/c', 2));
  for (const [budget, rows] of [
    [0, 3],
    [2, 3],
    [5, 5],
    [14, 9],
    [15, 15],
    [ALL, 21],
  ] as const) {
    assert.equal(outline(root, defaultExpansion(root, budget)).length, rows, `budget ${budget}`);
  }
  const deep = treeOf('/a/top', '/a/in/x', '/a/in/x', '/a/in/x', '/b/y', '/b/y').root;
  assert.deepEqual(outline(deep, defaultExpansion(deep, 5)), ['1 a', '2 in', '3 x', '2 top', '1 b']);
});

test('a level step fills the shallowest level first, and closes the deepest', () => {
  const { root } = treeOf('/a/top', '/a/in/x', '/a/in/deep/y', '/b/z');
  const uneven = new Set(
    buildFolderRows(root, defaultExpansion(root, ALL))
      .slice(0, 2)
      .map(({ key }) => key),
  );
  assert.deepEqual(outline(root, expandOneLevel(root, uneven)), [
    '1 a',
    '2 in',
    '3 deep',
    '3 x',
    '2 top',
    '1 b',
    '2 z',
  ]);
  assert.deepEqual(outline(root, collapseOneLevel(root, uneven)), ['1 a', '2 in', '2 top', '1 b']);
  assert.equal(expandOneLevel(root, defaultExpansion(root, ALL)), null);
  assert.equal(collapseOneLevel(root, new Set()), null);
});

test('the keys of a tree', () => {
  const { root } = treeOf('/a/x', '/a/y', '/b/z');
  const rows = buildFolderRows(root, defaultExpansion(root, 4));
  for (const [index, key, expected] of [
    [-1, 'ArrowDown', 'focus 0'],
    [3, 'ArrowDown', null],
    [0, 'ArrowUp', null],
    [1, 'End', 'focus 3'],
    [0, 'ArrowRight', 'focus 1'],
    [1, 'ArrowRight', null],
    [3, 'ArrowRight', 'expand 3'],
    [0, 'ArrowLeft', 'collapse 0'],
    [2, 'ArrowLeft', 'focus 0'],
    [3, 'ArrowLeft', null],
    [0, 'Enter', 'collapse 0'],
    [3, ' ', 'activate 3'],
  ] as const) {
    const action = treeKeyAction(rows, index, key);
    assert.equal(action && `${action.kind} ${action.index}`, expected, `${key} on ${index}`);
  }
  assert.equal(treeKeyAction([], -1, 'Home'), null);
});

test('a save at the end of a range lies outside it, and saves ten minutes apart are one stretch', () => {
  const rows = ['09:00-09:00', '09:10-09:11', '09:21:00.001-09:22', '10:00-10:00'].map((times) =>
    fileRow(times, '/a/x'),
  );
  const selected = rowsInSelection(rows, [span('09:00-10:00')]);
  const file = buildFileForest(selected, ['/a']).trees[0]?.root.files[0];
  assert.deepEqual(file && fileStretches(file), [
    { ...span('09:00-09:11'), changes: 2, rows: 2 },
    { ...span('09:21:00.001-09:22'), changes: 1, rows: 1 },
  ]);
});
