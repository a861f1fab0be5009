import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { fileURLToPath } from 'node:url';
import Database from 'better-sqlite3';
import { WM } from '../../src/shell/windows/messages.js';
import { end, KEY, openProgram, openTrayMenu, press, send, steerMenu, windowOf } from '../shell/windows/user.js';
import { until } from '../support/until.js';

const MAIN = fileURLToPath(new URL('../../src/main/main.js', import.meta.url));

/** The whole program, with a data folder that goes with this Windows. It finds no browser. */
async function startProgram(t: TestContext) {
  const appData = mkdtempSync(path.join(os.tmpdir(), 'Jörg Müller '));
  const userData = path.join(appData, 'orvane-novlet-dev');
  mkdirSync(userData);
  const config = { windows: { pollSec: 1, minSegmentSec: 1 }, api: { enabled: false } };
  writeFileSync(path.join(userData, 'config.json'), JSON.stringify(config));
  const start = () => spawn(process.execPath, [MAIN], { env: { ...process.env, APPDATA: appData }, stdio: 'ignore' });
  const program = start();
  const exit = once(program, 'exit');
  t.after(() => end(program));
  const logFile = path.join(userData, 'tracker.log');
  const log = () => (existsSync(logFile) ? readFileSync(logFile, 'utf8') : '');
  await until(() => program.exitCode !== null || / INFO {2}start /.test(log()));
  assert.match(log(), / start config=loaded /);
  const rows = (type: string): Record<string, unknown>[] => {
    const db = new Database(path.join(userData, 'signals.sqlite'), { readonly: true });
    try {
      return db
        .prepare<[string], string>('SELECT data FROM signals WHERE type = ?')
        .pluck()
        .all(type)
        .map((data) => JSON.parse(data));
    } finally {
      db.close();
    }
  };
  return { start, exit, log, rows, userData, window: await windowOf(program.pid) };
}

test('it records the user and the window in front, hears shortcut, menu and a second start, and quits by the tray', async (t) => {
  const { start, exit, log, rows, userData, window } = await startProgram(t);
  await openProgram(t, 'Angebot.txt – Editor');
  const front = await until(() => {
    press(KEY.shift);
    return (
      rows('user.active').length > 0 &&
      rows('window.active').find(({ WindowTitle }) => WindowTitle === 'Angebot.txt – Editor')
    );
  });
  assert.equal(front['ProcessName'], 'node');

  press(KEY.control, KEY.alt, KEY.n);
  await until(() => / note-window .*no Chromium-family browser/.test(log()));
  assert.deepEqual(await once(start(), 'exit'), [0, null]);
  await until(() => / second-instance/.test(log()));

  await openTrayMenu(window);
  await steerMenu(window, KEY.up, KEY.return);
  assert.deepEqual(await exit, [0, null]);
  assert.match(log(), / stop reason=quit exitCode=0\n(.*\n)*.* stopped exitCode=0\n$/);
  assert.ok(!existsSync(path.join(userData, 'signals.sqlite-wal')), 'the database was closed');
  assert.deepEqual(
    rows('computer.active').map(({ endReason }) => endReason),
    ['quit'],
  );
});

test('sleep and lock are recorded, and the end of the session closes everything in order', async (t) => {
  const { exit, log, rows, window } = await startProgram(t);
  await send(window, WM.POWERBROADCAST, 4, 0);
  await send(window, WM.POWERBROADCAST, 0x12, 0);
  await send(window, WM.WTSSESSION_CHANGE, 7, 0);
  await until(() => rows('session.locked').length === 1);
  await send(window, WM.QUERYENDSESSION, 0, 0x8000_0000);
  assert.deepEqual(await exit, [0, null]);
  assert.match(log(), / session-end phase=query reasons=logoff\n.* stop reason=shutdown /);
  assert.match(log(), / stopped exitCode=0\n$/);
  assert.deepEqual(
    rows('computer.active').map(({ endReason }) => endReason),
    ['suspend', 'shutdown'],
  );
});
