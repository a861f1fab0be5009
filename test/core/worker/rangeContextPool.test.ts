import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { RangeContextPool, type RangeContextPoolOptions } from '../../../src/core/worker/rangeContextPool.js';
import { buildRangeContext, type RangeContextInput } from '../../../src/shared/attribution/rangeContext.js';
import { setEnvironment } from '../../shell/linux/privateBus.js';
import { at } from '../../support/at.js';
import { windowRow } from '../../support/dayRows.js';

const INPUT: RangeContextInput = {
  signals: [windowRow('09:00-10:00', 'Code', 'orders.ts - billing - Visual Studio Code')],
  sessions: [],
  fromMs: at('00:00'),
  toMs: at('24:00'),
};

/** Answers with the number of its thread, unless the input tells it to hang or to end. */
const OBEDIENT_WORKER = new URL(
  `data:text/javascript,${encodeURIComponent(`
    import { parentPort, threadId } from 'node:worker_threads';
    parentPort.on('message', ({ id, computation }) => {
      while (computation.input.order === 'hang');
      if (computation.input.order === 'end') process.exit(3);
      parentPort.postMessage({ id, ok: true, result: threadId });
    });
    parentPort.postMessage({ ready: true });
  `)}`,
);

function createPool(t: TestContext, options: RangeContextPoolOptions = {}) {
  const events: string[] = [];
  const messages: string[] = [];
  const write = (_level: string, event: string, message = '') => {
    events.push(event);
    messages.push(message);
  };
  const pool = new RangeContextPool({ log: { write }, ...options });
  t.after(() => pool.close());
  return { pool, events, messages, order: (order: string) => pool.run({ ...INPUT, order } as RangeContextInput) };
}

test('the thread computes what this one would', async (t) => {
  const { pool } = createPool(t);
  assert.deepEqual(await pool.run(INPUT), buildRangeContext(INPUT));
  assert.equal(pool.mode, 'worker');
});

test('a computation that fails, or cannot be handed over, fails alone', async (t) => {
  const { pool } = createPool(t);
  await Promise.all([
    assert.rejects(pool.run({ ...INPUT, signals: null } as unknown as RangeContextInput), /iterable/),
    assert.rejects(pool.run({ ...INPUT, toString: () => '' } as RangeContextInput), { name: 'DataCloneError' }),
    pool.run(INPUT),
  ]);
});

test('a stuck thread is replaced, and who waited behind it is served by the next', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const { pool, events, order } = createPool(t, { workerUrl: OBEDIENT_WORKER });
  const firstThread = await order('answer');
  const stuck = order('hang');
  t.mock.timers.tick(29_999);
  const waiting = order('answer');
  t.mock.timers.tick(1);
  await assert.rejects(stuck, { code: 'computation_timeout' });
  assert.notEqual(await waiting, firstThread);
  assert.deepEqual(events, ['context_timeout']);
  assert.equal(pool.mode, 'worker');
});

test('the log names the computation that hung', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const { pool, messages } = createPool(t, { workerUrl: OBEDIENT_WORKER });
  const hanging = { order: 'hang' } as never;
  for (const run of ['run', 'runTopicBlocks', 'runAnalytics', 'runNoteWorkspaces'] as const) {
    const stuck = pool[run](hanging);
    t.mock.timers.tick(30_000);
    await assert.rejects(stuck, { code: 'computation_timeout' });
  }
  assert.deepEqual(
    messages,
    ['range context', 'topic blocks', 'day analytics', 'note workspaces'].map(
      (name) => `${name} not back after 30000 ms, worker restarted`,
    ),
  );
});

test('a thread that dies fails what it had, and the next request starts another', async (t) => {
  const { events, order } = createPool(t, { workerUrl: OBEDIENT_WORKER });
  await order('answer');
  const message = 'The range context worker stopped: The range context worker exited with code 3.';
  await assert.rejects(order('end'), { message });
  assert.ok(await order('answer'));
  assert.deepEqual(events, ['context_worker_died']);
});

test('where no thread can start, this one computes', async (t) => {
  const { pool, events } = createPool(t, { workerUrl: new URL('./missing.js', import.meta.url) });
  for (let i = 0; i < 2; i += 1) assert.deepEqual(await pool.run(INPUT), buildRangeContext(INPUT));
  assert.equal(pool.mode, 'inline');
  assert.deepEqual(events, ['context_worker_unavailable']);
});

test('a closed pool answers nobody', async (t) => {
  const { pool, order } = createPool(t, { workerUrl: OBEDIENT_WORKER });
  const waiting = assert.rejects(order('hang'), { message: 'The range context pool is closed.' });
  await pool.close();
  await waiting;
  await assert.rejects(pool.run(INPUT), { message: 'The range context pool is closed.' });
});

test('another time zone gets another thread', async (t) => {
  const { order } = createPool(t, { workerUrl: OBEDIENT_WORKER });
  setEnvironment(t, { TZ: 'Europe/Vienna' });
  const first = await order('answer');
  assert.equal(await order('answer'), first);
  process.env['TZ'] = 'Pacific/Auckland';
  assert.notEqual(await order('answer'), first);
});
