import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { setImmediate as settle } from 'node:timers/promises';
import { readUpdateChannel, UPDATE_FEEDS, updateSource } from '../../../src/core/update/channel.js';
import { UpdateService } from '../../../src/main/install/updateService.js';
import { TrackerTray } from '../../../src/main/tray.js';
import { openWindow } from '../channels/testWindow.js';
import { installedCopy } from '../installedCopy.js';

function updatesOf({ userData, installation, log }: ReturnType<typeof installedCopy>) {
  const events: unknown[] = [];
  const updates = new UpdateService({
    userDataPath: userData,
    appVersion: '0.0.0',
    isDemo: false,
    createEngine: (source) => installation.createUpdateEngine(source),
    log,
    telemetry: { track: (_, attributes) => events.push(...Object.values(attributes)) },
    quit: () => events.push('quit'),
  });
  return { updates, events };
}

test('another channel is remembered and read at once, but not while a version waits', async (t) => {
  const copy = installedCopy(t);
  const { updates, events } = updatesOf(copy);
  await updates.check();
  copy.framework.offered = '1.1.0';
  const { phase, preview, feed } = await updates.setPreview(true);
  assert.deepEqual([phase, preview, feed], ['ready', true, UPDATE_FEEDS.preview]);
  assert.deepEqual(copy.framework.feeds, [UPDATE_FEEDS.release, UPDATE_FEEDS.preview]);
  assert.equal((await updates.setPreview(false)).preview, true);
  assert.equal(updatesOf(copy).updates.status().preview, true);
  assert.deepEqual(events, ['ready']);
});

test('a channel that cannot be stored or read is the old one, and blanks name no feed', async (t) => {
  const copy = installedCopy(t);
  mkdirSync(path.join(copy.userData, 'update-channel.json'));
  assert.equal((await updatesOf(copy).updates.setPreview(true)).preview, false);
  assert.match(copy.logged(), /WARN {2}update channel=preview/);
  for (const text of ['{"channel":"Preview"}', 'null', '["preview"]', '{']) {
    writeFileSync(path.join(copy.appData, 'update-channel.json'), text);
    assert.equal(readUpdateChannel(copy.appData), 'release');
  }
  const sources = ['  ', ' /feed '].map((NOVLET_UPDATE_SOURCE) => updateSource('release', { NOVLET_UPDATE_SOURCE }));
  assert.deepEqual(sources, [UPDATE_FEEDS.release, '/feed']);
});

test('a version that was loaded before the last quit is installed from the tray', async (t) => {
  const copy = installedCopy(t);
  copy.framework.waiting = '1.1.0';
  const { updates, events } = updatesOf(copy);
  const { host, shell } = await openWindow(t);
  const never = () => assert.fail('another item was clicked');
  const tray = new TrackerTray({
    shell,
    host,
    updates,
    onOpenWindow: never,
    onOpenPairing: never,
    onQuit: never,
    onActionFailed: assert.ifError,
  });
  tray.create();
  const item = shell.tray.icon?.menu.find(
    (each) => 'label' in each && each.label === 'Install update 1.1.0 and restart',
  );
  assert.ok(item && 'click' in item);
  item.click?.();
  await settle();
  assert.deepEqual(copy.framework.applied, [['1.1.0', true, true, [copy.shell.app.entryScript]]]);
  assert.deepEqual(events, ['applied', 'quit']);
});
