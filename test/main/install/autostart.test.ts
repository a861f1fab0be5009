import assert from 'node:assert/strict';
import { mkdirSync, readdirSync, readFileSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { NO_DEV_PROFILE } from '../../../src/main/commandLine.js';
import {
  type AutostartSetup,
  autostartFolder,
  LEGACY_LINUX_DESKTOP_FILE_NAME,
  LINUX_DESKTOP_FILE_NAME,
  readAutostart,
  writeAutostart,
} from '../../../src/main/install/autostart.js';
import { FakeShell } from '../../../src/shell/fake/fakeShell.js';
import { setEnvironment } from '../../shell/linux/privateBus.js';
import { tempFolder } from '../../support/tempFolder.js';
import { installedCopy } from '../installedCopy.js';
import { install, MAIN } from '../realProgram.js';

function linux(t: TestContext): AutostartSetup {
  const folder = autostartFolder({ XDG_CONFIG_HOME: ' ' }, tempFolder(t));
  const command = { executable: '/opt/100% "a"/`b` $c\\d', args: ['new\nline'] };
  return { platform: 'linux', packaged: false, command, loginItem: new FakeShell().loginItem, folder };
}

const execLine = (folder: string) =>
  /^Exec=(.*)$/m.exec(readFileSync(path.join(folder, LINUX_DESKTOP_FILE_NAME), 'utf8'))?.[1] ?? '';

test('the entry starts the program, with the profile that wrote it and without a window', async (t) => {
  const { home, file, launch } = install(t);
  const script = path.join(home, 'my main.js');
  symlinkSync(MAIN, script);
  const shell = new FakeShell();
  shell.app.entryScript = script;
  process.env['XDG_CONFIG_HOME'] = home;
  const { installation } = installedCopy(t, { shell, platform: 'linux', profile: { kind: 'name', name: 'work' } });
  assert.equal(installation.autostart.write(true).enabled, true);

  const line = execLine(path.join(home, 'autostart')).replaceAll('%%', '%');
  const [executable, ...args] = line.slice(1, -1).split('" "');
  assert.deepEqual([executable, args], [process.execPath, [script, '--profile', 'work', '--autostart']]);
  const folder = path.join(home, '.config', 'orvane-novlet-dev-work');
  renameSync(file(''), folder);
  const { program, ended } = launch(args.slice(1), {}, args[0]);
  while (!readdirSync(folder).includes('signals.sqlite')) {
    assert.equal(program.exitCode, null);
    await wait(20);
  }
  program.kill('SIGKILL');
  await ended;
});

test('an entry follows the program that was moved, but neither another copy nor another profile', (t) => {
  const home = tempFolder(t);
  setEnvironment(t, { XDG_CONFIG_HOME: home });
  const programAt = (place: string) => path.join(home, `${place} 100% "a" \`b\` $c\\d\ne`);
  const [before, after] = [programAt('before'), programAt('after')];
  const start = (script: string, profile = NO_DEV_PROFILE) => {
    const shell = new FakeShell();
    shell.app.entryScript = script;
    const { installation, log } = installedCopy(t, { shell, profile });
    installation.finishStart(log);
    return installation;
  };
  const entry = () => execLine(path.join(home, 'autostart'));

  writeFileSync(before, '');
  start(before).autostart.write(true);
  start(after);
  assert.match(entry(), /before/);
  renameSync(before, after);
  start(after, { kind: 'name', name: 'work' });
  assert.match(entry(), /before/);
  start(after);
  assert.match(entry(), /after/);
});

test('no character of a path has a meaning in the entry', (t) => {
  const setup = linux(t);
  writeAutostart(setup, true);
  assert.equal(execLine(setup.folder), '"/opt/100%% \\\\"a\\\\"/\\\\`b\\\\` \\\\$c\\\\\\\\d" "new\\nline"');
});

test('the state is what the session would do, and a write leaves only the current entry', (t) => {
  const setup = linux(t);
  mkdirSync(setup.folder, { recursive: true });
  const cases = [
    [LINUX_DESKTOP_FILE_NAME, '', false],
    [LINUX_DESKTOP_FILE_NAME, '[Desktop Entry]\nHidden=true\n', false],
    [LINUX_DESKTOP_FILE_NAME, '[Desktop Entry]\nX-GNOME-Autostart-enabled = false\n', false],
    [LEGACY_LINUX_DESKTOP_FILE_NAME, '[Desktop Entry]\nHidden=false\n', true],
  ] as const;
  for (const [name, entry, enabled] of cases) {
    writeFileSync(path.join(setup.folder, name), entry);
    assert.equal(readAutostart(setup).enabled, enabled, entry);
  }
  assert.deepEqual([writeAutostart(setup, true).enabled, readdirSync(setup.folder)], [true, [LINUX_DESKTOP_FILE_NAME]]);
  assert.deepEqual([writeAutostart(setup, false).enabled, readdirSync(setup.folder)], [false, []]);
});

test('a switch that fails shows the state that is really there, and why', (t) => {
  const setup = linux(t);
  writeFileSync(path.dirname(setup.folder), 'a file in place of the folder');
  const denied = () => assert.fail('denied');
  const windows = { platform: 'win32', packaged: true } as const;
  const cases: readonly [Partial<AutostartSetup>, supported: boolean, RegExp][] = [
    [{}, true, /desktop konnte nicht geschrieben werden: ENOTDIR/],
    [
      { ...windows, packaged: false, command: { executable: 'C:\\n\\node.exe', args: [] } },
      false,
      /auf node\.exe zeigen/,
    ],
    [{ ...windows, loginItem: { get: denied, set: denied } }, false, /nicht gelesen werden: denied/],
    [{ ...windows, loginItem: { get: () => false, set: denied } }, true, /fehlgeschlagen: denied/],
  ];
  for (const [different, supported, why] of cases) {
    const { hint, ...state } = writeAutostart({ ...setup, ...different }, true);
    assert.deepEqual(state, { supported, enabled: false });
    assert.match(hint, why);
  }
});
