import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  FolderTree,
  MAX_BURST_FOLDER_NODES,
  noChanges,
  pickBurstFolders,
} from '../../../src/core/files/burstFolders.js';
import { normalizeSignalPath } from '../../../src/core/files/signalPath.js';

const ROOT = '/work/app';

/** The folders named for so many changes in each folder below the root. */
function foldersFor(changes: Readonly<Record<string, number>>, root = ROOT) {
  const tree = new FolderTree(normalizeSignalPath(root));
  let count = 0;
  for (const [folder, update] of Object.entries(changes)) {
    const path = `${root}/${folder}/file`;
    tree.add(path, normalizeSignalPath(path), { ...noChanges(), update });
    count += update;
  }
  const picked = pickBurstFolders({ path: root, count, kinds: noChanges(), children: tree.children });
  return picked.map((folder) => `${folder.path.slice(root.length + 1)} ${folder.count}`);
}

function spread(count: number, prefix: string, each: number) {
  return Object.fromEntries(Array.from({ length: count }, (_, index) => [`${prefix}${index}`, each]));
}

test('the named folders are the ones that stand out', () => {
  const cases = [
    [{ 'out/pkg/res': 520, 'out/pkg/loc': 380, 'out/tmp': 30, doc: 70 }, ['out/pkg/res 520', 'out/pkg/loc 380']],
    [{ ...spread(9, 'out/pkg/', 100), 'out/tmp': 30, doc: 70 }, ['out/pkg 900']],
    [spread(20, 'folder', 50), []],
    [{ a: 0 }, []],
    [{ b: 10, a: 10, c: 10 }, ['a 10', 'b 10', 'c 10']],
    [{ 'one//two': 10 }, ['one//two 10']],
    [{ '1/2/3/4/5/6/7/8/9/10/11/12': 10 }, ['1/2/3/4/5/6/7/8 10']],
  ] as const;
  for (const [changes, expected] of cases) assert.deepEqual(foldersFor(changes), expected);
});

test('folders keep the case in which a Windows path was reported', () => {
  assert.deepEqual(foldersFor({ 'Src/Main': 5, 'src/main': 5 }, 'D:\\Work'), ['Src/Main 10']);
});

test('the tree stops growing and goes on counting', () => {
  const tree = new FolderTree(ROOT);
  const add = (path: string) => tree.add(path, path, { ...noChanges(), create: 1 });
  for (let index = 0; index < MAX_BURST_FOLDER_NODES; index++) add(`${ROOT}/a/${index}/file`);
  add(`${ROOT}/b/file`);
  add(`${ROOT}/a/new/file`);
  add(`${ROOT}x/outside/file`);
  assert.deepEqual(
    [...tree.children.values()].map(({ path, count }) => [path, count]),
    [[`${ROOT}/a`, MAX_BURST_FOLDER_NODES + 1]],
  );
});
