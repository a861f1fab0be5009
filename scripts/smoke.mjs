// `npm run smoke`: starts the program as a user would, on a display and a session bus of its own, starts it a second
// time, waits until it records and has opened its window, asks it to quit and reads what it left behind.
import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { privateSession } from './privateSession.mjs';
import { prepareToTest, ROOT } from './setup.mjs';

const START_LIMIT_MS = 120_000;
const QUIT_LIMIT_MS = 10_000;
const PROFILE = 'smoke';

await prepareToTest();
const { default: Database } = await import('better-sqlite3');

const { home, env, own } = await privateSession('smoke');
const userData = path.join(home, 'config', `orvane-novlet-dev-${PROFILE}`);

const start = ['scripts/start.mjs', '--profile', PROFILE];
const program = own(spawn(process.execPath, start, { cwd: ROOT, env, stdio: 'inherit' }));
const ended = new Promise((resolve) => program.once('exit', (code, signal) => resolve(signal ?? code)));

function readLog() {
  try {
    return readFileSync(path.join(userData, 'tracker.log'), 'utf8');
  } catch {
    return '';
  }
}

function rowsOf(type) {
  const db = new Database(path.join(userData, 'signals.sqlite'), { readonly: true });
  try {
    return db.prepare('SELECT data FROM signals WHERE type = ?').all(type);
  } finally {
    db.close();
  }
}

async function until(what, check) {
  const deadline = Date.now() + START_LIMIT_MS;
  while (!check()) {
    assert.equal(program.exitCode, null, `the program ended before ${what}`);
    assert.ok(Date.now() < deadline, `${what}: not within ${START_LIMIT_MS / 1000} s`);
    await wait(100);
  }
}

await until('it launched', () => / INFO {2}launch /.test(readLog()));
// Whoever cannot wait starts it again, and gets the window as soon as there is one.
const second = spawnSync(process.execPath, start, { cwd: ROOT, env, stdio: 'inherit', timeout: 20_000 });
assert.equal(second.status, 0, 'a second start hands over and ends');
await until('it told of its start', () => / INFO {2}start /.test(readLog()));
await until('it recorded', () => rowsOf('computer.active').length === 1);
await until('it heard of the second start', () => / INFO {2}second-instance/.test(readLog()));
await until('it opened its window', () => existsSync(path.join(userData, 'browser')));
// An update replaces the build underneath it.
rmSync(path.join(ROOT, 'dist', '.built'));
const updated = spawnSync(process.execPath, start, { cwd: ROOT, env, encoding: 'utf8', timeout: 60_000 });
assert.match(updated.stderr, /^Built the program\.\nAn earlier build is still running/m);

program.kill('SIGTERM');
assert.equal(await Promise.race([ended, wait(QUIT_LIMIT_MS, 'still running')]), 0, 'exit code after a quit');
const log = readLog();
assert.match(log, / stopped exitCode=0\n$/);
assert.doesNotMatch(log, / ERROR /);
const [{ data }] = rowsOf('computer.active');
assert.equal(JSON.parse(data).endReason, 'quit');
process.stdout.write('The program started, recorded and quit cleanly.\n');
process.exit(0);
