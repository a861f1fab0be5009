import assert from 'node:assert/strict';
import { existsSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import Database from 'better-sqlite3';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { note, signal } from '../../support/signals.js';
import { tempFolder } from '../../support/tempFolder.js';

const EVERYTHING = { fromMs: 0, toMs: Number.MAX_SAFE_INTEGER };

/** A database that an older version of the program left behind. */
function oldDatabase(t: TestContext, version: number, sql: string): string {
  const file = path.join(tempFolder(t), "it's.sqlite");
  const db = new Database(file);
  db.exec(`CREATE TABLE signals (id TEXT PRIMARY KEY, type TEXT NOT NULL, begin_ms INTEGER NOT NULL, end_ms INTEGER,
    data TEXT NOT NULL); INSERT INTO signals VALUES ('old', 'window.active', 1, 2, '{}'); ${sql}`);
  db.pragma(`user_version = ${version}`);
  db.close();
  return file;
}

function openFile(t: TestContext, file = path.join(tempFolder(t), 'signals.sqlite')): SqliteStore {
  const store = SqliteStore.open(file);
  t.after(() => store.close());
  return store;
}

test('a file is written through a log, each commit waits for the disk', (t) => {
  const store = openFile(t);
  assert.equal(store.journalMode, 'wal');
  assert.equal(store.schemaVersion, 4);
  assert.deepEqual(store.durability, { synchronous: 2, walAutocheckpointPages: 200 });
  store.upsert(signal());
  assert.equal(store.checkpoint(), true);
  assert.equal(readFileSync(`${store.path}-wal`).length, 0);
});

test('databases of older versions keep their rows and gain what is missing', (t) => {
  const notesWithoutMark = `CREATE TABLE notes (id TEXT PRIMARY KEY, time_ms INTEGER NOT NULL, end_ms INTEGER,
    text TEXT NOT NULL, workspace TEXT, created_ms INTEGER NOT NULL, updated_ms INTEGER NOT NULL);
    INSERT INTO notes VALUES ('old', 1000, NULL, 'text', NULL, 1000, 1000);`;
  for (const [version, sql] of [
    [0, ''],
    [1, ''],
    [3, notesWithoutMark],
  ] as const) {
    const store = openFile(t, oldDatabase(t, version, sql));
    assert.equal(store.schemaVersion, 4);
    assert.deepEqual(store.queryRange(EVERYTHING), [signal({ id: 'old', beginMs: 1, endMs: 2 })]);
    assert.deepEqual(store.notesBetween(0, 5000), sql ? [note({ id: 'old' })] : []);
    store.upsert(signal({ source: 'box' }));
    store.saveNote(note({ id: 'new' }));
  }
});

test('a database of a newer version is refused and stays byte for byte the same', (t) => {
  const file = oldDatabase(t, 5, '');
  const before = readFileSync(file);
  assert.throws(
    () => SqliteStore.open(file),
    /^Error: database schema version 5 is newer than the supported version 4$/,
  );
  assert.deepEqual(readFileSync(file), before);
});

test('a migration that fails leaves the file as it was', (t) => {
  const file = oldDatabase(t, 1, 'CREATE VIEW notes AS SELECT 1');
  assert.throws(() => SqliteStore.open(file));
  const db = new Database(file, { readonly: true });
  t.after(() => db.close());
  assert.equal(db.pragma('user_version', { simple: true }), 1);
  assert.deepEqual(db.prepare('SELECT name FROM sqlite_master WHERE name IN (?, ?)').all('kv', 'ix_signals_begin'), []);
});

test('a range is read through the indexes, long intervals through their own', (t) => {
  const store = openFile(t);
  const prepare = t.mock.method(Database.prototype, 'prepare');
  store.queryRange({ fromMs: 0, toMs: 1 });
  store.queryRange({ fromMs: 0, toMs: 1, types: ['window.active', 'git.commit'], source: 'local' });
  const statements = prepare.mock.calls.map((call) => String(call.arguments[0]));
  prepare.mock.restore();
  assert.equal(statements.length, 2);
  const db = new Database(store.path);
  t.after(() => db.close());
  for (const sql of statements) {
    const plan = db.prepare<[], { detail: string }>(`EXPLAIN QUERY PLAN ${sql.replaceAll('?', '0')}`).all();
    const steps = plan.map((step) => step.detail).join('\n');
    assert.match(steps, /USING INDEX ix_signals_long \(end_ms>\?\)/);
    assert.match(steps, /USING INDEX ix_signals_(type_)?begin/);
    assert.doesNotMatch(steps, /SCAN signals/);
  }
});

test('a row whose data is no JSON is named, null reads as no fields', (t) => {
  const store = openFile(t);
  store.upsertMany([signal({ id: 'null' }), signal({ id: 'broken' })]);
  const db = new Database(store.path);
  db.exec(`UPDATE signals SET data = CASE id WHEN 'null' THEN 'null' ELSE '{' END`);
  db.close();
  assert.deepEqual(store.get('null')?.data, {});
  assert.throws(() => store.get('broken'), /^Error: stored signal broken has unreadable data JSON: /);
});

test('the retention in batches lets others write in between and judges their rows the same', async (t) => {
  const store = openFile(t);
  const changes: string[] = [];
  store.upsertMany([1, 2, 3, 4, 5].map((beginMs) => signal({ beginMs })));
  store.upsert(signal({ id: 'inverted', beginMs: 2000, endMs: 5 }));
  store.onSignalsChanged((change) => changes.push(change.kind));
  let pauses = 0;
  const pause = async () => {
    pauses += 1;
    if (pauses === 2) store.upsertMany([signal({ beginMs: 6 }), signal({ beginMs: 1000 })]);
  };
  assert.equal(await store.pruneBeforeInBatches(1000, { batchRows: 2, pause }), 7);
  assert.equal(pauses, 3);
  assert.deepEqual(changes, ['before', 'before', 'rows', 'before', 'before']);
  assert.equal(store.count(), 1);

  store.upsertMany([1, 2, 3].map((beginMs) => signal({ beginMs })));
  const closing = store.pruneBeforeInBatches(1000, { batchRows: 2, pause: async () => store.close() });
  await assert.rejects(closing, /the store is closed/);
});

test('many ids are deleted in several statements', (t) => {
  const store = openFile(t);
  const rows = Array.from({ length: 1001 }, (_, beginMs) => signal({ beginMs }));
  store.upsertMany(rows);
  assert.equal(store.deleteIds(rows.map((row) => row.id)), 1001);
  assert.equal(store.writeCount, 1001);
  assert.equal(store.generation, 4);
});

test('a backup is complete, and closing the store during one only fails the backup', async (t) => {
  const folder = tempFolder(t);
  const store = openFile(t);
  store.upsertMany(Array.from({ length: 5000 }, (_, beginMs) => signal({ beginMs, data: { text: 'x'.repeat(200) } })));
  const copy = path.join(folder, "it's a copy.sqlite");
  const copying = store.backupTo(copy);
  store.upsert(signal({ id: 'meanwhile' }));
  await copying;
  assert.equal(openFile(t, copy).count(), 5001);

  const late = store.backupTo(path.join(folder, 'late.sqlite'));
  setImmediate(() => store.close());
  await assert.rejects(late);
  assert.equal(existsSync(path.join(folder, 'late.sqlite')), false);
});

test('a closed store refuses to work and answers what needs no database', async (t) => {
  const store = openFile(t);
  store.close();
  store.close();
  for (const use of [
    () => store.upsert(signal()),
    () => store.kvGet('key'),
    () => store.saveNote(note()),
    () => store.transaction(() => {}),
  ]) {
    assert.throws(use, /^Error: the store is closed$/);
  }
  await assert.rejects(store.backupTo('copy'), /the store is closed/);
  assert.equal(store.checkpoint(), false);
  assert.deepEqual(store.queryRange({ ...EVERYTHING, limit: 0 }), []);
  assert.equal(store.deleteIds([]), 0);
});
