import assert from 'node:assert/strict';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import koffi from 'koffi';
import { trayIcon } from '../../../src/main/icons/iconFiles.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { OPEN_PROBLEMS } from '../../../src/shell/openProblems.js';
import { BROWSER_WINDOW_CLASS } from '../../../src/shell/windows/browserFrames.js';
import { commandLineOf } from '../../../src/shell/windows/commandLine.js';
import { APP_USER_MODEL, IID_IPropertyStore, WindowsIdentity } from '../../../src/shell/windows/identity.js';
import { WM } from '../../../src/shell/windows/messages.js';
import { secondsBetween } from '../../../src/shell/windows/power.js';
import { workAreaOf } from '../../../src/shell/windows/screen.js';
import { createWindowsDesktop } from '../../../src/shell/windows/windowsDesktop.js';
import { ComObject, guid, method } from '../../../src/win32/com.js';
import { library, shell32, user32 } from '../../../src/win32/library.js';
import { RegistryKey } from '../../../src/win32/registry.js';
import { GetForegroundWindow, titleOf, windowsIn } from '../../../src/win32/windowList.js';
import { tempFolder } from '../../support/tempFolder.js';
import { until } from '../../support/until.js';
import { isVisible, KEY, openProgram, openTrayMenu, PostMessageW, press, send, steerMenu, windowOf } from './user.js';

const GetWindowLongW = user32('int GetWindowLongW(void *window, int which)');
const WM_COMMAND = 0x111;
const WM_SETTEXT = 0xc;
const ID_OK = 1;
const ID_CANCEL = 2;

async function startDesktop(t: TestContext) {
  const log: string[] = [];
  const desktop = createWindowsDesktop((message) => log.push(message));
  desktop.paths.setIdentity('orvane-novlet-test');
  await desktop.start();
  assert.deepEqual(log, []);
  const window = await windowOf(process.pid);
  t.after(async () => {
    desktop.close();
    await until(() => !windowsIn(null).includes(window));
  });
  return { desktop, window, log };
}

/** Writes what our own code only reads: a number (4) or bytes (3). */
function setValue(key: string, name: string, kind: 3 | 4, bytes: number[]): void {
  const set = library('advapi32.dll')('int RegSetKeyValueW(intptr_t, str16, str16, uint32, void *, uint32)');
  const below = `Software\\Microsoft\\Windows\\CurrentVersion\\${key}`;
  assert.equal(set(-0x7fff_ffff, below, name, kind, Buffer.from(bytes), bytes.length), 0);
}

/** Only of an icon that it has does the task bar take a change. */
const hasIcon = (window: bigint) => askTaskBar(1, window);
const loseIcon = (window: bigint) => askTaskBar(2, window);

function askTaskBar(action: number, window: bigint): boolean {
  const data = Buffer.alloc(976);
  data.writeUInt32LE(data.length, 0);
  data.writeBigUInt64LE(window, 8);
  data.writeUInt32LE(1, 16);
  return shell32('int Shell_NotifyIconW(uint32, void *)')(action, data) !== 0;
}

test('the tray shows its menu, and a choice means what the user saw even after the menu was replaced', async (t) => {
  setLanguage('de');
  const { desktop, window } = await startDesktop(t);
  const heard: string[] = [];
  const icon = desktop.tray.create(trayIcon(tempFolder(t), 'win32'), () => heard.push('open'));
  icon.setTooltip('Orvane Novlet – '.repeat(20));
  icon.setMenu([
    { label: 'Fehler: R&D', enabled: false },
    { type: 'separator' },
    { label: 'Notiz…', checked: true, shownAccelerator: 'CommandOrControl+Alt+N', click: () => heard.push('note') },
    { type: 'submenu', label: 'Pause', items: [{ label: '15 min', click: () => heard.push('pause') }] },
  ]);
  assert.deepEqual(await openTrayMenu(window), ['Fehler: R&&D (off)', '-', 'Notiz…\tStrg+Alt+N (x)', 'Pause']);
  icon.setMenu([{ label: 'Beenden', click: () => heard.push('quit') }]);
  await steerMenu(window, KEY.up, KEY.right, KEY.return);
  PostMessageW(window, WM.TRAY, 0, WM.LBUTTONDBLCLK);
  await until(() => heard.length === 2);
  assert.deepEqual(heard.sort(), ['open', 'pause']);
  assert.ok(hasIcon(window));
  icon.destroy();
  await until(() => !hasIcon(window));
});

