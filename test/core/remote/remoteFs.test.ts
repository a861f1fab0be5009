import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { symlinkSync } from 'node:fs';
import { type TestContext, test } from 'node:test';
import type { FsDirEntry } from '../../../src/core/fs/fsPort.js';
import { localFs } from '../../../src/core/fs/localFs.js';
import { RemoteFs } from '../../../src/core/remote/remoteFs.js';
import { RemoteMachine } from '../../support/remoteMachine.js';

const ODD_NAMES = ['line\nend', 'a\ttab', '-hyphen', `it's "$(touch hacked)" \`id\``, 'ü *', ' blank '];

test('files of any name read as they do on this machine, with and without a listing', async (t) => {
  const { machine, fs } = remoteFs(t);
  const bytes = randomBytes(3000);
  const files = ODD_NAMES.map((name) => machine.append(`${name}/${name}`, bytes, 1_700_000_000_500));
  symlinkSync(files[0] ?? '', `${machine.home}/link`);
  symlinkSync('/nowhere', `${machine.home}/dangling`);
  const prefetches = [
    async () => {},
    () => fs.prefetch('~/', { maxDepth: 2, includeDirectories: true }),
    () => fs.prefetchStats([...files, '~/dangling']),
  ];
  for (const prefetch of prefetches) {
    fs.invalidate();
    await prefetch();
    assert.deepEqual(byName(await fs.readdir('~')), byName(await localFs.readdir(machine.home)));
    for (const file of [...files, `${machine.home}/link`, `${machine.home}/dangling`, `${machine.home}/none`]) {
      assert.deepEqual(await fs.stat(file), await localFs.stat(file));
    }
  }
  for (const file of files) assert.deepEqual(await fs.read(file, 2990, 100), bytes.subarray(2990));
  assert.equal((await fs.read('-hyphen/-hyphen', 4000, 10)).length, 0);
  assert.equal(await fs.prefetchStats(['-hyphen', '-none']), 1);
});

test('failures carry the codes of local ones, and a named pipe holds nothing up', async (t) => {
  const { machine, fs } = remoteFs(t);
  execFileSync('mkfifo', [`${machine.home}/pipe`]);
  await assert.rejects(fs.read('/no/such', 0, 1), { code: 'ENOENT', message: 'ENOENT: /no/such' });
  await assert.rejects(fs.read('/', 0, 1), { code: 'EISDIR' });
  await assert.rejects(fs.read('~/pipe', 0, 1), { code: 'EACCES' });
  await assert.rejects(fs.readdir(machine.append('file')), { code: 'ENOTDIR' });
  assert.deepEqual(await fs.prefetch('~/none', { maxDepth: 1 }), { entries: [], truncated: false, exists: false });
});

test('only folders that a listing has seen completely are answered from memory', async (t) => {
  const { machine, fs, shell } = remoteFs(t);
  for (const file of ['a/b/c/file', 'a/file', 'skip/file']) machine.append(file);
  const askedOfMachine = async (options: object) => {
    fs.invalidate();
    await fs.prefetch('~', { maxDepth: 2, includeDirectories: true, prunes: ['skip'], ...options });
    const asked: string[] = [];
    for (const folder of ['~', '~/a', '~/a/b', '~/skip']) {
      const before = shell.scripts.length;
      assert.equal(await fs.stat(`${folder}/none`), null);
      assert.notEqual((await fs.readdir(folder)).length, 0);
      if (shell.scripts.length > before) asked.push(folder);
    }
    return asked;
  };
  assert.deepEqual(await askedOfMachine({}), ['~/a/b', '~/skip']);
  for (const partial of [{ maxEntries: 2 }, { namePatterns: ['*.x'] }, { modifiedAfterMs: 0 }]) {
    assert.equal((await askedOfMachine(partial)).length, 4);
  }
  shell.scripts.length = 0;
  await fs.prefetchStats(Array.from({ length: 450 }, (_, i) => `/none/${i}`));
  assert.equal(await fs.stat('/none/449'), null);
  assert.equal(shell.scripts.length, 3);
});

function remoteFs(t: TestContext) {
  const machine = RemoteMachine.of(t);
  const shell = machine.shell();
  return { machine, shell, fs: new RemoteFs(shell, { home: () => machine.home }) };
}

function byName(entries: readonly FsDirEntry[]): Map<string, FsDirEntry> {
  return new Map(entries.map((entry) => [entry.name, entry]));
}
