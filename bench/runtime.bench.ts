import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { uiDataInfo } from '../src/core/ipc/uiDataInfo.js';
import { TrackerRuntime } from '../src/core/runtime/trackerRuntime.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { RemoteShell } from '../src/platform/ssh/remoteShell.js';
import { parseConfig } from '../src/shared/config/schema.js';
import { dayKeyOf } from '../src/shared/i18n/formatters.js';
import { FakeClock } from '../src/shared/model/clock.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';
import { benchFolder, DAY_MS, fillDays } from './support/database.js';
import { longestStallMs } from './support/eventLoop.js';

const NOW_MS = 20_000 * DAY_MS;

const userDataPath = benchFolder();
const store = SqliteStore.open(path.join(userDataPath, 'signals.sqlite'));
fillDays(store, NOW_MS - 90 * DAY_MS, 90);
const rows = store.count().toLocaleString('en');
store.close();

const clock = new FakeClock(NOW_MS);
const beginMs = performance.now();
let resume = () => {};
const runtime = await TrackerRuntime.create({
  userDataPath,
  clock,
  config: parseConfig({ api: { enabled: false }, microphone: { enabled: false }, wifi: { enabled: false } }),
  appVersion: '1.0.0',
  platform: {
    system: 'linux',
    createIdleProvider: () => ({ getIdleSeconds: () => 0, isLocked: () => false }),
    createPowerEvents: () => ({
      on: (listener) => {
        resume = () => listener('resume');
        return () => {};
      },
    }),
    createWindowProvider: () => ({ getActiveWindow: async () => null, status: () => ({ status: 'ok' }) }),
    createMicrophoneProvider: () => null,
    createWifiProvider: () => null,
    createRemoteShell: (alias) => new RemoteShell({ alias }),
    runGit: async () => '',
    createFileWatcher: () => ({ watch: async () => async () => {}, status: () => ({ watching: [], skipped: [] }) }),
  },
});
const createMs = performance.now() - beginMs;
runtime.start();
await runtime.whenServing();
const backupExists = async () => {
  while (runtime.latestBackup()?.dayKey !== dayKeyOf(clock.now())) await wait(5);
};
await backupExists();

const countMs = measureMs(() => runtime.store.count());
const statusMs = measureMs(() => {
  clock.advance(2_000);
  runtime.status();
});
printRatio(`The status over ${rows} rows (below 20 ms)`, statusMs, 'their count alone', countMs, 3);
const asked = { runtime, status: runtime.status(), userDataPath, retentionDays: 90, nowMs: NOW_MS };
const factsMs = measureMs(() => uiDataInfo({ ...asked, platform: 'linux' }));
printRatio(`The facts of the data area over ${rows} rows`, factsMs, 'the 200 ms allowed', 200, 1);

clock.advance(40 * DAY_MS);
// Recorded until yesterday: otherwise the retention would wait for a day.
const yesterdayMs = clock.now() - DAY_MS;
runtime.store.upsert({
  id: 'on',
  type: 'computer.active',
  beginMs: yesterdayMs - DAY_MS,
  endMs: yesterdayMs,
  data: {},
});
const stallMs = await longestStallMs(async () => {
  resume();
  await backupExists();
  // The check of the live file follows the backup, in a process of its own.
  await wait(2 * createMs);
});
const what = `Longest stall during the daily maintenance of ${rows} rows (below 150 ms)`;
printRatio(what, stallMs, 'the check at the start', createMs, 0.3);
await runtime.stop('quit');
