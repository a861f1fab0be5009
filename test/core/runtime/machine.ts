import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { TestContext } from 'node:test';
import { setImmediate as nextTurn } from 'node:timers/promises';
import Database from 'better-sqlite3';
import type {
  ActiveWindowInfo,
  CapturingApp,
  FileChangeEvent,
  PowerEvent,
  ProviderStatus,
  WifiConnection,
} from '../../../src/core/providers/ports.js';
import {
  DATABASE_FILE_NAME,
  type RuntimePlatform,
  type StoreProblem,
  type TrackerRuntimeOptions,
} from '../../../src/core/runtime/runtimeOptions.js';
import { TrackerRuntime } from '../../../src/core/runtime/trackerRuntime.js';
import { BACKUP_FOLDER_NAME } from '../../../src/core/store/backups.js';
import { defaultRunGit } from '../../../src/platform/git/defaultRunGit.js';
import { RemoteShell } from '../../../src/platform/ssh/remoteShell.js';
import { parseConfig } from '../../../src/shared/config/schema.js';
import { dayKeyOf } from '../../../src/shared/i18n/formatters.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import type { SignalType } from '../../../src/shared/model/signals.js';
import { tempFolder } from '../../support/tempFolder.js';

/** Ten o'clock on a summer day. */
export const START_MS = new Date(2026, 6, 6, 10).getTime();

/** A machine whose providers say what the test wants, with a user data folder of its own. */
export class TestMachine {
  readonly userDataPath: string;
  readonly clock = new FakeClock(START_MS);
  readonly problems: StoreProblem[] = [];
  idleSeconds = 0;
  locked: boolean | null = false;
  window: ActiveWindowInfo | null = window('editor');
  windowFailure: Error | null = null;
  windowStatus: ProviderStatus = { status: 'ok' };
  capturing: readonly CapturingApp[] = [];
  network: WifiConnection | null = { ssid: 'office' };
  /** Answers every watch request once the test resolves it. */
  watching: Promise<void> = Promise.resolve();
  /** The listeners of the folders that are watched now. */
  readonly watchers = new Set<(events: readonly FileChangeEvent[]) => void>();
  /** Without a client, unless the test has a remote machine. */
  createRemoteShell = (alias: string) => new RemoteShell({ alias, sshPath: path.join(this.userDataPath, 'no-ssh') });
  #powerListener: (event: PowerEvent) => void = () => {};

  constructor(private readonly t: TestContext) {
    this.userDataPath = tempFolder(t);
    mockTimers(t);
  }

  /** Creates a runtime that is stopped with the test. Today's backup exists already, unless the test wants to see one. */
  async create({
    config = {},
    backedUp = true,
    ...options
  }: Partial<Omit<TrackerRuntimeOptions, 'config'>> & {
    readonly config?: object;
    readonly backedUp?: boolean;
  } = {}): Promise<TrackerRuntime> {
    const backups = path.join(this.userDataPath, BACKUP_FOLDER_NAME);
    if (backedUp) {
      mkdirSync(backups, { recursive: true });
      writeFileSync(path.join(backups, `signals-${dayKeyOf(this.clock.now())}.sqlite`), '');
    }
    const runtime = await TrackerRuntime.create({
      userDataPath: this.userDataPath,
      config: parseConfig({ api: { enabled: options.parts?.startApi !== undefined }, ...config }),
      appVersion: '1.2.3',
      platform: this.platform(),
      clock: this.clock,
      onStoreProblem: (problem) => this.problems.push(problem),
      ...options,
    });
    this.t.after(() => runtime.stop('quit'));
    return runtime;
  }

  async start(options: Parameters<TestMachine['create']>[0] = {}): Promise<TrackerRuntime> {
    const runtime = await this.create(options);
    runtime.start();
    await this.end(runtime.whenServing());
    return runtime;
  }

  /** Lets time pass in steps of a second, and everything that it sets off come to its end. */
  async pass(seconds: number): Promise<void> {
    await nextTurn();
    for (let second = 0; second < seconds; second++) {
      this.clock.advance(1000);
      this.t.mock.timers.tick(1000);
      await nextTurn();
    }
  }

