import assert from 'node:assert/strict';
import { readdirSync, readFileSync } from 'node:fs';
import path from 'node:path';
import { test } from 'node:test';
import { localTime } from '../../../src/core/demo/calendar.js';
import {
  LOCALIZED_SCENARIO_FIELDS,
  LOCALIZED_WORLD_FIELDS,
  untranslatedTexts,
} from '../../../src/core/demo/data/textPairs.js';
import { seedDemo } from '../../../src/core/demo/seedDemo.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { DEMO_SHOTS } from '../../../src/main/checks/shots/plan.js';
import { block, PROJECT_DEMO, RAW_WORLD, rawScenario, writeDemo } from '../../support/demoData.js';
import { tempFolder } from '../../support/tempFolder.js';

const WEDNESDAY = '2026-03-04';

function contents(store: MemoryStore) {
  const [fromMs, toMs] = [0, Number.MAX_SAFE_INTEGER];
  const values = store.kvKeys().map((key) => [key, store.kvGet(key)]);
  return { rows: store.queryRange({ fromMs, toMs }), notes: store.notesBetween(fromMs, toMs), values };
}

test('the days up to now are written in their order, and a second seed changes nothing', async () => {
  const store = new MemoryStore();
  const options = { demoDir: PROJECT_DEMO, anchor: WEDNESDAY, now: localTime(WEDNESDAY, '10:00') };
  const { days, repositories } = await seedDemo(store, options);
  const dates = days.map(({ date }) => date);
  assert.deepEqual([dates, dates.at(-1)], [dates.toSorted(), WEDNESDAY]);
  assert.equal(store.latestOfType('computer.active')?.endMs, options.now);
  assert.equal(store.kvGet('remote.build-01.remote.home'), '/home/liv');
  assert.deepEqual(store.kvGet('demo.meta'), { version: 1, anchor: WEDNESDAY, days, repositories });

  const first = contents(store);
  assert.ok(first.notes.length > 0 && store.kvKeys('codex.session.').length > 0);
  await seedDemo(store, options);
  assert.deepEqual(contents(store), first);
});

test('one bad day writes none', async (t) => {
  const store = new MemoryStore();
  const demoDir = writeDemo(tempFolder(t), {
    'world.json': RAW_WORLD,
    'scenarios/day.json': rawScenario([block('break', '09:00-10:00')]),
    'scenarios/later.json': {},
  });
  await assert.rejects(seedDemo(store, { demoDir, anchor: WEDNESDAY }), { name: 'DemoValidationError' });
  assert.deepEqual(contents(store), { rows: [], notes: [], values: [] });
});

test("the project's own days speak both languages, and have every picture's day even on a Monday", async () => {
  for (const file of readdirSync(PROJECT_DEMO, { recursive: true, encoding: 'utf8' })) {
    if (!file.endsWith('.json')) continue;
    const raw: unknown = JSON.parse(readFileSync(path.join(PROJECT_DEMO, file), 'utf8'));
    assert.deepEqual(untranslatedTexts(raw, [...LOCALIZED_WORLD_FIELDS, ...LOCALIZED_SCENARIO_FIELDS]), [], file);
  }
  const anchor = '2026-03-02';
  const options = { demoDir: PROJECT_DEMO, anchor, now: localTime(anchor, '00:00'), language: 'en' } as const;
  const { days } = await seedDemo(new MemoryStore(), options);
  assert.deepEqual(
    new Set(days.filter(({ featured }) => featured).map(({ id }) => id)),
    new Set(DEMO_SHOTS.flatMap(({ day }) => day ?? [])),
  );
});
