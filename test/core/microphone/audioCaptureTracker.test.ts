import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ErrorIntervalTracker } from '../../../src/core/errors/errorIntervals.js';
import { AudioCaptureTracker } from '../../../src/core/microphone/audioCaptureTracker.js';
import type { CapturingApp } from '../../../src/core/providers/ports.js';
import { compileExclusions, DEFAULT_EXCLUSIONS } from '../../../src/shared/config/exclusions.js';
import { at } from '../../support/at.js';
import { recorded, recorder } from '../../support/recorded.js';

function setUp() {
  const { store, clock } = recorder('09:00');
  const errors = new ErrorIntervalTracker({ store, clock });
  let apps: readonly CapturingApp[] | Error = [];
  const provider = {
    listCapturing: async () => {
      if (apps instanceof Error) throw apps;
      return apps;
    },
    status: () => ({ status: 'ok' }) as const,
  };
  const exclusions = compileExclusions([...DEFAULT_EXCLUSIONS, { match: { name: 'dictation' }, mode: 'drop' }]);
  const tracker = new AudioCaptureTracker({ store, clock, provider, exclusions, errors });
  return {
    store,
    clock,
    errors,
    tracker,
    rows: () => recorded(store, 'audio.capture', (data) => data['ProcessName']),
    /** One poll every five seconds with these applications, or a failure. */
    async hear(...answers: (readonly (string | CapturingApp)[] | Error)[]) {
      for (const answer of answers) {
        apps =
          answer instanceof Error
            ? answer
            : answer.map((app) => (typeof app === 'string' ? { processName: app } : app));
        await tracker.poll();
        clock.advance(5000);
      }
    },
  };
}

test('two polls make a capture, two misses end it at its last hit', async () => {
  const cases = [
    [['zoom'], ['zoom'], ['zoom'], [], []],
    [['zoom'], [], ['zoom'], ['zoom'], [], []],
    [['zoom'], ['zoom'], [], ['zoom'], [], []],
    [['zoom'], [], [], ['zoom'], []],
  ];
  const expected = [['09:00:00-09:00:10 zoom'], ['09:00:10-09:00:15 zoom'], ['09:00:00-09:00:15 zoom'], []];
  for (const [index, polls] of cases.entries()) {
    const day = setUp();
    await day.hear(...polls);
    assert.deepEqual(day.rows(), expected[index]);
  }
});

test('an application is one, however many processes it has and whatever its rule hides', async () => {
  const day = setUp();
  const apps = [
    { processName: 'Teams.exe', pid: 1, path: 'C:\\Teams.exe' },
    { processName: 'teams', pid: 2 },
    { processName: 'teams', packageId: 'MSTeams_8wekyb3d8bbwe' },
    { processName: 'KeePass', path: 'C:\\KeePass.exe' },
    { processName: 'Bitwarden' },
    'dictation',
    '',
  ];
  await day.hear(apps, apps);
  const data = day.store.queryRange({ fromMs: 0, toMs: at('10:00') }).map((row) => row.data);
  const source = 'microphone';
  assert.deepEqual(
    data.sort((a, b) => String(a['ProcessName']).localeCompare(String(b['ProcessName']))),
    [
      { ProcessName: '', FileName: '', source },
      { ProcessName: 'redacted', FileName: '', source },
      { ProcessName: 'teams', FileName: '', source, packageId: 'MSTeams_8wekyb3d8bbwe' },
      { ProcessName: 'Teams.exe', FileName: 'C:\\Teams.exe', source },
    ],
  );
});

test('a provider that cannot answer neither ends nor extends a capture', async () => {
  const day = setUp();
  await day.hear(['zoom'], ['zoom'], new Error('pactl: refused'), new Error('pactl: refused'), new Error('again'));
  assert.deepEqual(
    [day.tracker.lastError, day.errors.openFor('microphone')?.code],
    ['Error: again', 'microphone_poll_failed'],
  );
  assert.deepEqual(day.rows(), ['09:00:00-09:00:05 zoom']);
  await day.hear(['zoom']);
  assert.deepEqual(
    [day.tracker.isFailing, day.errors.hasErrors, day.rows()],
    [false, false, ['09:00:00-09:00:25 zoom']],
  );
});

test('a capture about to be confirmed never begins inside a deleted range', async () => {
  const day = setUp();
  await day.hear(['zoom']);
  day.tracker.restartAfterDeletion(at('08:00'), at('10:00'));
  await day.hear(['zoom'], ['zoom']);
  day.tracker.stop();
  await day.hear(['zoom'], ['zoom']);
  assert.deepEqual(day.rows(), ['09:00:05-09:00:10 zoom']);
});

test('a failure that comes after the pause began opens no error', async () => {
  const { errors, hear, tracker } = setUp();
  const asked = hear(new Error('pactl: no answer'));
  tracker.stop();
  await asked;
  assert.deepEqual([tracker.isFailing, errors.openFor('microphone')?.code], [false, undefined]);
});
