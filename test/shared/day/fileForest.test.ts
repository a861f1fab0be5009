import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildBurstTree } from '../../../src/shared/day/burstTree.js';
import { buildFileForest, type FileRow, findChain, MAX_TREE_DEPTH } from '../../../src/shared/day/fileForest.js';
import { buildFirstColumn } from '../../../src/shared/day/firstColumn.js';
import type { FolderNode } from '../../../src/shared/day/folderNode.js';
import { at } from '../../support/at.js';

function change(FilePath: string, time = '10:00', data: object = {}, source?: string): FileRow {
  return { beginMs: at(time), endMs: at(time), data: { FilePath, ...data }, ...(source && { source }) };
}

function burst(FilePath: string, count: number, folders?: object[]): FileRow {
  return change(FilePath, '10:00', { burst: true, count, kinds: { update: count }, ...(folders && { folders }) });
}

/** Every folder and file with its changes, a level deeper per indentation. */
function outline(node: FolderNode, indent = ''): string[] {
  return [
    `${indent}${node.name} ${node.changes}`,
    ...node.children.flatMap((child) => outline(child, `${indent}  `)),
    ...node.files.map((file) => `${indent}  ${file.name} ${file.changes}`),
  ];
}

test('changes add up along the folders of the tracked folder they lie in', () => {
  const rows = [
    change('C:\\Work\\App\\Main.cs', '10:00', { count: 2 }),
    change('c:\\work\\app\\main.cs', '10:05'),
    change('C:\\Work\\notes.txt'),
    change('C:\\Work\\Repo\\src\\a.ts'),
    change('C:\\Work'),
    change(''),
    { ...change('C:\\Work\\bad.txt'), beginMs: Number.NaN },
    change('C:\\Work\\Repo\\src\\a.ts', '10:00', {}, 'build'),
    change('/srv/app/x.py', '10:00', {}, 'build'),
    change('C:\\Temp\\x.txt'),
  ];
  const { trees } = buildFileForest(
    rows,
    [{ path: 'C:\\Work', level: 1 }, 'C:\\Work\\Repo', 'C:\\Unused'],
    () => 'Build host',
    [{ source: 'build', folders: ['/srv/app/'] }],
  );
  assert.deepEqual(
    trees.map((tree) => [tree.groupKey, tree.startLevel, ...outline(tree.root)]),
    [
      ['ordner:c:/work', 1, 'Work 4', '  App 3', '    Main.cs 3', '  notes.txt 1'],
      ['ordner:c:/work/repo', 0, 'Repo 1', '  src 1', '    a.ts 1'],
      ['ordner@build:/srv/app', 0, 'app 1', '  x.py 1'],
      ['aussen:', 0, 'außerhalb 1', '  C: 1', '    Temp 1', '      x.txt 1'],
      ['aussen:build:', 0, 'Build host 1', '  C: 1', '    Work 1', '      Repo 1', '        src 1', '          a.ts 1'],
    ],
  );
});

test('a folder is found by its path key in any letter case', () => {
  const root = buildFileForest([change('C:\\Work\\Src\\App\\a.ts')], ['C:\\Work']).trees[0]?.root;
  assert.ok(root);
  assert.deepEqual(
    findChain(root, 'src/app')?.map(({ name }) => name),
    ['Work', 'Src', 'App'],
  );
  assert.equal(findChain(root, 'src/x'), null);
  assert.deepEqual(findChain(root, ''), [root]);
});

test('a path of thousands of folders is hung like any other', () => {
  const path = `/srv/${'d/'.repeat(5000)}x`;
  const forest = buildFileForest(
    [change(path), { ...burst(path, 3), data: { FilePath: path, burst: true, count: 3 } }],
    ['/srv'],
  );
  assert.equal(buildFirstColumn(forest).legend.entries[0]?.changes, 1);
  assert.equal(buildBurstTree(forest, { outside: '' })?.root.changes, 3);
});

test('the first column begins at the level of its tracked folder; files above it stand alone', () => {
  const rows = [
    change('C:\\Work\\readme.md'),
    change('C:\\Work\\a\\b\\x.txt'),
    change('C:\\Work\\a\\b\\c\\y.txt', '10:10'),
  ];
  const column = buildFirstColumn(buildFileForest(rows, [{ path: 'C:\\Work', level: 2 }]));
  assert.deepEqual(
    column.blocks.map(({ kind, label, folderPath, legendKey, endMs }) => [kind, label, folderPath, legendKey, endMs]),
    [
      ['folder', 'b', 'a/b', 'ordner:c:/work|a/b', at('10:10')],
      ['file', 'readme.md', 'readme.md', 'ordner:c:/work|', at('10:00')],
    ],
  );
  assert.deepEqual(
    column.blocks[0]?.files.map(({ path, folder }) => [path, folder]),
    [
      ['a/b/x.txt', ''],
      ['a/b/c/y.txt', 'c'],
    ],
  );
  assert.equal(column.legend.aboveLevelChanges, 1);
});

test('rows more than the join distance apart are two blocks', () => {
  const blocksAt = (second: number) => {
    const rows = [change('/w/a'), { ...change('/w/b'), beginMs: second, endMs: null }];
    return buildFirstColumn(buildFileForest(rows, ['/w'])).blocks.length;
  };
  assert.deepEqual([blocksAt(at('10:10')), blocksAt(at('10:10') + 1)], [1, 2]);
});

