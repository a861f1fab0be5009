import assert from 'node:assert/strict';
import { test } from 'node:test';
import { discoverRepos } from '../../../src/core/git/discoverRepos.js';
import { discoverRemoteRepos } from '../../../src/core/remote/remoteDiscovery.js';
import { RemoteFs } from '../../../src/core/remote/remoteFs.js';
import { createRemoteRunGit } from '../../../src/core/remote/remoteGit.js';
import { GitRepo } from '../../support/gitRepo.js';
import { RemoteMachine } from '../../support/remoteMachine.js';

test('git runs in a work tree of any name and fails as it does here', async (t) => {
  const machine = RemoteMachine.of(t);
  const repo = GitRepo.create(`${machine.home}/it's $HOME`, Date.now());
  const sha = repo.commit('first');
  const runGit = createRemoteRunGit(machine.shell());
  assert.equal(await runGit(['log', '--format=%H $x'], repo.path), `${sha} $x\n`);
  await assert.rejects(runGit(['show', 'none'], repo.path), { message: /^git show failed in .*: fatal: [^\n]*$/ });
  for (const [exitCode, name] of [
    [127, 'GitUnavailableError'],
    [124, 'GitTimeoutError'],
  ] as const) {
    machine.tool('git', `exit ${exitCode}`);
    await assert.rejects(runGit(['log'], repo.path), { name });
  }
});

test('the search finds what the one on this machine finds', async (t) => {
  const machine = RemoteMachine.of(t);
  for (const folder of ['r', 'r/nested', 'r2', 'a/b/deep', 'a/b/c/too-deep', 'Node_Modules/x']) {
    machine.append(`${folder}/.git/HEAD`);
  }
  machine.append('linked/.git', 'gitdir: ../r/.git/worktrees/linked\n');
  machine.append('broken/.git', 'nothing');
  const shell = machine.shell();
  const options = { maxDepth: 3, ignoreDirs: ['node_modules', '.GIT', '', 'a/b'] };
  const roots = [`${machine.home}/`, `${machine.home}/r2`, '/no/such'];
  const found = await discoverRemoteRepos(shell, new RemoteFs(shell, { home: () => '' }), [...roots, '~/r'], options);
  assert.equal(found.length, 4);
  assert.deepEqual(found, await discoverRepos(roots, options));
});
