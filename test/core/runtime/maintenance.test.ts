import assert from 'node:assert/strict';
import { readdirSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import Database from 'better-sqlite3';
import { ensureSessionState } from '../../../src/core/agents/sessionState.js';
import { CLAUDE_SOURCE } from '../../../src/core/claude/claudeSource.js';
import { createScopedStore } from '../../../src/core/remote/scopedStore.js';
import { corruptDatabaseFile } from '../../../src/core/store/damage.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { note, signal } from '../../support/signals.js';
import { START_MS, TestMachine } from './machine.js';

const DAY_MS = 86_400_000;

test('every day brings one verified backup, the retention, and a check', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start({ backedUp: false, config: { retentionDays: 2 } });
  const backups = () => readdirSync(runtime.backupsPath);
  await machine.until(() => runtime.latestBackup() !== null);
  assert.deepEqual(backups(), ['signals-2026-07-06.sqlite']);

  runtime.store.upsert(signal({ id: 'old', beginMs: START_MS - 1.5 * DAY_MS }));
  runtime.store.upsert(signal({ id: 'new', beginMs: START_MS }));
  // A timer does not count the night, so the resume makes up for it.
  machine.power('suspend');
  machine.sleep(86_400);
  machine.power('resume');
  await machine.until(() => backups().length === 2);
  assert.equal(runtime.store.get('old'), null);
  assert.notEqual(runtime.store.get('new'), null);
});

test('the first resume of a day brings its backup, however short the night was', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  await machine.pass(1);
  runtime.store.upsert(signal({ id: 'expired', beginMs: START_MS - 200 * DAY_MS }));
  runtime.store.upsert(signal({ type: 'computer.active', beginMs: START_MS - 2 * DAY_MS }));
  const sleep = async (hours: number) => {
    machine.power('suspend');
    machine.sleep(hours * 3600);
    machine.power('resume');
    await machine.pass(1);
  };
  await sleep(13);
  assert.notEqual(runtime.store.get('expired'), null, 'still the same day');
  await sleep(2);
  assert.equal(runtime.store.get('expired'), null);
  await machine.until(() => runtime.latestBackup()?.dayKey === '2026-07-07');
});

test('the retention takes the sessions of other machines too, with their titles', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.create({ config: { retentionDays: 30 } });
  const host = createScopedStore(runtime.store, 'nas');
  for (const days of [40, 20]) {
    const state = { summary: 'Secret', messageTimes: [START_MS - days * DAY_MS] };
    host.kvSet(CLAUDE_SOURCE.sessionKvPrefix + days, { ...ensureSessionState(undefined, `${days}`, ''), ...state });
  }
  runtime.store.upsert(signal({ type: 'computer.active', beginMs: START_MS - 2 * DAY_MS }));
  const sessions = () => runtime.agentSessions(0, START_MS).map(({ id }) => id);
  assert.deepEqual(sessions(), ['40', '20']);
  runtime.start();
  await machine.until(() => sessions().length === 1);
  assert.deepEqual(host.kvKeys(CLAUDE_SOURCE.sessionKvPrefix), [`${CLAUDE_SOURCE.sessionKvPrefix}20`]);
});

test('a clock that leaps ahead deletes nothing for a day', async (t) => {
  const machine = new TestMachine(t);
  const first = await machine.start();
  first.store.upsert(signal({ id: 'of today', beginMs: START_MS }));
  await first.stop('quit');
  machine.sleep(200 * 86_400);
  const second = await machine.start({ backedUp: false });
  // The retention comes before the backup.
  await machine.until(
    () => second.latestBackup()?.atMs !== undefined && second.latestBackup()?.dayKey !== '2026-07-06',
  );
  assert.notEqual(second.store.get('of today'), null);

  machine.power('suspend');
  machine.sleep(86_400);
  machine.power('resume');
  await machine.until(() => second.store.get('of today') === null);
});

