import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as settle } from 'node:timers/promises';
import { DAY_MS, MINUTE_MS } from '../../../../src/shared/base/time.js';
import { topicGroups } from '../../../../src/ui/tabs/agents/calendarRows.js';
import { SessionTopics } from '../../../../src/ui/tabs/agents/sessionTopics.js';
import { calendarFit, dayColumns } from '../../../../src/ui/tabs/agents/yourTurn.js';
import { answeredTask } from '../../../support/boardTasks.js';
import { fullDay } from '../../../support/fullDay.js';

const NOW_MS = new Date(2026, 8, 16, 18).getTime();
const daysAgo = (days: number, different = {}) => answeredTask(String(days), NOW_MS - days * DAY_MS, different);

test('the days share the width, and a today that only runs something takes one column', () => {
  assert.deepEqual(
    [200, 800, 1200, 1600].map((width) => Object.values(calendarFit(width)).join()),
    ['1,1', '2,1', '3,3', '5,4'],
  );
  const running = [answeredTask('run', NOW_MS)];
  const layout = (waiting: number[], runs: typeof running, fitting: number) =>
    dayColumns(
      waiting.map((days) => daysAgo(days)),
      runs,
      fitting,
      NOW_MS,
    ).map(({ name, tasks }) => `${name} ${tasks.map(({ id }) => id)}`);
  assert.deepEqual(layout([1, 2, 3, 4, 5], [], 3), ['Älter 3,4,5', 'Mo 14.09. 2', 'Gestern 1']);
  assert.deepEqual(layout([1, 2, 3, 4, 5], running, 3), ['Älter 2,3,4,5', 'Gestern 1', 'Heute run']);
  assert.deepEqual(layout([0, 1, 2], running, 1), ['Älter 1,2', 'Heute run,0']);
  assert.deepEqual(layout([-2, -1, 1], running, 2), ['Gestern 1', 'Heute run,-2,-1']);
});

test('a day is read once for its topics, and one that failed is left alone for five minutes', async () => {
  let nowMs = NOW_MS;
  const asked: string[] = [];
  const topics = new SessionTopics(
    async (dayKey) => {
      asked.push(dayKey.slice(-2));
      if (dayKey === '2026-09-15') throw new Error('unreadable');
      return fullDay(dayKey);
    },
    () => nowMs,
    () => {},
  );
  const tasks = [daysAgo(1), daysAgo(1.1, { cwd: '/home/mara/work/billing/src' }), daysAgo(8), daysAgo(3, { cwd: '' })];
  const labels = async () => {
    const found = tasks.map(topics.lookup().topicOf).map((topic) => topic?.label);
    await settle();
    return found;
  };
  await labels();
  assert.deepEqual(await labels(), ['billing', 'billing', 'billing', undefined]);
  assert.deepEqual(asked.splice(0), ['15', '16']);
  for (const expected of [[], ['15'], [], ['15', '16']]) {
    nowMs += 3 * MINUTE_MS;
    topics.refresh();
    await settle();
    assert.deepEqual(asked.splice(0), expected);
  }
});

test('a session whose day is still being read joins the only topic of its name', () => {
  const rows = (...colours: string[]) =>
    topicGroups(
      colours.map((colour) => answeredTask(colour, NOW_MS)),
      {
        topicOf: ({ id }) => (id.startsWith('#') ? { label: 'Billing', light: id, dark: id } : null),
        isPending: ({ id }) => id === 'pending',
      },
    ).map(({ tasks }) => tasks.map(({ id }) => id).join());
  assert.deepEqual(rows('pending', '#111'), ['#111,pending']);
  assert.deepEqual(rows('neutral', '#111'), ['neutral', '#111']);
  assert.deepEqual(rows('#111', '#222', 'pending'), ['#111', '#222', 'pending']);
});
