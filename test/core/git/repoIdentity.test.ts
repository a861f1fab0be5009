import assert from 'node:assert/strict';
import path from 'node:path';
import { test } from 'node:test';
import {
  isMainWorkTree,
  normalizeRemoteUrl,
  parseRemoteUrl,
  resolveRepoIdentity,
} from '../../../src/core/git/repoIdentity.js';
import { GitRepo } from '../../support/gitRepo.js';
import { tempFolder } from '../../support/tempFolder.js';

test('every way to write a remote gives the same key, without credentials', () => {
  const cases = [
    ['https://host.example/org/Repo.git', 'host.example/org/repo'],
    ['https://ada:p@ss@host.example:8443/org/Repo.git', 'host.example/org/repo'],
    ['ssh://git@host.example:22/org/repo/', 'host.example/org/repo'],
    ['git@host.example:org/Repo.git', 'host.example/org/repo'],
    ['host.example:org/repo', 'host.example/org/repo'],
    ['https://host.example/org/repo.git/', 'host.example/org/repo.git'],
    ['https://host.example/@scope/a:80/b:90/', 'host.example/@scope/a/b:90'],
    ['D:/mirrors/Repo.git', 'd:/mirrors/repo'],
    ['\\\\server\\share\\repo', '//server/share/repo'],
    [' ', ''],
    [undefined, ''],
  ] as const;
  for (const [url, key] of cases) assert.equal(normalizeRemoteUrl(url), key, url);
});

test('the URL is that of origin, else of the first remote', () => {
  const config = `
[core]
	url = core
[remote "fork"]
	# url = commented
	fetch = +refs/heads/*:refs/remotes/fork/*
	URL = fork
	url = second
[branch "main"]
	url = branch`;
  assert.equal(parseRemoteUrl(config), 'fork');
  assert.equal(parseRemoteUrl(`${config}\r\n[ remote "origin" ]\r\nurl=origin\r\n`), 'origin');
  assert.equal(parseRemoteUrl('[core]\nbare = false'), '');
});

test('a linked worktree has the key of its main checkout', async (t) => {
  const folder = tempFolder(t);
  const main = GitRepo.create(path.join(folder, 'Main'), 0);
  main.commit('one');
  main.git('worktree', 'add', '--quiet', '../linked');
  const gitDir = path.join(main.path, '.git');
  const identities = async () => [
    await resolveRepoIdentity({ workTree: main.path, gitDir }),
    await resolveRepoIdentity({
      workTree: path.join(folder, 'linked'),
      gitDir: path.join(gitDir, 'worktrees', 'linked'),
    }),
  ];
  const describe = async () => (await identities()).map((each) => [each.key, isMainWorkTree(each)]);
  const pathKey = gitDir.toLowerCase();
  assert.deepEqual(await describe(), [
    [pathKey, true],
    [pathKey, false],
  ]);
  main.git('remote', 'add', 'origin', 'git@host.example:org/repo.git');
  assert.deepEqual(await describe(), [
    ['host.example/org/repo', true],
    ['host.example/org/repo', false],
  ]);
  assert.equal(isMainWorkTree({ gitDir: '', commonDir: '' }), false);
});