test('a notice waits for the icon, which comes back after a crash of the task bar and goes with an open menu', async (t) => {
  const { desktop, window } = await startDesktop(t);
  desktop.desktop.notify({ title: 'Datenbank repariert', body: 'Nichts ging verloren. '.repeat(30), critical: true });
  // Without an icon file, as in a folder that takes none.
  desktop.tray.create(trayIcon('', 'linux'), () => {}).setMenu([{ label: 'Beenden' }]);
  await until(() => windowsIn(null, 'tooltips_class32').some(isVisible));
  loseIcon(window);
  assert.ok(!hasIcon(window));
  await send(window, user32('uint32 RegisterWindowMessageW(str16)')('TaskbarCreated'), 0, 0);
  assert.ok(hasIcon(window));
  await openTrayMenu(window);
  desktop.close();
  assert.ok(!hasIcon(window));
});

test('a shortcut arrives from another program, and keys that are taken are refused', async (t) => {
  const { shortcuts } = (await startDesktop(t)).desktop;
  await openProgram(t, 'Brief');
  const heard: string[] = [];
  assert.ok(shortcuts.register('CommandOrControl+Alt+N', () => heard.push('n')));
  assert.ok(shortcuts.register('Control+Shift+F7', () => heard.push('f7')));
  assert.ok(shortcuts.register('Alt+,', () => heard.push('comma')));
  assert.ok(!shortcuts.register('Control+Alt+N', () => heard.push('second')));
  press(KEY.control, KEY.alt, KEY.n);
  press(KEY.control, KEY.shift, 0x76);
  await until(() => heard.length === 2);
  shortcuts.unregister('CommandOrControl+Alt+N');
  press(KEY.control, KEY.alt, KEY.n);
  press(KEY.alt, 0xbc);
  await until(() => heard.length === 3);
  assert.deepEqual(heard, ['n', 'f7', 'comma']);
});

test('the idle time counts from the last input, across the end of the ticks', async (t) => {
  const { power } = (await startDesktop(t)).desktop;
  await until(() => power.idleState(2) === 'idle');
  await until(() => {
    press(KEY.shift);
    return power.idleSeconds() === 0;
  });
  assert.equal(power.idleState(600), 'active');
  const days = (count: number) => count * 86_400_000;
  assert.deepEqual(
    [secondsBetween(2 ** 32 - 1000, 4000), secondsBetween(5000, 4000), secondsBetween(0, days(30))],
    [5, 0, days(30) / 1000],
  );
});

test('sleep and lock are told once each', async (t) => {
  const { desktop, window } = await startDesktop(t);
  const heard: string[] = [];
  for (const event of ['suspend', 'resume', 'lock', 'unlock'] as const)
    desktop.power.on(event, () => heard.push(event));
  for (const what of [4, 4, 0x12, 0x12, 7]) await send(window, WM.POWERBROADCAST, what, 0);
  await send(window, WM.WTSSESSION_CHANGE, 7, 0);
  await until(() => desktop.power.idleState(600) === 'locked');
  await send(window, WM.WTSSESSION_CHANGE, 8, 0);
  await until(() => desktop.power.idleState(600) !== 'locked');
  assert.deepEqual(heard, ['suspend', 'resume', 'lock', 'unlock']);
});

test('the end of the session is granted, and then held up until the program has closed', async (t) => {
  const { desktop, window } = await startDesktop(t);
  const heard: unknown[] = [];
  desktop.power.onSessionEnd((...end) => heard.push(end));
  assert.equal(await send(window, WM.QUERYENDSESSION, 0, 0x8000_0001), 1);
  await send(window, WM.ENDSESSION, 0, 0);
  const ended = send(window, WM.ENDSESSION, 1, 0).then(() => 'ended');
  await until(() => heard.length === 2);
  assert.deepEqual(heard, [
    ['query', ['close-app', 'logoff']],
    ['end', []],
  ]);
  assert.equal(await Promise.race([ended, wait(100, 'held')]), 'held');
  desktop.close();
  await ended;
});

