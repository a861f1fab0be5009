import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openWindow } from './testWindow.js';

test("the sweep sees the invented board and never asks for this machine's sessions", async (t) => {
  const never = () => assert.fail("the machine's board was asked");
  const { ask } = await openWindow(t, { uitest: true, board: { snapshot: never, detail: never, openUrl: never } });
  const { tasks } = await ask('taskboard:list');
  assert.deepEqual(
    tasks.map(({ id }) => id),
    [1, 2, 3, 4, 5, 6, 7, 8].map((number) => `demo:${number}`),
  );
  const detail = await ask('taskboard:detail', { id: 'demo:4' });
  assert.equal(detail.ok && detail.value.activity.length, 4);
  assert.match(await ask('taskboard:open', { id: 'demo:4' }), /demo/);
});
