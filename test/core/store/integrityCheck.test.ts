import assert from 'node:assert/strict';
import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import type { DatabaseHealth } from '../../../src/core/store/health.js';
import { checkDatabaseOffThread, MissedVerdicts } from '../../../src/core/store/integrityCheck.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { tempFolder } from '../../support/tempFolder.js';

const INLINE: DatabaseHealth = { ok: false, problems: ['checked here'], damaged: true };

/** Runs the check with a worker of the given script. The check itself keeps nothing alive, so the test has to. */
async function checkWith(t: TestContext, script: string | null, timeoutMs = 60_000) {
  const folder = tempFolder(t);
  const dbPath = path.join(folder, 'signals.sqlite');
  SqliteStore.open(dbPath).close();
  const workerPath = path.join(folder, 'worker.cjs');
  if (script !== null) writeFileSync(workerPath, script);
  const logged: string[] = [];
  const alive = setInterval(() => {}, 1000);
  try {
    const health = await checkDatabaseOffThread(
      dbPath,
      {},
      {
        log: (level, event, message) => logged.push(`${level} ${event}: ${message}`),
        inline: () => INLINE,
        timeoutMs,
        ...(script !== null && { workerPath }),
      },
    );
    return { health, logged };
  } finally {
    clearInterval(alive);
  }
}

test('a check off the thread gives its verdict and logs nothing', async (t) => {
  assert.deepEqual(await checkWith(t, null), { health: { ok: true }, logged: [] });
});

test('a worker that fails in any way costs no verdict', async (t) => {
  const failures: [script: string, line: RegExp][] = [
    ['process.exit(3)', /^error db_check_worker_unavailable: .* could not be started: it exited with code 3; /],
    ['process.send({ ready: true }, () => process.exit(4))', /^error db_check_worker_died: .* exited with code 4; /],
    ["process.send({ ok: false, message: 'no' })", /^error db_check_failed: the database check worker failed: no; /],
  ];
  for (const [script, line] of failures) {
    const { health, logged } = await checkWith(t, script);
    assert.deepEqual(health, INLINE);
    assert.equal(logged.length, 1);
    assert.match(String(logged[0]), line);
    assert.match(String(logged[0]), /; the database is checked on the main thread$/);
  }
});

test('a check that does not come back in time gives no verdict', async (t) => {
  const { health, logged } = await checkWith(t, 'setInterval(() => {}, 1000)', 2.9);
  assert.equal(health, null);
  assert.deepEqual(logged, [
    'warn db_check_timeout: the database check was not back after 2 ms; it was stopped without a verdict',
  ]);
});

test('quitting does not wait for a check', (t) => {
  const folder = tempFolder(t);
  const check = new URL('../../../src/core/store/integrityCheck.js', import.meta.url);
  const worker = path.join(folder, 'worker.cjs');
  writeFileSync(worker, 'for (;;);');
  const script = `const { checkDatabaseOffThread } = await import(${JSON.stringify(check.href)});
    checkDatabaseOffThread('x', {}, { workerPath: ${JSON.stringify(worker)} });`;
  const program = spawnSync(process.execPath, ['--input-type=module', '-e', script], { timeout: 60_000 });
  assert.equal(program.status, 0, String(program.stderr));
});

test('three missing verdicts in a row are worth a report', () => {
  const missed = new MissedVerdicts();
  const reports = [null, null, null, null, INLINE, null].map((health) => missed.record(health));
  assert.deepEqual(reports, [false, false, true, true, false, false]);
  assert.equal(missed.count, 1);
});
