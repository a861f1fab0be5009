import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  commitFolderPaths,
  commitFoldersText,
  commitSize,
  commitSizeText,
  gitEventFields,
  pathsOverlap,
} from '../../../src/ui/shared/gitMarks.js';

test('a commit is as large as the lines it changed', () => {
  const cases: [object, string, string | null][] = [
    [{ Changes: 1, insertions: 3, deletions: 0 }, 'small', '1 Datei · +3 −0'],
    [{ Changes: 12, insertions: 20.4, deletions: 0 }, 'small', '12 Dateien · +20 −0'],
    [{ Changes: 12, insertions: 20, deletions: 1 }, 'medium', '12 Dateien · +20 −1'],
    [{ Changes: 12, insertions: 100, deletions: 100 }, 'large', '12 Dateien · +100 −100'],
    [{ Changes: 0, insertions: 3 }, 'medium', '0 Dateien'],
    [{ Changes: null }, 'medium', null],
  ];
  for (const [data, size, text] of cases) {
    assert.deepEqual([commitSize({ ...data }), commitSizeText({ ...data })], [size, text]);
  }
});

test('the folders of a commit are found in the bars of the files', () => {
  const data = {
    ArtifactUri: ' C:\\Work\\\\App\\ ',
    folders: [{ path: 'src', count: 8 }, { path: '', count: 1 }, 'docs', { path: 'Test/Unit', count: 3 }],
  };
  assert.deepEqual(commitFolderPaths(data), ['c:/work/app/src', 'c:/work/app/test/unit']);
  assert.equal(commitFoldersText(data), 'src (8), Test/Unit (3)');
  assert.deepEqual(commitFolderPaths({ folders: data.folders }), []);

  const cases: [string, boolean][] = [
    ['c:/work/app/src', true],
    ['c:/work/app/src/core', true],
    ['c:/work/app', true],
    ['c:/work/app/source', false],
    ['c:/work/app/test', false],
    ['', false],
  ];
  for (const [bar, overlaps] of cases) assert.equal(pathsOverlap(bar, 'c:/work/app/src'), overlaps, bar);
});

test('an event names what it was about', () => {
  assert.deepEqual(gitEventFields({ kind: 'reset', ref: '', detail: 'moving to HEAD~1' }), [
    ['Details', 'moving to HEAD~1'],
  ]);
  assert.deepEqual(gitEventFields({ kind: 'push', ref: 'origin/main', detail: '' }), [
    ['Remote-Branch', 'origin/main'],
  ]);
  assert.deepEqual(gitEventFields({ kind: 'revert', ref: 'main' }), []);
});
