import assert from 'node:assert/strict';
import { appendFileSync, existsSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { fileURLToPath } from 'node:url';
import { runInNewContext } from 'node:vm';
import { shJoin } from '../../../src/core/remote/scripts/quoting.js';
import type { Icon } from '../../../src/shell/contract.js';
import { createMacDesktop } from '../../../src/shell/mac/macDesktop.js';
import { SystemTools } from '../../../src/shell/mac/systemTools.js';
import { OPEN_PROBLEMS } from '../../../src/shell/openProblems.js';
import { toolFolder } from '../../support/standIn.js';
import { until } from '../../support/until.js';
import { setEnvironment } from '../linux/privateBus.js';

const STAND_IN = fileURLToPath(new URL('./standInHelper.js', import.meta.url));
const ICON: Icon = {
  template: true,
  png: [
    { scale: 1, bytes: Buffer.from('small') },
    { scale: 2, bytes: Buffer.from('sharp') },
  ],
};
const STATE = {
  event: 'state',
  idleSeconds: 0.2,
  screenLocked: false,
  onConsole: true,
  dark: false,
  pointer: { x: 100.4, y: 800 },
  screens: [
    { whole: { x: 0, y: 0, width: 1440, height: 900 }, work: { x: 0, y: 70, width: 1440, height: 805 } },
    { whole: { x: 0, y: 900, width: 1920, height: 1080 }, work: { x: 0, y: 900, width: 1920, height: 1055 } },
  ],
};

function mac(t: TestContext) {
  const log: string[] = [];
  // Before the folder is removed, in which the stand-in works.
  t.after(() => desktop.close());
  const tools = toolFolder(t);
  const desktop = createMacDesktop((message) => log.push(message), {
    tools: new SystemTools(`${tools.path}:/usr/bin:/bin`),
    helperFolder: tools.path,
  });
  desktop.paths.setIdentity('orvane-novlet');
  const file = (name: string) => path.join(tools.path, name);
  const read = (name: string) => (existsSync(file(name)) ? readFileSync(file(name), 'utf8') : '');
  return { desktop, tools, log, file, read };
}

async function macWithHelper(t: TestContext) {
  const machine = mac(t);
  const { desktop, tools, file, read } = machine;
  const say = (...events: unknown[]) =>
    appendFileSync(file('events'), events.map((event) => `${JSON.stringify(event)}\n`).join(''));
  const lastCommand = (name: string) =>
    read('commands')
      .split('\n')
      .slice(0, -1)
      .map((line) => JSON.parse(line))
      .findLast(({ command }) => command === name);
  tools.write('desktop-helper', `exec ${shJoin([process.execPath, STAND_IN, tools.path])}`);
  say(STATE);
  await desktop.start();
  await until(() => desktop.power.idleState(600) === 'active');
  return { ...machine, say, lastCommand };
}

test('presence, displays and colours are what the helper said last, and nonsense changes nothing', async (t) => {
  const { desktop, say, file } = await macWithHelper(t);
  const { power, screen, look } = desktop;
  assert.deepEqual(screen.pointer(), { x: 100, y: 100 });
  assert.deepEqual(screen.workAreas(), [
    { x: 0, y: 25, width: 1440, height: 805 },
    { x: 0, y: -1055, width: 1920, height: 1055 },
  ]);
  const heard: string[] = [];
  for (const event of ['suspend', 'resume', 'lock', 'unlock', 'shutdown'] as const) {
    power.on(event, () => heard.push(`${event} ${power.idleState(600)}`));
  }
  appendFileSync(file('events'), 'objc[7]: a class is implemented twice\n');
  say(
    null,
    { event: 'error' },
    { ...STATE, idleSeconds: 'long' },
    { ...STATE, screenLocked: true },
    { ...STATE, onConsole: false },
    { event: 'power', name: 'suspend' },
    { event: 'power', name: 'resume' },
    { ...STATE, idleSeconds: 700, dark: true, screens: [] },
    { event: 'power', name: 'shutdown' },
  );
  await until(() => heard.length === 5);
  assert.deepEqual(heard, ['lock locked', 'suspend locked', 'resume locked', 'unlock idle', 'shutdown idle']);
  assert.deepEqual([look.dark, screen.workAreas().length], [true, 2]);
});

test('menu and shortcuts reach the helper, come back as choices, and outlive its crash', async (t) => {
  const { desktop, say, lastCommand, read, file, log } = await macWithHelper(t);
  const heard: string[] = [];
  const icon = desktop.tray.create(ICON, () => {});
  icon.setTooltip('Orvane Novlet');
  icon.setMenu([
    { label: 'Notiz…', shownAccelerator: 'CommandOrControl+Alt+N', click: () => heard.push('note') },
    { type: 'separator' },
    { type: 'submenu', label: 'Pause', items: [{ label: '1 h', checked: true, click: () => heard.push('pause') }] },
  ]);
  desktop.shortcuts.register('CommandOrControl+Alt+N', () => heard.push('keys'));
  const plain = { enabled: true, checked: false, accelerator: '' };
  const tray = {
    command: 'tray',
    icon: btoa('sharp'),
    template: true,
    tooltip: 'Orvane Novlet',
    menu: [
      { ...plain, id: 1, label: 'Notiz…', accelerator: '⌘⌥N' },
      null,
      { ...plain, id: 2, label: 'Pause', entries: [{ ...plain, id: 3, label: '1 h', checked: true }] },
    ],
  };
  await until(() => lastCommand('shortcuts'));
  const crashed = read('pid');
  process.kill(Number(crashed), 'SIGKILL');
  await until(() => read('pid') !== crashed && lastCommand('shortcuts'));
  assert.deepEqual(lastCommand('tray'), tray);
  assert.deepEqual(lastCommand('shortcuts').shortcuts, [{ id: 1, keyCode: 45, modifiers: 0x900 }]);

  // The menu that is open is the one from before.
  icon.setMenu([{ label: 'Beenden', click: () => heard.push('quit') }]);
  say({ event: 'refused', id: 1, status: -9868 }, { event: 'menu', id: 3 }, { event: 'shortcut', id: 1 });
  await until(() => heard.length === 2);
  assert.deepEqual(heard, ['pause', 'keys']);
  assert.deepEqual(log, [
    'the helper for menu bar and shortcuts ended with SIGKILL',
    'CommandOrControl+Alt+N is not to be had (-9868)',
  ]);
  icon.destroy();
  await until(() => lastCommand('tray').icon === null);
  desktop.close();
  await until(() => !existsSync(`/proc/${readFileSync(file('pid'), 'utf8')}`));
});

test('keys have the codes of their places on the keyboard', async (t) => {
  const { desktop, lastCommand } = await macWithHelper(t);
  const codes = { A: 0, B: 11, '5': 23, '0': 29, P: 35, L: 37, '\\': 42, '.': 47, '`': 50, Space: 49, F12: 111 };
  const keys = Object.keys(codes);
  for (const key of keys) desktop.shortcuts.register(`Control+Shift+${key}`, () => {});
  assert.throws(() => desktop.shortcuts.register('Alt+F24', () => {}), /has no F24/);
  await until(() => lastCommand('shortcuts')?.shortcuts.length === keys.length);
  assert.deepEqual(
    lastCommand('shortcuts').shortcuts,
    Object.values(codes).map((keyCode, index) => ({ id: index + 1, keyCode, modifiers: 0x1200 })),
  );
});

test('a helper that falls silent is ended, and nobody claims to know of the lock meanwhile', async (t) => {
  t.mock.timers.enable({ apis: ['setInterval'] });
  const { desktop, log } = await macWithHelper(t);
  t.mock.timers.tick(9_000);
  assert.equal(await desktop.tray.isMissing(), false);
  t.mock.timers.tick(1_000);
  assert.deepEqual([log, desktop.power.idleState(600)], [['the helper for menu bar and shortcuts hung'], 'unknown']);
});

test('without the helper presence is still known, and the rest says that it is missing', async (t) => {
  const { desktop, tools, log } = mac(t);
  assert.throws(() => desktop.power.idleSeconds());
  tools.answer('ioreg', '  | "HIDIdleTime" = 900500000000\n');
  await desktop.start();
  assert.ok(desktop.power.idleSeconds() >= 900 && desktop.power.idleSeconds() < 990);
  assert.deepEqual([desktop.power.idleState(60), await desktop.tray.isMissing()], ['unknown', true]);
  assert.throws(() => desktop.shortcuts.register('Alt+N', () => {}), /not built/);
  assert.match(log.join(), /^desktop-helper was not built/);
});

test('texts reach the scripts of the system as data, and never its process list', async (t) => {
  const { desktop, tools, file, read } = mac(t);
  const hostile = '"); throw 1; // \\ „ü“\n\u2028';
  const osascript = (then: string) =>
    tools.write('osascript', `echo "$*" > '${file('args')}'; cat > '${file('script')}'; ${then}`);
  const calls = () => {
    const made: unknown[] = [];
    const note = (...args: unknown[]) => [made.push(args)];
    const app = { activate() {}, displayNotification: note, displayAlert: note, chooseFolder: note };
    runInNewContext(read('script'), { Application: { currentApplication: () => app } });
    assert.match(read('script'), /^[ -~\n]+$/);
    assert.equal(read('args'), '-l JavaScript -\n');
    return JSON.parse(JSON.stringify(made));
  };

  osascript(`touch '${file('done')}'`);
  desktop.desktop.notify({ title: 'Notiz', body: hostile, silent: true });
  await until(() => existsSync(file('done')));
  assert.deepEqual(calls(), [[hostile, { withTitle: 'Notiz' }]]);
  desktop.dialogs.errorBox('Orvane Novlet', hostile);
  assert.deepEqual(calls(), [['Orvane Novlet', { message: hostile, as: 'critical' }]]);

  osascript(`echo '["/Users/j/Aufträge"]'`);
  assert.deepEqual(await desktop.dialogs.pickFolders(hostile, null), ['/Users/j/Aufträge']);
  assert.deepEqual(calls(), [[{ withPrompt: hostile, multipleSelectionsAllowed: true }]]);
  osascript('echo "execution error: Error: User canceled. (-128)" >&2; exit 1');
  assert.deepEqual(await desktop.dialogs.pickFolders('', null), []);

  osascript('echo');
  await desktop.desktop.trash('/Applications/Orvane Novlet.app');
  osascript('echo "You have no permission."');
  await assert.rejects(desktop.desktop.trash('/Applications/Orvane Novlet.app'), {
    message: 'You have no permission.',
  });
});

test('what cannot be opened says why', async (t) => {
  const { desktop, tools } = mac(t);
  const { openUrl, openPath } = desktop.desktop;
  tools.answer('open', '');
  await openUrl('https://calendar.example/a b');
  assert.deepEqual([await openPath(tools.path), await openPath('-a')], ['', OPEN_PROBLEMS.missing]);
  assert.deepEqual(tools.calls('open'), ['https://calendar.example/a%20b', tools.path]);
  desktop.passOnLink?.('/Applications/Chromium.app/Contents/MacOS/Chromium', 'https://link.example/');
  assert.equal(
    await until(() => tools.calls('open')[2]),
    '-na /Applications/Chromium.app --args https://link.example/',
  );
  tools.write('open', 'echo "No application knows how to open URL $1" >&2; exit 1');
  await assert.rejects(openUrl('agent://x'), { message: OPEN_PROBLEMS.noProgram });
  tools.answer('open', '', 1);
  assert.equal(await openPath(tools.path), OPEN_PROBLEMS.failed);
});

test('the key is made once in the keychain, and never while that is locked', async (t) => {
  const { desktop, tools, file, read } = mac(t);
  tools.write(
    'security',
    `cd '${tools.path}'; echo "$*" >> asked; [ -e locked ] && exit 128
    if [ "$1" = -i ]; then sed 's/.* -w //' > key; else cat key || exit 44; fi`,
  );
  writeFileSync(file('locked'), '');
  await until(() => !desktop.secrets.available() && read('asked').split('\n').length > 2);
  assert.doesNotMatch(read('asked'), /^-i/m);
  rmSync(file('locked'));
  await until(() => desktop.secrets.available());
  assert.ok(!read('asked').includes(read('key').trim()));

  const later = createMacDesktop(() => {}, { tools: new SystemTools(`${tools.path}:/usr/bin:/bin`) });
  await until(() => later.secrets.available());
  assert.equal(later.secrets.decrypt(desktop.secrets.encrypt('sk-geheim')), 'sk-geheim');
});

test('languages and formats are those of the system settings', (t) => {
  for (const [locale, format] of [
    ['de_AT', 'de-AT'],
    ['en_US@rg=dezzzz', 'en-DE'],
    ['zh-Hans_CN@calendar=gregorian', 'zh-Hans-CN'],
    ['', undefined],
  ]) {
    const { desktop, tools } = mac(t);
    tools.write('defaults', `[ "$3" = AppleLocale ] && echo '${locale}' || printf '(\\n    "de-AT",\\n    en\\n)\\n'`);
    assert.deepEqual([desktop.look.languages(), desktop.look.regionalFormat()], [['de-AT', 'en'], format]);
  }
});

test('the login item is on only for this copy', (t) => {
  const { desktop, tools, read } = mac(t);
  const { loginItem } = desktop;
  setEnvironment(t, { HOME: tools.path });
  const command = { executable: '/Applications/R&D <1>/node', args: ['main.js', '--autostart'] };
  loginItem.set(true, command);
  assert.match(
    read('Library/LaunchAgents/example.orvane.novlet.plist'),
    /R&amp;D &lt;1&gt;\/node<\/string><string>main/,
  );
  assert.deepEqual([loginItem.get(command), loginItem.get({ ...command, args: [] })], [true, false]);
  loginItem.set(false, command);
  assert.equal(loginItem.get(command), false);
});
