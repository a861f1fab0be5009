import assert from 'node:assert/strict';
import { test } from 'node:test';
import { DAY_MS, HOUR_MS } from '../../../src/shared/base/time.js';
import type { BoardTask } from '../../../src/shared/taskboard/board.js';
import {
  type BoardMarks,
  boardDays,
  canMarkUnseen,
  cardColumns,
  groupOf,
  rowKind,
  setRead,
  toggleDismissed,
  undoRead,
} from '../../../src/shared/taskboard/boardModel.js';
import { answeredTask } from '../../support/boardTasks.js';

const NOW_MS = new Date(2026, 8, 16, 12).getTime();
const AT = NOW_MS - HOUR_MS;
const NO_MARKS: BoardMarks = { read: new Map(), dismissed: new Map(), unreadSince: NOW_MS - DAY_MS };
const ASKS = { status: 'attention', outcome: null } as const;

test('a session stands where its state and the marks put it', () => {
  const cases: [Partial<BoardTask>, kind: string, unmarked: string, ticked: string, dismissed: string][] = [
    [{}, 'result', 'you', 'today', 'dismissed'],
    [{ question: 'Ship?' }, 'asks', 'you', 'today', 'dismissed'],
    [ASKS, 'asks', 'you', 'today', 'you'],
    [{ status: 'running', outcome: null }, 'working', 'agent', 'agent', 'agent'],
    [{ status: 'unknown', outcome: null }, 'quiet', 'you', 'today', 'dismissed'],
    [{ outcome: 'cutOff' }, 'cutOff', 'you', 'today', 'dismissed'],
    [{ completionId: null }, 'result', 'today', 'today', 'dismissed'],
    [answeredTask('a', NOW_MS - 6 * DAY_MS), 'result', 'week', 'week', 'dismissed'],
    [answeredTask('a', NOW_MS - 7 * DAY_MS), 'result', 'older', 'older', 'dismissed'],
  ];
  for (const [different, ...expected] of cases) {
    const task = answeredTask('a', AT, different);
    const ticked = setRead(NO_MARKS, [task], true);
    const groups = [NO_MARKS, ticked, toggleDismissed(NO_MARKS, 'a', NOW_MS)].map((marks) =>
      groupOf(task, marks, NOW_MS),
    );
    assert.deepEqual([rowKind(task, NO_MARKS), ...groups], expected);
    assert.equal(canMarkUnseen(task, ticked), groups[0] === 'you');
  }
});

test('a tick holds while a session is merely opened, and ends with what happens next in it', () => {
  const cases: [Partial<BoardTask>, next: Partial<BoardTask>][] = [
    [{}, { completionId: 'next' }],
    [{}, { outcome: 'interrupted' }],
    [ASKS, { lastActivityAt: NOW_MS }],
    [{ outcome: 'cutOff', now: { label: 'unanswered', text: '' } }, { lastUserAt: NOW_MS }],
  ];
  for (const [state, next] of cases) {
    const task = answeredTask('a', AT, state);
    const marks = setRead(NO_MARKS, [task], true);
    assert.equal(groupOf({ ...task, updatedAt: NOW_MS }, marks, NOW_MS), 'today');
    assert.equal(groupOf({ ...task, ...next }, marks, NOW_MS), 'you');
  }
});

test('undoing a day leaves a session alone that was ticked anew', () => {
  const day = ['a', 'b', 'c'].map((id) => answeredTask(id, AT));
  const before = { ...NO_MARKS, read: new Map([['c', 'c:earlier']]) };
  const later = setRead(setRead(before, day, true), [answeredTask('b', AT, { completionId: 'new' })], true);
  assert.deepEqual(Object.fromEntries(undoRead(later, day, before).read), { b: 'c:new', c: 'c:earlier' });
});

test('the newest days keep a column, and the fullest get the free slots', () => {
  const tasks = [0, 1, 2, 3, 4].map((age) => answeredTask(`${age}`, AT - age * DAY_MS));
  const layout = (columns: number, keepAtLeast?: number) => {
    const { older, days } = boardDays(tasks, AT, columns, keepAtLeast);
    return [older, ...days.map((day) => day.tasks)].map((column) => column.map(({ id }) => id).join(''));
  };
  assert.deepEqual(layout(3), ['234', '1', '0']);
  assert.deepEqual(layout(5), ['', '4', '3', '2', '1', '0']);
  assert.deepEqual(layout(1, 0), ['01234']);
  assert.deepEqual(
    [cardColumns([5, 1, 2], 6), cardColumns([2, 6], 5), cardColumns([1, 1, 1], 5)],
    [
      [3, 1, 2],
      [2, 3],
      [1, 1, 1],
    ],
  );
});
