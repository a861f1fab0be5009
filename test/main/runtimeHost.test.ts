import assert from 'node:assert/strict';
import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import Database from 'better-sqlite3';
import { withMachineFolders } from '../../src/core/config/machineDefaults.js';
import { DATABASE_FILE_NAME } from '../../src/core/runtime/runtimeOptions.js';
import { TrackerRuntime } from '../../src/core/runtime/trackerRuntime.js';
import { RuntimeHost, type RuntimeHostOptions } from '../../src/main/runtimeHost.js';
import { parseConfig, type TrackerConfig } from '../../src/shared/config/schema.js';
import { setLanguage } from '../../src/shared/i18n/texts.js';
import { holdDatabase, later, rows, START_MS, TestMachine } from '../core/runtime/machine.js';
import { signal } from '../support/signals.js';
import { runtimeOf } from './channels/testWindow.js';

const NO_API = parseConfig({ api: { enabled: false } });
const WITH_API = parseConfig({});
const listening = async () => ({ port: 41337, close: async () => {} });

async function createHost(t: TestContext, options: Partial<RuntimeHostOptions> = {}, machine = new TestMachine(t)) {
  setLanguage('en');
  const host = await RuntimeHost.create({
    userDataPath: machine.userDataPath,
    config: NO_API,
    appVersion: '1',
    clock: machine.clock,
    platform: machine.platform(),
    onStoreProblem: (problem) => machine.problems.push(problem),
    createRuntime: (each) => machine.create(each),
    ...options,
  });
  t.after(() => host.stop('quit'));
  const database = () => new Database(path.join(machine.userDataPath, DATABASE_FILE_NAME));
  return { host, machine, database };
}

const changed = (config: TrackerConfig): TrackerConfig => ({ ...config, retentionDays: config.retentionDays + 1 });
const errorCodes = (host: RuntimeHost) => host.status().errors.map(({ code }) => code);

test('a change of display settings keeps the runtime, any other replaces it', async (t) => {
  const applied: TrackerConfig[] = [];
  const { host, machine } = await createHost(t, { onConfigApplied: (config) => applied.push(config) });
  const first = runtimeOf(host);
  await machine.pass(10);
  const german: TrackerConfig = { ...NO_API, ui: { ...NO_API.ui, language: 'de' } };
  assert.deepEqual(await host.applyConfig(german), { restarted: false });
  assert.equal(runtimeOf(host), first);
  assert.equal(first.config, german);

  const { lastWindowPollMs } = host.health();
  assert.deepEqual(await machine.end(host.applyConfig(changed(NO_API))), { restarted: true });
  const second = runtimeOf(host);
  assert.notEqual(second, first);
  assert.equal(applied.length, 2);
  assert.deepEqual(host.health(), { signalWrites: first.signalWrites + second.signalWrites, lastWindowPollMs });

  let notices = 0;
  host.onStatusChange(() => notices++);
  first.applyDisplayConfig(german);
  assert.equal(notices, 0, 'the old runtime is no longer heard');
  second.pause(null);
  assert.ok(notices > 0);
});

test('nobody waits for folders and repositories, at the start or after a change, and the API only briefly', async (t) => {
  const machine = new TestMachine(t);
  const repository = path.join(machine.userDataPath, 'repos', 'shop', '.git');
  mkdirSync(path.join(repository, 'logs'), { recursive: true });
  writeFileSync(path.join(repository, 'HEAD'), 'ref: refs/heads/main\n');
  machine.watching = later().promise;
  const config = parseConfig({
    files: { enabled: true, includeFolders: ['/work'] },
    git: { roots: [path.join(machine.userDataPath, 'repos')] },
  });
  const platform = { ...machine.platform(), runGit: () => new Promise<never>(() => {}) };
  const { host } = await createHost(t, { config, platform, parts: { startApi: listening } }, machine);
  assert.deepEqual([host.status().recording, host.status().apiPort], [true, null]);
  await machine.pass(3);
  assert.equal(host.status().apiPort, 41337);

  const change = host.applyConfig({ ...config, api: NO_API.api });
  await machine.end(host.use((runtime) => runtime.pause(null)));
  await machine.pass(30);
  assert.deepEqual(rows(runtimeOf(host), 'tracker.paused'), ['3-33']);
  assert.deepEqual(await change, { restarted: true });
});

test('a question that loses its runtime is answered by the next one, an action is not repeated', async (t) => {
  const { host, machine } = await createHost(t);
  const slow = later();
  const count: Parameters<RuntimeHost['use']>[0] = async ({ store }) => {
    await slow.promise;
    return store.count();
  };
  const [read, used] = [host.read(count), host.use(count)];
  await machine.end(host.applyConfig(changed(NO_API)));
  slow.resolve();
  await assert.rejects(used, /closed/);
  assert.equal(await read, runtimeOf(host).store.count());
  await assert.rejects(
    host.read(() => Promise.reject(new Error('its own fault'))),
    /its own fault/,
  );
});

