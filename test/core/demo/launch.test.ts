import assert from 'node:assert/strict';
import path from 'node:path';
import { test } from 'node:test';
import { demoPresetOf, parseDemoLaunch, resolveDemoDir } from '../../../src/core/demo/launch.js';
import { demoStartConfig, withDemoRemoteHosts } from '../../../src/core/demo/startConfig.js';
import { parseConfig } from '../../../src/shared/config/schema.js';

const parse = (line: string) => parseDemoLaunch(line.split(' '), new Date(2026, 2, 4, 23).getTime());

test('the flags of the demo', () => {
  const live = { badge: true, bar: true };
  assert.deepEqual(parse('--demo'), { demo: true, anchor: '2026-03-04', language: null, demoDir: null, display: live });
  const display = { badge: false, bar: true };
  assert.deepEqual(
    parse(
      '--demo-anchor=2026-03-02 --demo --demo-lang en --demo-lang de --demo-dir x --demo-bar on --demo-preset website',
    ),
    { demo: true, anchor: '2026-03-02', language: 'en', demoDir: 'x', display },
  );
  assert.deepEqual([live, display].map(demoPresetOf), ['live', null]);
  for (const line of ['--demo=1', '--demo-anchor 2026-03-02 --demo-shots'])
    assert.deepEqual(parse(line), { demo: false });
});

test('the first wrong flag is told', () => {
  for (const [line, message] of [
    ['--demo-bar --demo-lang=en', '--demo-lang needs --demo'],
    ['--demo --demo-anchor 2026-02-30', '--demo-anchor expects a day as YYYY-MM-DD, got "2026-02-30"'],
    ['--demo --demo-anchor --demo-lang x', '--demo-anchor expects a day as YYYY-MM-DD, got nothing'],
    ['--demo --demo-lang EN', '--demo-lang expects de or en, got "EN"'],
    ['--demo --demo-dir=\t', '--demo-dir expects the folder of the demo data (world.json, scenarios/)'],
    ['--demo --demo-preset constructor', '--demo-preset expects live or website'],
    ['--demo --demo-bar --demo-badge yes', '--demo-badge expects on or off'],
  ] as const) {
    assert.deepEqual(parse(line), { demo: 'invalid', message });
  }
});

test("a named folder wins, then the shared one, then the project's own; an installed program has none", () => {
  const find = (named: string | null, isPackaged: boolean, exists: boolean) => {
    const where = { isPackaged, appPath: '/code/app', cwd: '/here', exists: () => exists };
    return Object.entries(resolveDemoDir(named, where, path.posix.resolve)).join();
  };
  assert.equal(find('days', true, false), 'demoDir,/here/days');
  assert.equal(find(null, false, true), 'demoDir,/code/DemoData/novlet');
  assert.equal(find(null, false, false), 'demoDir,/code/app/demo');
  assert.match(find(null, true, true), /^message,--demo-dir <folder> is required/);
});

test('the demo keeps off the real port and keys, and keeps what its profile chose', () => {
  const { api, ui, telemetry, notes } = demoStartConfig(parseConfig({}), 'en');
  assert.deepEqual([api.port, ui.language, telemetry.asked, notes.shortcut], [41_347, 'en', true, '']);
  assert.equal(demoStartConfig(parseConfig({ notes: { shortcut: 'Alt+D' } }), null).notes.shortcut, 'Alt+D');

  const host = (id: string) => ({ id, label: 'Demo', sshAlias: id, user: 'u', home: '/u' });
  const own = { api: { port: 41_338 }, ui: { language: 'de' }, remote: { hosts: [{ ...host('a'), label: 'Mine' }] } };
  const config = withDemoRemoteHosts(demoStartConfig(parseConfig(own), null), [host('b'), host('a')]);
  assert.deepEqual([config.api.port, config.ui.language], [41_338, 'de']);
  assert.deepEqual(
    config.remote.hosts.map(({ id, label, files }) => [id, label, files.enabled, ...files.includeFolders]),
    [
      ['a', 'Mine', false],
      ['b', 'Demo', true, '~/src'],
    ],
  );
});
