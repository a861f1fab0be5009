import assert from 'node:assert/strict';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { createServer } from 'node:http';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { AgentCollector } from '../../../../src/core/agents/agentCollector.js';
import { FileChangeAggregator } from '../../../../src/core/files/fileChangeAggregator.js';
import { GitCollector } from '../../../../src/core/git/gitCollector.js';
import { SqliteStore } from '../../../../src/core/store/sqliteStore.js';
import { freeLoopbackPort } from '../../../../src/main/checks/loopback.js';
import {
  essentialsOf,
  type Findings,
  runSelftest,
  type SelftestOptions,
} from '../../../../src/main/checks/selftest/runSelftest.js';
import { createMachinePlatform } from '../../../../src/platform/machinePlatform.js';
import { setEnvironment } from '../../../shell/linux/privateBus.js';
import { tempFolder } from '../../../support/tempFolder.js';

/** A run that does not wait, on a machine that nobody sits at. */
function run(t: TestContext, options: Partial<SelftestOptions> = {}) {
  const platform = createMachinePlatform({
    power: { idleSeconds: () => 900, idleState: () => 'locked', on: () => () => {} },
    display: { frontWindow: async () => null },
    helpers: { sourcesPath: process.cwd() },
  });
  const usual = { userDataPath: tempFolder(t), appFolder: process.cwd(), appVersion: '1.2.3', seconds: 0, platform };
  return runSelftest({ ...usual, ...options }, (step) => t.after(step));
}

function failing(essentials: Record<string, boolean>): string[] {
  return Object.keys(essentials).filter((name) => !essentials[name]);
}

test('a sound program passes without a user, and each wrong finding fails exactly its essential', async (t) => {
  const result = await run(t);
  assert.deepEqual([result.ok, result.errors, failing(result.essentials)], [true, [], []]);
  const { countsInStore, recovery, remote } = result;
  assert.deepEqual([countsInStore['git.commit'], countsInStore['git.checkout']], [1, 1]);
  assert.equal(result.windowRowsHaveProcessName, false);
  assert.equal(remote.connectionError, 'ssh_config');
  assert.deepEqual(recovery.notices, ['recovered: Signal-Datenbank neu aufgebaut']);
  assert.ok(recovery.seededRows === 4003 && recovery.imported < 4000 && existsSync(recovery.quarantineDir ?? ''));

  const store = SqliteStore.open(result.databasePath);
  const blocks = store
    .queryRange({ fromMs: 0, toMs: Number.MAX_SAFE_INTEGER, types: ['agent.block'] })
    .filter(({ data }) => data['sessionId'] !== 'seeded')
    .map(({ beginMs, endMs, data }) => {
      const [begin, end] = [beginMs, endMs ?? 0].map((ms) => new Date(ms).toISOString());
      return `${data['agent']} ${begin?.slice(5, 19)} to ${end?.slice(11, 19)}, ${data['promptCount']}`;
    });
  store.close();
  assert.deepEqual(blocks, [
    'codex 06-07T08:20:01 to 08:20:14, 1',
    'claude-code 09-15T08:00:00 to 08:05:20, 2',
    'claude-code 09-15T09:00:00 to 09:00:30, 1',
    'claude-code 09-16T10:00:00 to 10:02:00, 2',
    'codex 10-01T07:00:01 to 07:00:22, 1',
    'codex 10-01T09:00:01 to 09:00:22, 1',
    'copilot 10-28T09:00:10 to 09:00:40, 1',
    'copilot 10-28T13:00:10 to 13:00:40, 1',
  ]);

  const wrong: readonly [keyof Findings, object, string][] = [
    ['countsInStore', { 'computer.active': undefined }, 'computerActive'],
    ['audioCapture', { readBack: false }, 'audioCapture'],
    ['http', { signals: 500 }, 'apiReachable'],
    ['http', { foreignOrigin: 401 }, 'foreignOriginRefused'],
    ['recovery', { detected: false }, 'databaseRecovered'],
    ['recovery', { freshDatabaseHealthy: false }, 'databaseRecovered'],
    ['rangeContext', { mode: 'inline' }, 'contextOnWorker'],
    ['http', { codexSessionCount: 2 }, 'codexServed'],
    ['http', { copilotSessionsWithCredits: 2 }, 'copilotServed'],
    ['wifi', { inWorkBlocks: true }, 'wifiServed'],
    ['remote', { collectorErrors: 1 }, 'remoteIsolated'],
    ['durations', { runPendingMs: 30_000 }, 'remoteIsolated'],
    ['notes', { served: false }, 'notesServed'],
  ];
  for (const [part, change, essential] of wrong) {
    const findings = { ...result, [part]: Object.assign({}, result[part], change) };
    assert.deepEqual(failing(essentialsOf(findings)), [essential]);
  }
});

test('without an API that listens or answers, only the store passes', async (t) => {
  const port = await freeLoopbackPort();
  const [unbound, deaf] = await Promise.all([
    run(t, { parts: { startApi: () => Promise.reject(new Error('no port')) } }),
    run(t, { parts: { startApi: async () => ({ port, close: async () => {} }) } }),
  ]);
  for (const { ok, essentials, http } of [unbound, deaf]) {
    assert.deepEqual([ok, essentials.computerActive, essentials.databaseRecovered], [false, true, true]);
    assert.equal(failing(essentials).length, 9);
    assert.deepEqual(new Set(Object.values(http)), new Set([0]));
  }
  assert.deepEqual(unbound.errors, ['the API is not listening, no HTTP check was possible']);
  assert.equal(deaf.errors.length, 13);
  assert.match(deaf.errors[9] ?? '', /^GET \/api\/v1\/signals from a foreign origin: Error: connect ECONNREFUSED/);
});

test('dead collectors and refused requests are lines of the errors', async (t) => {
  const dead = () => Promise.reject(new Error('dead'));
  t.mock.method(GitCollector.prototype, 'poll', dead);
  t.mock.method(AgentCollector.prototype, 'scan', dead);
  t.mock.method(FileChangeAggregator.prototype, 'add', () => {});
  const port = await freeLoopbackPort();
  const api = createServer((request, response) =>
    response.writeHead(/include=/.test(request.url ?? '') ? 500 : 200).end(),
  );
  t.after(() => api.close());
  await once(api.listen(port, '127.0.0.1'), 'listening');
  const { errors } = await run(t, { parts: { startApi: async () => ({ port, close: async () => {} }) } });
  assert.deepEqual(errors, [
    'GET /api/v1/work-blocks?include=colours answered 500',
    'GET /api/v1/work-blocks?include=folders answered 500',
    'collector git: no git.commit was stored',
    'collector git: no git.checkout was stored',
    'collector git: poll_failed',
    'collector files: no file.changed was stored',
    'collector claude: scan_failed',
    'collector codex: scan_failed',
    'collector copilot: scan_failed',
  ]);
});

test('missing fixtures fail their agents, while a missing git is only told', async (t) => {
  const appFolder = tempFolder(t);
  setEnvironment(t, { PATH: appFolder });
  const { essentials, errors, copilot } = await run(t, { appFolder });
  assert.deepEqual(failing(essentials), ['codexServed', 'copilotServed']);
  assert.deepEqual(
    errors.map((line) => line.split(':')[0]),
    ['claude fixtures', 'codex fixtures', 'copilot fixtures', 'git'],
  );
  assert.ok(copilot.detail?.startsWith(path.join(appFolder, 'test/fixtures/copilot/session-state: ')));
});
