import assert from 'node:assert/strict';
import path from 'node:path';
import { test } from 'node:test';
import { withMachineFolders } from '../../../src/core/config/machineDefaults.js';
import type { AutostartState } from '../../../src/shared/bridge/status.js';
import { demoBoardSnapshot } from '../../../src/shared/taskboard/demoBoard.js';
import { tempFolder } from '../../support/tempFolder.js';
import { openWindow, runtimeOf, savedConfig } from './testWindow.js';

test('a settings form cannot bring back what was saved elsewhere since it was opened', async (t) => {
  const window = await openWindow(t);
  const form = await window.ask('tracker:config-get');
  const [saved, consent] = await Promise.all([
    window.ask('tracker:config-save', { config: { ...form, retentionDays: 30 } }),
    window.ask('tracker:telemetry-consent', { enabled: true }),
  ]);
  assert.ok(saved.ok);
  assert.deepEqual([saved.restarted, saved.config.retentionDays, saved.status.recording], [true, 30, true]);
  assert.deepEqual(consent, { ok: true, value: { enabled: true, asked: true } });
  const late = await window.ask('tracker:config-save', { config: { ...form, retentionDays: 31 } });
  assert.ok(late.ok);
  const { retentionDays, telemetry } = savedConfig(window);
  assert.deepEqual([retentionDays, telemetry], [31, { enabled: true, asked: true }]);
});

test('folders stay as they were typed in the form and the file, and are whole for all who read them', async (t) => {
  const homeDir = tempFolder(t);
  const boardSources: unknown[] = [];
  const window = await openWindow(t, {
    config: { claude: { enabled: true }, files: { includeFolders: ['~/work'], folderLevels: { '~/work': 1 } } },
    completeConfig: (config) => withMachineFolders(config, { homeDir, directoryExists: () => true }),
    board: {
      snapshot: async ({ claudeProjectsDir }) => {
        boardSources.push(claudeProjectsDir);
        return demoBoardSnapshot(0);
      },
      detail: async () => null,
      openUrl: () => null,
    },
  });
  const projects = path.join(homeDir, '.claude', 'projects');
  assert.equal(window.runtime.config.claude.projectsDir, projects);
  for (const retentionDays of [30, 31]) {
    const form = await window.ask('tracker:config-get');
    await window.ask('tracker:config-save', { config: { ...form, retentionDays } });
    const { claude, files } = savedConfig(window);
    assert.deepEqual([claude.projectsDir, files.includeFolders], [null, ['~/work']]);
  }
  await window.ask('taskboard:list');
  assert.deepEqual(boardSources, [projects]);
  const day = await window.ask('tracker:day', { dayKey: '2026-07-03' });
  assert.deepEqual(day.includeFolders, [{ path: path.join(homeDir, 'work'), level: 1 }]);
});

test('settings that could not be applied are not lost with the next change', async (t) => {
  const window = await openWindow(t);
  const form = await window.ask('tracker:config-get');
  window.startFailure = new Error('no memory');
  const saved = await window.ask('tracker:config-save', { config: { ...form, retentionDays: 30 } });
  assert.ok(saved.ok);
  assert.match(saved.warning ?? '', /no memory/);
  assert.equal(saved.config.retentionDays, 30);

  window.startFailure = null;
  const colours = { byContext: { shop: { colour: 'w1', label: 'Shop' } } };
  assert.deepEqual(await window.ask('tracker:colours-save', { colours }), { ok: true, value: colours });
  assert.deepEqual([savedConfig(window).retentionDays, savedConfig(window).colours], [30, colours]);
  assert.equal(window.host.config.retentionDays, 30);
});

test('a form with a fault changes nothing', async (t) => {
  const window = await openWindow(t);
  const form = await window.ask('tracker:config-get');
  const answer = await window.ask('tracker:config-save', { config: { ...form, notes: { shortcut: 'x' } } });
  assert.deepEqual(!answer.ok && answer.issues.map(({ path }) => path), ['notes.shortcut']);
  assert.deepEqual(await window.ask('tracker:config-save'), {
    ok: false,
    issues: [{ path: '', message: 'The settings could not be read.' }],
  });
  assert.deepEqual(savedConfig(window), form);
});

test('a request during a restart waits for the next runtime', async (t) => {
  const { ask, host } = await openWindow(t);
  const form = await ask('tracker:config-get');
  const before = runtimeOf(host);
  const saving = ask('tracker:config-save', { config: { ...form, retentionDays: 30 } });
  while (host.state.kind !== 'takingOver') await Promise.resolve();
  const [day, status] = await Promise.all([
    ask('tracker:day', { dayKey: '2026-07-06' }),
    ask('tracker:pause', { minutes: 5 }),
  ]);
  assert.notEqual(runtimeOf(host), before);
  assert.equal(day.dayKey, '2026-07-06');
  assert.equal(status.paused, true);
  assert.ok((await saving).ok);
});

test('the autostart switch shows what is really in place', async (t) => {
  let state: AutostartState = { supported: true, enabled: false, hint: '' };
  const events: unknown[] = [];
  const { ask } = await openWindow(t, {
    autostart: {
      read: () => state,
      write: (enabled) => {
        state = { ...state, enabled };
        return state;
      },
    },
    telemetry: { track: (...event: unknown[]) => events.push(event) },
  });
  assert.equal((await ask('tracker:autostart-set', { enabled: 'yes' })).enabled, false);
  assert.equal((await ask('tracker:autostart-set', { enabled: true })).enabled, true);
  await ask('tracker:autostart-set', { enabled: true });
  assert.deepEqual(events, [['feature_toggled', { feature: 'autostart', enabled: true }]]);
});
