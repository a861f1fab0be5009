import path from 'node:path';
import { scenarioSchema, WEEKDAYS, worldSchema } from '../src/core/demo/data/format.js';
import { localizeWorld } from '../src/core/demo/data/textPairs.js';
import { expandScenario } from '../src/core/demo/expansion/expandScenario.js';
import { seedDatabase } from '../src/core/demo/seedDemo.js';
import { SqliteStore } from '../src/core/store/sqliteStore.js';
import { measureMs, printRatio } from '../test/support/benchmark.js';
import { block, RAW_WORLD, rawScenario, writeDemo } from '../test/support/demoData.js';
import { benchFolder } from './support/database.js';

const DAYS = 60;
const ANCHOR = '2025-03-12';
const IDE = { app: 'code', repository: 'shop', files: ['a.ts', 'b.ts', 'c.ts'] };

const folder = benchFolder();
const prompts = ['09:00', '10:00', '11:00'].map((at) => ({ at, text: 'go on' }));
const blocks = [
  block('ide', '08:00-16:00', IDE),
  block('agent', '09:00-12:00', { agent: 'codex', repository: 'shop', model: 'm', prompts }),
];
writeDemo(folder, { 'world.json': RAW_WORLD });
for (let day = 0; day < DAYS; day++) {
  const fields = { id: `day-${day}`, week: -Math.floor(day / 5), weekday: WEEKDAYS[day % 5], wifi: 'office' };
  writeDemo(folder, { [`scenarios/day-${day}.json`]: rawScenario(blocks, fields) });
}

const seededPath = path.join(folder, 'seeded.sqlite');
const beginMs = performance.now();
await seedDatabase(seededPath, { demoDir: folder, anchor: ANCHOR });
const seedMs = performance.now() - beginMs;
const seeded = SqliteStore.open(seededPath);
const rows = seeded.queryRange({ fromMs: 0, toMs: Date.now() });
seeded.close();
const plain = SqliteStore.open(path.join(folder, 'plain.sqlite'));
const writeMs = measureMs(() => plain.upsertMany(rows));
plain.close();
printRatio(
  `The first seed of ${DAYS} days with ${rows.length} rows (below 2 s)`,
  seedMs,
  'writing its rows again',
  writeMs,
  20,
);

const world = worldSchema.parse(localizeWorld(RAW_WORLD, 'de'));
function switchingMs(weight: number): number {
  const between = [
    { kind: 'ide', ...IDE },
    { kind: 'mail', subjects: ['s'], weight },
  ];
  const scenario = scenarioSchema.parse(rawScenario([block('switching', '08:00-16:00', { between })]));
  return measureMs(() => expandScenario(world, scenario, { date: ANCHOR, nowMs: Date.now() }));
}
printRatio(
  'Eight hours between weights of 1 and 0.000001 (below 100 ms)',
  switchingMs(0.000_001),
  'equal weights',
  switchingMs(1),
  50,
);
