import assert from 'node:assert/strict';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { type TestContext, test } from 'node:test';
import { type ConfigLoadOptions, loadConfig, loadOrCreateConfig } from '../../../src/core/config/configFile.js';
import { applyPrototypeDefaults, withMachineFolders } from '../../../src/core/config/machineDefaults.js';
import { LOCAL_DEVELOPMENT_ORIGINS, PRODUCTION_ORIGINS } from '../../../src/shared/config/origins.js';
import { parseConfig } from '../../../src/shared/config/schema.js';
import { tempFolder } from '../../support/tempFolder.js';

const NOW_MS = Date.UTC(2026, 8, 20, 11, 30);

function configFolder(t: TestContext, text?: string) {
  const folder = tempFolder(t);
  const filePath = join(folder, 'config.json');
  if (text !== undefined) {
    writeFileSync(filePath, text);
  }
  const load = (options: Partial<ConfigLoadOptions> = {}) =>
    loadOrCreateConfig({ filePath, nowMs: NOW_MS, ...options });
  return { folder, filePath, load, read: () => readFileSync(filePath, 'utf8') };
}

test('a missing file is created with every default, for a person to edit', (t) => {
  const { load, read } = configFolder(t);
  const { outcome, config } = load();
  assert.equal(outcome, 'created');
  assert.deepEqual(config, parseConfig({}));
  assert.match(read(), /^\{\n {2}"userActive": \{\n {4}"idleThresholdSec": 300,/);
  assert.match(read(), /"hosts": \[\]\n.*\}\n$/s);
  assert.deepEqual(load(), { outcome: 'loaded', config });
});

test('an unusable file is moved aside and never lost', (t) => {
  for (const text of ['', '\ufeff{}', '[]', '7', '{"retentionDays": 0}']) {
    const { folder, load, read } = configFolder(t, text);
    const result = load();
    assert.equal(result.outcome, 'invalid');
    const name = 'config.invalid-2026-09-20T11-30-00-000Z.json';
    assert.equal(result.outcome === 'invalid' && result.quarantinePath, join(folder, name));
    assert.equal(readFileSync(join(folder, name), 'utf8'), text);
    assert.deepEqual(JSON.parse(read()), parseConfig({}));
  }
});

test('a second unusable file of the same moment gets a name of its own', (t) => {
  const { folder, filePath, load } = configFolder(t, 'first');
  load();
  writeFileSync(filePath, 'second');
  load();
  assert.equal(readFileSync(join(folder, 'config.invalid-2026-09-20T11-30-00-000Z-2.json'), 'utf8'), 'second');
});

test('a file that cannot be read stays in its place', (t) => {
  const { folder, filePath, load } = configFolder(t);
  mkdirSync(filePath);
  const result = load();
  assert.equal(result.outcome, 'invalid');
  assert.ok(!('quarantinePath' in result));
  assert.deepEqual(readdirSync(folder), ['config.json']);
});

test('repairs are written back and happen once', (t) => {
  const { load, read } = configFolder(t, '{}');
  const first = load();
  assert.deepEqual(first.outcome === 'loaded' && first.migrated, [
    'microphone: added the section (enabled, pollIntervalMs)',
    'telemetry: added the section (enabled: false, asked: false)',
  ]);
  assert.deepEqual(JSON.parse(read()), first.config);
  assert.ok(!('migrated' in load()));
});

test('an installed build allows no local development origin but a paired one', (t) => {
  const folder = tempFolder(t);
  const paired = LOCAL_DEVELOPMENT_ORIGINS[2] ?? '';
  const tokens = [
    { id: 'a', tokenHash: 'A'.repeat(64), origin: paired },
    { id: 'b', tokenHash: 'short', origin: 'x' },
  ];
  writeFileSync(join(folder, 'tokens.json'), JSON.stringify({ version: 1, tokens }));
  const { allowedOrigins } = loadConfig(folder, true).config.api;
  assert.deepEqual(allowedOrigins.slice(0, 3), PRODUCTION_ORIGINS);
  assert.deepEqual(allowedOrigins.slice(4), [paired]);
});

test('folders left to the machine are filled in', () => {
  const config = parseConfig({ copilot: { sessionStateDir: '/own' } });
  const machine = { homeDir: '/home/me', codexHome: ' /codex ', copilotHome: '/copilot', directoryExists: () => true };
  const loaded = applyPrototypeDefaults(config, {}, machine);
  const filled = withMachineFolders(loaded, machine);
  assert.equal(filled.claude.projectsDir, join('/home/me', '.claude', 'projects'));
  assert.equal(filled.codex.sessionsDir, join('/codex', 'sessions'));
  assert.equal(filled.copilot.sessionStateDir, '/own');
  assert.deepEqual(filled.git.roots, [join('/home/me', 'source', 'repos')]);
  assert.equal(loaded.claude.projectsDir, null, 'what is loaded is also saved');

  const other = { ...machine, codexHome: ' ', directoryExists: () => false };
  const bare = withMachineFolders(applyPrototypeDefaults(config, {}, other), other);
  assert.equal(bare.codex.sessionsDir, join('/home/me', '.codex', 'sessions'));
  assert.deepEqual(bare.git.roots, []);
});

test('the usual folder of repositories is suggested once, and stays out when the user takes it out', (t) => {
  const roots = [join('/home/me', 'source', 'repos')];
  const cases = [
    [undefined, roots],
    ['null', roots],
    ['{"git": {"enabled": true}}', roots],
    ['{"git": {"roots": []}}', []],
  ] as const;
  for (const [text, expected] of cases) {
    const machine = { homeDir: '/home/me', directoryExists: () => true };
    const { load } = configFolder(t, text);
    const { config } = load({ fill: (parsed, file) => applyPrototypeDefaults(parsed, file, machine) });
    assert.deepEqual(config.git.roots, expected, text);
  }
});

test('a leading ~ is the home folder in every folder of this machine, and in none of another', () => {
  const config = parseConfig({
    files: { includeFolders: ['~/work', '~'], folderLevels: { '~/work': 2 } },
    git: { roots: ['~\\work', '~other/work', '/a/~/b'] },
    claude: { projectsDir: '~/work' },
    codex: { sessionsDir: '~/work' },
    copilot: { sessionStateDir: '~/work' },
    remote: { hosts: [{ id: 'box', sshAlias: 'box', label: 'Box', git: { roots: ['~/work'] } }] },
  });
  const [homeDir, work] = [join('/home/me'), join('/home/me', 'work')];
  const { files, git, claude, codex, copilot, remote } = withMachineFolders(config, {
    homeDir,
    directoryExists: () => true,
  });
  assert.deepEqual([files.includeFolders, files.folderLevels], [[work, homeDir], { [work]: 2 }]);
  assert.deepEqual(git.roots, [work, '~other/work', '/a/~/b']);
  assert.deepEqual([claude.projectsDir, codex.sessionsDir, copilot.sessionStateDir], [work, work, work]);
  assert.deepEqual(remote.hosts[0]?.git.roots, ['~/work']);
});
