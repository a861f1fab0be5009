import assert from 'node:assert/strict';
import { test } from 'node:test';
import { HOUR_MS, MINUTE_MS } from '../../../../src/shared/base/time.js';
import { nextZoom } from '../../../../src/shared/day/timeline.js';
import { signal } from '../../../support/signals.js';
import { openAxisPage } from './axisPage.js';

const { page, tracker, hook, count, boxOf, fire, focus, hasFocus, press, refresh, scrollTo, yOf } =
  await openAxisPage();
const hourPx = async () => (await hook<{ pixelsPerHour: number }>('getZoom()')).pixelsPerHour;
const isNear = (a: number, b: number) => assert.ok(Math.abs(a - b) <= 2, `${a} is not near ${b}`);
const upperEdge = async () => (await boxOf('.tl-head')).bottom;
/** Half an hour before the first input. */
const WORK_BEGIN_MINUTE = 442;

test('a window that grows keeps the working day in sight', async () => {
  for (const [width, height] of [
    [1000, 700],
    [1920, 1080],
    [1320, 860],
  ] as const) {
    const before = await hourPx();
    page.window.setContentSize(width, height);
    await page.appears(`.tl-body:not([data-pixels-per-hour="${before}"])`);
    isNear(await yOf(WORK_BEGIN_MINUTE), await upperEdge());
  }
});

test('buttons and keys step from the fitted height, and Auto comes back to it', async () => {
  const fitted = await hourPx();
  await fire('[data-zoom="in"]', 'click');
  await press('+', { ctrlKey: true });
  const stepped = nextZoom(nextZoom(fitted, 1), 1);
  assert.equal(await hourPx(), stepped);
  assert.equal(await page.run(() => localStorage.getItem('ov.today.zoom.v1')), String(stepped));
  await scrollTo(600);
  await refresh();
  isNear(await yOf(600), await upperEdge());
  await press('0', { ctrlKey: true });
  assert.deepEqual([await hourPx(), await count('[data-zoom="auto"][aria-pressed="true"]')], [fitted, 1]);
  isNear(await yOf(WORK_BEGIN_MINUTE), await upperEdge());
});

test('the wheel keeps its minute under the pointer, one step a frame', async () => {
  await hook('setZoom(100)');
  await scrollTo(480);
  const [x, y] = [(await boxOf('.tl-col.is-fenster')).left, await yOf(660)];
  await page.window.check.wheelUp(x, y, 1, { control: true });
  await page.appears('.tl-body[data-pixels-per-hour="125"]');
  isNear(await yOf(660), y);

  await page.run(async (clientY) => {
    await new Promise((resolve) => requestAnimationFrame(resolve));
    for (const deltaY of [-4, -4, -4]) {
      document.querySelector('.tl-scroll')?.dispatchEvent(new WheelEvent('wheel', { ctrlKey: true, deltaY, clientY }));
    }
  }, y);
  assert.equal(await hourPx(), 156);
});

test('the last step hands the focus on, and one beyond it moves nothing later', async () => {
  await hook('setZoom(195)');
  await focus('[data-zoom="in"]');
  await fire('[data-zoom="in"]', 'click');
  assert.deepEqual([await count('[data-zoom="in"]:disabled'), await hasFocus('[data-zoom="out"]')], [1, true]);
  await scrollTo(480);
  await page.window.check.wheelUp(400, 600, 1, { control: true });
  await scrollTo(700);
  await refresh();
  isNear(await yOf(700), await upperEdge());
});

test('the day on which the clocks go back shows its last hour', async () => {
  tracker.change = (day) => {
    const toMs = day.fromMs + 25 * HOUR_MS;
    const late = signal({ type: 'user.active', beginMs: toMs - 50 * MINUTE_MS, endMs: toMs - 10 * MINUTE_MS });
    return { ...day, toMs, nowMs: toMs, signals: [late], sessions: [] };
  };
  await hook('setZoom("auto")');
  await refresh();
  const bar = await boxOf('.band.active');
  isNear(bar.top, await yOf(1450));
  isNear(bar.bottom, await yOf(1490));
  assert.ok(bar.bottom < (await boxOf('.tl-scroll')).bottom);
  assert.deepEqual(page.problems, []);
});
