import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import {
  MAX_CONFIG_JSON_LENGTH,
  validateColourSettings,
  validateConfigPayload,
} from '../../../src/core/ipc/configPayload.js';
import { parseConfig } from '../../../src/shared/config/schema.js';
import { setFormatLocale, setLanguage } from '../../../src/shared/i18n/texts.js';

beforeEach(() => {
  setLanguage('de');
  setFormatLocale('de-AT');
});

function issuesOf(payload: unknown): string[] {
  const result = validateConfigPayload(payload);
  return result.ok ? [] : result.issues.map(({ path, message }) => `${path}: ${message}`);
}

test('the form learns which setting is wrong, in its own language', () => {
  const cases: readonly (readonly [payload: unknown, issue: string])[] = [
    [{ ui: { theme: 'pink' } }, 'ui.theme: Das ist keiner der möglichen Werte.'],
    [{ api: { port: '80' } }, 'api.port: Bitte eine ganze Zahl eingeben.'],
    [{ api: { port: 1.5 } }, 'api.port: Bitte eine ganze Zahl eingeben.'],
    [{ microphone: { pollIntervalMs: 1 } }, 'microphone.pollIntervalMs: Mindestens 500.'],
    [{ files: { folderLevels: { '/a': 9 } } }, 'files.folderLevels./a: Höchstens 4.'],
    [{ topics: { identityWords: ['a', 'x'.repeat(201)] } }, 'topics.identityWords.1: Höchstens 200 Zeichen.'],
    [{ git: { roots: [''] } }, 'git.roots.0: Darf nicht leer sein.'],
    [{ git: { roots: [5] } }, 'git.roots.0: Bitte einen Text eingeben.'],
    [{ git: { enabled: 'yes' } }, 'git.enabled: Dieser Wert passt hier nicht.'],
    [
      { usage: { subscriptions: Array(11).fill({ agent: 'codex', monthlyUsd: 1 }) } },
      'usage.subscriptions: Höchstens 10 Einträge.',
    ],
    [
      { windows: { exclusions: [{ match: { titleRegex: '(' }, mode: 'drop' }] } },
      'windows.exclusions.0.match.titleRegex: Dieses Muster lässt sich nicht lesen – vielleicht fehlt eine Klammer oder ein Zeichen braucht ein \\ davor.',
    ],
    [
      { windows: { exclusions: [{ match: {}, mode: 'drop' }] } },
      'windows.exclusions.0.match: Die Regel braucht einen Wert, auf den sie achtet – oder sie wird entfernt.',
    ],
    [[], ': Die Einstellungen konnten nicht gelesen werden.'],
  ];
  for (const [payload, issue] of cases) assert.deepEqual(issuesOf(payload), [issue]);
  setLanguage('en');
  setFormatLocale('en-US');
  assert.deepEqual(issuesOf({ api: { port: 70_000 } }), ['api.port: At most 65,535.']);
});

test('a payload is measured before the schema walks it', () => {
  const fill = (length: number) => ({ filler: 'x'.repeat(length - '{"filler":""}'.length) });
  assert.deepEqual(issuesOf(fill(MAX_CONFIG_JSON_LENGTH)), []);
  assert.deepEqual(issuesOf(fill(MAX_CONFIG_JSON_LENGTH + 1)), [': Die Einstellungen sind zu groß.']);
  const cycle: { self?: unknown } = {};
  cycle.self = cycle;
  assert.deepEqual(issuesOf(cycle), [': Die Einstellungen enthalten nicht speicherbare Werte.']);
  assert.equal(issuesOf({ git: { roots: Array(120).fill(0) } }).length, 50);
});

test('an empty form is the default configuration', () => {
  const result = validateConfigPayload({});
  assert.ok(result.ok);
  assert.deepEqual(result.config, parseConfig({}));
});

test('pinned colours are checked on their own', () => {
  const pin = (colour: string) => ({ colours: { byContext: { a: { colour } } } });
  assert.deepEqual(validateColourSettings(pin(' W3 ')), {
    ok: true,
    value: { byContext: { a: { colour: 'w3', label: '' } } },
  });
  assert.deepEqual(validateColourSettings({ colours: {} }), { ok: true, value: { byContext: {} } });
  const many = Object.fromEntries(Array.from({ length: 501 }, (_, i) => [`k${i}`, 'not looked at']));
  const refusals: readonly (readonly [unknown, string])[] = [
    [pin('red'), 'Farbe: w0 … w9 oder #rrggbb'],
    [{}, 'Die Farben konnten nicht gelesen werden.'],
    [{ colours: { byContext: many } }, 'Zu viele festgelegte Farben.'],
  ];
  for (const [payload, message] of refusals) {
    assert.deepEqual(validateColourSettings(payload), { ok: false, message });
  }
});
