import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { prepareFixtures } from '../../../../src/main/checks/selftest/inputFiles.js';
import { prepareRepository } from '../../../../src/main/checks/selftest/repository.js';
import { setEnvironment } from '../../../shell/linux/privateBus.js';
import { tempFolder } from '../../../support/tempFolder.js';

test("started from a hook, the run touches neither the user's repository nor the user's hooks", async (t) => {
  const [home, repos] = [tempFolder(t), tempFolder(t)];
  const gitDir = path.join(home, '.git');
  execFileSync('git', ['init', '--quiet', home]);
  writeFileSync(path.join(home, 'pre-commit'), '#!/bin/sh\nexit 1\n', { mode: 0o755 });
  writeFileSync(path.join(home, '.gitconfig'), `[core]\nhooksPath = ${home}\n`);
  const state = () => [readdirSync(gitDir, { recursive: true }), readFileSync(path.join(gitDir, 'config'), 'utf8')];
  const before = state();
  setEnvironment(t, {
    HOME: home,
    GIT_DIR: gitDir,
    GIT_WORK_TREE: home,
    GIT_INDEX_FILE: path.join(gitDir, 'index'),
    GIT_OBJECT_DIRECTORY: path.join(gitDir, 'objects'),
    GIT_CONFIG_PARAMETERS: `'core.hooksPath=${home}'`,
  });
  const detail = 'one commit and one branch switch in selftest-repo';
  assert.deepEqual(await prepareRepository(repos), { available: true, detail });
  assert.deepEqual(state(), before);
});

test('links among the fixtures are not copied', (t) => {
  const [app, target] = [tempFolder(t), tempFolder(t)];
  const source = path.join(app, 'test/fixtures/codex/sessions/2026');
  mkdirSync(source, { recursive: true });
  writeFileSync(path.join(source, 'file'), 'x');
  symlinkSync('file', path.join(source, 'link'));
  assert.deepEqual(prepareFixtures(app, 'codex', target), { fixturesCopied: true });
  assert.deepEqual(readdirSync(target, { recursive: true }), ['2026', '2026/file']);
});
