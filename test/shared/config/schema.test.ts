import assert from 'node:assert/strict';
import { test } from 'node:test';
import { DEFAULT_EXCLUSIONS } from '../../../src/shared/config/exclusions.js';
import {
  ColourSettingsSchema,
  onlyDisplayChanged,
  parseConfig,
  type TrackerConfig,
  TrackerConfigSchema,
} from '../../../src/shared/config/schema.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';

/** The paths of all issues, and their messages where a rule has its own. */
function issuesOf(input: unknown): string[] {
  const { error } = TrackerConfigSchema.safeParse(input);
  return (error?.issues ?? []).map(({ path }) => path.join('.'));
}

function messagesOf(input: unknown): string[] {
  return TrackerConfigSchema.safeParse(input).error?.issues.map(({ message }) => message) ?? [];
}

test('the empty object is a complete configuration', () => {
  const config = parseConfig({});
  assert.deepEqual(parseConfig(null), config);
  assert.deepEqual(config.windows.exclusions, DEFAULT_EXCLUSIONS);
  assert.equal(config.windows.exclusions.length, 9);
  assert.equal(config.api.allowedOrigins.length, 9);
  assert.equal(config.files.excludeGlobs.length, 17);
  assert.deepEqual(config.notes, { shortcut: 'CommandOrControl+Alt+N' });
  assert.equal(config.claude.titles, 'summary');
  assert.deepEqual(Object.keys(config).slice(0, 3), ['userActive', 'computerActive', 'windows']);
});

test('a parsed configuration shares nothing with the defaults', () => {
  const config = parseConfig({});
  for (const rule of config.windows.exclusions) {
    rule.match.name = 'changed';
  }
  config.api.allowedOrigins.length = 0;
  config.colours.byContext['mail'] = { colour: 'w1', label: '' };
  assert.deepEqual(parseConfig({}).windows.exclusions, DEFAULT_EXCLUSIONS);
  assert.equal(parseConfig({}).api.allowedOrigins.length, 9);
  assert.deepEqual(parseConfig({}).colours.byContext, {});
});

test('values are neither converted nor taken out of bounds', () => {
  const cases: [input: object, issues: string[]][] = [
    [{ files: null }, ['files']],
    [{ files: {}, foo: 1, windows: { bar: 1 } }, []],
    [
      { windows: { pollSec: 0, minSegmentSec: 2.5, mergeGapSec: '2' } },
      ['windows.pollSec', 'windows.minSegmentSec', 'windows.mergeGapSec'],
    ],
    [{ windows: { mergeGapSec: 0 }, git: { backfillDays: 0 } }, []],
    [{ api: { port: 65_536 }, wifi: { pollSec: 4, scanSec: 29 } }, ['wifi.pollSec', 'wifi.scanSec', 'api.port']],
    [{ microphone: { pollIntervalMs: 499 } }, ['microphone.pollIntervalMs']],
    [{ files: { folderLevels: { 'C:\\x': 5 } } }, ['files.folderLevels.C:\\x']],
    [{ files: { folderLevels: { '': 1 } } }, ['files.folderLevels.']],
    [{ claude: { titles: 'project' } }, ['claude.titles']],
    [{ topics: { identityWords: [' '] } }, ['topics.identityWords.0']],
    [{ usage: { subscriptions: [{ agent: 'codex', monthlyUsd: -1 }] } }, ['usage.subscriptions.0.monthlyUsd']],
    [{ notes: { shortcut: 'x'.repeat(81) } }, ['notes.shortcut']],
  ];
  for (const [input, issues] of cases) {
    assert.deepEqual(issuesOf(input), issues, JSON.stringify(input));
  }
  assert.deepEqual(Object.keys(parseConfig({ foo: 1 })), Object.keys(parseConfig({})));
});

