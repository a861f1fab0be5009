import { readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import type { TestContext } from 'node:test';
import { CONFIG_FILE_NAME } from '../../../src/core/config/configFile.js';
import type { TrackerRuntime } from '../../../src/core/runtime/trackerRuntime.js';
import type { IpcContext } from '../../../src/main/channels/ipcContext.js';
import { registerIpcHandlers } from '../../../src/main/channels/registerIpcHandlers.js';
import { RuntimeHost, type RuntimeHostOptions } from '../../../src/main/runtimeHost.js';
import type { TrackerAnswers, TrackerChannel } from '../../../src/shared/bridge/trackerApi.js';
import { parseConfig, type TrackerConfig } from '../../../src/shared/config/schema.js';
import { setFormatLocale, setLanguage } from '../../../src/shared/i18n/texts.js';
import { FakeShell } from '../../../src/shell/fake/fakeShell.js';
import { TestMachine } from '../../core/runtime/machine.js';

export const MAIN_PAGE = 'app://tracker/index.html';

export interface TestWindow {
  readonly machine: TestMachine;
  readonly host: RuntimeHost;
  /** The one of this moment. */
  readonly runtime: TrackerRuntime;
  readonly shell: FakeShell;
  /** Set, it makes the next runtime fail to start. */
  startFailure: Error | null;
  ask<Channel extends TrackerChannel>(channel: Channel, payload?: unknown): Promise<TrackerAnswers[Channel]>;
  readonly remove: () => void;
}

type WindowOptions = Partial<IpcContext> & Pick<RuntimeHostOptions, 'completeConfig'> & { readonly config?: object };

/** The main window's channels over a real runtime, which records an invented machine into a folder of its own. */
export async function openWindow(
  t: TestContext,
  { config = {}, completeConfig, ...context }: WindowOptions = {},
): Promise<TestWindow> {
  setLanguage('en');
  setFormatLocale('de-AT');
  const machine = new TestMachine(t);
  const initial = parseConfig({ ...QUIET, ...config });
  writeFileSync(path.join(machine.userDataPath, CONFIG_FILE_NAME), JSON.stringify(initial));
  const opened = {
    startFailure: null as Error | null,
    get runtime(): TrackerRuntime {
      return runtimeOf(host);
    },
  };
  const host: RuntimeHost = await RuntimeHost.create({
    userDataPath: machine.userDataPath,
    config: initial,
    ...(completeConfig && { completeConfig }),
    appVersion: '1.2.3',
    platform: machine.platform(),
    clock: machine.clock,
    createRuntime: (options) => {
      if (opened.startFailure !== null) throw opened.startFailure;
      return machine.create(options);
    },
  });
  await machine.end(runtimeOf(host).whenServing());
  const shell = new FakeShell();
  shell.app.version = '1.2.3';
  const window = shell.windows.create({
    url: 'app://tracker/index.html',
    bridge: '',
    title: '',
    content: { width: 1, height: 1 },
    frame: true,
    resizable: true,
    onCloseRequest: () => 'hide',
  });
  const remove = registerIpcHandlers({
    shell,
    host,
    locale: () => ({ language: 'en', formatLocale: 'de-AT', systemLanguage: 'en' }),
    trustedUrls: [MAIN_PAGE],
    getWindow: () => window,
    nowMs: () => machine.clock.now(),
    ...context,
  });
  return Object.assign(opened, {
    machine,
    host,
    shell,
    remove,
    // Work on another thread does not keep the test alive.
    ask: (channel: TrackerChannel, payload?: unknown) => machine.end(shell.request(channel, payload)) as never,
  });
}

export function runtimeOf({ state }: RuntimeHost): TrackerRuntime {
  if (!('runtime' in state)) throw new Error(`no runtime: the host is ${state.kind}`);
  return state.runtime;
}

/** Nothing but the channels shall write into the store, and no port is opened. */
const QUIET = { api: { enabled: false }, microphone: { enabled: false }, wifi: { enabled: false } };

/** What the next start of the program would load. */
export function savedConfig({ machine }: TestWindow): TrackerConfig {
  return parseConfig(JSON.parse(readFileSync(path.join(machine.userDataPath, CONFIG_FILE_NAME), 'utf8')));
}
