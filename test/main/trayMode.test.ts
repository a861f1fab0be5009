import assert from 'node:assert/strict';
import { once } from 'node:events';
import { chmodSync, existsSync, readFileSync, renameSync, statSync, writeFileSync } from 'node:fs';
import { createServer, type Socket } from 'node:net';
import path from 'node:path';
import { test } from 'node:test';
import { SqliteStore } from '../../src/core/store/sqliteStore.js';
import { UNINSTALL_REQUEST, waitForOtherInstance } from '../../src/core/update/uninstall.js';
import { AUTOSTART_FLAG } from '../../src/main/commandLine.js';
import { blockingSleep } from '../../src/shared/base/blockingSleep.js';
import { dayKeyOf } from '../../src/shared/i18n/formatters.js';
import { SingleInstance } from '../../src/shell/common/singleInstance.js';
import { type Method, privateBus, standIn } from '../shell/linux/privateBus.js';
import { virtualDisplay } from '../shell/linux/virtualDisplay.js';
import { toolFolder } from '../support/standIn.js';
import { until } from '../support/until.js';
import { install } from './realProgram.js';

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

test('the keys for a note are registered at once where no window opens', async (t) => {
  const { log, start } = install(t);
  for (const flags of [[AUTOSTART_FLAG], []]) {
    const before = log().length;
    const { program, ended } = await start({}, flags);
    await until(() => log().slice(before).includes('note shortcut CommandOrControl+Alt+N'));
    program.kill('SIGTERM');
    await ended;
  }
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

test('the running program closes its database and quits when the uninstaller asks', async (t) => {
  const { file, log, start, endReason } = install(t);
  const { ended } = await start();
  const uninstaller = new SingleInstance(
    () => file(''),
    () => {},
  );
  t.after(() => uninstaller.close());
  const tryLock = () => uninstaller.tryLock(UNINSTALL_REQUEST) === 'locked';
  assert.equal(waitForOtherInstance({ tryLock, sleep: blockingSleep, now: Date.now, pollMs: 1 }).outcome, 'quit');
  assert.deepEqual(await ended, [0, null]);
  assert.equal(log().match(/second-instance/g)?.length, 1);
  assert.equal(endReason(), 'quit');
});

test('the first start goes on with the data of the predecessor, which become private', async (t) => {
  const { home, file, log, start } = install(t);
  const old = path.join(home, '.config', 'orvane-zemrik-dev');
  renameSync(file(''), old);
  chmodSync(old, 0o755);
  const { program, ended } = await start();
  program.kill('SIGTERM');
  await ended;
  assert.match(log(), /pendrel-migration uninstall=none data=moved[\s\S]* start config=loaded .*api=off/);
  assert.deepEqual([existsSync(old), statSync(file('')).mode & 0o777], [false, 0o700]);
});

test('a browser that does not listen is told as what it is, and does not outlive the program', async (t) => {
  const tools = toolFolder(t);
  const bus = await privateBus(t);
  const notices: unknown[] = [];
  const methods: Record<string, Method> = {
    GetCapabilities: ['', 'as', [], ['all']],
    Notify: ['susssasa{sv}i', 'u', [], ['id']],
  };
  const server = { GetCapabilities: () => [], Notify: (...message: unknown[]) => notices.push(message[4]) };
  const name = 'org.freedesktop.Notifications';
  await standIn(t, bus, name, [['/org/freedesktop/Notifications', { name, methods }, server]]);
  // Without a tray, a start by hand opens the window.
  await virtualDisplay(t);
  const desktop = { DISPLAY: process.env['DISPLAY'], DBUS_SESSION_BUS_ADDRESS: bus };
  const { file, start } = install(t);
  const browser = (first: string) => tools.write('browser', `${first}; exec /bin/sleep 100`);

  const refusing = browser('echo "DevTools remote debugging is disallowed by the system admin." >&2');
  const first = await start({ ...desktop, NOVLET_BROWSER: refusing }, []);
  assert.match(String(await until(() => notices[0])), /Richtlinie|policy/);
  first.program.kill('SIGTERM');
  await first.ended;

  const { program } = await start({ ...desktop, NOVLET_BROWSER: browser(`echo $$ > '${file('pid')}'`) }, []);
  const pid = await until(() => readFileSync(file('pid'), { encoding: 'utf8', flag: 'a+' }).trim());
  program.kill('SIGTERM');
  await until(() => !existsSync(`/proc/${pid}/exe`));
});
