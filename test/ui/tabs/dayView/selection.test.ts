import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { HOUR_MS } from '../../../../src/shared/base/time.js';
import type { Held } from '../../../../src/shell/contract.js';
import { openAxisPage } from './axisPage.js';

const { page, tracker, hook, count, boxOf, clickAt, fire, press, focus, refresh, scrollTo, yOf } = await openAxisPage();
const { check } = page.window;
const selected = () => hook<number[][]>('selectionMinutes()');
const x = (await boxOf('.tl-gutter')).left + 20;

/** Leaves the pointer pressed. */
async function dragOver(fromMinute: number, toMinute: number, held: Held = {}): Promise<() => Promise<void>> {
  const [from, to] = [await yOf(fromMinute), await yOf(toMinute)];
  await check.pointer('move', x, from);
  await check.pointer('press', x, from, held);
  await check.pointer('move', x, to, { ...held, button: true });
  return () => check.pointer('release', x, to, held);
}

beforeEach(async () => {
  await hook('clearSelection()');
  await hook('setZoom(156)');
  await scrollTo(450);
});

test('a drag snaps to the edge of a block, to the grid with Shift, and adds with Ctrl', async () => {
  const release = await dragOver(493, 532);
  assert.ok(Math.abs((await boxOf('.tl-snap-guide')).top - (await yOf(492))) < 1);
  assert.deepEqual(await selected(), []);
  await release();
  assert.deepEqual(await selected(), [[492, 535]]);
  assert.deepEqual(
    [await count('.sel-range'), await count('.sel-dim'), await count('.tl-snap-guide[hidden]')],
    [1, 2, 1],
  );

  await (await dragOver(532, 493, { shift: true }))();
  assert.deepEqual(await selected(), [[490, 535]]);
  await (await dragOver(528, 543, { control: true }))();
  assert.deepEqual(await selected(), [[490, 545]]);

  await clickAt(x, await yOf(580), { control: true });
  assert.equal((await selected()).length, 1);
  await clickAt(x, await yOf(580));
  assert.deepEqual(await selected(), []);
});

test('a draw in the middle of a drag ends it without a selection', async () => {
  const release = await dragOver(500, 540);
  assert.equal(await count('body.is-range-dragging'), 1);
  await hook('redraw()');
  await release();
  assert.deepEqual([await count('body.is-range-dragging'), await count('.sel-range'), await selected()], [0, 0, []]);
});

test('a block selects its span and wears the ring, also after a refresh; empty room clears it', async () => {
  const block = (session: string) => `.bar.session[data-session="${session}"]`;
  await fire('.bar.session-user[data-session="a1"]', 'click');
  assert.deepEqual(await selected(), [[492, 560]]);
  await focus(block('a3'));
  await press('Enter', { ctrlKey: true });
  await refresh();
  assert.deepEqual([await count('.bar.session.is-selected'), await count('.session-user.is-selected')], [2, 0]);
  await fire(block('a1'), 'click', { ctrlKey: true });
  assert.deepEqual(await selected(), [[790, 880]]);

  for (const item of ['.mark.commit', '.is-fenster .fenster-band', '.tl-col.is-fenster .bar'])
    await fire(item, 'click');
  await fire('.tl-col.is-git .hline', 'click', { ctrlKey: true });
  assert.deepEqual(await selected(), [[790, 880]]);
  await fire('.tl-col.is-git .hline', 'click');
  assert.deepEqual([await selected(), await count('.bar.is-selected')], [[], 0]);
});

test('nothing is selected beyond the end of the day', async (t) => {
  t.after(() => {
    tracker.change = (day) => day;
  });
  // As on the day on which the clocks go forward: the axis is an hour longer than the day.
  tracker.change = (day) => {
    const toMs = day.fromMs + 23 * HOUR_MS;
    const blocks = [{ beginMs: toMs - HOUR_MS, endMs: toMs + HOUR_MS, promptCount: 1 }];
    return { ...day, toMs, sessions: day.sessions.slice(0, 1).map((session) => ({ ...session, blocks })) };
  };
  await refresh();
  await scrollTo(1440);
  await fire('.bar.session', 'click');
  assert.deepEqual(await selected(), [[1320, 1380]]);
  await (await dragOver(1362, 1410))();
  assert.deepEqual(await selected(), [[1360, 1380]]);
  await (await dragOver(1400, 1420))();
  assert.deepEqual(await selected(), [[1375, 1380]]);
  assert.deepEqual(page.problems, []);
});