test('settings that could not be applied are an open error, and are tried again every minute', async (t) => {
  const { host, machine, database } = await createHost(t);
  const other = database();
  const version = Number(other.pragma('user_version', { simple: true }));
  other.pragma(`user_version = ${version + 1}`);
  const config = changed(NO_API);
  const answer = await machine.end(host.applyConfig(config));
  assert.equal(answer.restarted, false);
  assert.match(answer.warning ?? '', /could not apply them right away: .*Recording has stopped/);
  assert.deepEqual([host.state.kind, host.status().recording, errorCodes(host)], ['blocked', false, ['start_failed']]);
  assert.equal(host.config, config);
  assert.equal(await host.read((runtime) => runtime.config), config);

  await machine.pass(61);
  assert.equal(host.state.kind, 'blocked');
  other.pragma(`user_version = ${version}`);
  other.close();
  await machine.pass(61);
  assert.deepEqual([host.state.kind, host.status().recording, errorCodes(host)], ['running', true, []]);
  assert.equal(runtimeOf(host).config.retentionDays, config.retentionDays);
});

test('a blocked database is told once, is not taken for a port in use, and is tried again', async (t) => {
  const machine = new TestMachine(t);
  await (await machine.start()).stop('quit');
  const other = new Database(path.join(machine.userDataPath, DATABASE_FILE_NAME));
  other.exec('PRAGMA locking_mode = EXCLUSIVE; BEGIN IMMEDIATE');
  const { host } = await createHost(t, { config: WITH_API, parts: { startApi: listening } }, machine);
  assert.deepEqual(errorCodes(host), ['database_locked']);
  assert.deepEqual(await machine.end(host.applyConfig(changed(WITH_API))), { restarted: true });
  await host.use((runtime) => runtime.pause(null));
  other.close();
  await machine.pass(60);
  await machine.until(() => host.status().apiPort !== null);
  assert.deepEqual([host.state.kind, host.status().paused], ['running', true], 'a pause meanwhile holds');
  assert.equal(machine.problems.length, 1);
});

test('rows that wait for a locked database outlive their runtime', async (t) => {
  const { host, machine } = await createHost(t);
  await machine.pass(10);
  const giveBack = holdDatabase(machine);
  await machine.pass(10);
  await machine.end(host.applyConfig(changed(NO_API)));
  await machine.pass(10);
  giveBack();
  await machine.pass(10);
  assert.deepEqual(rows(runtimeOf(host), 'user.active', 'endReason'), ['0-20 quit', '20-40 null']);
});

test('a shorter retention deletes nothing for a day after its save, and no other save puts the deletion off', async (t) => {
  const quiet = { computerActive: { heartbeatSec: 3600 }, userActive: { pollSec: 3600 }, windows: { enabled: false } };
  const config = parseConfig({ ...quiet, api: { enabled: false }, microphone: { enabled: false } });
  const { host, machine } = await createHost(t, { config });
  const save = (change: Partial<TrackerConfig>) => machine.end(host.applyConfig({ ...host.config, ...change }));
  const isKeptAfter = async (hours: number) => {
    machine.sleep(hours * 3600);
    t.mock.timers.tick(hours * 3_600_000);
    await machine.pass(5);
    return runtimeOf(host).store.get('old') !== null;
  };
  const daysAgo = (days: number) => START_MS - days * 86_400_000;
  runtimeOf(host).store.upsertMany([
    signal({ type: 'computer.active', beginMs: daysAgo(2) }),
    signal({ id: 'old', beginMs: daysAgo(32) }),
  ]);
  assert.equal(await isKeptAfter(20), true);
  await save({ retentionDays: 9 });
  assert.equal(await isKeptAfter(20), true);
  await save({ wifi: { ...config.wifi, enabled: false } });
  assert.equal(await isKeptAfter(3), true);
  assert.equal(await isKeptAfter(1), false);
});

test('a port in use is told with the save', async (t) => {
  const { host, machine } = await createHost(t, { parts: { startApi: () => Promise.reject(new Error('in use')) } });
  const change = host.applyConfig(WITH_API);
  await machine.pass(1);
  assert.match((await machine.end(change)).warning ?? '', /could not bind port 41337/);
});

test('after a stop during a change no runtime is left, and nobody gets one', async (t) => {
  const { host, machine } = await createHost(t);
  const first = runtimeOf(host);
  const change = host.applyConfig(changed(NO_API));
  assert.equal(host.state.kind, 'takingOver');
  assert.equal(host.status().recording, true, 'the last known status');
  const refused = assert.rejects(
    host.use(() => {}),
    /shutting down/,
  );
  await machine.end(Promise.all([host.stop('quit'), change, refused]));
  assert.throws(() => first.store.count(), /closed/);
  assert.equal(host.state.kind, 'stopped');
  assert.match((await host.applyConfig(NO_API)).warning ?? '', /shutting down/);
});

test('an agent whose folder was emptied in the settings is read in its usual one', async (t) => {
  const machine = new TestMachine(t);
  const home = { homeDir: machine.userDataPath, directoryExists: () => true };
  const { host } = await createHost(t, { completeConfig: (config) => withMachineFolders(config, home) }, machine);
  await machine.end(host.applyConfig(changed(NO_API)));
  const { claude, git } = runtimeOf(host).config;
  assert.equal(claude.projectsDir, path.join(home.homeDir, '.claude', 'projects'));
  assert.deepEqual(git.roots, [], 'a list that was emptied stays empty');
});

test('a runtime that was replaced is not kept in memory', async (t) => {
  setFlagsFromString('--expose-gc');
  const collectGarbage: () => void = runInNewContext('gc');
  const { host, machine } = await createHost(t, { createRuntime: TrackerRuntime.create });
  const first = new WeakRef(runtimeOf(host));
  await machine.end(host.applyConfig(changed(NO_API)));
  // Its last backup may still be under way.
  await machine.until(() => {
    collectGarbage();
    return first.deref() === undefined;
  });
});
