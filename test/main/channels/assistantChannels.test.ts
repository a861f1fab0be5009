import assert from 'node:assert/strict';
import { once } from 'node:events';
import { test } from 'node:test';
import type { Assistant } from '../../../src/main/channels/ipcContext.js';
import { openWindow } from './testWindow.js';

test('one wish to cancel ends everything that the assistant still works on', async (t) => {
  let waiting = 0;
  const untilCancelled = async (_: unknown, { signal }: { signal: AbortSignal }): Promise<never> => {
    waiting += 1;
    await once(signal, 'abort');
    throw Object.assign(new Error('cancelled'), { problem: 'cancelled' });
  };
  const assistant = {
    settings: () => ({ model: 'local' }),
    propose: untilCancelled,
    ask: untilCancelled,
  } as unknown as Assistant;
  const { ask } = await openWindow(t, { assistant });
  const answers = Promise.all([
    ask('brain:propose', { dayKey: '2026-07-06' }),
    ask('brain:ask', { question: 'Why?', fromDayKey: '2026-07-06', toDayKey: '2026-07-06' }),
  ]);
  while (waiting < 2) await new Promise(setImmediate);
  await ask('brain:cancel');
  const cancelled = { ok: false, message: 'cancelled', problem: 'cancelled' };
  assert.deepEqual(await answers, [cancelled, cancelled]);
});
