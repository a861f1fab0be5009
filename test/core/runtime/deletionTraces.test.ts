import assert from 'node:assert/strict';
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import Database from 'better-sqlite3';
import { markHostRemoval } from '../../../src/core/remote/hostRemoval.js';
import { createScopedStore } from '../../../src/core/remote/scopedStore.js';
import type { TrackerRuntime } from '../../../src/core/runtime/trackerRuntime.js';
import { quarantineDirName } from '../../../src/core/store/recovery.js';
import type { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { DAY_MS, HOUR_MS } from '../../../src/shared/base/time.js';
import { note, signal } from '../../support/signals.js';
import { holdDatabase, START_MS, TestMachine } from './machine.js';

// What stands in the files of the data folder after a deletion, whatever a query says.

const SECRET = 'Takeover of Miller Ltd';
const SECRET_ROW = signal({ id: 'secret', beginMs: START_MS - HOUR_MS, data: { title: SECRET } });

test('while another program reads, a deletion says so and is finished afterwards', async (t) => {
  for (const isRestarted of [false, true]) {
    await t.test(isRestarted ? 'by the next runtime' : 'by this runtime', async (inner) => {
      const machine = new TestMachine(inner);
      let runtime = await machine.start();
      runtime.store.upsert(SECRET_ROW);
      const endReading = readAlong(inner, runtime);
      const { isStillInFile } = await machine.end(runtime.deleteRange(START_MS - DAY_MS, START_MS));
      assert.equal(isStillInFile, true);
      assert.notEqual(runtime.latestBackup(), null, 'the new backup does not wait');
      if (isRestarted) {
        await runtime.stop('quit');
        runtime = await machine.start({ backedUp: false });
      }
      await machine.pass(301);
      assert.deepEqual([filesWithSecret(machine), runtime.status().errors], [['signals.sqlite-wal'], []]);
      endReading();
      await machine.pass(5);
      assert.deepEqual([filesWithSecret(machine), runtime.store.kvKeys('tracker.deletion')], [[], []]);
    });
  }
});

test('a removed host goes from every copy that holds it, and the others stay', async (t) => {
  for (const isCutShort of [false, true]) {
    await t.test(isCutShort ? 'after a quit in between' : 'at once', async (inner) => {
      const machine = new TestMachine(inner);
      const first = await machine.start();
      const before = await keepCopies(machine, first, '2026-07-03');
      createScopedStore(first.store, 'nas').upsert(SECRET_ROW);
      await keepCopies(machine, first, '2026-07-06');
      const commit = signal({ id: 'mine', type: 'git.commit', beginMs: START_MS - HOUR_MS });
      first.store.upsert(commit);
      markHostRemoval(first.store, 'nas', true);
      await first.stop('quit');
      if (isCutShort) {
        const brief = await machine.create({ backedUp: false });
        brief.start();
        await brief.stop('quit');
        assert.equal(filesWithSecret(machine).length, 2);
      }

      const next = await machine.start({ backedUp: false });
      await machine.until(() => next.store.kvKeys('tracker.deletion').length === 0);
      await machine.until(() => next.latestBackup()?.dayKey === '2026-07-06');
      assert.deepEqual(filesWithSecret(machine), []);
      assert.deepEqual([before.map(existsSync), next.store.get('mine')], [[true, true], commit]);
    });
  }
});

test('a reader that comes after the removal of a host, as the check of the start does, is no warning', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.create();
  createScopedStore(runtime.store, 'nas').upsert(SECRET_ROW);
  markHostRemoval(runtime.store, 'nas', true);
  runtime.start();
  readAlong(t, runtime);
  const result = await machine.end(runtime.deleteRemovedHost('nas'));
  assert.deepEqual([result, filesWithSecret(machine)], [{ deleted: { rows: 1, keys: 0 }, isStillInFile: false }, []]);
});

