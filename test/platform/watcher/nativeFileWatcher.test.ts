import assert from 'node:assert/strict';
import fs, { chmodSync, cpSync, mkdirSync, renameSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { FolderWatch, type TreeChange, type TreeListener } from '../../../src/platform/watcher/folderWatch.js';
import { NativeFileWatcher } from '../../../src/platform/watcher/nativeFileWatcher.js';
import { TreeWatch } from '../../../src/platform/watcher/treeWatch.js';
import { DEFAULT_FILE_EXCLUDE_GLOBS } from '../../../src/shared/config/remoteHosts.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import { tempFolder } from '../../support/tempFolder.js';

const NOW_MS = 1234.4;

/** Collects what a watcher reports; `until` writes a file and waits for its report, and with it for all before. */
function reports() {
  const events: TreeChange[] = [];
  const waiting = new Map<string, () => void>();
  return {
    listener(batch: readonly TreeChange[]) {
      events.push(...batch);
      for (const { path } of batch) waiting.get(path)?.();
    },
    async until(file: string) {
      const seen = new Promise<void>((resolve) => waiting.set(file, resolve));
      writeFileSync(file, 'last');
      await seen;
      return events.splice(0).filter((event) => event.path !== file);
    },
  };
}

function folderWith(t: TestContext, ...folders: string[]) {
  const root = tempFolder(t);
  for (const folder of folders) mkdirSync(path.join(root, folder), { recursive: true });
  return root;
}

test('changes anywhere below a root arrive, but never those of an excluded tree', async (t) => {
  const excluded = [
    'node_modules/lib/index.js',
    'a/bin/x',
    'a/b.tmp',
    '.git/HEAD',
    'sedAbC123',
    'notes.txt~',
    'gen/1.x',
  ];
  const reported = ['a/deep/file.ts', 'a/.hidden', 'binary', 'sedate', 'B.Tmp', 'gen/1.y'];
  const root = folderWith(t, 'node_modules/lib', 'a/bin', 'a/deep', '.git', 'gen');
  const watcher = new NativeFileWatcher(new FakeClock(NOW_MS));
  const { listener, until } = reports();
  const stop = await watcher.watch([root], [...DEFAULT_FILE_EXCLUDE_GLOBS, 'gen/[!2].{x,z}'], listener);
  t.after(stop);
  for (const file of [...excluded, ...reported]) writeFileSync(path.join(root, file), 'x');
  rmSync(path.join(root, 'a/bin'), { recursive: true });
  const all = await until(path.join(root, 'last'));
  // A batch may end between the making of a file and its first byte, which then comes as an update.
  const events = all.filter((event, at) => all.findIndex(({ path }) => path === event.path) === at);
  const expected = reported.map((file) => ({ path: path.join(root, file), kind: 'create', atMs: 1234, root }));
  const byPath = (a: { path: string }, b: { path: string }) => (a.path < b.path ? -1 : 1);
  assert.deepEqual(events.sort(byPath), expected.sort(byPath));
});

test('however a folder comes, all below it is watched under its present path', async (t) => {
  const outside = folderWith(t, 'old/a/b');
  const root = folderWith(t, 'first/a/b');
  for (const folder of [outside, root])
    writeFileSync(path.join(folder, folder === root ? 'first/a/b/f' : 'old/a/b/f'), '');
  const watcher = new NativeFileWatcher(new FakeClock(NOW_MS));
  const { listener, until } = reports();
  t.after(await watcher.watch([root], ['**/node_modules/**'], listener));
  const inRoot = (...names: string[]) => path.join(root, ...names);
  const ways: [folder: string, come: () => void][] = [
    ['made', () => mkdirSync(inRoot('made/a/b'), { recursive: true })],
    ['copied', () => cpSync(path.join(outside, 'old'), inRoot('copied'), { recursive: true })],
    ['moved', () => renameSync(path.join(outside, 'old'), inRoot('moved'))],
    ['renamed', () => renameSync(inRoot('first'), inRoot('renamed'))],
    ['back', () => renameSync(inRoot('renamed'), inRoot('back'))],
  ];
  for (const [folder, come] of ways) {
    come();
    await until(inRoot(`after-${folder}`));
    const changed = await until(inRoot(folder, 'a/b/f'));
    assert.deepEqual(changed, [], folder);
  }
});

test('without times of birth, a folder made again is watched, and what a changed or moved one holds is not new', async (t) => {
  const [root, outside] = [folderWith(t, 'again', 'changed'), folderWith(t, 'moved')];
  const inRoot = (...names: string[]) => path.join(root, ...names);
  writeFileSync(inRoot('changed/old'), '');
  writeFileSync(path.join(outside, 'moved/old'), '');
  // The next folder always gets the number of the deleted one.
  const { lstatSync } = fs;
  const numbers = { ino: 1, birthtimeMs: 0 };
  const lstat = t.mock.method(fs, 'lstatSync', (file: string) =>
    Object.assign(lstatSync(file), numbers, { ctimeMs: file.endsWith('old') ? 0 : Date.now() }),
  );
  syncBuiltinESMExports();
  const { listener, until } = reports();
  const tree = new TreeWatch(root, () => false, { changed: listener, incomplete: () => {} });
  t.after(() => {
    tree.close();
    lstat.mock.restore();
    syncBuiltinESMExports();
  });
  const told = async (name: string) =>
    (await until(inRoot(name))).map(({ kind, path: changed }) => `${kind} ${path.relative(root, changed)}`);

  rmSync(inRoot('again'), { recursive: true });
  mkdirSync(inRoot('again'));
  chmodSync(inRoot('changed'), 0o700);
  renameSync(path.join(outside, 'moved'), inRoot('moved'));
  mkdirSync(inRoot('copied'));
  writeFileSync(inRoot('copied/file'), '');
  const expected = ['update again', 'update changed', 'create moved', 'create copied', 'create copied/file'];
  assert.deepEqual(await told('first'), expected);
  for (const folder of ['again', 'changed']) writeFileSync(inRoot(folder, 'file'), '');
  assert.deepEqual(await told('second'), ['create again/file', 'create changed/file']);

  rmSync(root, { recursive: true });
  mkdirSync(root);
  await told('third');
  writeFileSync(inRoot('file'), '');
  assert.deepEqual(await told('fourth'), ['create file']);
});

test('a deleted file that is still written to is no change', async (t) => {
  const root = folderWith(t);
  const { listener, until } = reports();
  t.after(await new NativeFileWatcher(new FakeClock()).watch([root], [], listener));
  const file = path.join(root, 'file');
  const open = fs.openSync(file, 'w');
  t.after(() => fs.closeSync(open));
  rmSync(file);
  await until(path.join(root, 'deleted'));
  fs.writeSync(open, 'x');
  const changes = await until(path.join(root, 'written'));
  assert.ok(changes.every((change) => change.path !== file));
});

test('a watch that begins while the last one is still ending stays awake', async (t) => {
  const root = folderWith(t, ...Array.from({ length: 1500 }, (_, at) => `folder${at}`));
  const watcher = new NativeFileWatcher(new FakeClock());
  const stop = await watcher.watch([root], [], () => {});
  const stopped = stop();
  const { listener, until } = reports();
  t.after(await watcher.watch([root], [], listener));
  await stopped;
  assert.deepEqual(await until(path.join(root, 'last')), []);
});

test('a root that cannot be watched costs the others nothing', async (t) => {
  const [first, last] = [folderWith(t), folderWith(t)];
  const file = path.join(first, 'file');
  writeFileSync(file, '');
  const missing = path.join(first, 'gone');
  const watcher = new NativeFileWatcher(new FakeClock());
  const stop = await watcher.watch([first, missing, file, last], [], () => {});
  const reason = 'the folder does not exist';
  const skipped = [missing, file].map((root) => ({ root, reason }));
  assert.deepEqual(watcher.status(), { backend: 'inotify', watching: [first, last], skipped });
  const stopLast = await watcher.watch([last], [], () => {});
  await stop();
  await stop();
  assert.deepEqual(watcher.status().watching, [last], 'the end of an earlier watch says nothing about this one');
  await stopLast();
  assert.deepEqual(watcher.status().watching, []);
});

test('a listener that fails still hears the next change, and nothing after the end', async (t) => {
  const root = folderWith(t);
  const watcher = new NativeFileWatcher(new FakeClock());
  const { listener, until } = reports();
  const stop = await watcher.watch([root], [], (events) => {
    listener(events);
    throw new Error('the store is locked');
  });
  await until(path.join(root, 'one'));
  await until(path.join(root, 'two'));
  await stop();
  const other = reports();
  const stopOther = await watcher.watch([root], [], other.listener);
  await other.until(path.join(root, 'three'));
  await stopOther();
  assert.deepEqual(await Promise.race([until(path.join(root, 'four')), Promise.resolve('silent')]), 'silent');
});

test('a folder behind a link is watched, and its changes lie below the link', async (t) => {
  const folder = folderWith(t, 'real/sub');
  const link = path.join(folder, 'link');
  symlinkSync(path.join(folder, 'real'), link);
  const watcher = new NativeFileWatcher(new FakeClock());
  const { listener, until } = reports();
  t.after(await watcher.watch([link], [], listener));
  assert.deepEqual(watcher.status().watching, [link]);
  await until(path.join(link, 'sub', 'file'));
});

test('a folder that is gone is named as gone, and watched again when it is back', async (t) => {
  const root = path.join(folderWith(t, 'work/sub'), 'work');
  const watcher = new NativeFileWatcher(new FakeClock(), 5);
  const { listener, until } = reports();
  t.after(await watcher.watch([root], [], listener));
  rmSync(root, { recursive: true });
  while (watcher.status().skipped.length === 0) await wait(5);
  assert.deepEqual(watcher.status().watching, []);
  mkdirSync(path.join(root, 'sub'), { recursive: true });
  while (watcher.status().watching.length === 0) await wait(5);
  await until(path.join(root, 'sub', 'file'));

  // Between two looks, and likely under the same number. Nothing tells when it is watched again but a report.
  rmSync(root, { recursive: true });
  mkdirSync(root);
  const heard = until(path.join(root, 'again'));
  const writing = setInterval(() => writeFileSync(path.join(root, 'again'), ''), 20);
  await heard.finally(() => clearInterval(writing));
});

test('a drive that was slow once is no problem when it answers again', async (t) => {
  const subscribe = t.mock.fn(async () => ({ unsubscribe: async () => {} }));
  const folder = new FolderWatch(folderWith(t), subscribe, new FakeClock(), () => {});
  await folder.look();
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const slowLook = folder.look();
  t.mock.timers.runAll();
  await slowLook;
  assert.equal(folder.problem, 'the folder does not answer');
  await folder.look();
  assert.deepEqual([folder.problem, folder.isWatching, subscribe.mock.callCount()], [null, true, 1]);
});

test('a watch that failed or ended is begun anew, after ever longer breaks', async (t) => {
  let end: (problem: string) => void = () => {};
  let fails = true;
  const subscribe = t.mock.fn(async (_folder: string, { ended }: TreeListener) => {
    if (fails) throw new Error('too many folders');
    end = ended;
    return { unsubscribe: async () => {} };
  });
  const folder = new FolderWatch(folderWith(t), subscribe, new FakeClock(), () => {});
  const looksUntilTried = async () => {
    const tried = subscribe.mock.callCount();
    for (let looks = 1; looks <= 10; looks += 1) {
      await folder.look();
      if (subscribe.mock.callCount() > tried) return looks;
    }
    return 0;
  };
  const failing = async () => {
    fails = true;
    const breaks: number[] = [];
    for (const _ of [1, 2, 3, 4]) breaks.push(await looksUntilTried());
    assert.deepEqual(breaks, [1, 1, 2, 4]);
    assert.match(folder.problem ?? '', /too many folders/);
    fails = false;
    while (!folder.isWatching) await folder.look();
    assert.equal(folder.problem, null);
  };
  await failing();
  end('the thread ended');
  await failing();
});
