import path from 'node:path';
import Database from 'better-sqlite3';
import { checkDatabase } from '../src/core/store/health.js';
import { checkDatabaseOffThread } from '../src/core/store/integrityCheck.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';
import { signal } from '../test/support/signals.js';
import { benchFolder, DAY_MS, fillDays, ROWS_PER_DAY } from './support/database.js';
import { longestStallMs } from './support/eventLoop.js';

const END_MS = 20_000 * DAY_MS;
const UPSERTS = 300;

const folder = benchFolder();
const store = SqliteStore.open(path.join(folder, 'signals.sqlite'));
const lastDay = { fromMs: END_MS - DAY_MS, toMs: END_MS };
const readLastDay = () => store.queryRange(lastDay);

fillDays(store, END_MS - 9 * DAY_MS, 9);
readLastDay();
const fewRowsMs = measureMs(readLastDay);
fillDays(store, END_MS - 90 * DAY_MS, 81);
const rows = store.count().toLocaleString('en');
const readMs = measureMs(readLastDay);
printRatio(`Reading a day of ${rows} rows`, readMs, 'the same among a tenth of them', fewRowsMs, 2);

const plain = new Database(store.path, { timeout: 0 });
const select = plain.prepare('SELECT * FROM signals WHERE begin_ms >= ? AND begin_ms < ? ORDER BY begin_ms, id');
const selectMs = measureMs(() =>
  (select.all(lastDay.fromMs, lastDay.toMs) as { data: string }[]).map((row) => ({
    ...row,
    data: JSON.parse(row.data),
  })),
);
printRatio('Reading a day', readMs, 'a plain query that parses the same rows', selectMs, 1.25);

plain.pragma('synchronous = FULL');
plain.pragma('wal_autocheckpoint = 200');
plain.pragma('secure_delete = ON');
const insert = plain.prepare(`INSERT INTO signals VALUES (?, ?, ?, ?, ?, 'local') ON CONFLICT (id) DO UPDATE SET
  type = excluded.type, begin_ms = excluded.begin_ms, end_ms = excluded.end_ms, data = excluded.data,
  source = excluded.source`);
const growing = Array.from({ length: UPSERTS }, (_, at) =>
  signal({ id: 'growing', beginMs: END_MS, endMs: END_MS + at }),
);
const insertAll = () => {
  for (const { id, type, beginMs, endMs } of growing) insert.run(id, type, beginMs, endMs, '{}');
};
const upsertAll = () => {
  for (const row of growing) store.upsert(row);
};
// The disk decides here, and its mood changes: the best of alternating rounds is what the code costs.
let insertMs = Number.POSITIVE_INFINITY;
let upsertMs = Number.POSITIVE_INFINITY;
for (let round = 0; round < 5; round++) {
  insertMs = Math.min(insertMs, measureMs(insertAll));
  upsertMs = Math.min(upsertMs, measureMs(upsertAll));
}
printRatio(`${UPSERTS} single upserts`, upsertMs, 'the plain statement', insertMs, 1.25);

const fill = (prefix: string, count: number) =>
  store.transaction(() => {
    for (let at = 0; at < count; at++) store.kvSet(`${prefix}.${at}`, at);
  });
fill('m', 100);
const fewKeysMs = measureMs(() => store.kvKeys('m.'));
fill('a', 50_000);
fill('z', 50_000);
const keysMs = measureMs(() => store.kvKeys('m.'));
printRatio('Listing 100 keys among 100,000 (below 2 ms)', keysMs, 'the same without the others', fewKeysMs, 3);

const quickCheckMs = measureMs(() => plain.pragma('quick_check'));
const checkMs = measureMs(() => checkDatabase(store.path));
printRatio('The check at the start', checkMs, "SQLite's quick check alone", quickCheckMs, 3);
const checkStallMs = await longestStallMs(() => checkDatabaseOffThread(store.path));
printRatio('Longest stall during the daily check (below 150 ms)', checkStallMs, 'the whole check', checkMs, 0.3);

let copyMs = performance.now();
await plain.backup(path.join(folder, 'at-once.sqlite'), { progress: () => Number.MAX_SAFE_INTEGER });
copyMs = performance.now() - copyMs;
const backupStallMs = await longestStallMs(() => store.backupTo(path.join(folder, 'backup.sqlite')));
printRatio('Longest stall during a backup (below 100 ms)', backupStallMs, 'a copy in one step', copyMs, 0.15);
plain.close();

const pruned = (40 * ROWS_PER_DAY).toLocaleString('en');
const pruneStallMs = await longestStallMs(() => store.pruneBeforeInBatches(END_MS - 50 * DAY_MS));
let atOnceMs = performance.now();
store.pruneBefore(END_MS - 10 * DAY_MS);
atOnceMs = performance.now() - atOnceMs;
printRatio(
  `Longest stall while ${pruned} rows are pruned (below 150 ms)`,
  pruneStallMs,
  'one deletion',
  atOnceMs,
  0.15,
);

const vacuumMs = () => {
  const startMs = performance.now();
  store.vacuum();
  store.checkpoint();
  return performance.now() - startMs;
};
fillDays(store, END_MS - 90 * DAY_MS, 80);
const fullMs = vacuumMs();
store.deleteAll();
store.transaction(() => {
  for (const key of store.kvKeys().slice(10_000)) store.kvDelete(key);
});
store.checkpoint();
printRatio('Writing the file anew after everything went (below 150 ms)', vacuumMs(), 'with its rows', fullMs, 0.15);
store.close();
