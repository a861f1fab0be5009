import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type MigrationOptions, migrateConfig } from '../../../src/core/config/migrateConfig.js';
import {
  DEFAULT_EXCLUSIONS,
  PREVIOUS_EXCLUSIONS,
  TRACKER_WINDOW_EXCLUSION,
} from '../../../src/shared/config/exclusions.js';
import {
  DEFAULT_ALLOWED_ORIGINS,
  LOCAL_DEVELOPMENT_ORIGINS,
  PRODUCTION_ORIGINS,
  TEST_ENVIRONMENT_ORIGIN,
} from '../../../src/shared/config/origins.js';
import { DEFAULT_FILE_EXCLUDE_GLOBS, FILE_EXCLUDE_GLOBS_BEFORE_VS } from '../../../src/shared/config/remoteHosts.js';
import { parseConfig } from '../../../src/shared/config/schema.js';

/** Migrates a file that has the newer sections, so that only the fields of the test are noted. */
function migrate(fields: object, options: Omit<MigrationOptions, 'raw'> = {}) {
  const raw = { microphone: {}, telemetry: {}, ...fields };
  return migrateConfig(parseConfig(raw), { raw, ...options });
}

test('an untouched list gets what the newer default adds, an edited one nothing', () => {
  const untouched = [...FILE_EXCLUDE_GLOBS_BEFORE_VS].reverse();
  const { config, migrated } = migrate({ files: { excludeGlobs: untouched, folderLevels: {} } });
  assert.deepEqual(new Set(config.files.excludeGlobs), new Set(DEFAULT_FILE_EXCLUDE_GLOBS));
  assert.deepEqual(config.files.excludeGlobs.slice(0, 8), untouched);
  assert.equal(migrated[0], 'files.excludeGlobs: added **/.vs/**');
  assert.equal(migrated.length, 9);

  for (const edited of [untouched.slice(1), [...untouched, 'mine']]) {
    assert.deepEqual(migrate({ files: { excludeGlobs: edited, folderLevels: {} } }).migrated, []);
  }
});

test('exclusion rules are compared without their labels', () => {
  const exclusions = PREVIOUS_EXCLUSIONS.map(({ match, mode }) => ({ label: 'renamed', mode, match })).reverse();
  const { config, migrated } = migrate({ windows: { exclusions } });
  assert.deepEqual(config.windows.exclusions.at(-1), TRACKER_WINDOW_EXCLUSION);
  assert.deepEqual(migrated, ['windows.exclusions: added Tracker window (this program)']);
});

test('the rule for the tracker window learns the new name in its place', () => {
  const old = { match: { titleRegex: '^Orvane Zemrik' }, mode: 'redact', label: 'mine' };
  const { config, migrated } = migrate({ windows: { exclusions: [old, ...DEFAULT_EXCLUSIONS.slice(0, 2)] } });
  assert.deepEqual(config.windows.exclusions[0], { ...old, match: TRACKER_WINDOW_EXCLUSION.match });
  assert.deepEqual(migrated, [
    'windows.exclusions: the rule for the tracker window matches the new name "Orvane Novlet" too',
  ]);
});

test('a pinned colour moves to the new key unless that one has a newer pin', () => {
  const pin = (colour: string) => ({ colour, label: '' });
  const byContext = {
    'projekt:a': pin('w1'),
    mail: pin('w2'),
    'projekt:b': pin('w3'),
    'arbeitsbereich:b': pin('w4'),
  };
  const { config, migrated } = migrate({ colours: { byContext } });
  assert.deepEqual(Object.entries(config.colours.byContext), [
    ['arbeitsbereich:a', pin('w1')],
    ['mail', pin('w2')],
    ['arbeitsbereich:b', pin('w4')],
  ]);
  assert.deepEqual(migrated, [
    'colours.byContext: projekt:a is now arbeitsbereich:a',
    'colours.byContext: projekt:b is now arbeitsbereich:b',
  ]);
});

test('the oldest list of origins gains the newer ones, and the test environment once', () => {
  const [release = ''] = PRODUCTION_ORIGINS;
  const { config, migrated } = migrate({ api: { allowedOrigins: [release] } }, { packaged: true });
  assert.deepEqual(config.api.allowedOrigins, [...PRODUCTION_ORIGINS, TEST_ENVIRONMENT_ORIGIN]);
  assert.equal(migrated.length, 3);

  const removedByUser = { allowedOrigins: [...PRODUCTION_ORIGINS], testEnvironmentOffered: true };
  assert.deepEqual(migrate({ api: removedByUser }).migrated, []);
});

test('only an installed build drops local development origins, and no paired one', () => {
  const api = { allowedOrigins: [...DEFAULT_ALLOWED_ORIGINS], testEnvironmentOffered: true };
  assert.deepEqual(migrate({ api }).migrated, []);
  const pairedOrigins = LOCAL_DEVELOPMENT_ORIGINS.slice(0, 1);
  const { config, migrated } = migrate({ api }, { packaged: true, pairedOrigins });
  assert.deepEqual(config.api.allowedOrigins, [...PRODUCTION_ORIGINS, TEST_ENVIRONMENT_ORIGIN, ...pairedOrigins]);
  assert.deepEqual(migrated, [
    `api.allowedOrigins: removed the local development origins ${LOCAL_DEVELOPMENT_ORIGINS.slice(1).join(', ')}`,
  ]);
});

test('a file that holds no object gets no note about missing sections', () => {
  assert.deepEqual(migrateConfig(parseConfig(null), { raw: null }).migrated, []);
});