test('the legend names listed folders apart and keeps those outside at its end', () => {
  const rows = ['C:\\Work\\src\\a', 'C:\\Work\\src\\b', 'D:\\Repo\\src\\a', 'D:\\Repo\\lib\\a', 'E:\\x'].map((path) =>
    change(path),
  );
  const forest = buildFileForest(rows, [
    { path: 'C:\\Work', level: 1 },
    { path: 'D:\\Repo', level: 1 },
  ]);
  const { legend, colorIndexByKey } = buildFirstColumn(forest);
  assert.deepEqual(
    legend.entries.map(({ legendLabel }) => legendLabel),
    ['lib', 'Repo/src', 'Work/src', 'außerhalb'],
  );
  assert.equal(new Set(legend.entries.map(({ colorIndex }) => colorIndex)).size, 4);

  const capped = buildFirstColumn(forest, { maxLegendEntries: 1 }).legend;
  assert.deepEqual(
    capped.entries.map(({ legendLabel }) => legendLabel),
    ['src'],
  );
  assert.deepEqual(capped.rest, [
    { label: 'außerhalb', changes: 1 },
    { label: 'lib', changes: 1 },
    { label: 'src', changes: 1 },
  ]);
  assert.equal(colorIndexByKey.size, 4);
});

test('a collective row makes a block that names the folder its changes share', () => {
  const folders = [
    { path: 'C:\\Work\\shop\\src\\app', count: 60 },
    { path: 'C:\\Work\\shop\\src\\lib', count: 30 },
  ];
  const blockOf = (...rows: FileRow[]) => buildFirstColumn(buildFileForest(rows, ['C:\\Work'])).blocks[0];
  const known = blockOf(burst('C:\\Work\\shop', 100, folders));
  assert.equal(known?.label, 'viele Änderungen in Work/shop/src');
  assert.equal(known?.burstFolders?.otherChanges, 10);
  const whole = blockOf(burst('C:\\Work\\shop', 90, folders));
  assert.deepEqual([known?.commonFolder, whole?.commonFolder], ['', 'shop/src']);
  const partlyUnknown = blockOf(burst('C:\\Work\\shop', 100, folders), burst('C:\\Work\\shop', 5));
  assert.equal(partlyUnknown?.label, 'viele Änderungen');
  assert.equal(partlyUnknown?.title, 'viele Änderungen in Work');
  assert.equal(partlyUnknown?.burstFolders?.unknownChanges, 5);
});

test('the collective tree never counts more than the rows did', () => {
  const rows = [
    burst('C:\\Work', 500, [
      { path: 'C:\\Work\\src', count: 300, kinds: { create: 300 } },
      { path: 'C:\\Work\\docs', count: 250 },
      { path: 'C:\\Other', count: 9 },
      { path: 'C:\\Work\\late', count: 9 },
    ]),
    burst('C:\\Work\\src\\gen', 10),
    burst('C:\\Work', 7, []),
    burst('C:\\Temp', 0),
  ];
  const tree = buildBurstTree(buildFileForest(rows, ['C:\\Work']), { outside: 'außerhalb der beobachteten Ordner' });
  assert.ok(tree);
  assert.deepEqual(outline(tree.root), [
    'Sammeländerungen 517',
    '  Work 517',
    '    src 310',
    '      gen 10',
    '        Ordner unbekannt (ältere Sammelzeile) 10',
    '    docs 200',
    '    übrige Änderungen 7',
  ]);
  assert.equal(tree.paths.get('sammel:ordner:c:/work|src/gen'), 'C:\\Work\\src\\gen');
  assert.equal(buildBurstTree(buildFileForest([burst('C:\\Temp', 0)], []), { outside: '' }), null);
});

test('very deep files hang at the deepest level, each under its whole path', () => {
  const deep = `/w/${'d/'.repeat(2000)}`;
  const root = buildFileForest([change(`${deep}a/x`), change(`${deep}b/x`)], ['/w']).trees[0]?.root;
  assert.ok(root);
  assert.equal(outline(root).length, 1 + MAX_TREE_DEPTH + 2);
  const last = findChain(root, Array(MAX_TREE_DEPTH).fill('d').join('/'))?.at(-1);
  assert.deepEqual(
    last?.files.map(({ segments }) => `/w/${segments.join('/')}`),
    [`${deep}a/x`, `${deep}b/x`],
  );
});

test('a file that changed twice in a block is listed once, with all its changes', () => {
  const rows = [change('/w/a', '10:00', { count: 2 }), change('/w/A', '10:05', { count: 3 })];
  const files = buildFirstColumn(buildFileForest(rows, ['/w'])).blocks[0]?.files;
  assert.deepEqual(
    files?.map(({ changes, lastMs }) => [changes, lastMs]),
    [[5, at('10:05')]],
  );
});

test('the kinds of a collective row are shared out among its folders', () => {
  const folders = [{ path: '/w/src', count: 3, kinds: { create: 3 } }];
  const row = change('/w', '10:00', { burst: true, count: 5, kinds: { create: 3, delete: 2 }, folders });
  const [group] = buildBurstTree(buildFileForest([row], ['/w']), { outside: '' })?.root.children ?? [];
  assert.deepEqual(
    [group, ...(group?.children ?? [])].map((node) => [node?.rows[0]?.kinds.create, node?.rows[0]?.kinds.delete]),
    [
      [3, 2],
      [3, 0],
      [0, 2],
    ],
  );
});
