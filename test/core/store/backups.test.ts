import assert from 'node:assert/strict';
import { copyFileSync, mkdirSync, readdirSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import {
  deleteBackupsFrom,
  listBackups,
  NewestBackupCache,
  newestBackup,
  pruneBackups,
  runBackup,
} from '../../../src/core/store/backups.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { signal } from '../../support/signals.js';
import { tempFolder } from '../../support/tempFolder.js';

const at = (day: number, hour = 12) => new Date(2026, 8, day, hour, 30).getTime();
const nameOf = (day: number) => `signals-2026-09-${String(day).padStart(2, '0')}.sqlite`;

function folderWith(directory: string, ...names: string[]): string {
  for (const name of names) writeFileSync(path.join(directory, name), name);
  return directory;
}

test('a verified copy becomes the backup of its local day and the oldest ones go', async (t) => {
  const days = [1, 2, 3, 4, 5, 6, 7, 8];
  const directory = folderWith(tempFolder(t), ...days.map(nameOf), `${nameOf(1)}.tmp`, `${nameOf(1)}.tmp-wal`);
  const store = SqliteStore.open(path.join(tempFolder(t), 'signals.sqlite'));
  t.after(() => store.close());
  store.upsert(signal());
  const result = await runBackup({ directory, nowMs: at(9, 0), copy: (target) => store.backupTo(target) });
  assert.equal(result.fileName, nameOf(9));
  assert.ok(result.bytes > 4096);
  assert.deepEqual(result.deleted, [nameOf(2), nameOf(1)]);
  assert.deepEqual(readdirSync(directory).sort(), [3, 4, 5, 6, 7, 8, 9].map(nameOf));
});

test('backups from days that have not come go first, and are not taken for the latest', async (t) => {
  const directory = folderWith(tempFolder(t), ...[8, 21, 22, 23, 24, 25, 26].map(nameOf));
  const copy = async (target: string) => writeFileSync(target, '');
  const { deleted } = await runBackup({ directory, nowMs: at(9), copy, verify: async () => ({ ok: true }) });
  assert.deepEqual(deleted, [nameOf(21)]);
  assert.equal(newestBackup(directory, at(9))?.fileName, nameOf(9));
});

test('a failed run keeps every backup, that of the day included', async (t) => {
  const directory = folderWith(tempFolder(t), ...[1, 2, 3, 4, 5, 6, 7, 8].map(nameOf));
  const run = (copy: (target: string) => Promise<unknown>) => runBackup({ directory, nowMs: at(8), copy });
  await assert.rejects(
    run(async (target) => writeFileSync(target, 'no database, but long enough to look like a file '.repeat(20))),
    /^Error: the copy is not readable: SqliteError: file is not a database$/,
  );
  await assert.rejects(
    run(async (target) => {
      writeFileSync(target, 'half');
      throw new Error('disk full');
    }),
    /^Error: disk full$/,
  );
  assert.equal(readdirSync(directory).length, 8);
  assert.equal(readFileSync(path.join(directory, nameOf(8)), 'utf8'), nameOf(8));
});

test('only files with the name of a real day are backups', (t) => {
  const directory = folderWith(
    tempFolder(t),
    nameOf(9),
    nameOf(20),
    'signals-2026-13-01.sqlite',
    'signals-2026-02-30.sqlite',
    'signals-2026-9-1.sqlite',
    `${nameOf(21)}.tmp`,
  );
  mkdirSync(path.join(directory, nameOf(22)));
  const backups = listBackups(directory);
  assert.deepEqual(
    backups.map((backup) => [backup.dayKey, backup.atMs]),
    [
      ['2026-09-20', new Date(2026, 8, 20).getTime()],
      ['2026-09-09', new Date(2026, 8, 9).getTime()],
    ],
  );
  assert.deepEqual(listBackups(path.join(directory, 'missing')), []);
  assert.deepEqual(pruneBackups(directory, at(30), -1), [nameOf(20), nameOf(9)]);
});

test('deleted data goes from every backup that can hold it, unpublished copies included', (t) => {
  const directory = folderWith(tempFolder(t), ...[18, 19, 20, 21].map(nameOf), `${nameOf(18)}.tmp`);
  assert.deepEqual(deleteBackupsFrom(directory, at(20)), [nameOf(21), nameOf(20)]);
  assert.deepEqual(readdirSync(directory).sort(), [nameOf(18), nameOf(19)]);
  assert.deepEqual(deleteBackupsFrom(directory, null), [nameOf(19), nameOf(18)]);
});

test('the newest backup is listed again only when the folder changed', (t) => {
  const directory = folderWith(tempFolder(t), nameOf(1));
  const cache = new NewestBackupCache();
  const newest = () => cache.get(directory, at(30))?.fileName;
  utimesSync(directory, 1, 1);
  assert.equal(newest(), nameOf(1));
  copyFileSync(path.join(directory, nameOf(1)), path.join(directory, nameOf(2)));
  utimesSync(directory, 1, 1);
  assert.equal(newest(), nameOf(1));
  utimesSync(directory, 2, 2);
  assert.equal(newest(), nameOf(2));
  assert.equal(cache.get(path.join(directory, 'missing'), at(30)), null);
});