  /** Waits for work outside the process, such as a check of the database. */
  async until(isDone: () => boolean): Promise<void> {
    const latest = performance.now() + 20_000;
    while (!isDone()) {
      if (performance.now() > latest) throw new Error('nothing happened');
      await nextTurn();
    }
  }

  /** Awaits such work: by itself it would not keep the test alive. */
  async end<T>(work: Promise<T>): Promise<T> {
    let isDone = false;
    const note = () => {
      isDone = true;
    };
    work.then(note, note);
    await this.until(() => isDone);
    return work;
  }

  /** The clock goes on without the process. */
  sleep(seconds: number): void {
    this.clock.advance(seconds * 1000);
  }

  power(event: PowerEvent): void {
    this.#powerListener(event);
  }

  platform(): RuntimePlatform {
    return {
      system: 'linux',
      createIdleProvider: () => ({ getIdleSeconds: () => this.idleSeconds, isLocked: () => this.locked }),
      createPowerEvents: () => ({
        on: (listener) => {
          this.#powerListener = listener;
          return () => {
            this.#powerListener = () => {};
          };
        },
      }),
      createWindowProvider: () => ({
        getActiveWindow: async () => {
          if (this.windowFailure !== null) throw this.windowFailure;
          return this.window;
        },
        status: () => this.windowStatus,
      }),
      createMicrophoneProvider: () => ({ listCapturing: async () => this.capturing, status: () => ({ status: 'ok' }) }),
      createWifiProvider: () => ({
        current: async () => this.network,
        scan: async () => [{ ssid: 'office', signal: 80 }],
        status: () => ({ status: 'ok' }),
      }),
      createFileWatcher: () => ({
        watch: async (_roots, _globs, listener) => {
          await this.watching;
          this.watchers.add(listener);
          return async () => {
            this.watchers.delete(listener);
          };
        },
        status: () => ({ watching: ['/work'], skipped: [] }),
      }),
      createRemoteShell: (alias) => this.createRemoteShell(alias),
      runGit: defaultRunGit,
    };
  }
}

/**
 * Work of an earlier test that ends late, such as a check on another thread, clears its timer then. The mock would
 * take it for the timer that now stands in its place in the queue.
 */
function mockTimers(t: TestContext): void {
  t.mock.timers.enable({ apis: ['setInterval', 'setTimeout'] });
  const { setInterval, setTimeout, clearTimeout } = globalThis;
  const own = new Set<unknown>();
  const noting = (set: (run: () => void, ms?: number) => unknown) => (run: () => void, ms?: number) => {
    const timer = set(run, ms);
    own.add(timer);
    return timer;
  };
  // The end of the test puts the real ones back.
  Object.assign(globalThis, {
    setInterval: noting(setInterval),
    setTimeout: noting(setTimeout),
    clearTimeout: (timer: NodeJS.Timeout) => own.delete(timer) && clearTimeout(timer),
  });
}

export function window(title: string): ActiveWindowInfo {
  return { processId: 7, processName: title, path: `/usr/bin/${title}`, title };
}

/** Takes the database as another program does that writes into it; answers the function that gives it back. */
export function holdDatabase({ userDataPath }: TestMachine): () => void {
  const other = new Database(path.join(userDataPath, DATABASE_FILE_NAME));
  other.exec('BEGIN IMMEDIATE');
  return () => {
    other.exec('COMMIT');
    other.close();
  };
}

/** The rows of a type as `begin-end` in seconds after the start of the test, each with the wanted field. */
export function rows({ store }: TrackerRuntime, type: SignalType, field?: string): string[] {
  const everything = { fromMs: Number.MIN_SAFE_INTEGER, toMs: Number.MAX_SAFE_INTEGER, types: [type] };
  return store.queryRange(everything).map(({ beginMs, endMs, data }) => {
    const [begin, end] = [beginMs, endMs ?? beginMs].map((ms) => (ms - START_MS) / 1000);
    return `${begin}-${end}${field === undefined ? '' : ` ${data[field]}`}`;
  });
}

/** A promise that the test settles when it is time. */
export function later<T = void>(): { readonly promise: Promise<T>; readonly resolve: (value: T) => void } {
  let resolve: (value: T) => void = () => {};
  const promise = new Promise<T>((settle) => {
    resolve = settle;
  });
  return { promise, resolve: (value) => resolve(value) };
}