test('values are stored in their canonical form', () => {
  const config = parseConfig({
    claude: { titles: 'projectOnly' },
    notes: { shortcut: 'ctrl+alt+n' },
    colours: { byContext: { ' mail ': { colour: ' W3 ' }, web: { colour: '#ABCDEF' } } },
  });
  assert.equal(config.claude.titles, 'workspaceOnly');
  assert.equal(config.notes.shortcut, 'Control+Alt+N');
  assert.deepEqual(config.colours.byContext, {
    mail: { colour: 'w3', label: '' },
    web: { colour: '#abcdef', label: '' },
  });
  assert.equal(parseConfig({ notes: { shortcut: ' ' } }).notes.shortcut, '');
});

test('the rules speak the language of the moment', () => {
  assert.deepEqual(messagesOf({ notes: { shortcut: 'Shift+N' } }), [
    'Keine gültige Tastenkombination: sie braucht Strg, Alt oder Win und genau eine Taste.',
  ]);
  setLanguage('en');
  assert.deepEqual(messagesOf({ colours: { byContext: { mail: { colour: 'w10' } } } }), ['Colour: w0 … w9 or #rrggbb']);
  // A wording for the standard issues never replaces that of a rule.
  const { error } = ColourSettingsSchema.safeParse(
    { byContext: { mail: { colour: 'red', label: 1 } } },
    { error: () => 'standard' },
  );
  assert.deepEqual(
    error?.issues.map(({ message }) => message),
    ['Colour: w0 … w9 or #rrggbb', 'standard'],
  );
  setLanguage('de');
});

test('a repeated host id is an issue at every repeat, whatever else is wrong', () => {
  const host = { id: 'a', sshAlias: 'a', label: 'A' };
  const input = { retentionDays: 0, remote: { hosts: [host, host, { ...host, label: ' ' }] } };
  assert.deepEqual(issuesOf(input), [
    'remote.hosts.2.label',
    'remote.hosts.1.id',
    'remote.hosts.2.id',
    'retentionDays',
  ]);
  assert.ok(messagesOf(input).includes('id „a“ ist doppelt vergeben'));
});

test('an invalid configuration fails with one line per issue', () => {
  assert.throws(
    () => parseConfig({ retentionDays: 0, api: { port: 0 } }),
    /^Error: Invalid tracker configuration:\napi\.port: .+\nretentionDays: .+$/,
  );
  // The log leaves out paths in quotes. What a colour belongs to can be any title.
  const files = { folderLevels: { '/srv/Miller "Ltd"': 9 } };
  assert.throws(
    () => parseConfig({ files, colours: { byContext: { 'Miller Ltd': { colour: 'red' } } } }),
    /\nfiles\.folderLevels\."\/srv\/Miller 'Ltd'": .+\ncolours\.byContext\.colour: .+$/,
  );
});

test('only a change that a collector reads restarts the collectors', () => {
  const base = {
    files: { folderLevels: { a: 1, b: 2 } },
    remote: {
      hosts: [
        { id: 'a', sshAlias: 'a', label: 'A' },
        { id: 'b', sshAlias: 'b', label: 'B' },
      ],
    },
  };
  const cases: [change: (config: TrackerConfig) => void, onlyDisplay: boolean][] = [
    [() => {}, true],
    [(config) => (config.colours.byContext['mail'] = { colour: 'w1', label: '' }), true],
    [(config) => (config.telemetry.asked = true), true],
    [({ remote }) => Object.assign(remote.hosts[0] ?? {}, { label: 'new' }), true],
    [(config) => (config.files.folderLevels = { b: 2, a: 1 }), true],
    [(config) => (config.files.folderLevels = { a: 1 }), false],
    [(config) => (config.retentionDays = 10), false],
    [(config) => config.api.allowedOrigins.pop(), false],
    [(config) => config.remote.hosts.reverse(), false],
    [({ remote }) => Object.assign(remote.hosts[0] ?? {}, { sshAlias: 'new' }), false],
  ];
  for (const [change, onlyDisplay] of cases) {
    const after = parseConfig(base);
    change(after);
    assert.equal(onlyDisplayChanged(parseConfig(base), after), onlyDisplay, String(change));
  }
});
