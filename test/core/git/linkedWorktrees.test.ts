import assert from 'node:assert/strict';
import { cpSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { localFs } from '../../../src/core/fs/localFs.js';
import { findLinkedWorktrees } from '../../../src/core/git/linkedWorktrees.js';
import { RemoteFs } from '../../../src/core/remote/remoteFs.js';
import { GitRepo } from '../../support/gitRepo.js';
import { RemoteMachine } from '../../support/remoteMachine.js';

test('of the worktrees of a clone those in the roots are found, here and on a remote machine', async (t) => {
  const machine = RemoteMachine.of(t);
  const { home } = machine;
  const repo = GitRepo.create(`${home}/disk/team/repo`, Date.now());
  repo.commit('first');
  const inside = ['.claude/worktrees/a b', 'obj/c', 'deep/er/and/deeper/d'];
  const beside = ['../near', '../obj/ignored', '../too/far/away', '../../../outside', '../gone', '../relative'];
  for (const folder of [...inside, ...beside]) repo.git('worktree', 'add', '--quiet', '--detach', folder);
  rmSync(`${home}/disk/team/gone`, { recursive: true });
  const lists = `${repo.path}/.git/worktrees`;
  writeFileSync(`${lists}/relative/gitdir`, '../../../../relative/.git\n');
  writeFileSync(`${home}/disk/team/relative/.git`, 'gitdir: ../repo/.git/worktrees/relative\n');
  machine.append('disk/team/repo/.git/worktrees/damaged/gitdir', '/srv/\0\0');
  machine.append('disk/team/repo/.git/worktrees/empty/HEAD');
  cpSync(repo.path, `${home}/disk/team/copy`, { recursive: true });
  symlinkSync('disk', `${home}/link`);

  const shell = machine.shell();
  for (const fs of [localFs, new RemoteFs(shell, { home: () => home })]) {
    for (const root of ['disk', 'link'].map((name) => path.join(home, name))) {
      const find = async (clone: string) => {
        const found = ['repo', 'copy'].map((name) => ({ workTree: `${root}/team/${name}`, gitDir: '' }));
        const search = { roots: ['', `${home}/none`, root], found, maxDepth: 3, ignoreDirs: ['OBJ'], fs };
        return findLinkedWorktrees(`${root}/team/${clone}/.git/worktrees`, search);
      };
      const worktrees = await find('repo');
      assert.deepEqual(
        worktrees.map(({ workTree }) => path.relative(`${root}/team/repo`, workTree)).sort(),
        ['../near', '../relative', ...inside].sort(),
      );
      for (const { gitDir } of worktrees) assert.equal(path.dirname(gitDir), `${root}/team/repo/.git/worktrees`);
      // It lists the worktrees of the original.
      assert.deepEqual(await find('copy'), []);
    }
  }
  assert.ok(shell.scripts.length <= 4 * 5, `${shell.scripts.length} requests`);
});
