import assert from 'node:assert/strict';
import { test } from 'node:test';
import { statusLine, TrackerTray } from '../../src/main/tray.js';
import type { CollectorId } from '../../src/shared/model/trackerErrors.js';
import type { TrackerStatus } from '../../src/shared/model/trackerStatus.js';
import type { MenuItem } from '../../src/shell/contract.js';
import { START_MS } from '../core/runtime/machine.js';
import { openWindow } from './channels/testWindow.js';

const failing = (...collectors: CollectorId[]) => ({
  errors: collectors.map((collector) => ({
    collector,
    code: 'poll_failed' as const,
    beginMs: 0,
    endMs: 0,
    failureCount: 1,
  })),
});

const nothing = () => {};
const actions = { onOpenWindow: nothing, onOpenPairing: nothing, onQuit: nothing, onActionFailed: assert.ifError };

test('the first line tells a failure before a pause, and a pause before the rest', async (t) => {
  const { host } = await openWindow(t);
  const cases: readonly (readonly [Partial<TrackerStatus>, string])[] = [
    [{}, 'Recording'],
    [{ recording: false }, 'Stopped'],
    [{ paused: true }, 'Paused until resumed'],
    [{ paused: true, pausedUntilMs: START_MS }, 'Paused until 10:00'],
    [{ paused: true, ...failing('microphone', 'wifi') }, 'Error: Microphone (+1)'],
    [failing('remote:dev-box'), 'Error: remote machine dev-box'],
    [failing('remote:dev-box:git', 'store', 'wifi'), 'Error: remote machine dev-box (git) (+2)'],
  ];
  for (const [status, line] of cases) assert.equal(statusLine({ ...host.status(), ...status }), line);
});

test('the menu pauses and resumes, and follows the status at most every five seconds', async (t) => {
  const { host, machine, shell } = await openWindow(t);
  t.mock.method(performance, 'now', () => machine.clock.now());
  const tray = new TrackerTray({ shell, host, ...actions });
  tray.create();
  const click = async (label: string) => {
    const flat = (item: MenuItem): readonly MenuItem[] => (item.type === 'submenu' ? item.items : [item]);
    const item = shell.tray.icon?.menu.flatMap(flat).find((each) => 'label' in each && each.label === label);
    assert.ok(item && 'click' in item, label);
    item.click?.();
    await machine.pass(0);
  };

  await click('15 min');
  await machine.pass(4);
  assert.deepEqual([host.status().paused, shell.tray.icon?.tooltip], [true, 'Orvane Novlet – Recording']);
  await machine.pass(1);
  assert.equal(shell.tray.icon?.tooltip, 'Orvane Novlet – Paused until 10:15');
  await machine.pass(5);
  await click('Resume');
  assert.equal(shell.tray.icon?.tooltip, 'Orvane Novlet – Recording');
  tray.destroy();
  assert.equal(shell.tray.icon, null);
});

test('the menu tells at once that the API listens, and the icon of a demo that it is one', async (t) => {
  const { host, runtime, shell } = await openWindow(t);
  const status = { ...host.status(), apiEnabled: true };
  const asked = t.mock.method(host, 'status', () => status);
  t.mock.getter(host, 'apiPort', () => status.apiPort);
  const tray = new TrackerTray({ shell, host, ...actions, demoMenu: () => [] });
  t.after(() => tray.destroy());
  tray.create();
  assert.equal(shell.tray.icon?.tooltip, 'Orvane Novlet (Demo)');
  assert.match(JSON.stringify(shell.tray.icon?.menu), /calendar: not ready/);
  asked.mock.resetCalls();
  runtime.pause(5);
  assert.equal(asked.mock.callCount(), 0, 'any other change waits for the throttle, and counts no rows meanwhile');
  status.apiPort = 41337;
  runtime.pause(15);
  assert.match(JSON.stringify(shell.tray.icon?.menu), /calendar: on \(port 41337\)/);
});
