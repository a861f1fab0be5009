import assert from 'node:assert/strict';
import { randomUUID } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { dailyAttributes } from '../../../src/core/telemetry/configAttributes.js';
import { deleteTelemetryQueue, telemetryQueuePath, telemetryStateFile } from '../../../src/core/telemetry/stateFile.js';
import { Telemetry, type TelemetryOptions, type TelemetrySink } from '../../../src/core/telemetry/telemetry.js';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../src/shared/base/time.js';
import { parseConfig } from '../../../src/shared/config/schema.js';
import { fakeSchedule } from '../../support/fakeSchedule.js';
import { tempFolder } from '../../support/tempFolder.js';

const NO = parseConfig({});
const YES = parseConfig({ telemetry: { enabled: true, asked: true } });
const FACTS = { autostart: false, paused: false, pairedClients: 0, uptimeSec: 0 };

/** A data folder, in which the service can be started any number of times. */
function machine(t: TestContext) {
  const folder = tempFolder(t);
  const { clock, schedule, pass } = fakeSchedule(20_000 * DAY_MS);
  const state = telemetryStateFile(folder);
  const seen: string[] = [];
  const log: string[] = [];
  const sink: TelemetrySink = {
    emit: (name, attributes) =>
      seen.push(name === 'app_daily' ? name : [name, ...Object.values(attributes).slice(4)].join(' ')),
    shutdown: async (_, mode) => void seen.push(mode),
  };
  const start = (config = YES, different: Partial<TelemetryOptions> = {}) => {
    const telemetry = new Telemetry({
      available: true,
      createSink: async () => sink,
      deleteQueue: () => deleteTelemetryQueue(folder),
      state,
      newInstallId: randomUUID,
      clock,
      schedule,
      common: () => ({ channel: 'dev', platform: 'linux', arch: 'x64', language: 'de' }),
      daily: (running) => dailyAttributes(running, FACTS),
      log: (_, message) => log.push(message),
      ...different,
    });
    telemetry.start(config);
    return telemetry;
  };
  /** What reached the sink since the last call, after that much time. */
  const sent = async (ms = 0) => {
    await pass(ms);
    return seen.splice(0);
  };
  return { folder, queue: telemetryQueuePath(folder), clock, state, sink, log, start, sent };
}

test('without a yes, or where telemetry is not available, nothing is loaded, written or left behind', async (t) => {
  const { folder, queue, log, start, sent } = machine(t);
  mkdirSync(queue);
  for (const telemetry of [start(NO), start(YES, { available: false })]) {
    telemetry.track('update', { phase: 'ready' });
    telemetry.trackError('git', 'scan_failed');
  }
  assert.deepEqual([await sent(2 * DAY_MS), readdirSync(folder), log], [[], [], []]);
});

test('a yes is announced, switches follow, and a no ends everything but the install id', async (t) => {
  const { queue, state, start, sent } = machine(t);
  const telemetry = start(NO);
  const withFiles = { ...YES, files: { ...YES.files, enabled: true } };
  telemetry.applyConfig(withFiles);
  assert.deepEqual(await sent(MINUTE_MS), ['telemetry_enabled', 'app_daily']);
  telemetry.applyConfig({ ...YES, wifi: { ...YES.wifi, recordNearby: false } });
  telemetry.trackProcessGone('renderer', 'clean-exit');
  telemetry.trackProcessGone('child', 'eaten');
  assert.deepEqual(await sent(), [
    'feature_toggled files false',
    'feature_toggled wifi_nearby false',
    'process_gone child other',
  ]);

  const before = state.read();
  mkdirSync(queue);
  telemetry.applyConfig(NO);
  assert.equal(existsSync(queue), false);
  telemetry.track('update', { phase: 'ready' });
  // A yes that comes while the old sink still closes belongs to a new one.
  telemetry.applyConfig(YES);
  assert.deepEqual(await sent(HOUR_MS), ['discard', 'telemetry_enabled']);
  assert.deepEqual(state.read(), before);
});

test('a no or a quit while the sink is made sends nothing', async (t) => {
  for (const end of ['no', 'quit']) {
    const { queue, sink, start, sent } = machine(t);
    const loading = Promise.withResolvers<TelemetrySink>();
    const telemetry = start(YES, { createSink: () => loading.promise });
    telemetry.track('update', { phase: 'ready' });
    await sent();
    if (end === 'no') telemetry.applyConfig(NO);
    else await telemetry.shutdown(1);
    mkdirSync(queue);
    loading.resolve(sink);
    assert.deepEqual(await sent(DAY_MS), ['discard']);
    assert.equal(existsSync(queue), end === 'quit');
  }
});

test('fifty events wait for the sink, and a sink that cannot be made is told of once', async (t) => {
  const { log, start, sent } = machine(t);
  const [working, broken] = [start(), start(YES, { createSink: () => Promise.reject(new Error('gone')) })];
  for (let count = 0; count < 51; count++) {
    for (const telemetry of [working, broken]) telemetry.track('update', { phase: 'error' });
  }
  assert.equal((await sent()).length, 50);
  working.track('Secret Title' as 'update', { phase: 'ready' });
  broken.track('Secret Title' as 'update', { phase: 'ready' });
  assert.deepEqual(log.sort(), [
    'dropped <invalid name>: unknown_event',
    'on',
    'the exporter could not be loaded: gone',
  ]);
});

test('an error is reported once a day, also across a restart, and never with the name of a host', async (t) => {
  const { clock, start, sent } = machine(t);
  const first = start();
  first.trackError('remote:alpha', 'ssh_auth');
  first.trackError('remote:beta:git', 'ssh_auth');
  first.trackError('sessionLocked', 'write_failed');
  assert.deepEqual(await sent(), ['collector_error remote ssh_auth', 'collector_error other other']);
  const second = start();
  second.trackError('remote:alpha', 'ssh_auth');
  assert.deepEqual(await sent(), []);
  clock.advance(DAY_MS);
  second.trackError('remote:alpha', 'ssh_auth');
  assert.deepEqual(await sent(), ['collector_error remote ssh_auth']);
});

test('the daily event goes out once in 24 hours, whatever restarts, failures and the clock do', async (t) => {
  const { clock, start, sent } = machine(t);
  let failures = 1;
  const daily = () => (failures-- > 0 ? assert.fail('no status') : dailyAttributes(YES, FACTS));
  const first = start(YES, { daily });
  assert.deepEqual([await sent(MINUTE_MS), await sent(HOUR_MS)], [[], ['app_daily']]);
  await first.shutdown(1_000);
  start();
  assert.deepEqual([await sent(DAY_MS - MINUTE_MS), await sent(HOUR_MS)], [['flush'], ['app_daily']]);
  clock.set(clock.now() - 365 * DAY_MS);
  assert.deepEqual(await sent(2 * HOUR_MS), ['app_daily']);
});

test('a bad key of the state file spoils no other', async (t) => {
  const { folder, state, start, sent } = machine(t);
  const stored = { installId: randomUUID().toUpperCase(), lastDailyAt: 5, errorDay: -1, errorsSent: ['x'.repeat(101)] };
  writeFileSync(path.join(folder, 'telemetry.json'), JSON.stringify(stored));
  start();
  await sent();
  const { installId, ...rest } = state.read();
  assert.match(installId ?? '', /^[0-9a-f-]{36}$/);
  assert.deepEqual(rest, { lastDailyAt: 5, errorDay: null, errorsSent: [] });
});
