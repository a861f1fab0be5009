import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  collectorOf,
  countBucketOf,
  osMajorOf,
  uptimeBucketOf,
  validateEvent,
} from '../../../src/core/telemetry/catalogue.js';
import { dailyAttributes } from '../../../src/core/telemetry/configAttributes.js';
import { parseConfig } from '../../../src/shared/config/schema.js';

const COMMON = { channel: 'dev', platform: 'linux', arch: 'x64', language: 'de' };
const DAILY = dailyAttributes(
  { ...parseConfig({}), retentionDays: 9999 },
  { autostart: true, paused: false, pairedClients: 2, uptimeSec: 0 },
);

test('whatever the catalogue does not list fails the whole event', () => {
  const hostile = new Proxy({}, { get: () => assert.fail('thrown by a field') });
  const cases: readonly [name: unknown, attributes: unknown, verdict: string, common?: unknown][] = [
    ['telemetry_enabled', null, 'ok'],
    ['app_daily', DAILY, 'ok'],
    ['constructor', {}, 'unknown_event'],
    [['update'], { phase: 'ready' }, 'unknown_event'],
    ['telemetry_enabled', { title: 'secret' }, 'invalid_attributes'],
    ['telemetry_enabled', { language: 'en' }, 'invalid_attributes'],
    ['feature_toggled', { feature: 'git' }, 'invalid_attributes'],
    ['app_started', { first_run_after_install: true, os_major: 100 }, 'invalid_attributes'],
    ['app_daily', { ...DAILY, paused: 1 }, 'invalid_attributes'],
    ['app_daily', { ...DAILY, retention_days: 3651 }, 'invalid_attributes'],
    ['update', hostile, 'invalid_attributes'],
    ['update', { phase: 'ready' }, 'invalid_attributes', { ...COMMON, platform: 'freebsd' }],
    ['update', { phase: 'ready' }, 'invalid_attributes', { ...COMMON, user: 'mara' }],
  ];
  for (const [index, [name, attributes, verdict, common = COMMON]] of cases.entries()) {
    const event = validateEvent(name, attributes, common);
    assert.equal(event.ok ? 'ok' : event.reason, verdict, `case ${index}`);
  }
  assert.deepEqual(validateEvent('app_started', { first_run_after_install: false, os_major: undefined }, COMMON), {
    ok: true,
    name: 'app_started',
    attributes: { ...COMMON, first_run_after_install: false },
  });
});

test('counts, times, hosts and releases are told only roughly', () => {
  assert.equal([Number.NaN, -1, 1, 1.5, 2, 5, 5.5].map(countBucketOf).join(' '), '0 0 1 1 2-5 2-5 6+');
  const uptimes = [Number.NaN, 0.99, 1, 8, 24, 72].map((hours) => uptimeBucketOf(hours * 3600));
  assert.equal(uptimes.join(' '), '0-1 0-1 1-8 8-24 24-72 72+');
  assert.equal(
    ['remote:box', 'remote:box:git', 'remotely', 'git'].map(collectorOf).join(' '),
    'remote remote other git',
  );
  const majors = (platform: string, ...releases: string[]) => releases.map((release) => osMajorOf(platform, release));
  assert.deepEqual(majors('win32', '10.0.22000', '10.0.21999', '10.0', ''), [11, 10, 10, undefined]);
  assert.deepEqual([...majors('darwin', '24.1.0', '100.0.0'), ...majors('linux', '6.1.0')], [24, undefined, undefined]);
});
