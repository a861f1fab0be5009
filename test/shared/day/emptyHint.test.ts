import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { RecordingSetup } from '../../../src/shared/config/recordingSetup.js';
import { emptyHint, type HintSource } from '../../../src/shared/day/emptyHint.js';

const ALL_ON: RecordingSetup = {
  windows: 'on',
  windowTitles: true,
  files: 'on',
  git: 'on',
  claude: 'on',
  codex: 'on',
  copilot: 'on',
  wifi: 'on',
  microphone: 'on',
  noteShortcut: '',
};

test('an empty track says why, and where a setting would change it', () => {
  const cases: [HintSource, Partial<RecordingSetup> | null, boolean, string, string, string | null][] = [
    ['files', {}, true, 'waiting', 'noch nichts', null],
    ['files', {}, false, 'none', 'keine Änderungen', null],
    ['git', { git: 'noFolder' }, true, 'noFolder', 'kein Ordner', 'git'],
    ['wifi', { wifi: 'off' }, false, 'off', 'aus', 'wifi'],
    ['claude', null, true, 'none', 'keine Sessions', null],
    ['windowTitles', { windows: 'off', windowTitles: false }, true, 'off', 'aus', 'windows'],
    ['windowTitles', { windowTitles: false }, false, 'off', 'ohne Titel', 'windows'],
    ['windowTitles', {}, true, 'waiting', 'noch nichts', null],
    ['windows', { windows: 'unsupported' }, true, 'none', 'nicht unterstützt', null],
    ['windowTitles', { windows: 'unsupported' }, true, 'none', 'nicht unterstützt', null],
    ['windows', { windows: 'unsupported' }, false, 'none', 'keine Fenster', null],
    ['notes', { windows: 'off' }, true, 'none', 'keine Notizen', null],
  ];
  for (const [source, setup, today, state, short, settingsSection] of cases) {
    const hint = emptyHint(source, setup && { ...ALL_ON, ...setup }, { today, noteShortcut: '', platform: 'linux' });
    assert.deepEqual([hint.state, hint.short, hint.settingsSection], [state, short, settingsSection]);
    assert.equal(hint.actionLabel === null, settingsSection === null);
  }
});

test('the notes hint names the shortcut when there is one', () => {
  const { text } = emptyHint('notes', ALL_ON, { today: true, noteShortcut: 'Strg+Alt+N', platform: 'linux' });
  assert.match(text, /Mit Strg\+Alt\+N hältst du/);
});
