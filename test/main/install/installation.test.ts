import assert from 'node:assert/strict';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { pendrelUninstaller } from '../../../src/core/update/pendrelMigration.js';
import { UNINSTALL_REQUEST } from '../../../src/core/update/uninstall.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { installedCopy } from '../installedCopy.js';

function withPredecessor(t: TestContext, different: Parameters<typeof installedCopy>[1] = {}) {
  const copy = installedCopy(t, different);
  const old = path.join(copy.appData, 'orvane-zemrik');
  mkdirSync(old);
  writeFileSync(path.join(old, 'config.json'), '{}');
  return { ...copy, old };
}

test('the old data folder is moved only when its database is closed', (t) => {
  const { old, userData, shell, clock, installation, log, logged } = withPredecessor(t);
  const store = SqliteStore.open(path.join(old, 'signals.sqlite'));
  assert.throws(() => installation.prepare(), { code: 1 });
  assert.equal(clock.now(), 10_000);
  assert.match(shell.dialogs.errors[0]?.text ?? '', /Pendrel.*\n\nmoving .* failed: database is locked$/);

  store.close();
  installation.prepare();
  assert.deepEqual([existsSync(old), readdirSync(userData)], [false, ['config.json', 'signals.sqlite']]);
  installation.reportTakeovers(log);
  assert.match(logged(), /INFO {2}pendrel-migration uninstall=none data=moved/);
});

test('a damaged old database does not keep the program from starting', (t) => {
  const { old, userData, installation } = withPredecessor(t);
  writeFileSync(path.join(old, 'signals.sqlite'), 'no database'.repeat(500));
  installation.prepare();
  assert.equal(readFileSync(path.join(userData, 'signals.sqlite'), 'utf8'), 'no database'.repeat(500));
});

test('the old data stay where they are for a copy with data of its own, a profile and the demo', (t) => {
  const recorded = withPredecessor(t);
  writeFileSync(path.join(recorded.userData, 'tracker.log'), '');
  const profile = withPredecessor(t, { profile: { kind: 'name', name: 'test' } });
  for (const { old, installation } of [recorded, profile, withPredecessor(t, { isDemo: true })]) {
    installation.prepare();
    assert.deepEqual(readdirSync(old), ['config.json']);
  }
});

test('nothing is moved until the predecessor is uninstalled', (t) => {
  const { appData, old, shell, installation } = withPredecessor(t);
  process.env['LOCALAPPDATA'] = appData;
  t.after(() => delete process.env['LOCALAPPDATA']);
  const uninstaller = pendrelUninstaller(appData);
  mkdirSync(path.dirname(uninstaller));
  writeFileSync(uninstaller, '#!/bin/sh\nexit 3', { mode: 0o755 });
  assert.throws(() => installation.prepare(), { code: 1 });
  assert.match(shell.dialogs.errors[0]?.text ?? '', /Apps.*\n\nuninstalling Pendrel failed/);
  assert.ok(existsSync(old));

  writeFileSync(uninstaller, '#!/bin/sh\n[ "$*" = "uninstall --silent" ]');
  installation.prepare();
  assert.ok(!existsSync(old));
});

test('only the first start after an installation asks a running copy to quit', (t) => {
  const { shell, framework, clock, installation, log, logged } = installedCopy(t);
  shell.instance.isFirst = false;
  installation.prepare();
  assert.throws(() => installation.takeLock(), { code: 0 });
  assert.deepEqual(shell.instance.told.splice(0), [undefined]);

  framework.startedFor = 'first run';
  installation.prepare();
  assert.throws(() => installation.takeLock(), { code: 1 });
  assert.deepEqual([clock.now(), shell.dialogs.errors.length], [20_000, 1]);
  assert.deepEqual(new Set(shell.instance.told), new Set([UNINSTALL_REQUEST]));

  t.mock.method(shell.instance, 'tryLock', () => (clock.now() >= 20_600 ? 'locked' : 'running'));
  installation.takeLock();
  installation.reportTakeovers(log);
  assert.match(logged(), /takeover waitedMs=600/);
});

test('a second start that the running copy does not hear of says so', (t) => {
  const { shell, installation } = installedCopy(t);
  Object.assign(shell.instance, { isFirst: false, isReachable: false });
  assert.throws(() => installation.takeLock(), { code: 1 });
  assert.match(shell.dialogs.errors[0]?.text ?? '', /läuft schon/);
});

test('an installation on Windows switches the autostart on, and the uninstaller off', (t) => {
  const cases = [
    ['win32', 'first run', true],
    ['win32', 'use', false],
    ['darwin', 'first run', false],
  ] as const;
  for (const [platform, startedFor, isOn] of cases) {
    const { shell, framework, installation, log } = installedCopy(t, { platform });
    framework.startedFor = startedFor;
    installation.prepare();
    installation.finishStart(log);
    assert.equal(shell.loginItem.on, isOn, `${platform}, ${startedFor}`);
  }
  const { shell, framework, installation, logged } = installedCopy(t);
  shell.loginItem.on = true;
  shell.instance.isFirst = false;
  framework.startedFor = 'uninstall';
  installation.prepare();
  assert.deepEqual([shell.loginItem.on, shell.instance.told[0]], [false, UNINSTALL_REQUEST]);
  assert.match(logged(), /WARN {2}uninstall lock=timeout waitedMs=20000/);
});

test('a framework that cannot be loaded costs the updates, not the start', (t) => {
  const { installation, log, logged } = installedCopy(t, { loadFramework: () => assert.fail('no such module') });
  installation.prepare();
  installation.takeLock();
  installation.finishStart(log);
  assert.match(logged(), /WARN {2}update the Velopack startup failed: no such module/);
  assert.equal(installation.createUpdateEngine(() => '').engine, null);
});

test('a copy without updates says why', (t) => {
  setLanguage('en');
  const cases: readonly [Parameters<typeof installedCopy>[1], packaged: boolean, RegExp][] = [
    [{ isDemo: true }, true, /demo/],
    [{}, false, /installed version/],
    [{ platform: 'linux' }, true, /operating system/],
    [{}, true, /portable/],
    // There the framework calls every copy portable.
    [{ platform: 'darwin' }, true, /^$/],
  ];
  for (const [different, packaged, why] of cases) {
    const { framework, installation } = installedCopy(t, different, packaged);
    framework.portable = true;
    const { engine, reason } = installation.createUpdateEngine(() => '');
    assert.match(reason(), why);
    assert.equal(engine === null, reason() !== '');
  }
});
