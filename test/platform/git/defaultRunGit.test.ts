import assert from 'node:assert/strict';
import { chmodSync, existsSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { CommitReader } from '../../../src/core/git/commitReader.js';
import { GitUnavailableError } from '../../../src/core/git/runGit.js';
import { defaultRunGit } from '../../../src/platform/git/defaultRunGit.js';
import { GitRepo } from '../../support/gitRepo.js';
import { tempFolder } from '../../support/tempFolder.js';

test('the configuration of a repository starts no program and garbles no text', async (t) => {
  const folder = tempFolder(t);
  const marker = path.join(folder, 'has-run');
  const program = path.join(folder, 'program');
  writeFileSync(program, `#!/bin/sh\necho "$0 $*" >> '${marker}'\n`);
  chmodSync(program, 0o755);

  const upstream = GitRepo.create(path.join(folder, 'upstream'), 0);
  upstream.git('config', 'uploadpack.allowFilter', 'true');
  writeFileSync(path.join(upstream.path, '.gitattributes'), '* diff=own filter=own merge=own\n');
  upstream.commit('one');
  upstream.commit('zwei Wörter');
  upstream.git('clone', '--quiet', '--no-checkout', '--filter=blob:none', `file://${upstream.path}`, '../partial');
  const partial = new GitRepo(path.join(folder, 'partial'), 0);
  // A commit that claims to be signed, so that git would have it verified.
  const signature = 'gpgsig -----BEGIN PGP SIGNATURE-----\n \n AAAA\n -----END PGP SIGNATURE-----\n\n';
  const signed = `${upstream.git('cat-file', 'commit', 'HEAD').replace('\n\n', `\n${signature}`)}\n`;
  writeFileSync(path.join(folder, 'signed'), signed);
  let sha = '';
  for (const repo of [partial, upstream]) {
    sha = repo.git('hash-object', '-t', 'commit', '-w', '../signed');
    for (const key of [
      'core.fsmonitor',
      'core.hooksPath',
      'core.pager',
      'core.sshCommand',
      'credential.helper',
      'diff.external',
      'diff.own.command',
      'diff.own.textconv',
      'filter.own.clean',
      'filter.own.process',
      'filter.own.smudge',
      'gpg.program',
      'remote.origin.uploadpack',
    ]) {
      repo.git('config', key, program);
    }
    repo.git('config', 'log.showSignature', 'true');
    repo.git('config', 'i18n.logOutputEncoding', 'ISO-8859-1');
  }
  // What the setup itself started does not count.
  rmSync(marker, { force: true });

  const reader = new CommitReader(defaultRunGit, []);
  const described = [];
  for (const { path: workTree } of [partial, upstream]) {
    const read = [];
    for await (const each of reader.show(workTree, [sha])) read.push(each);
    const commits = read.flatMap((each) => each.commits);
    const problems = read.flatMap((each) => each.problem ?? []);
    described.push([...commits.map(({ subject, changes }) => `${subject} ${changes}`), ...problems]);
  }
  assert.deepEqual(described, [['zwei Wörter null'], ['zwei Wörter 1']]);
  assert.equal(existsSync(marker), false);
  // The same call without the protection does run it, so the trap works.
  upstream.git('show', '--numstat', sha);
  assert.equal(existsSync(marker), true);
});

test('a missing git and a missing folder are different failures', async (t) => {
  const folder = tempFolder(t);
  const { path: workTree } = GitRepo.create(path.join(folder, 'work'), 0);
  const gone = path.join(folder, 'gone');
  await assert.rejects(defaultRunGit(['config', 'user.email'], gone), {
    message: `git config failed in ${gone}: the folder does not exist`,
  });
  await assert.rejects(defaultRunGit(['show', 'nothing'], workTree), {
    message: `git show failed in ${workTree}: fatal: ambiguous argument 'nothing': unknown revision or path not in the working tree.`,
  });
  const before = process.env['PATH'];
  t.after(() => {
    process.env['PATH'] = before;
  });
  process.env['PATH'] = folder;
  await assert.rejects(defaultRunGit(['show'], workTree), GitUnavailableError);
});
