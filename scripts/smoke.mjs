// `npm run smoke`: starts the program as a user would, on a display and a session bus of its own, starts it a second
// time, waits until it records and has opened its window, asks it to quit and reads what it left behind.
import assert from 'node:assert/strict';
import { spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { prepareToTest, ROOT } from './setup.mjs';

const START_LIMIT_MS = 120_000;
const QUIT_LIMIT_MS = 10_000;
const PROFILE = 'smoke';

await prepareToTest();
const { default: Database } = await import('better-sqlite3');

const home = mkdtempSync(path.join(os.tmpdir(), 'novlet-smoke-'));
const userData = path.join(home, 'config', `orvane-novlet-dev-${PROFILE}`);
const children = [];
process.on('exit', () => {
  for (const child of children) child.kill('SIGKILL');
  rmSync(home, { recursive: true, force: true });
});

/** Starts a service that prints one line with its address when it is ready. */
function startService(command, args) {
  const child = spawn(command, args, { stdio: ['ignore', 'pipe', 'ignore'] });
  children.push(child);
  return new Promise((resolve, reject) => {
    child.stdout.once('data', (line) => resolve(String(line).trim()));
    child.once('error', reject);
    child.once('exit', () => reject(new Error(`${command} ended at once`)));
  });
}

const display = await startService('Xvfb', ['-displayfd', '1', '-screen', '0', '1600x1000x24', '-nolisten', 'tcp']);
const bus = await startService('dbus-daemon', ['--session', '--nofork', '--print-address']);
const env = {
  ...process.env,
  HOME: home,
  XDG_CONFIG_HOME: path.join(home, 'config'),
  DISPLAY: `:${display}`,
  DBUS_SESSION_BUS_ADDRESS: bus,
};
delete env.WAYLAND_DISPLAY;

const start = ['scripts/start.mjs', '--profile', PROFILE];
const program = spawn(process.execPath, start, { cwd: ROOT, env, stdio: 'inherit' });
children.push(program);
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

program.kill('SIGTERM');
assert.equal(await Promise.race([ended, wait(QUIT_LIMIT_MS, 'still running')]), 0, 'exit code after a quit');
const log = readLog();
assert.match(log, / stopped exitCode=0\n$/);
assert.doesNotMatch(log, / ERROR /);
const [{ data }] = rowsOf('computer.active');
assert.equal(JSON.parse(data).endReason, 'quit');
process.stdout.write('The program started, recorded and quit cleanly.\n');
process.exit(0);