test('the texts of sessions and a single note leave the database as soon as it takes writes, and cost no backup', async (t) => {
  const machine = new TestMachine(t);
  const first = await machine.start();
  first.store.upsert({ ...SECRET_ROW, type: 'agent.block' });
  await first.stop('quit');
  const release = holdDatabase(machine);
  const runtime = await machine.start({ config: { claude: { titles: 'workspaceOnly' } } });
  await machine.pass(6);
  assert.deepEqual(filesWithSecret(machine), ['signals.sqlite']);
  release();
  await machine.pass(5);
  assert.deepEqual([filesWithSecret(machine), runtime.status().errors], [[], []]);

  runtime.store.saveNote(note({ id: 'mine', text: SECRET }));
  assert.equal(runtime.deleteNote('mine'), true);
  assert.deepEqual(filesWithSecret(machine), []);
  await machine.pass(1);
  assert.equal(runtime.latestBackup()?.bytes, 0, 'the one that the test put there');
});

test('the last changed files of a host go with their time, and with everything a former host goes whole', async (t) => {
  const machine = new TestMachine(t);
  const hosts = [{ id: 'off', sshAlias: 'off', label: 'Off', enabled: false }];
  const runtime = await machine.start({ config: { remote: { hosts } } });
  const stored = { watermarks: { '/work': START_MS }, seen: { '/work/older': START_MS - 2 * DAY_MS } };
  for (const hostId of ['off', 'former']) {
    const seen = { ...stored.seen, [`/work/${SECRET}`]: START_MS - HOUR_MS };
    runtime.store.kvSet(`remote.${hostId}.files.state`, { ...stored, seen });
  }
  await machine.end(runtime.deleteRange(START_MS - DAY_MS, START_MS));
  assert.deepEqual([filesWithSecret(machine), runtime.store.kvGet('remote.off.files.state')], [[], stored]);

  await machine.end(runtime.wipeAll());
  assert.deepEqual([runtime.store.kvKeys('remote.off.files'), runtime.store.kvKeys('remote.former.')], [[], []]);
  assert.equal(runtime.store.kvGet('remote.off.remote.seedPending.files'), true);
});

test('after everything no unused page holds anything, also where it was once freed without care', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.create();
  const careless = new Database(runtime.databasePath);
  careless.pragma('secure_delete = OFF');
  careless.prepare("INSERT INTO kv VALUES ('long', ?)").run(SECRET.repeat(20_000));
  careless.exec('DELETE FROM kv');
  careless.close();
  runtime.start();
  await machine.end(runtime.wipeAll());
  assert.deepEqual(filesWithSecret(machine), []);
  assert.notEqual(runtime.latestBackup(), null);
});

/** The files of the data folder that hold the secret. */
function filesWithSecret({ userDataPath }: TestMachine): string[] {
  return readdirSync(userDataPath, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => path.join(entry.parentPath, entry.name))
    .filter((file) => readFileSync(file).includes(SECRET))
    .map((file) => path.relative(userDataPath, file));
}

/** Reads the database as another program does; answers the function that ends the reading, but not the connection. */
function readAlong(t: TestContext, { databasePath }: TrackerRuntime): () => void {
  const other = new Database(databasePath, { readonly: true });
  t.after(() => other.close());
  other.exec('BEGIN; SELECT COUNT(*) FROM signals');
  return () => other.exec('COMMIT');
}

/** Leaves a backup and a damaged database of that day, with what the store holds now. */
async function keepCopies(machine: TestMachine, runtime: TrackerRuntime, day: string): Promise<string[]> {
  const backup = path.join(runtime.backupsPath, `signals-${day}.sqlite`);
  const damaged = path.join(machine.userDataPath, quarantineDirName(Date.parse(day)), 'signals.sqlite');
  await machine.end((runtime.store as SqliteStore).backupTo(backup));
  mkdirSync(path.dirname(damaged));
  copyFileSync(backup, damaged);
  return [backup, damaged];
}
