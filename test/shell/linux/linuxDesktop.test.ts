import assert from 'node:assert/strict';
import { EventEmitter, once } from 'node:events';
import { chmodSync, readFileSync, watch, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import dbus from 'dbus-native';
import type { PowerEvent } from '../../../src/shell/contract.js';
import { tempFolder } from '../../support/tempFolder.js';
import { desktopOn, type Method, privateBus, setEnvironment, standIn } from './privateBus.js';

test('without display and buses everything answers, and the log names each thing once', async (t) => {
  const { desktop, log } = await desktopOn(t, `unix:path=${tempFolder(t)}/nobody`);
  assert.throws(() => desktop.power.idleSeconds(), /does not tell/);
  assert.equal(desktop.power.idleState(300), 'unknown');
  assert.equal(desktop.screen.workAreas().length, 1);
  assert.equal(desktop.look.dark, false);
  assert.equal(desktop.secrets.available(), false);
  assert.throws(() => desktop.secrets.encrypt('key'));
  assert.throws(() => desktop.shortcuts.register('Control+Alt+N', () => {}));
  desktop.desktop.notify({ title: 'Title', body: 'Body' });
  desktop.tray.create({ png: [] }, () => {}).setMenu([{ label: 'Quit' }]);
  assert.deepEqual(log.map((line) => line.split(':')[0]).sort(), ['no X11 display', 'no session bus', 'no system bus']);
});

test('a notification reaches the server with its urgency and without markup of its own', async (t) => {
  const address = await privateBus(t);
  const server = new EventEmitter();
  const descriptor = {
    name: 'org.freedesktop.Notifications',
    methods: {
      GetCapabilities: ['', 'as', [], ['capabilities']] as Method,
      Notify: ['susssasa{sv}i', 'u', [], ['id']] as Method,
    },
  };
  const implementation = {
    GetCapabilities: () => ['body', 'body-markup'],
    Notify: (...message: unknown[]) => {
      server.emit('notice', message);
      return 1;
    },
  };
  await standIn(t, address, descriptor.name, [['/org/freedesktop/Notifications', descriptor, implementation]]);
  const { desktop } = await desktopOn(t, address);
  const shown = once(server, 'notice');
  desktop.desktop.notify({ title: 'a < b', body: '<b>1 & 2</b>', critical: true, silent: true });
  const [[program, , , title, body, , hints]] = await shown;
  assert.deepEqual([program, title, body], ['Orvane Novlet', 'a < b', '&lt;b&gt;1 &amp; 2&lt;/b&gt;']);
  assert.deepEqual(hints, { urgency: 2, 'suppress-sound': true });
});

test('the system sleeps only after everybody has heard of it; a stranger cannot announce it', async (t) => {
  const address = await privateBus(t);
  const manager = { name: 'org.freedesktop.login1.Manager', methods: {} };
  const { bus } = await standIn(t, address, 'org.freedesktop.login1', [['/org/freedesktop/login1', manager, {}]]);

  // Stands in for the tool that holds the lock until the pipe to it ends.
  const tools = tempFolder(t);
  const lock = path.join(tools, 'lock');
  writeFileSync(lock, '');
  writeFileSync(
    path.join(tools, 'systemd-inhibit'),
    `#!/bin/sh\necho held >> ${lock}\ncat\necho released >> ${lock}\n`,
  );
  chmodSync(path.join(tools, 'systemd-inhibit'), 0o755);
  setEnvironment(t, { PATH: `${tools}:${process.env['PATH']}` });
  const lockSays = async (text: string): Promise<void> => {
    const watcher = watch(lock);
    while (readFileSync(lock, 'utf8') !== text) await once(watcher, 'change');
    watcher.close();
  };

  const { desktop } = await desktopOn(t, address);
  await lockSays('held\n');
  const heard: string[] = [];
  const events = new EventEmitter();
  for (const event of ['suspend', 'resume', 'shutdown'] satisfies PowerEvent[]) {
    desktop.power.on(event, () => {
      heard.push(`${event}, ${readFileSync(lock, 'utf8').trim().split('\n').at(-1)}`);
      events.emit(event);
    });
  }

  const stranger = dbus.createClient({ busAddress: address });
  t.after(() => stranger.close());
  stranger.sendSignal('/org/freedesktop/login1', manager.name, 'PrepareForShutdown', 'b', [true]);
  await stranger.getId();

  const announce = async (member: string, begins: boolean, event: PowerEvent): Promise<void> => {
    const arrived = once(events, event);
    bus.sendSignal('/org/freedesktop/login1', manager.name, member, 'b', [begins]);
    await arrived;
  };
  await announce('PrepareForSleep', true, 'suspend');
  await lockSays('held\nreleased\n');
  await announce('PrepareForSleep', false, 'resume');
  await lockSays('held\nreleased\nheld\n');
  await announce('PrepareForShutdown', true, 'shutdown');
  assert.deepEqual(heard, ['suspend, held', 'resume, released', 'shutdown, held']);
});

test('dark colours follow the system until the program decides', async (t) => {
  const address = await privateBus(t);
  const settings = {
    name: 'org.freedesktop.portal.Settings',
    methods: { Read: ['ss', 'v', ['namespace', 'key'], ['value']] as Method },
  };
  const scheme = (value: number) => new dbus.Variant('v', new dbus.Variant('u', value));
  const { bus } = await standIn(t, address, 'org.freedesktop.portal.Desktop', [
    ['/org/freedesktop/portal/desktop', settings, { Read: () => scheme(1) }],
  ]);
  const { desktop } = await desktopOn(t, address);
  const next = () => new Promise<boolean>((resolve) => desktop.look.onDark(resolve));
  assert.equal(desktop.look.dark || (await next()), true);
  const heard = next();
  const change = ['org.freedesktop.appearance', 'color-scheme', new dbus.Variant('u', 2)];
  bus.sendSignal('/org/freedesktop/portal/desktop', settings.name, 'SettingChanged', 'ssv', change);
  assert.equal(await heard, false);
  desktop.look.theme = 'dark';
  assert.equal(desktop.look.dark, true);
});
