import { get } from 'node:http';
import path from 'node:path';
import { AccessLog } from '../src/core/http/accessLog.js';
import { startApiServer } from '../src/core/http/apiServer.js';
import { TokenFileStore } from '../src/core/http/tokenFileStore.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { RangeContextPool } from '../src/core/worker/rangeContextPool.js';
import { TopicHistoryCache } from '../src/core/worker/topicHistory.js';
import { startOfLocalDay } from '../src/shared/attribution/localDays.js';
import { buildRangeContext } from '../src/shared/attribution/rangeContext.js';
import { systemClock } from '../src/shared/model/clock.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';
import { busyDay } from '../test/support/busyDay.js';
import { benchFolder, DAY_MS, fillDays } from './support/database.js';
import { longestStallMs } from './support/eventLoop.js';

const ORIGIN = 'https://calendar.example';
const ROWS = 10_000;
const ROUNDS = 40;

const folder = benchFolder();
const today = startOfLocalDay(Date.UTC(2026, 9, 20, 12));
const range = { fromMs: today, toMs: today + DAY_MS };
const day = busyDay({ dayStartMs: today, rows: ROWS });

await serveSignals();
await readHistory();
await computeContext();

async function serveSignals(): Promise<void> {
  const store = SqliteStore.open(path.join(folder, 'busy.sqlite'));
  store.upsertMany(day.signals.slice(0, ROWS));
  const tokens = new TokenFileStore(path.join(folder, 'tokens.json'), systemClock);
  const info = { name: '', version: '', deviceName: '', platform: '', timeZone: '', collectors: [], sources: [] };
  const server = await startApiServer({
    port: 0,
    allowedOrigins: [ORIGIN],
    tokens,
    clock: systemClock,
    accessLog: new AccessLog(),
    router: { store, clock: systemClock, info: () => info },
    onFailure: (event, error) => console.error(event, error),
  });
  const headers = { Origin: ORIGIN, Authorization: `Bearer ${tokens.create(ORIGIN).token}` };
  const [from, to] = [range.fromMs, range.toMs].map((atMs) => new Date(atMs).toISOString());
  const url = `http://127.0.0.1:${server.port}/api/v1/signals?from=${from}&to=${to}`;
  const ask = () =>
    new Promise<number>((resolve, reject) => {
      get(url, { headers }, (response) => {
        let bytes = 0;
        response.on('data', (chunk) => {
          bytes += chunk.length;
        });
        response.on('end', () => resolve(bytes));
      }).on('error', reject);
    });

  let writeMs = Number.POSITIVE_INFINITY;
  let answerMs = Number.POSITIVE_INFINITY;
  let bytes = 0;
  for (let round = 0; round < ROUNDS; round++) {
    let begin = performance.now();
    Buffer.from(JSON.stringify(store.queryRange(range)));
    writeMs = Math.min(writeMs, performance.now() - begin);
    begin = performance.now();
    bytes = await ask();
    answerMs = Math.min(answerMs, performance.now() - begin);
  }
  const what = `An answer of ${ROWS} signals in ${(bytes / 1e6).toFixed(1)} MB (below 250 ms)`;
  printRatio(what, answerMs, 'reading them and writing them as JSON', writeMs, 3);
  await server.close();
  store.close();
}

async function readHistory(): Promise<void> {
  const store = SqliteStore.open(path.join(folder, 'history.sqlite'));
  fillDays(store, today - 22 * DAY_MS, 22);
  const history = new TopicHistoryCache(store);
  let readMs = performance.now();
  const stallMs = await longestStallMs(() => history.materials(today, today));
  readMs = performance.now() - readMs;
  printRatio('Longest stall while three weeks are read for the topics', stallMs, 'the whole reading', readMs, 0.2);
  store.close();
}

async function computeContext(): Promise<void> {
  const input = { ...day, ...range };
  const pool = new RangeContextPool();
  await pool.run(input);
  let stallMs = Number.POSITIVE_INFINITY;
  for (let round = 0; round < 10; round++) stallMs = Math.min(stallMs, await longestStallMs(() => pool.run(input)));
  const computeMs = measureMs(() => buildRangeContext(input));
  printRatio("Longest stall while a day's context is computed", stallMs, 'the computation', computeMs, 0.5);
  await pool.close();
}
