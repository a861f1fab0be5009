import assert from 'node:assert/strict';
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { LocalFs } from '../../../src/core/fs/localFs.js';
import { type DiscoverOptions, discoverRepos } from '../../../src/core/git/discoverRepos.js';
import { tempFolder } from '../../support/tempFolder.js';

function setUp(t: TestContext) {
  const root = tempFolder(t);
  for (const repo of ['a', 'B', 'b/c/d/e', 'a/nested', 'Node_Modules/x', 'out/y']) {
    mkdirSync(path.join(root, repo, '.git'), { recursive: true });
  }
  const pointTo = (folder: string, text: string) => {
    mkdirSync(path.join(root, folder, 'below/.git'), { recursive: true });
    writeFileSync(path.join(root, folder, '.git'), text);
  };
  pointTo('linked', 'gitdir: ../a/.git/worktrees/linked\r\n');
  pointTo('absolute', '\ngitdir:/elsewhere/.git/modules/m\n');
  pointTo('broken', 'gitdir:\n');
  symlinkSync(path.join(root, 'a'), path.join(root, 'z-link'));
  const find = async (roots: readonly string[], options: DiscoverOptions = {}) =>
    (await discoverRepos(roots, options)).map(({ workTree, gitDir }) =>
      [workTree, gitDir].map((each) => path.relative(root, each)).join(' '),
    );
  return { root, find };
}

test('repositories and their git folders are found down to a depth', async (t) => {
  const { root, find } = setUp(t);
  const near = ['B B/.git', 'a a/.git'];
  const absolute = `absolute ${path.relative(root, '/elsewhere/.git/modules/m')}`;
  const linked = 'linked a/.git/worktrees/linked';
  assert.deepEqual(await find([root, path.join(root, 'a'), '', path.join(root, 'gone')]), [
    ...near,
    absolute,
    'b/c/d/e b/c/d/e/.git',
    linked,
  ]);
  assert.deepEqual(await find([root], { maxDepth: 3, ignoreDirs: ['node_modules'] }), [
    ...near,
    absolute,
    linked,
    'out/y out/y/.git',
  ]);
  assert.deepEqual(await find([root], { maxDepth: 0 }), []);
  assert.deepEqual(await find([path.join(root, 'a', 'nested')], { maxDepth: 0 }), ['a/nested a/nested/.git']);
});

test('letter case and relative roots count as the searched machine has it', async () => {
  class WindowsFs extends LocalFs {
    override readonly path = path.win32;
    override async readdir(folder: string) {
      const name = folder === 'C:\\Src' ? '.git' : 'other';
      return [{ name, isFile: false, isDirectory: folder === 'C:\\Src', isSymbolicLink: false }];
    }
  }
  assert.deepEqual(await discoverRepos(['C:\\Src', 'c:\\src', 'src'], { fs: new WindowsFs() }), [
    { workTree: 'C:\\Src', gitDir: 'C:\\Src\\.git' },
  ]);
});