test('colours follow the settings, and languages and displays are those of the system', async (t) => {
  const { desktop, window } = await startDesktop(t);
  const { look, screen } = desktop;
  const heard: boolean[] = [];
  look.onDark((dark) => heard.push(dark));
  for (const light of [0, 1]) {
    setValue('Themes\\Personalize', 'AppsUseLightTheme', 4, [light, 0, 0, 0]);
    await send(window, WM.SETTINGCHANGE, 0, 0);
    await until(() => heard.length === light + 1);
  }
  assert.deepEqual(heard, [true, false]);
  assert.deepEqual([look.languages(), look.regionalFormat()], [['en-US'], 'en-US']);
  user32('int SetCursorPos(int, int)')(321, 123);
  assert.deepEqual(screen.pointer(), { x: 321, y: 123 });
  assert.deepEqual(screen.workAreas(), [{ x: 0, y: 0, width: 1600, height: 1000 }]);
});

test('displays of different scales keep touching', () => {
  const monitor = (left: number, width: number, scale: number) => {
    const whole = { left, top: 0, right: left + width, bottom: 1200 };
    return { whole, work: { ...whole, bottom: 1140 }, scale };
  };
  const primary = monitor(0, 3000, 1.5);
  assert.deepEqual(
    [primary, monitor(3000, 1920, 1), monitor(-3840, 3840, 2)].map((each) => workAreaOf(each, primary)),
    [
      { x: 0, y: 0, width: 2000, height: 760 },
      { x: 2000, y: 0, width: 1920, height: 1140 },
      { x: -1920, y: 0, width: 1920, height: 570 },
    ],
  );
});

test('a text is encrypted and read back, and a changed one is refused', async (t) => {
  const { secrets } = (await startDesktop(t)).desktop;
  assert.ok(secrets.available());
  const bytes = Buffer.from(secrets.encrypt('sk-geheim-ü'));
  assert.ok(!bytes.includes('geheim'));
  assert.equal(secrets.decrypt(bytes), 'sk-geheim-ü');
  assert.throws(() => secrets.decrypt(bytes.fill(7, bytes.length - 8)), /^Error: decryption failed/);
});

test('the login item is on only for this copy, and not after the user switched it off in the settings', async (t) => {
  const { loginItem } = (await startDesktop(t)).desktop;
  const command = { executable: 'C:\\Program Files\\node.exe', args: ['C:\\Jörg\\main.js', '--autostart'] };
  const states = [loginItem.get(command)];
  loginItem.set(true, command);
  states.push(loginItem.get(command), loginItem.get({ ...command, args: [] }));
  setValue('Explorer\\StartupApproved\\Run', 'orvane-novlet-test', 3, [3, 0, 0, 0]);
  states.push(loginItem.get(command));
  for (const on of [true, false, false]) {
    loginItem.set(on, command);
    states.push(loginItem.get(command));
  }
  assert.deepEqual(states, [false, true, false, false, true, false, false]);
});

test('the system splits a command line into the words it was made of', () => {
  const args = ['a b', '', 'C:\\ends\\', 'say "hi"', 'a\\\\"b'];
  const count = [0];
  const split = shell32<bigint>('void *CommandLineToArgvW(str16, _Out_ int *)');
  const words = split(commandLineOf({ executable: 'C:\\a b\\node.exe', args }), count);
  assert.deepEqual(koffi.decode(words, 'str16', count[0] ?? 0), ['C:\\a b\\node.exe', ...args]);
});

