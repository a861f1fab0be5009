import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createMachinePlatform } from '../../src/platform/machinePlatform.js';
import { setLanguage } from '../../src/shared/i18n/texts.js';
import { FakeShell } from '../../src/shell/fake/fakeShell.js';
import { listedName } from '../../src/win32/processes.js';
import { openProgram } from '../shell/windows/user.js';
import { until } from '../support/until.js';

const { power, screen } = new FakeShell();
const machine = () => createMachinePlatform({ power, display: screen, helpers: {} });

test('the window in front comes with its title and its program', async (t) => {
  const title = 'Plan 📅 "Übersicht" – Editor';
  const { processId } = await openProgram(t, title);
  const provider = machine().createWindowProvider();
  assert.deepEqual(await provider.getActiveWindow(), { processId, processName: 'node', path: process.execPath, title });
  assert.deepEqual(provider.status(), { status: 'ok' });
  // What is left of a program that runs as another user.
  assert.equal(listedName(processId), 'node.exe');
});

test('the helper for audio sessions answers', async () => {
  setLanguage('en');
  // On a busy machine its first start may take longer than it is given.
  await until(async () => {
    const provider = machine().createMicrophoneProvider();
    await provider?.listCapturing().catch(() => {});
    return provider?.status().detail?.includes('(audio sessions: 0; ');
  });
});
