import path from 'node:path';
import { AnalyticsService } from '../src/core/analytics/analyticsService.js';
import { MAX_DAY_SIGNALS } from '../src/core/ipc/uiDay.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { RangeContextPool } from '../src/core/worker/rangeContextPool.js';
import { ANALYTICS_MAX_DAYS } from '../src/shared/analytics/constants.js';
import type { RangeAnalytics } from '../src/shared/analytics/rangeAnalytics.js';
import type { AnalyticsRequest } from '../src/shared/bridge/trackerApi.js';
import { shiftDayKey } from '../src/shared/i18n/formatters.js';
import { dayWindow } from '../test/support/analyticsDays.js';
import { printRatio } from '../test/support/benchmark.js';
import { busyDay } from '../test/support/busyDay.js';
import { PageStage } from '../test/support/pages.js';
import { BOOTSTRAP, trackerAnswers } from '../test/support/trackerAnswers.js';
import { uiDay } from '../test/support/uiDay.js';
import { workingWeeks } from '../test/support/workingWeeks.js';
import { benchFolder } from './support/database.js';
import { longestStallMs } from './support/eventLoop.js';

const RANGE = { fromDayKey: '2025-07-01', toDayKey: shiftDayKey('2025-07-01', ANALYTICS_MAX_DAYS - 1) };
const CONTEXTS = 500;
const APPS = 300;

/** Runs in the page: by dashboard, the shortest time until it is built, drawn and laid out. */
const DRAW_EVERY_DASHBOARD = `(() => {
  const entries = [...document.querySelectorAll('.ins-nav-item')];
  const rounds = Array.from({ length: 6 }, () => entries.map((entry) => {
    const begin = performance.now();
    entry.click();
    document.querySelector('.ins-page').getBoundingClientRect();
    return performance.now() - begin;
  })).slice(1);
  return entries.map((entry, i) => [entry.firstChild.textContent, Math.min(...rounds.map((times) => times[i]))]);
})()`;

/** Runs in the page: the dashboard with the most charts, and the shortest time in which they follow a new width. */
const FOLLOW_WIDTHS = `(async () => {
  const charts = () => document.querySelectorAll('.ins-svg-host').length;
  const entries = [...document.querySelectorAll('.ins-nav-item')];
  const counts = entries.map((entry) => (entry.click(), charts()));
  entries[counts.indexOf(Math.max(...counts))].click();
  const page = document.querySelector('.ins-page');
  const later = setTimeout;
  const times = [];
  for (const width of [600, 640, 600, 640, 600]) {
    const first = page.querySelector('.ins-svg-host > svg').outerHTML;
    times.push(await new Promise((done) => {
      // The charts answer in a timer: the one that changes them is measured.
      globalThis.setTimeout = (run, ms) => later(() => {
        const begin = performance.now();
        run();
        page.getBoundingClientRect();
        const took = performance.now() - begin;
        if (page.querySelector('.ins-svg-host > svg').outerHTML !== first) done(took);
      }, ms);
      page.style.width = width + 'px';
    }));
  }
  return [charts(), Math.min(...times)];
})()`;

await measureService();
await measureDashboards();

function printBound(what: string, ms: number, allowedMs: number): void {
  printRatio(what, ms, `the ${allowedMs} ms allowed`, allowedMs, 1);
}

/** Without the agent usage, which the benchmark of the agents measures. */
async function measureService(): Promise<void> {
  const store = SqliteStore.open(path.join(benchFolder(), 'signals.sqlite'));
  const days = Array.from({ length: ANALYTICS_MAX_DAYS }, (_, i) => {
    const dayStartMs = dayWindow(shiftDayKey(RANGE.fromDayKey, i)).fromMs;
    const { signals, ...rest } = busyDay({ dayStartMs, rows: MAX_DAY_SIGNALS - 100 });
    store.upsertMany(signals);
    return rest;
  });
  const pool = new RangeContextPool();
  const runtime = {
    store,
    agentSessions: () => days.flatMap(({ sessions }) => sessions),
    agentUsageReports: () => [],
    computeDayAnalytics: pool.runAnalytics.bind(pool),
  };
  const service = new AnalyticsService({
    runtime: async () => runtime,
    repos: () => days[0]?.repos ?? [],
    nowMs: Date.now,
    remoteHostIds: () => [],
    sourceLabels: () => undefined,
  });
  const computeMs = async () => {
    const begin = performance.now();
    const { failedDays } = await service.compute(RANGE);
    if (failedDays[0]) throw new Error(failedDays[0].message);
    return performance.now() - begin;
  };
  const what = `${ANALYTICS_MAX_DAYS} days of ${MAX_DAY_SIGNALS} rows`;
  const stallMs = await longestStallMs(async () => printBound(`compute ${what}`, await computeMs(), 20_000));
  printBound('the longest stall meanwhile', stallMs, 200);
  printBound('the same days, kept', Math.min(await computeMs(), await computeMs(), await computeMs()), 20);
  await pool.close();
  store.close();
}

async function measureDashboards(): Promise<void> {
  const stage = new PageStage();
  try {
    const page = await stage.open({
      answers: trackerAnswers({
        'tracker:day': uiDay(RANGE.toDayKey),
        'tracker:config-get': BOOTSTRAP.config,
        'tracker:analytics': (request) => crowded(workingWeeks(request as AnalyticsRequest)),
      }),
    });
    const run = <Result>(expression: string) => page.window.check.run<Result>(expression);
    await page.appears('.tab.is-active');
    await run(`localStorage.setItem('insights.range.v1', '${JSON.stringify({ preset: 'custom', ...RANGE })}')`);
    await run(`document.getElementById('tabbutton-auswertungen').click()`);
    await page.appears('.ins-root:has(.ins-status > .ins-spinner[hidden]) .ins-page');
    for (const [title, ms] of await run<[string, number][]>(DRAW_EVERY_DASHBOARD)) {
      printBound(`draw "${title}" with ${CONTEXTS} contexts and ${APPS} applications a day`, ms, 200);
    }
    const [charts, followMs] = await run<[number, number]>(FOLLOW_WIDTHS);
    printBound(`${charts} charts at a new width`, followMs, 50);
  } finally {
    await stage.close();
  }
}

function crowded(range: RangeAnalytics): RangeAnalytics {
  const keys = Array.from({ length: CONTEXTS }, (_, i) => `repo:${i}`);
  const contextMinutes = Object.fromEntries(keys.map((key, i) => [key, 1 + (i % 7)]));
  const appMs = Object.fromEntries(keys.slice(0, APPS).map((_, i) => [`app ${i}`, 1000 * (i + 1)]));
  return {
    ...range,
    contexts: keys.map((key) => ({ key, label: key, kind: 'workspace' })),
    days: range.days.map((day) => ({ ...day, contextMinutes, appMs })),
  };
}
