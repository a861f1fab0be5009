import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { SqliteStore } from '../../src/core/store/sqliteStore.js';
import { AUTOSTART_FLAG } from '../../src/main/commandLine.js';
import { dayKeyOf } from '../../src/shared/i18n/formatters.js';
import { virtualDisplay } from '../shell/linux/virtualDisplay.js';
import { tempFolder } from '../support/tempFolder.js';

const MAIN = fileURLToPath(new URL('../../src/main/main.js', import.meta.url));

/** The real program in a home of its own, without buses, a port or a window. */
function install(t: TestContext, home = tempFolder(t), dataFolder = 'orvane-novlet-dev') {
  const file = (name: string) => path.join(home, '.config', dataFolder, name);
  mkdirSync(file(''), { recursive: true, mode: 0o700 });
  writeFileSync(file('config.json'), JSON.stringify({ api: { enabled: false } }));
  const log = () => (existsSync(file('tracker.log')) ? readFileSync(file('tracker.log'), 'utf8') : '');
  const starts = () => log().split(' INFO  start ').length;
  const launch = (flags: readonly string[], environment = {}) => {
    const noBus = `unix:path=${home}/nobody`;
    const env = { HOME: home, DBUS_SESSION_BUS_ADDRESS: noBus, DBUS_SYSTEM_BUS_ADDRESS: noBus, ...environment };
    const program = spawn(process.execPath, [MAIN, ...flags], { env, stdio: 'ignore' });
    t.after(() => program.kill('SIGKILL'));
    return { program, ended: once(program, 'exit') };
  };
  const start = async (environment = {}, flags = [AUTOSTART_FLAG]) => {
    const before = starts();
    const run = launch(flags, environment);
    for (; starts() === before; await wait(20)) assert.equal(run.program.exitCode, null, log());
    return run;
  };
  const endReason = () => {
    const store = SqliteStore.open(file('signals.sqlite'));
    t.after(() => store.close());
    return store.latestOfType('computer.active')?.data['endReason'];
  };
  return { home, file, log, launch, start, endReason };
}

test('the end of the display is the end of the program', async (t) => {
  const { start, endReason } = install(t);
  const endDisplay = await virtualDisplay(t);
  const { ended } = await start({ DISPLAY: process.env['DISPLAY'] });
  endDisplay();
  assert.deepEqual(await ended, [0, null]);
  assert.equal(endReason(), 'shutdown');
});

test('under Wayland the end of the compositor is', async (t) => {
  const { home, start, endReason } = install(t);
  const compositor = createServer().listen(path.join(home, 'wayland-0'));
  t.after(() => compositor.close());
  const connected = once(compositor, 'connection');
  const { ended } = await start({ XDG_RUNTIME_DIR: home, WAYLAND_DISPLAY: 'wayland-0' });
  const [client] = (await connected) as [Socket];
  client.destroy();
  assert.deepEqual(await ended, [0, null]);
  assert.equal(endReason(), 'shutdown');
});

test('a start gets over a damaged lock, and tells of a run that never stopped', async (t) => {
  const { file, log, start } = install(t);
  writeFileSync(file('instance.lock'), 'what a damaged disk left here'.repeat(100));
  const told = [];
  for (const signal of ['SIGTERM', 'SIGKILL', 'SIGTERM'] as const) {
    const { program, ended } = await start();
    told.push(log().includes(' WARN  last-run '));
    program.kill(signal);
    await ended;
  }
  assert.deepEqual(told, [false, false, true]);
});

test('a flag of the demo never starts the real tracker', async (t) => {
  const { launch, log } = install(t);
  for (const flags of [['--demo-lang', 'en'], ['--demo-anchor=2026-03-02']]) {
    assert.deepEqual(await launch(flags).ended, [2, null]);
  }
  assert.equal(log(), '');
});

test('a demo runs beside the tracker, on days of its own that every start writes anew', async (t) => {
  const tracker = install(t);
  const { program } = await tracker.start();
  const demo = install(t, tracker.home, 'orvane-novlet-demo');
  const latestRows = [];
  for (const anchor of ['2025-03-12', '2024-03-13']) {
    const run = await demo.start({}, ['--demo', '--demo-anchor', anchor, '--profile', 'not one']);
    run.program.kill('SIGTERM');
    assert.deepEqual(await run.ended, [0, null]);
    const store = SqliteStore.open(demo.file('signals.sqlite'));
    latestRows.push(dayKeyOf(store.latestOfType('computer.active')?.beginMs ?? 0));
    store.close();
  }
  assert.deepEqual(latestRows, ['2025-03-14', '2024-03-15']);
  assert.ok(!existsSync(demo.file('backups')));
  assert.equal(program.exitCode, null);
  assert.doesNotMatch(tracker.log(), /second-instance/);

  assert.deepEqual(await demo.launch(['--demo', '--demo-dir', tracker.home]).ended, [1, null]);
  assert.match(demo.log(), /ERROR .*Invalid demo data/);
});
