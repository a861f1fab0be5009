import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import Database from 'better-sqlite3';
import type { ActiveWindowInfo } from '../../../src/core/providers/ports.js';
import { runActiveWindowSpike, runIdleSpike, runSpike, runSqliteSpike } from '../../../src/main/checks/spike.js';
import type { DesktopShell } from '../../../src/shell/contract.js';
import { setEnvironment } from '../../shell/linux/privateBus.js';
import { tempFolder } from '../../support/tempFolder.js';

test('the database probe starts from an empty table, and notices a second write that is lost', async (t) => {
  const folder = tempFolder(t);
  const tamper = (sql: string) => new Database(path.join(folder, 'spike.sqlite')).exec(sql).close();
  await runSqliteSpike(folder, '1');
  tamper("INSERT INTO signals VALUES ('left over', 'x', 0, NULL, NULL)");
  process.emitWarning('SQLite is new here', 'SomeWarning');
  const { ok, journalMode, rowCount, sqliteWarning } = await runSqliteSpike(folder, '1');
  assert.deepEqual([ok, journalMode, rowCount, sqliteWarning], [true, 'wal', 1, 'SomeWarning: SQLite is new here']);

  tamper('CREATE TRIGGER deaf BEFORE UPDATE ON signals BEGIN SELECT RAISE(IGNORE); END');
  const lost = await runSqliteSpike(folder, '1');
  assert.equal(lost.ok, false);
  assert.match(lost.error ?? '', /^unexpected upsert outcome: rowCount=1, row=\{.*"end_ms":null/);
});

test('a window needs an owner but no title, and the samples before a failure stay', async () => {
  const shell = { processId: 7, processName: 'sh', path: '/bin/sh', title: '' };
  const noOwner = 'at least one sample had no owner name or owner path';
  const cases: readonly [ActiveWindowInfo | null | Error, number, string | undefined][] = [
    [shell, 3, undefined],
    [{ ...shell, path: '' }, 3, noOwner],
    [null, 3, noOwner],
    [new RangeError('gone'), 1, 'RangeError: gone'],
  ];
  for (const [second, samples, error] of cases) {
    const answers = [shell, second, shell];
    const query = async () => {
      const answer = answers.shift() ?? null;
      if (answer instanceof Error) throw answer;
      return answer;
    };
    const part = await runActiveWindowSpike(async () => query, 0);
    assert.deepEqual([part.ok, part.samples.length, part.error], [error === undefined, samples, error]);
  }
});

test('an idle time that is unknown or no number fails', () => {
  for (const idleSeconds of [() => Number.NaN, () => assert.fail('no display')]) {
    assert.equal(runIdleSpike({ idleSeconds, idleState: () => 'unknown' }, 300).ok, false);
  }
});

test('each part fails alone', async (t) => {
  const file = path.join(tempFolder(t), 'file');
  writeFileSync(file, '');
  setEnvironment(t, { DISPLAY: undefined });
  const { ok, sqlite, activeWindow, idle } = await runSpike({
    app: { path: () => path.join(file, 'below') },
    power: { idleSeconds: () => 4, idleState: () => 'active' },
  } as unknown as DesktopShell);
  assert.deepEqual([ok, sqlite.ok, sqlite.dbPath], [false, false, undefined]);
  assert.deepEqual(activeWindow, { ok: false, samples: [], error: 'Error: there is no X display' });
  assert.deepEqual(idle, { ok: true, idleThresholdSec: 300, systemIdleTimeSec: 4, systemIdleState: 'active' });
});
