import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as settled } from 'node:timers/promises';
import type { AgentUsageReport } from '../../../../../src/shared/agents/usage.js';
import { SelectionUsage } from '../../../../../src/ui/tabs/dayView/panel/ai/selectionUsage.js';
import { span } from '../../../../support/at.js';

const MORNING = [span('09:00-10:00')];
const EVENING = [span('17:00-18:00')];

/** A main process that answers when the test says so. Its reports are told apart by a number. */
function staged() {
  const requests: { resolve(report: AgentUsageReport): void; reject(error: Error): void }[] = [];
  const told: boolean[] = [];
  const usage = new SelectionUsage(
    () => new Promise((resolve, reject) => requests.push({ resolve, reject })),
    (isUpdate) => told.push(isUpdate),
  );
  return {
    requests,
    told,
    shown(selection: typeof MORNING, nowMs = 0, dayKey = 'today') {
      const answer = usage.answerFor({ dayKey, nowMs }, selection);
      return answer && ('error' in answer ? answer.error : [answer.report.fromMs, answer.sessions?.fromMs]);
    },
    async answer(...numbers: number[]) {
      for (const n of numbers) requests[n]?.resolve({ fromMs: n } as AgentUsageReport);
      await settled();
    },
  };
}

test('of two selections only the last counts, in whatever order they are answered, and each is asked once', async () => {
  const { shown, answer, requests, told } = staged();
  assert.deepEqual([shown(MORNING), shown(EVENING), shown(EVENING)], [null, null, null]);
  await answer(2, 3);
  await answer(0, 1);
  assert.deepEqual([shown(EVENING), requests.length, told], [[2, 3], 4, [false]]);

  shown(MORNING);
  shown(EVENING);
  await answer(4, 5);
  assert.deepEqual([shown(EVENING), told], [[2, 3], [false]]);
});

test('a newer reading of the day asks again and shows the old answer meanwhile; another day does not', async () => {
  const { shown, answer, told } = staged();
  shown(MORNING);
  await answer(0, 1);
  assert.deepEqual(shown(MORNING, 30), [0, 1]);
  await answer(2, 3);
  assert.deepEqual(
    [shown(MORNING, 30), told],
    [
      [2, 3],
      [false, true],
    ],
  );
  assert.equal(shown(MORNING, 30, 'yesterday'), null);
});

test('the figures stand without the sessions, and their own failure is kept like an answer', async () => {
  const { shown, answer, requests } = staged();
  shown(MORNING);
  requests[1]?.reject(new Error('no sessions'));
  await answer(0);
  assert.deepEqual(shown(MORNING), [0, undefined]);

  shown(EVENING);
  requests[2]?.reject(new Error('too many ranges'));
  await answer();
  assert.deepEqual([shown(EVENING), requests.length], ['too many ranges', 4]);
});
