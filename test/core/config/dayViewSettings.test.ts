import assert from 'node:assert/strict';
import { join, resolve } from 'node:path';
import { test } from 'node:test';
import { dayViewSettings } from '../../../src/core/config/dayViewSettings.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { recordingSetupOf } from '../../../src/shared/config/recordingSetup.js';
import { parseConfig } from '../../../src/shared/config/schema.js';

const host = (id: string, files: object, enabled = true) => ({
  id,
  sshAlias: id,
  label: id.toUpperCase(),
  enabled,
  files,
});

test('a source without a folder asks for one, whatever its switch says', () => {
  const cases = [
    [{ enabled: true, includeFolders: [] }, 'noFolder'],
    [{ enabled: false, includeFolders: [] }, 'noFolder'],
    [{ enabled: false, includeFolders: ['/a'] }, 'off'],
    [{ enabled: true, includeFolders: ['/a'] }, 'on'],
  ] as const;
  for (const [files, state] of cases) {
    assert.equal(recordingSetupOf(parseConfig({ files })).files, state);
  }
});

test('tracked folders are listed once, with the level of any way to write them', () => {
  const config = parseConfig({
    files: {
      includeFolders: [' C:\\Arbeit\\repos ', 'c:\\arbeit\\repos\\', ' ', '/work/./a/', 'C:\\'],
      folderLevels: { 'c:\\Arbeit\\repos\\': 2 },
    },
  });
  assert.deepEqual(dayViewSettings(config, new MemoryStore()).includeFolders, [
    { path: 'C:\\Arbeit\\repos', level: 2 },
    { path: resolve(join('/work', 'a')), level: 0 },
    { path: 'C:\\', level: 0 },
  ]);
});

test('folders of remote hosts have their home folder in place', () => {
  const files = { enabled: true, includeFolders: ['~/src/', '/data', '/data/', '~'] };
  const config = parseConfig({
    remote: {
      hosts: [
        host('known', files, false),
        host('unknown', { enabled: true, includeFolders: ['~/src'] }),
        host('off', { ...files, enabled: false }),
      ],
    },
  });
  const store = new MemoryStore();
  store.kvSet('remote.known.remote.home', '/home/me/');
  const settings = dayViewSettings(config, store);
  assert.deepEqual(settings.remoteFolders, [{ source: 'known', folders: ['/home/me/src', '/data', '/home/me'] }]);
  assert.equal(settings.sourceLabels('known'), 'KNOWN');
  assert.equal(settings.sourceLabels('local'), undefined);
});

test('the demo has folders of its own and claims nothing about recording', () => {
  const settings = dayViewSettings(parseConfig({}), new MemoryStore(), undefined, [{ path: 'C:\\demo', level: 1 }]);
  assert.deepEqual(settings.includeFolders, [{ path: 'C:\\demo', level: 1 }]);
  assert.ok(!('recordingSetup' in settings));
});
