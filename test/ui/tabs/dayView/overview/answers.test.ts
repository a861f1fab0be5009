import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { setImmediate as nextTurn } from 'node:timers/promises';
import type { DaySummary } from '../../../../../src/shared/day/daySummary.js';
import { DayAnswer } from '../../../../../src/ui/tabs/dayView/overview/dayAnswer.js';
import { DayTopics } from '../../../../../src/ui/tabs/dayView/overview/dayTopics.js';

/** A view that draws whenever it is told to, and whose requests the test answers. */
function staged(t: TestContext, minIntervalMs = 0) {
  t.mock.timers.enable({ apis: ['setTimeout', 'Date'] });
  t.mock.method(performance, 'now', () => Date.now());
  const requests: ((value: string | Promise<string>) => void)[] = [];
  let day = { dayKey: '', version: '' };
  const show = (dayKey = day.dayKey, version = day.version) => {
    day = { dayKey, version };
    return kept.read(day);
  };
  const load = () => new Promise<string>((resolve) => requests.push(resolve));
  const kept: DayAnswer<string> = new DayAnswer(load, () => show(), minIntervalMs);
  const answer = (index: number, value: string | Promise<string>) => {
    requests[index]?.(value);
    return nextTurn();
  };
  return { kept, requests, show, answer };
}

test('a day that changes faster than it is computed has one request out, and every answer counts', async (t) => {
  const { requests, show, answer } = staged(t);
  for (let version = 0; version < 10; version++) assert.equal(show('today', String(version)), null);
  await answer(0, 'old');
  assert.deepEqual([show()?.value, requests.length], ['old', 2]);
  await answer(1, Promise.reject(new Error('too long')));
  assert.deepEqual([show()?.message, requests.length], ['too long', 2]);

  show('yesterday');
  assert.equal(show('today'), null);
  await answer(2, 'of yesterday');
  assert.deepEqual([show(), requests.length], [null, 4]);
});

test('a change inside the interval is asked for when the interval is over, without another change', async (t) => {
  const { kept, requests, show, answer } = staged(t, 60_000);
  show('today', '1');
  await answer(0, 'first');
  t.mock.timers.tick(30_000);
  assert.deepEqual([show('today', '2')?.value, requests.length], ['first', 1]);
  t.mock.timers.tick(30_000);
  assert.equal(requests.length, 2);

  await answer(1, 'second');
  kept.forget();
  assert.equal(show('today', 'after a deletion'), null);
  kept.forget();
  await answer(2, 'deleted on its way');
  assert.deepEqual([show('today', 'after another'), requests.length], [null, 4]);
});

test('the wait for the topics of a day ends with them, with its failure, with another day or in time', async (t) => {
  t.mock.timers.enable({ apis: ['setTimeout'] });
  const topics = new DayTopics();
  const summary = { topics: [{ key: 'k', label: 'K', ms: 1, commits: 2 }] } as unknown as DaySummary;
  const cases = [
    [() => topics.evaluated(summary), { kind: 'ready', topics: [{ key: 'k', label: 'K', ms: 1 }] }],
    [() => topics.shown('other'), { kind: 'left' }],
    [() => t.mock.timers.tick(35_000), { kind: 'timeout' }],
    [() => topics.failed(), { kind: 'failed' }],
  ] as const;
  for (const [happen, outcome] of cases) {
    topics.shown(outcome.kind);
    const wait = topics.topicsOf(outcome.kind);
    happen();
    assert.deepEqual(await wait, outcome);
  }
  assert.deepEqual(await topics.topicsOf('failed'), { kind: 'failed' });
});
