import assert from 'node:assert/strict';
import fs, { copyFileSync, existsSync, readdirSync, writeFileSync } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import Database from 'better-sqlite3';
// Loads every owner of a key, as the program does before it opens its database.
import '../../../src/core/runtime/trackerRuntime.js';
import { corruptDatabaseFile, corruptIndexEntryCount } from '../../../src/core/store/damage.js';
import { checkDatabase } from '../../../src/core/store/health.js';
import { finishRecovery, quarantine, quarantineDirName, recoverDatabase } from '../../../src/core/store/recovery.js';
import { salvageRows } from '../../../src/core/store/salvage.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import type { StoredSignal } from '../../../src/shared/model/signals.js';
import { note, signal } from '../../support/signals.js';
import { tempFolder } from '../../support/tempFolder.js';

const EVERYTHING = { fromMs: 0, toMs: Number.MAX_SAFE_INTEGER };
const clock = new FakeClock(Date.UTC(2026, 8, 21, 8, 33, 12));

function seededDatabase(
  t: TestContext,
  signals: readonly StoredSignal[],
  fill: (store: SqliteStore) => void = () => {},
) {
  const file = path.join(tempFolder(t), 'signals.sqlite');
  const store = SqliteStore.open(file);
  store.upsertMany(signals);
  fill(store);
  store.close();
  return file;
}

function reopen<T>(file: string, read: (store: SqliteStore) => T): T {
  const store = SqliteStore.open(file);
  try {
    return read(store);
  } finally {
    store.close();
  }
}

/** Enough rows for a few hundred pages. */
function manyRows(): StoredSignal[] {
  return Array.from({ length: 3000 }, (_, at) =>
    signal({ beginMs: 1000 + at, endMs: 2000 + at, data: { WindowTitle: 'title '.repeat(20), endReason: null } }),
  );
}

test('a damaged database is replaced by one with what could be read', (t) => {
  const file = seededDatabase(t, manyRows());
  corruptDatabaseFile(file);
  const health = checkDatabase(file);
  assert.ok(!health.ok && health.damaged, JSON.stringify(health));

  const report = recoverDatabase(file, clock);
  assert.ok(report.imported > 1000 && report.imported < 3000, `${report.imported} rows`);
  assert.equal(report.salvaged, report.imported);
  assert.deepEqual(report.byType, new Map([['window.active', report.imported]]));
  assert.equal(path.basename(report.quarantineDir), 'corrupt-2026-09-21T08-33-12-000Z');
  assert.ok(existsSync(path.join(report.quarantineDir, 'signals.sqlite')));
  assert.deepEqual(checkDatabase(file), { ok: true });
  assert.equal(reopen(file, (store) => store.queryRange(EVERYTHING)[0])?.data['endReason'], 'unclean');
  assert.deepEqual(readdirSync(path.dirname(file)).sort(), [path.basename(report.quarantineDir), 'signals.sqlite']);
});

test('an index that lost entries is found, rows written meanwhile are no damage', (t) => {
  const file = seededDatabase(t, manyRows());
  const store = SqliteStore.open(file);
  const prepare = Database.prototype.prepare;
  const writing = t.mock.method(Database.prototype, 'prepare', function (this: Database.Database, sql: string) {
    // A fast writer: one more row before each count.
    if (sql.startsWith('SELECT COUNT')) store.upsert(signal({ id: sql }));
    return prepare.call(this, sql);
  });
  const health = checkDatabase(file);
  writing.mock.restore();
  store.close();
  assert.deepEqual(health, { ok: true });

  corruptIndexEntryCount(file);
  const damaged = checkDatabase(file);
  assert.ok(!damaged.ok && damaged.damaged);
  assert.match(damaged.problems.join('\n'), /primary key index disagrees with the table: \d+ distinct id\(s\)/);
});

test('a file that cannot be used is not taken for a damaged one', (t) => {
  const file = seededDatabase(t, [signal()]);
  const holder = new Database(file);
  holder.pragma('locking_mode = EXCLUSIVE');
  holder.exec('BEGIN EXCLUSIVE');
  const locked = checkDatabase(file);
  holder.close();
  assert.ok(!locked.ok && !locked.damaged);
  assert.match(locked.problems.join(), /SqliteError: database is locked/);

  const folder = tempFolder(t);
  for (const [name, content] of [
    ['text', 'this is no database, only a text that is long enough'.repeat(20)],
    ['empty', ''],
  ] as const) {
    writeFileSync(path.join(folder, name), content);
    const health = checkDatabase(path.join(folder, name));
    assert.ok(!health.ok && health.damaged, name);
  }
  assert.deepEqual(checkDatabase(path.join(folder, 'missing')), { ok: true });
});

test('a crash is no damage: the log is replayed', (t) => {
  const store = SqliteStore.open(path.join(tempFolder(t), 'signals.sqlite'));
  t.after(() => store.close());
  store.upsert(signal());
  const crashed = path.join(tempFolder(t), 'signals.sqlite');
  copyFileSync(store.path, crashed);
  copyFileSync(`${store.path}-wal`, `${crashed}-wal`);
  assert.deepEqual(checkDatabase(crashed), { ok: true });
  assert.equal(salvageRows(crashed).rows.length, 1);
});

