import path from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { rangeFacts } from '../src/core/brain/question.js';
import { withMargin } from '../src/core/brain/recordedDay.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { printFigure } from '../test/support/benchmark.js';
import { busyDay } from '../test/support/busyDay.js';
import { benchFolder } from './support/database.js';
import { longestStallMs } from './support/eventLoop.js';

const store = SqliteStore.open(path.join(benchFolder(), 'signals.sqlite'));
const dayStarts = Array.from({ length: 31 }, (_, day) => new Date(2026, 6, day + 1).getTime());
const { repos } = busyDay({ dayStartMs: 0, rows: 2 });
const sessions = dayStarts.flatMap((dayStartMs) => {
  const day = busyDay({ dayStartMs, rows: 19_000 });
  store.upsertMany(day.signals);
  return day.sessions;
});

for (const days of [7, 31]) {
  let daysRead = 0;
  const readDay = async (dayStartMs: number) => {
    daysRead += 1;
    return dayOf(dayStartMs);
  };
  const stallMs = await longestStallMs(() => rangeFacts(dayStarts.slice(0, days), readDay));
  const read = `${daysRead} read before the limit of characters`;
  printFigure(`Longest stall, facts of ${days} days of 19,000 rows (${read})`, stallMs, 'ms', 250);
}

// Apart from the times: a collection is a stall of its own.
setFlagsFromString('--expose-gc');
const collect: () => void = runInNewContext('gc');
const heaps: number[] = [];
await rangeFacts(dayStarts, async (dayStartMs) => {
  const day = dayOf(dayStartMs);
  collect();
  heaps.push(process.memoryUsage().heapUsed);
  return day;
});
collect();
const heldMb = (Math.max(...heaps) - process.memoryUsage().heapUsed) / 1e6;
printFigure('Heap held while 31 such days are condensed', heldMb, 'MB more', 30);
store.close();

function dayOf(dayStartMs: number) {
  return { dayStartMs, signals: store.queryRange(withMargin(dayStartMs)), sessions, repos, nowMs: Date.now() };
}
