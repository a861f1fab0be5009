import path from 'node:path';
import { DayAnswers } from '../src/core/ipc/dayAnswers.js';
import { uiDataInfo } from '../src/core/ipc/uiDataInfo.js';
import { TrackerRuntime } from '../src/core/runtime/trackerRuntime.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { RemoteShell } from '../src/platform/ssh/remoteShell.js';
import { startOfLocalDay, startOfNextLocalDay } from '../src/shared/attribution/localDays.js';
import { parseConfig } from '../src/shared/config/schema.js';
import { dayKeyOf } from '../src/shared/i18n/formatters.js';
import { FakeClock } from '../src/shared/model/clock.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';
import { busyDay } from '../test/support/busyDay.js';
import { benchFolder, DAY_MS, fillDays } from './support/database.js';
import { longestStallMs } from './support/eventLoop.js';

const ROWS = 20_000;
const SESSIONS = 5_000;
const TOKENS = { input: 1_000, output: 5_000, cacheRead: 90_000, cacheCreation5m: 4_000, cacheCreation1h: 0 };
const nowMs = new Date(2026, 9, 20, 18).getTime();
const dayStartMs = startOfLocalDay(nowMs);
const { signals, repos } = busyDay({ dayStartMs, rows: ROWS - 88, repos: 1_000 });

await answerDays();
await tellDataFacts();

async function answerDays(): Promise<void> {
  const runtime = await createRuntime((store) => {
    store.upsertMany(signals);
    store.transaction(() => storeSessions(store));
  });
  const days = new DayAnswers();
  const input = {
    dayKey: dayKeyOf(nowMs),
    fromMs: dayStartMs,
    toMs: startOfNextLocalDay(dayStartMs),
    runtime,
    config: runtime.config,
    repos,
    sourceLabels: () => undefined,
    now: () => nowMs,
  };
  const day = await days.answer(input);
  const hitMs = measureMs(() => days.answer(input));

  let stallMs = Number.POSITIVE_INFINITY;
  let wholeMs = Number.POSITIVE_INFINITY;
  for (let round = 0; round < 10; round++) {
    // Every heartbeat makes today's answer stale.
    runtime.store.kvSet('bench.round', round);
    const begin = performance.now();
    stallMs = Math.min(stallMs, await longestStallMs(() => days.answer(input)));
    wholeMs = Math.min(wholeMs, performance.now() - begin);
  }
  const size = `a day of ${day.signals.length} rows and ${day.sessions.length} of ${SESSIONS} sessions`;
  printRatio(`Longest stall while ${size} is answered (below 150 ms)`, stallMs, 'the whole answer', wholeMs, 0.5);
  const what = `An unchanged day beside ${repos.length} repositories (below 3 ms)`;
  printRatio(
    what,
    hitMs,
    'the repositories as JSON',
    measureMs(() => JSON.stringify(repos)),
    5,
  );
  await runtime.stop('quit');
}

async function tellDataFacts(): Promise<void> {
  const runtime = await createRuntime((store) => fillDays(store, nowMs - 90 * DAY_MS, 90));
  const status = { collectors: [], databasePath: runtime.databasePath };
  const infoMs = measureMs(() =>
    uiDataInfo({ runtime, status, platform: 'linux', userDataPath: '', retentionDays: 90, nowMs }),
  );
  const what = `The facts of ${runtime.store.count()} rows (below 50 ms)`;
  printRatio(
    what,
    infoMs,
    'counting them by type',
    measureMs(() => runtime.store.countsByType()),
    1.5,
  );
  await runtime.stop('quit');
}

/** A runtime over a database that was filled before; it records nothing by itself. */
async function createRuntime(fill: (store: SqliteStore) => void): Promise<TrackerRuntime> {
  const userDataPath = benchFolder();
  const store = SqliteStore.open(path.join(userDataPath, 'signals.sqlite'));
  fill(store);
  store.close();
  return TrackerRuntime.create({
    userDataPath,
    clock: new FakeClock(nowMs),
    config: parseConfig({ api: { enabled: false }, claude: { projectsDir: userDataPath } }),
    appVersion: '1.0.0',
    platform: {
      system: 'linux',
      createIdleProvider: () => ({ getIdleSeconds: () => 0, isLocked: () => false }),
      createPowerEvents: () => ({ on: () => () => {} }),
      createWindowProvider: () => ({ getActiveWindow: async () => null, status: () => ({ status: 'ok' }) }),
      createMicrophoneProvider: () => null,
      createWifiProvider: () => null,
      createRemoteShell: (alias) => new RemoteShell({ alias }),
      runGit: async () => '',
      createFileWatcher: () => ({ watch: async () => async () => {}, status: () => ({ watching: [], skipped: [] }) }),
    },
  });
}

/** Eighty sessions on each day, the busy one included. */
function storeSessions(store: SqliteStore): void {
  for (let i = 0; i < SESSIONS; i++) {
    const beginMs = dayStartMs + 9 * 3_600_000 - Math.floor(i / 80) * DAY_MS + (i % 80) * 60_000;
    const messageTimes = Array.from({ length: 30 }, (_, n) => beginMs + n * 20_000);
    const usage = { 'claude-opus-4-1': TOKENS };
    store.kvSet(`claude.session.session-${i}`, {
      version: 3,
      sessionId: `session-${i}`,
      project: repos[i % 12]?.workTree,
      projectSlug: '',
      messageTimes,
      promptTimes: messageTimes.filter((_, n) => n % 5 === 0),
      usageByMessageId: {},
      tokensByModel: usage,
      subagentTokensByModel: {},
      usageByHour: { [new Date(beginMs).toISOString().slice(0, 13)]: { main: usage, subagent: {} } },
    });
  }
}
