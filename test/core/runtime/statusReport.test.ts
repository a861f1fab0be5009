import assert from 'node:assert/strict';
import { test } from 'node:test';
import { RemoteShellError, type RemoteShellStatus } from '../../../src/core/remote/connection.js';
import type { RemoteHostInit } from '../../../src/core/remote/host/remoteHostUnit.js';
import type { RemoteHostPart } from '../../../src/core/runtime/parts.js';
import type { TrackerRuntime } from '../../../src/core/runtime/trackerRuntime.js';
import { parseConfig } from '../../../src/shared/config/schema.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import type { RemoteHostStatus } from '../../../src/shared/model/trackerStatus.js';
import { rows, TestMachine } from './machine.js';

const HOSTS = {
  remote: {
    hosts: [
      { id: 'nas', sshAlias: 'nas', label: 'NAS' },
      { id: 'old', sshAlias: 'old', label: 'Old box', enabled: false },
    ],
  },
};

test('an open error wins over a pause, and a pause over what is switched on', async (t) => {
  useEnglish(t);
  const machine = new TestMachine(t);
  const startApi = () => Promise.reject(new Error('No free port'));
  const runtime = await machine.start({ parts: { startApi } });
  await machine.pass(20);
  assert.deepEqual(lineOf(runtime, 'wifi'), ['ok', 'connected, 1 network in the last scan']);
  assert.deepEqual(lineOf(runtime, 'api'), ['error', 'Error: No free port (listen_failed)']);
  assert.deepEqual(lineOf(runtime, 'store'), ['ok', '5 rows, latest backup 06.07.2026']);
  runtime.pause(15);
  assert.deepEqual(lineOf(runtime, 'wifi'), ['disabled', 'paused']);
  assert.deepEqual(lineOf(runtime, 'files'), ['disabled', 'paused']);
  assert.deepEqual(lineOf(runtime, 'computerActive'), ['ok', undefined]);
  assert.equal(lineOf(runtime, 'api')[0], 'error');
  assert.deepEqual(
    runtime.info().sources.map(({ state }) => state),
    ['paused'],
  );
});

test('the status is made once for everybody who asks, until it is old or outdated', async (t) => {
  const machine = new TestMachine(t);
  const runtime = await machine.start();
  const first = runtime.status();
  machine.sleep(1.9);
  assert.equal(runtime.status(), first);
  machine.sleep(0.1);
  const second = runtime.status();
  assert.notEqual(second, first);
  runtime.applyDisplayConfig(runtime.config);
  assert.notEqual(runtime.status(), second);
  const third = runtime.status();
  machine.clock.set(machine.clock.now() - 3_600_000);
  assert.notEqual(runtime.status(), third, 'the clock was set back');
});

test('a remote host shows its connection, and its sources their failures', async (t) => {
  useEnglish(t);
  const machine = new TestMachine(t);
  const nas = new FakeHost();
  const runtime = await machine.start({
    config: HOSTS,
    parts: { createRemoteHost: (options) => nas.withOptions(options) },
  });
  let notified = 0;
  runtime.onStatusChange(() => {
    notified += 1;
  });
  const hosts = () => runtime.remoteHostStatuses().map(({ label, state, text }) => `${label} ${state}: ${text}`);

  nas.connect({ state: 'error', errorKind: 'auth', message: 'Login refused.', hint: 'Check the key.' });
  assert.deepEqual(
    runtime.status().errors.map(({ collector, code, detail }) => [collector, code, detail]),
    [['remote:nas', 'ssh_auth', 'Login refused. Check the key.']],
  );
  nas.connect({ state: 'connected', lastOkMs: 1 });
  nas.connect({ state: 'connected', lastOkMs: 2 });
  assert.equal(notified, 2);
  assert.deepEqual(runtime.status().errors, []);
  assert.deepEqual(lineOf(runtime, 'remote:nas'), ['ok', 'NAS: connected']);

  nas.failure = new Error('folder not found');
  await machine.pass(8);
  assert.deepEqual(nas.ticks, ['git', 'claude', 'sessions']);
  assert.deepEqual(hosts(), ['NAS connected: connected, error: Error: folder not found', 'Old box disabled: off']);
  assert.deepEqual(lineOf(runtime, 'remote:nas')[0], 'error');

  nas.failure = new RemoteShellError({ kind: 'network', message: 'Connection lost.' });
  await machine.pass(60);
  assert.match(hosts()[0] ?? '', /folder not found/);

  const { config } = runtime;
  runtime.applyDisplayConfig({
    ...config,
    remote: { hosts: config.remote.hosts.map((host) => ({ ...host, label: host.label.toUpperCase() })) },
  });
  assert.equal(nas.label, 'NAS');
  assert.match(hosts()[1] ?? '', /^OLD BOX/);
  runtime.pause(null);
  assert.deepEqual(lineOf(runtime, 'remote:nas'), ['disabled', 'NAS: paused']);
  nas.ticks.length = 0;
  await machine.pass(600);
  assert.deepEqual(nas.ticks, []);
  assert.equal(rows(runtime, 'tracker.error').length, 4);
});

function useEnglish(t: { after(run: () => void): void }): void {
  setLanguage('en');
  t.after(() => setLanguage('de'));
}

function lineOf(runtime: TrackerRuntime, id: string) {
  const line = runtime.status().collectors.find((each) => each.id === id);
  return [line?.status, line?.detail];
}

/** A host with repositories, Claude Code and logins. */
class FakeHost implements RemoteHostPart {
  readonly id = 'nas';
  config = parseConfig(HOSTS).remote.hosts[0] as RemoteHostPart['config'];
  label = '';
  readonly gitEnabled = true;
  readonly claudeEnabled = true;
  readonly codexEnabled = false;
  readonly copilotEnabled = false;
  readonly sessionsEnabled = true;
  readonly filesEnabled = false;
  readonly repoCount = null;
  readonly repoIdentities = [];
  readonly ticks: string[] = [];
  failure: Error | null = null;
  #connection: RemoteShellStatus = { state: 'idle' };
  #listener: (connection: RemoteShellStatus) => void = () => {};

  withOptions({ config }: RemoteHostInit): this {
    this.config = config;
    return this;
  }

  connect(connection: RemoteShellStatus): void {
    this.#connection = connection;
    this.#listener(connection);
  }

  pollGit = () => this.#tick('git');
  scanClaude = () => this.#tick('claude');
  scanCodex = () => this.#tick('codex');
  scanCopilot = () => this.#tick('copilot');
  pollSessions = () => this.#tick('sessions');
  pollFiles = () => this.#tick('files');

  async #tick(name: string): Promise<void> {
    this.ticks.push(name);
    if (this.failure !== null) throw this.failure;
  }

  connection(): RemoteShellStatus {
    return this.#connection;
  }

  onStatus(listener: (connection: RemoteShellStatus) => void): () => void {
    this.#listener = listener;
    return () => {};
  }

  describe({ paused }: { readonly paused: boolean }): Pick<RemoteHostStatus, 'state' | 'text'> {
    return paused ? { state: 'disabled', text: 'paused' } : { state: 'connected', text: 'connected' };
  }

  setLabel(label: string): void {
    this.label = label;
  }

  start(): void {}
  stop(): void {}
  close(): void {}
}