test('rows, notes, sessions and decisions of the user outlive a recovery, positions in files do not', (t) => {
  const kept = {
    'tracker.pause': { untilMs: null },
    'tracker.removedHost.nas': true,
    'tracker.deletions': [{ fromMs: 1, untilMs: 2 }],
    'git.deletedRanges': [[1, 2]],
    'remote.box.claude.deletedRanges': [[3, 4]],
    'remote.box.remote.deletedRanges': [[3, 4]],
    'remote.box.ssh.sinceMs': 5,
    'remote.box.remote.init.claude': { atMs: 5 },
    'remote.box.remote.seedPending.claude': true,
    'remote.box.git.dedupe.v1': {},
    'claude.session.a': { version: 3 },
  };
  const lost = { 'git.reflog./repo': { offset: 5 }, 'claude.tail./a': {}, 'remote.box.files.state': {} };
  const file = seededDatabase(
    t,
    [
      signal({ id: 'window' }),
      signal({ id: 'commit', type: 'git.commit' }),
      signal({ id: 'commit of a host', type: 'git.commit', source: 'box' }),
      signal({ id: 'block of a host', type: 'agent.block', source: 'box' }),
    ],
    (store) => {
      for (const [key, value] of Object.entries({ ...kept, ...lost })) store.kvSet(key, value);
      store.saveNote(note({ workspace: 'repo:x' }));
    },
  );
  const report = recoverDatabase(file, clock);
  assert.deepEqual([report.salvaged, report.imported], [4, 4]);
  reopen(file, (store) => {
    assert.deepEqual(store.kvKeys(), Object.keys(kept).sort());
    assert.deepEqual(store.kvGet('git.deletedRanges'), [[1, 2]]);
    assert.deepEqual(store.notesBetween(0, 5000), [note({ workspace: 'repo:x' })]);
  });
});

test('only what was a row comes back, and the longer of two rows with one id', (t) => {
  const file = path.join(tempFolder(t), 'signals.sqlite');
  const db = new Database(file);
  // The table of the first version, without the key that forbids two rows with one id.
  db.exec(`CREATE TABLE signals (id, type, begin_ms, end_ms, data);
    INSERT INTO signals VALUES ('twice', 'window.active', 10, 20, '{"n":1}'), ('twice', 'window.active', 10, 30, '{"n":2}'),
      ('twice', 'window.active', 10, 30, '{"n":3}'), ('point', 'git.commit', 5, NULL, NULL), ('list', 'window.active', 1, 2, '[]'),
      ('half', 'window.active', 1.5, 2, '{}'), ('unknown', 'other', 1, 2, '{}'), ('text', 'window.active', 1, 2, '{');`);
  db.close();
  const { rows, readErrors } = salvageRows(file);
  assert.deepEqual(rows, [
    signal({ id: 'point', type: 'git.commit', beginMs: 5 }),
    signal({ id: 'twice', beginMs: 10, endMs: 30, data: { n: 2 } }),
  ]);
  assert.equal(readErrors, 0);

  writeFileSync(file, '');
  assert.equal(salvageRows(file).readErrors, 16);
});

test('a recovery that fails leaves the damaged file in its place', (t) => {
  const file = seededDatabase(t, manyRows());
  corruptDatabaseFile(file);
  const before = fs.readFileSync(file);
  const full = t.mock.method(SqliteStore.prototype, 'upsertMany', () => {
    throw new Database.SqliteError('database or disk is full', 'SQLITE_FULL');
  });
  assert.throws(() => recoverDatabase(file, clock), /disk is full/);
  full.mock.restore();
  assert.equal(existsSync(`${file}.rebuilt`), false);
  assert.deepEqual(fs.readFileSync(file), before);
});

test('a recovery that a crash interrupted is finished at the next start', (t) => {
  const file = seededDatabase(t, [signal({ id: 'rescued' })]);
  const rebuilt = `${file}.rebuilt`;
  // Not yet moved aside: the recovery starts over.
  copyFileSync(file, rebuilt);
  finishRecovery(file, clock);
  assert.deepEqual(readdirSync(path.dirname(file)), ['signals.sqlite']);

  // Moved aside but for the log, which must not be replayed into the new file.
  fs.renameSync(file, rebuilt);
  writeFileSync(`${file}-wal`, 'log of the damaged database');
  finishRecovery(file, clock);
  assert.ok(reopen(file, (store) => store.get('rescued')));
  assert.ok(existsSync(path.join(path.dirname(file), quarantineDirName(clock.now()), 'signals.sqlite-wal')));
});

test('the damaged files move together or not at all', (t) => {
  const file = seededDatabase(t, []);
  writeFileSync(`${file}-wal`, '');
  const { renameSync } = fs;
  const rename = t.mock.method(fs, 'renameSync', (from: string, to: string) => {
    if (from.endsWith('-wal')) throw new Error('in use');
    renameSync(from, to);
  });
  syncBuiltinESMExports();
  assert.throws(() => quarantine(file, clock.now()), {
    name: 'DatabaseBusyError',
    message: /signals\.sqlite-wal could not be moved to .*: Error: in use\. Nothing was moved\./,
  });
  rename.mock.restore();
  syncBuiltinESMExports();
  assert.ok(existsSync(file));

  const folder = quarantine(file, clock.now());
  assert.equal(path.basename(folder), `${quarantineDirName(clock.now())}-2`);
  assert.deepEqual(readdirSync(folder).sort(), ['signals.sqlite', 'signals.sqlite-wal']);
});
