import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { RenderReport } from '../../../src/shared/bridge/status.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { MAIN_PAGE, openWindow } from './testWindow.js';

test('only the top frame of the main page is answered, and nobody while the program quits', async (t) => {
  let quitting = false;
  const reports: RenderReport[] = [];
  const { shell, remove, ask } = await openWindow(t, {
    isShuttingDown: () => quitting,
    onRendered: (report) => reports.push(report),
  });
  const from = (url: string, isMainFrame = true) => shell.request('tracker:status', undefined, { url, isMainFrame });
  assert.equal((await ask('tracker:status')).recording, true);
  await assert.rejects(from('app://tracker/note.html'), { message: 'untrusted sender' });

  quitting = true;
  await assert.rejects(from(`${MAIN_PAGE}?again`), {
    message: 'The tracker is shutting down. [tracker:shutting-down]',
  });
  await assert.rejects(from(MAIN_PAGE, false), { message: 'untrusted sender' });
  shell.report('tracker:rendered', { tab: 'heute' });
  shell.report('tracker:rendered', { tab: 'heute' }, { url: MAIN_PAGE, isMainFrame: false });
  shell.report('tracker:rendered', { tab: 'nothing' });
  assert.deepEqual(reports, [{ tab: 'heute', counts: {}, problems: [] }]);

  remove();
  await assert.rejects(shell.request('tracker:status'), /nobody answers/);
});

test('the page learns at its start where it is and what is recorded', async (t) => {
  const { ask, machine } = await openWindow(t);
  const { status, config, ...rest } = await ask('tracker:bootstrap');
  assert.equal(config.retentionDays, 90);
  assert.equal(config.telemetry.asked, true, 'nothing would send usage data, so nobody is asked');
  assert.deepEqual([status.apiEnabled, status.apiPort, status.apiAddress], [false, null, null]);
  assert.deepEqual(rest, {
    appName: 'Orvane Novlet',
    appVersion: '1.2.3',
    platform: 'linux',
    isPackaged: false,
    userDataPath: machine.userDataPath,
    databasePath: `${machine.userDataPath}/signals.sqlite`,
    uitest: false,
    autostart: { supported: false, enabled: false, hint: 'Only available in the installed version.' },
  });
});

test('a request for a service that is not there says so', async (t) => {
  const { ask } = await openWindow(t);
  assert.equal((await ask('tracker:update-check')).phase, 'unavailable');
  assert.equal(await ask('tracker:update-apply'), false);
  assert.deepEqual(await ask('tracker:legacy-copies'), { copies: [], error: '' });
  assert.deepEqual(await ask('remote:listSshHosts'), []);
  assert.deepEqual(await ask('remote:test', { alias: 'build' }), {
    ok: false,
    message: 'This is not available here.',
  });
  assert.deepEqual(await ask('brain:propose', { dayKey: '2026-07-06' }), {
    ok: false,
    message: 'No model is set.',
    problem: 'settings',
  });
  assert.deepEqual(await ask('tracker:demo-paired'), { ok: false, message: 'Only in the demo.' });
  assert.equal((await ask('tracker:pairing-answer', { request: 'a'.repeat(22), allow: true })).ok, false);
  setLanguage('de');
  assert.deepEqual(await ask('taskboard:detail', { id: 'demo:7' }), {
    ok: false,
    message: 'Die Sitzung ist nicht mehr auf dem Board.',
  });
});
