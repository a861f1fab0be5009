import assert from 'node:assert/strict';
import { appendFileSync, mkdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { LocalFs } from '../../../src/core/fs/localFs.js';
import { droppedKey } from '../../../src/core/store/kvKeys.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { LineTailer, type LineTailerOptions } from '../../../src/core/tail/lineTailer.js';
import { tempFolder } from '../../support/tempFolder.js';

/** Counts the reads, and can lose a file on the way. */
class WatchedFs extends LocalFs {
  reads = 0;
  missingFromRead = Number.POSITIVE_INFINITY;

  override read(...args: Parameters<LocalFs['read']>): Promise<Buffer> {
    this.reads += 1;
    if (this.reads >= this.missingFromRead) return Promise.reject(Object.assign(new Error('gone'), { code: 'ENOENT' }));
    return super.read(...args);
  }
}

function setUp(t: TestContext, content: string, chunkBytes?: number) {
  const file = path.join(tempFolder(t), 'log');
  writeFileSync(file, content);
  const store = new MemoryStore();
  const fs = new WatchedFs();
  const newTailer = (options: Partial<LineTailerOptions> = {}) =>
    new LineTailer({ store, fs, kvPrefix: droppedKey('tail.'), ...(chunkBytes && { chunkBytes }), ...options });
  const tailer = newTailer();
  const read = async (by = tailer) => {
    const lines: string[] = [];
    const { reset } = await by.readNewLines(file, (line) => lines.push(line));
    return reset ? ['reset', ...lines] : lines;
  };
  return { file, store, fs, tailer, newTailer, read };
}

test('complete lines are handed out once, an unfinished one when it ends', async (t) => {
  const { file, fs, tailer, newTailer } = setUp(t, 'a\nb\r\nc');
  const lines: string[] = [];
  const read = (by: LineTailer) => by.readNewLines(file, (line) => lines.push(line));
  assert.deepEqual(await read(tailer), { bytesRead: 6, lines: 2, reset: false });
  const { offset, size } = tailer.state(file) ?? {};
  assert.deepEqual([offset, size], [5, 6]);
  const { reads } = fs;
  assert.deepEqual(await read(newTailer()), { bytesRead: 0, lines: 0, reset: false });
  assert.equal(fs.reads, reads, 'an unchanged file is not opened');
  appendFileSync(file, '\n');
  assert.deepEqual(await read(newTailer()), { bytesRead: 2, lines: 1, reset: false });
  assert.deepEqual(lines, ['a', 'b', 'c']);
});

test('chunks cut neither lines nor characters', async (t) => {
  const lines = ['', '\r', 'short', 'a line of many chunks, with 🙂 and ü', 'two\r\r', 'end'];
  for (const chunkBytes of [1, 3, 7, 1000]) {
    const { read } = setUp(t, `${lines.join('\n')}\n`, chunkBytes);
    assert.deepEqual(await read(), ['short', 'a line of many chunks, with 🙂 and ü', 'two\r', 'end']);
  }
});

test('a file that is not the one it was is read from its start', async (t) => {
  const { file, read } = setUp(t, `${'x'.repeat(99)}\n`);
  await read();
  appendFileSync(file, `${'y'.repeat(199)}\n`);
  assert.deepEqual(await read(), ['y'.repeat(199)], 'the head is compared as far as it was known');
  writeFileSync(file, 'new\n');
  assert.deepEqual(await read(), ['reset', 'new']);
  writeFileSync(file, 'other\nline\n');
  assert.deepEqual(await read(), ['reset', 'other', 'line']);
  utimesSync(file, 1, 1);
  assert.deepEqual(await read(), []);
});

test('a file that may lose lines is read from its start once it did', async (t) => {
  const lines = Array.from({ length: 9 }, (_, index) => String(index).repeat(100));
  const { file, newTailer, read } = setUp(t, '');
  const write = (kept: readonly string[]) => writeFileSync(file, kept.map((line) => `${line}\n`).join(''));
  write(lines.slice(0, 5));
  await read();
  const tailer = newTailer({ mayLoseLines: true });
  write(lines.slice(0, 6));
  assert.deepEqual(await read(tailer), lines.slice(5, 6), 'a position from before this was looked at is good');
  const kept = lines.toSpliced(3, 1);
  write(kept);
  assert.deepEqual(await read(tailer), ['reset', ...kept]);
});

test('after a failure the same lines come again', async (t) => {
  const { file, tailer, read } = setUp(t, 'a\nb\n');
  const failing = tailer.readNewLines(file, (line) => {
    if (line === 'b') throw new Error('no');
  });
  await assert.rejects(failing, /^Error: no$/);
  assert.deepEqual(await read(), ['a', 'b']);
});

test('a file that vanishes on the way and comes back is read to its end', async (t) => {
  const { fs, read } = setUp(t, 'a\nb\nc\n', 2);
  // The first read is the head of the file.
  fs.missingFromRead = 3;
  assert.deepEqual(await read(), ['a']);
  fs.missingFromRead = Number.POSITIVE_INFINITY;
  assert.deepEqual(await read(), ['b', 'c']);
});

test('a held position counts only once its transaction is committed', async (t) => {
  const { file, store, tailer, read } = setUp(t, 'a\nb\n');
  const held = await tailer.readNewLines(file, () => {}, { hold: true });
  assert.equal(tailer.state(file), null);
  assert.throws(() =>
    store.transaction(() => {
      held.commit();
      throw new Error('no');
    }),
  );
  assert.deepEqual(await read(), ['a', 'b']);

  appendFileSync(file, 'c\n');
  const next = await tailer.readNewLines(file, () => {}, { hold: true });
  store.transaction(() => next.commit());
  assert.deepEqual(await read(), []);
  assert.equal(tailer.state(file)?.offset, 6);
});

test('a file marked as read hands out only what follows', async (t) => {
  const { file, tailer, read } = setUp(t, 'old\nhalf');
  assert.equal(await tailer.seedAtEnd(file), true);
  appendFileSync(file, ' a line\nnew\n');
  assert.deepEqual(await read(), [' a line', 'new']);
  tailer.forget(file);
  assert.deepEqual(await read(), ['old', 'half a line', 'new']);
  assert.equal(await tailer.seedAtEnd(path.dirname(file)), false);
  assert.equal(await tailer.seedAtEnd(`${file}-missing`), false);
});

test('only files that are gone for long lose their position', async (t) => {
  const { file, store, tailer } = setUp(t, '');
  const folder = path.dirname(file);
  const old = new Date(1000);
  for (const name of ['gone', 'gone lately', 'there', 'folder']) {
    writeFileSync(path.join(folder, name), 'line\n');
    if (name !== 'gone lately') utimesSync(path.join(folder, name), old, old);
    await tailer.seedAtEnd(path.join(folder, name));
    if (name !== 'there') rmSync(path.join(folder, name));
  }
  mkdirSync(path.join(folder, 'folder'));
  assert.deepEqual(await tailer.pruneMissing(2000), [path.join(folder, 'gone')]);
  assert.equal(store.kvKeys('tail.').length, 3);
});
