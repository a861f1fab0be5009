import assert from 'node:assert/strict';
import { writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { createAssistant } from '../../../src/core/brain/assistant.js';
import { DEFAULT_BRAIN_SETTINGS } from '../../../src/core/brain/settingsStore.js';
import { MAX_DAY_SIGNALS } from '../../../src/core/ipc/uiDay.js';
import { FakeShell } from '../../../src/shell/fake/fakeShell.js';
import { chatAnswer, type ModelAnswer, modelServer, stalling } from '../../support/modelServer.js';
import { signal } from '../../support/signals.js';
import { tempFolder } from '../../support/tempFolder.js';
import { openWindow } from './testWindow.js';

const DAY = '2026-07-03';
const QUESTION = { question: ' Why? ', fromDayKey: DAY, toDayKey: DAY };
const WORK = { beginMs: new Date(2026, 6, 3, 9).getTime(), endMs: new Date(2026, 6, 3, 10).getTime() };

async function setUp(t: TestContext, ...answers: readonly ModelAnswer[]) {
  const { url, heard } = await modelServer(t, ...answers);
  const window = await openWindow(t, { assistant: createAssistant(tempFolder(t), new FakeShell().secrets) });
  window.runtime.store.upsert(signal({ type: 'user.active', ...WORK }));
  const save = (change = {}) =>
    window.ask('brain:save', { ...DEFAULT_BRAIN_SETTINGS, baseUrl: url, model: 'm', ...change });
  await save();
  return { ask: window.ask, store: window.runtime.store, save, heard };
}

test('an answer comes with exactly the facts that went out', async (t) => {
  const { ask, heard } = await setUp(t, chatAnswer('<think>Hm.</think>\n\nYou worked.'));
  const result = await ask('brain:ask', QUESTION);
  assert.ok(result.ok);
  assert.equal(result.value.answer, 'You worked.');
  assert.match(result.value.facts, /^## 2026-07-03 \(Friday\)\nActive at the computer: 1 h 0 min/);
  const sent = heard[0]?.body['messages'] as { content: string }[];
  assert.equal(sent[1]?.content, `Facts:\n${result.value.facts}\n\nQuestion: Why?`);
});

test('a proposal names the topics of the window, and one that cannot be made sends nothing', async (t) => {
  const blocks = [{ start: '09:00', end: '10:00', candidate: 'c1', description: 'Cart', confidence: 0.8, why: [] }];
  const { ask, save, heard } = await setUp(t, chatAnswer(JSON.stringify({ blocks })));
  const result = await ask('brain:propose', { dayKey: DAY, topics: [{ key: 'k', label: 'Shop', ms: 1 }] });
  assert.ok(result.ok);
  assert.deepEqual(result.value.blocks, [{ ...WORK, target: 'Shop', description: 'Cart', confidence: 0.8, why: [] }]);
  assert.deepEqual(result.value.digest, ['09:00-10:00 present 60 min: no evidence', '', 'Targets: Shop']);
  assert.match(
    JSON.stringify(heard[0]?.body),
    /Work periods:\\n09:00-10:00 \(60 min present\).*Candidates:\\nc1: Shop"/,
  );

  for (const [change, dayKey, expected] of [
    [{}, '2026-07-01', /^none No activity/],
    [{ model: '' }, DAY, /^settings No model/],
    [{ exportFile: '/dev/zero' }, DAY, /^retry The bookings export could not be read/],
  ] as const) {
    await save(change);
    const refused = await ask('brain:propose', { dayKey });
    assert.match(refused.ok ? '' : `${refused.problem} ${refused.message}`, expected);
  }
  assert.equal(heard.length, 1);
});

test('a proposal shows the booking texts that went out with it', async (t) => {
  const { ask, save, heard } = await setUp(t, chatAnswer('{"blocks":[]}'));
  const properties = [
    { name: 'APP_Project', dataType: 'Relation' },
    { name: 'APP_Description', dataType: 'String' },
  ];
  const entity = { name: 'Booking', primaryKeyName: 'id', displayPropertyName: 'APP_Description', properties };
  const rows = [
    ['07-01', '09:00', '10:00', 'h', null, 'Crane check'],
    ['07-02', '09:00', '10:00', 'm', null, 'Wheel'],
  ];
  const exportFile = path.join(tempFolder(t), 'export.json');
  writeFileSync(
    exportFile,
    JSON.stringify({ entity, year: 2026, projects: { h: ['1', 'Harbor'], m: ['2', 'Mill'] }, rows }),
  );
  await save({ exportFile });
  const result = await ask('brain:propose', { dayKey: DAY });
  assert.ok(result.ok);
  assert.match(JSON.stringify(heard[0]?.body), /Crane check/);
  assert.deepEqual(result.value.digest.slice(-3).sort(), ['Booking texts:', 'Harbor: "Crane check"', 'Mill: "Wheel"']);
});

test('a proposal says from when on a day of too many rows is missing', async (t) => {
  const { ask, store } = await setUp(t, chatAnswer('{"blocks":[]}'));
  const scan = (index: number) =>
    signal({ id: `${index}`, type: 'wifi.scan', beginMs: WORK.endMs + index, endMs: null });
  store.upsertMany(Array.from({ length: MAX_DAY_SIGNALS }, (_, index) => scan(index)));
  const result = await ask('brain:propose', { dayKey: DAY });
  assert.equal(result.ok && result.value.cutAtMs, WORK.endMs + MAX_DAY_SIGNALS - 1);
});

test('one wish to cancel ends everything that the assistant still works on, and nothing later', async (t) => {
  const cancelling = stalling(() => void ask('brain:cancel'));
  const { ask } = await setUp(t, stalling(), cancelling, chatAnswer('Because.'));
  const cancelled = { ok: false, message: 'Cancelled.', problem: 'cancelled' };
  const answers = await Promise.all([ask('brain:propose', { dayKey: DAY }), ask('brain:ask', QUESTION)]);
  assert.deepEqual(answers, [cancelled, cancelled]);
  assert.ok((await ask('brain:ask', QUESTION)).ok);
});