test('a machine that is used every other week loses its old rows too', async (t) => {
  const machine = new TestMachine(t);
  const kept: string[][] = [];
  for (let day = 0; day <= 70; day += 14) {
    const runtime = await machine.start({ config: { retentionDays: 30 } });
    runtime.store.upsert(signal({ id: `day ${day}`, beginMs: machine.clock.now() }));
    await machine.pass(1);
    kept.push(
      runtime.store.queryRange({ fromMs: 0, toMs: 2 * START_MS, types: ['window.active'] }).map(({ id }) => id),
    );
    // Without its own track: the uptime of the machine that runs the test would bridge the breaks.
    await runtime.stop('quit');
    const other = SqliteStore.open(runtime.databasePath);
    other.deleteRange(0, 2 * START_MS, ['computer.active']);
    other.close();
    machine.sleep(14 * 86_400);
  }
  assert.deepEqual(kept.at(-1), ['day 28', 'day 42', 'day 56', 'day 70']);
});

test('a log that cannot be written into the database is an error until it can', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  const checkpoint = t.mock.method(runtime.store as SqliteStore, 'tryCheckpoint', () => 'failed');
  const errors = () => runtime.status().errors.map(({ code }) => code);
  await machine.pass(300);
  assert.deepEqual(errors(), ['checkpoint_failed']);
  checkpoint.mock.restore();
  await machine.pass(300);
  assert.deepEqual(errors(), []);
});

test('a damaged database is rebuilt, and the status says so until the first checkpoint', async (t) => {
  setLanguage('en');
  t.after(() => setLanguage('de'));
  const machine = new TestMachine(t);
  const databasePath = path.join(machine.userDataPath, 'signals.sqlite');
  const store = SqliteStore.open(databasePath);
  store.upsertMany(Array.from({ length: 3000 }, (_, i) => signal({ beginMs: START_MS - i * 1000 })));
  store.saveNote(note({ text: 'mine' }));
  store.close();
  corruptDatabaseFile(databasePath);

  const runtime = await machine.start();
  const errors = () => runtime.status().errors.map(({ code }) => code);
  assert.equal(runtime.storeStartup.kind, 'recovered');
  assert.deepEqual(
    machine.problems.map(({ kind }) => kind),
    ['recovered'],
  );
  assert.match(machine.problems[0]?.body ?? '', /signals were rescued.*latest backup, from 2026-07-06, is in/);
  assert.deepEqual(
    runtime.store.notesBetween(0, START_MS).map(({ text }) => text),
    ['mine'],
  );
  await machine.pass(299);
  assert.deepEqual(errors(), ['database_recovered']);
  await machine.pass(1);
  assert.deepEqual(errors(), []);
});

test('a database that another program holds stays where it is, and nothing pretends to be saved', async (t) => {
  setLanguage('en');
  t.after(() => setLanguage('de'));
  const machine = new TestMachine(t);
  const databasePath = path.join(machine.userDataPath, 'signals.sqlite');
  const store = SqliteStore.open(databasePath);
  store.upsert(signal({ id: 'kept', beginMs: START_MS }));
  store.close();
  const other = new Database(databasePath);
  other.pragma('locking_mode = EXCLUSIVE');
  other.exec('BEGIN EXCLUSIVE');

  const runtime = await machine.start();
  await machine.pass(600);
  const { recording, errors } = runtime.status();
  assert.equal(recording, false);
  assert.deepEqual(
    errors.map(({ code }) => code),
    ['database_locked'],
  );
  assert.match(machine.problems[0]?.body ?? '', /cannot be used right now: .*locked.*Nothing is recorded/);
  assert.throws(() => runtime.store.saveNote(note()), /Nothing is recorded/);
  await assert.rejects(runtime.wipeAll(true), /Nothing is recorded/);
  runtime.pause(15);
  runtime.resume();
  await machine.pass(60);
  assert.equal(runtime.store.count(), 1, 'only the error itself');
  await runtime.stop('quit');

  other.exec('COMMIT');
  other.close();
  assert.notEqual((await machine.start()).store.get('kept'), null);
});