test('an address goes to its program as one argument, outside our folder, and what cannot be opened says why', async (t) => {
  const { desktop } = (await startDesktop(t)).desktop;
  const folder = tempFolder(t);
  const [script, opened] = [path.join(folder, 'open.cjs'), path.join(folder, 'opened.json')];
  writeFileSync(
    script,
    `fs = require('fs'); fs.writeFileSync(${JSON.stringify(opened)}, JSON.stringify([process.cwd(), ...process.argv.slice(2)]))`,
  );
  await assert.rejects(desktop.openUrl('agent:x'), { message: OPEN_PROBLEMS.noProgram });
  new RegistryKey('agent', 'classes').setText('URL Protocol', '');
  new RegistryKey('agent\\shell\\open\\command', 'classes').setText('', `"${process.execPath}" "${script}" "%1"`);
  await desktop.openUrl('agent:x" --evil "y');
  const said = await until(() => existsSync(opened) && readFileSync(opened, 'utf8'));
  assert.deepEqual(JSON.parse(said), [os.homedir(), 'agent:x%22%20--evil%20%22y']);

  writeFileSync(path.join(folder, 'a.unknown'), '');
  const problems = await Promise.all(['a.unknown', 'gone'].map((name) => desktop.openPath(path.join(folder, name))));
  assert.deepEqual(problems, [OPEN_PROBLEMS.noProgram, OPEN_PROBLEMS.missing]);
});

test('the dialog for folders answers what was chosen, or nothing, while the program goes on', async (t) => {
  const { dialogs } = (await startDesktop(t)).desktop;
  const folder = path.join(tempFolder(t), 'Aufträge');
  mkdirSync(folder);
  const answers = [];
  for (const button of [ID_CANCEL, ID_OK]) {
    const title = `Ordner wählen ${button}`;
    const picked = dialogs.pickFolders(title, null);
    const dialog = await until(() => windowsIn(null).find((each) => isVisible(each) && titleOf(each) === title));
    const [field] = windowsIn(dialog, 'Edit');
    await user32('intptr_t SendMessageW(void *, uint32, uintptr_t, str16)').later(field, WM_SETTEXT, 0, folder);
    PostMessageW(dialog, WM_COMMAND, button, 0);
    answers.push(await picked);
  }
  assert.deepEqual(answers, [[], [folder]]);
});

test('a window of the browser is hidden when it comes, loses its frame, and is shown in front and on top', async (t) => {
  const { desktop } = await startDesktop(t);
  const ours = await openProgram(t, 'Orvane Novlet – Notiz', BROWSER_WINDOW_CLASS);
  const theUsers = await openProgram(t, 'Nachrichten', BROWSER_WINDOW_CLASS);
  const arrival = await (await desktop.connectWindows(() => {}))?.expect('', {
    frame: false,
    resizable: false,
    maximized: false,
  });
  const native = await arrival?.claim(ours.processId);
  assert.ok(native);
  assert.deepEqual([isVisible(ours.window), isVisible(theUsers.window)], [false, true]);
  assert.equal(GetWindowLongW(ours.window, -16) & 0xc5_0000, 0);

  const isOnTop = () => (GetWindowLongW(ours.window, -20) & 8) !== 0;
  await native.show({ focus: true, onTop: true });
  await native.followUser();
  assert.deepEqual([isVisible(ours.window), isOnTop(), GetForegroundWindow()], [true, true, ours.window]);
  await native.setOnTop(false);
  await native.hide();
  assert.deepEqual([isVisible(ours.window), isOnTop()], [false, false]);

  const moved = new Promise<void>((resolve) => native.onMoved(resolve));
  user32<void>('void NotifyWinEvent(uint32, void *, int, int)')(0xb, ours.window, 0, 0);
  await moved;
});

// Wine keeps no properties of windows, but it has the same kind of store in memory.
test('a run from the sources has a button of its own in the task bar', () => {
  const create = library('propsys.dll')('int PSCreateMemoryPropertyStore(void *, _Out_ void **)');
  using store = ComObject.from('a store', (out) => create(guid(IID_IPropertyStore), out));
  const identity = new WindowsIdentity(() => '');
  identity.setIdentity('orvane-novlet-demo', '.demo');
  identity.writeInto(store, 'C:\\data\\brand-mark.ico');
  const getValue = method('IPropertyStore.GetValue', 5, 'PROPERTYKEY *key, _Out_ TEXTVARIANT *value');
  const texts = [3, 4, 5].map((id) => {
    const value = { text: '' };
    store.call(getValue, { group: guid(APP_USER_MODEL), id }, value);
    return value.text;
  });
  assert.deepEqual(texts, [
    'C:\\data\\brand-mark.ico,0',
    'Orvane Novlet (Entwicklung)',
    'example.orvane.novlet.demo.dev',
  ]);
});
