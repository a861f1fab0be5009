import { buildContextCatalog } from '../src/shared/attribution/contextCatalog.js';
import { indexKnownWorkspaces, matchKnownWorkspace } from '../src/shared/attribution/knownWorkspaces.js';
import { localDayStarts, startOfNextLocalDay } from '../src/shared/attribution/localDays.js';
import { NORMALIZED_PATH_CACHE_SIZE, normalizePath } from '../src/shared/attribution/paths.js';
import { buildRangeContext } from '../src/shared/attribution/rangeContext.js';
import { computeServedDayColours } from '../src/shared/colours/dayColours.js';
import { measureMs, printFigure, printRatio } from '../test/support/benchmark.js';
import { type BusyDay, busyDay } from '../test/support/busyDay.js';

const DAY_MS = 86_400_000;
const fromMs = new Date(2026, 4, 12).getTime();
const toMs = startOfNextLocalDay(fromMs);

const emptyHeap = heapAfterPaths(0);
const firstPaths = heapAfterPaths(NORMALIZED_PATH_CACHE_SIZE) - emptyHeap;
const allPaths = heapAfterPaths(5 * NORMALIZED_PATH_CACHE_SIZE) - emptyHeap;
printFigure('Memory for 100,000 paths', allPaths / firstPaths, 'times that for 20,000', 1.5);

const day = busyDay({ dayStartMs: fromMs });
compareWithCopy('Context of a day, 20,000 rows and 300 repositories', day, 8, () =>
  buildRangeContext({ ...day, fromMs, toMs }),
);

const smaller = busyDay({ dayStartMs: fromMs, rows: 10_000 });
const context = buildRangeContext({ ...smaller, fromMs, toMs });
const includeFolders = [{ path: 'C:\\work', level: 1 }];
compareWithCopy('Colours of a day, 10,000 rows', smaller, 5, () =>
  computeServedDayColours({ ...smaller, fromMs, toMs, nowMs: toMs, includeFolders }, context),
);

const month = busyMonth();
compareWithCopy('Catalog of a month, 1,800 calls and 5,900 windows', month, 5, () => buildContextCatalog(month));

const names = Array.from({ length: 600 }, (_, i) => ({ name: `Acme.Module${i}` }));
const titles = Array.from({ length: 6_000 }, (_, i) => `Order ${i} · Acme.Module${i % 900} - Google Chrome`);
compareWithCopy('Known names in 6,000 titles, 600 names', titles, 10, () => {
  const index = indexKnownWorkspaces(names);
  return titles.map((title) => matchKnownWorkspace(title, index));
});

const together = busyDay({ dayStartMs: fromMs, rows: 9_900, calls: 62, sessions: 62 });
const spread = spreadOver(62, together);
printRatio(
  'Context of 62 days, 9,900 rows',
  measureMs(() => buildRangeContext({ ...spread, fromMs, toMs: fromMs + 62 * DAY_MS })),
  'the same rows in one day',
  measureMs(() => buildRangeContext({ ...together, fromMs, toMs })),
  1.5,
);

/** Copying the same data as text is the least that an answer about them costs. */
function compareWithCopy(what: string, data: unknown, atMost: number, run: () => unknown): void {
  const copyMs = measureMs(() => JSON.parse(JSON.stringify(data)));
  printRatio(what, measureMs(run), 'copying the same data', copyMs, atMost);
}

function busyMonth(): BusyDay {
  const days = localDayStarts(fromMs, fromMs + 30 * DAY_MS).map((dayStartMs) =>
    busyDay({ dayStartMs, rows: 394, calls: 60 }),
  );
  return {
    signals: days.flatMap(({ signals }) => signals),
    sessions: days.flatMap(({ sessions }) => sessions),
    repos: days[0]?.repos ?? [],
  };
}

/** The same rows and sessions at their clock times, each on one of many days. */
function spreadOver(days: number, { signals, sessions, repos }: BusyDay): BusyDay {
  const later = (i: number) => (atMs: number) => atMs + (i % days) * DAY_MS;
  return {
    signals: signals.map((row, i) => {
      const endMs = row.endMs === null ? null : later(i)(row.endMs);
      return { ...row, beginMs: later(i)(row.beginMs), endMs };
    }),
    sessions: sessions.map((session, i) => ({
      ...session,
      prompts: session.prompts.map(later(i)),
      turnEnds: session.turnEnds.map(later(i)),
    })),
    repos,
  };
}

function heapAfterPaths(count: number): number {
  for (let i = 0; i < count; i += 1) normalizePath(`C:\\work\\Acme.Billing\\src\\file-${i}.ts`);
  globalThis.gc?.();
  return process.memoryUsage().heapUsed;
}
