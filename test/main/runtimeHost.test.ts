import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { TrackerRuntimeOptions } from '../../src/core/runtime/runtimeOptions.js';
import type { TrackerRuntime } from '../../src/core/runtime/trackerRuntime.js';
import { RuntimeHost } from '../../src/main/runtimeHost.js';
import { parseConfig, type TrackerConfig } from '../../src/shared/config/schema.js';
import { setLanguage } from '../../src/shared/i18n/texts.js';

/** Stands for a runtime: the host only starts, stops and asks it. */
class StandIn {
  readonly signalWrites = 10;
  lastWindowPollMs: number | null = null;
  displayConfigs = 0;
  running = false;
  stops = 0;
  #endStart: () => void = () => {};
  readonly listeners = new Set<() => void>();

  constructor(
    readonly config: TrackerConfig,
    readonly startError: string | null,
    readonly isSlow: boolean,
    readonly storeStartup: { readonly kind: string },
  ) {}

  async start(): Promise<void> {
    if (this.startError !== null) throw new Error(this.startError);
    this.running = true;
    if (this.isSlow) {
      await new Promise<void>((resolve) => {
        this.#endStart = resolve;
      });
    }
  }

  async stop(): Promise<void> {
    this.stops += 1;
    this.running = false;
    this.#endStart();
  }

  status() {
    if (!this.running) throw new Error('the store is closed');
    return { recording: true, apiEnabled: this.config.api.enabled, apiPort: this.config.api.port, errors: [] };
  }

  onStatusChange(listener: () => void): () => void {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  }

  tell(): void {
    for (const listener of this.listeners) listener();
  }

  applyDisplayConfig(): void {
    this.displayConfigs += 1;
  }
}

async function createHost(store = 'ok') {
  setLanguage('en');
  const made: StandIn[] = [];
  const next = { startError: null as string | null, isSlow: false, store };
  const applied: TrackerConfig[] = [];
  const config = parseConfig({ api: { enabled: false } });
  const host = await RuntimeHost.create({
    userDataPath: '/nowhere',
    config,
    appVersion: '1',
    platform: {} as TrackerRuntimeOptions['platform'],
    onConfigApplied: (each) => applied.push(each),
    createRuntime: async (options) => {
      const runtime = new StandIn(options.config, next.startError, next.isSlow, { kind: next.store });
      made.push(runtime);
      return runtime as unknown as TrackerRuntime;
    },
  });
  return { host, made, next, applied, config };
}

const changed = (config: TrackerConfig): TrackerConfig => ({ ...config, git: { ...config.git, enabled: false } });

test('a change of display settings keeps the runtime, any other replaces it', async () => {
  const { host, made, applied, config } = await createHost();
  let notices = 0;
  host.onStatusChange(() => {
    notices += 1;
  });
  assert.deepEqual(await host.applyConfig({ ...config, ui: { ...config.ui, language: 'de' } }), { restarted: false });
  assert.equal(made.length, 1);
  assert.equal(made[0]?.displayConfigs, 1);

  assert.deepEqual(await host.applyConfig(changed(config)), { restarted: true });
  assert.deepEqual([made.length, made[0]?.running, made[1]?.running], [2, false, true]);
  assert.equal(notices, 1);
  assert.equal(applied.length, 2);
  assert.equal(host.health().signalWrites, 20);

  made[0]?.tell();
  assert.equal(notices, 1, 'the old runtime is no longer heard');
  made[1]?.tell();
  assert.equal(notices, 2);
});

test('after a failed change the status tells it, and restoring the old settings records again', async () => {
  const { host, made, next, config } = await createHost();
  let notices = 0;
  host.onStatusChange(() => {
    notices += 1;
  });
  next.startError = 'no disk';
  const answer = await host.applyConfig(changed(config));
  assert.equal(answer.restarted, false);
  assert.match(answer.warning ?? '', /could not apply them right away: no disk\./);
  assert.equal(host.status().recording, false);
  assert.equal(notices, 1);
  assert.equal(made[1]?.stops, 1, 'the half started runtime gives its resources back');

  next.startError = null;
  assert.deepEqual(await host.applyConfig(config), { restarted: true });
  assert.equal(host.status().recording, true);
});

test('a stop during a change ends the runtime that is about to take over, however long it takes to start', async () => {
  const { host, made, next, config } = await createHost();
  next.isSlow = true;
  const change = host.applyConfig(changed(config));
  await nextTurn();
  assert.equal(host.isSwapping, true);
  assert.equal(host.status().recording, true, 'the last known status');
  await host.stop('quit');
  await change;
  assert.deepEqual(
    made.map((runtime) => runtime.running),
    [false, false],
  );
  assert.match((await host.applyConfig(config)).warning ?? '', /shutting down/);
});

test('a database that could not be used at the start is tried again until it can', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const { host, made, next } = await createHost('blocked');
  const pass = async () => {
    t.mock.timers.tick(60_000);
    await host.settled();
    await nextTurn();
  };
  await pass();
  assert.deepEqual([made.length, made[0]?.running], [2, false]);
  next.store = 'ok';
  await pass();
  assert.equal(made.length, 3);
  await pass();
  assert.deepEqual([made.length, made[2]?.running], [3, true]);
});
