import assert from 'node:assert/strict';
import { test } from 'node:test';
import { sideways } from '../../../../src/ui/tabs/dayView/timeline/timelineWalk.js';
import { openAxisPage } from './axisPage.js';

const { page, hook, count, boxOf, clickAt, focus, hasFocus, refresh, yOf } = await openAxisPage();
const { check } = page.window;
const focusedName = () => page.run(() => document.activeElement?.ariaLabel);

test('a step sideways takes the nearest sub-column, and there the nearest time', () => {
  const at = (name: string, x: number, top: number, bottom: number) => ({ name, x, top, bottom });
  const entries = [at('far', 90, 100, 110), at('early', 50, 0, 90), at('late', 51, 120, 130), at('own', 21, 0, 500)];
  const step = (top: number, bottom: number, direction = 1) =>
    sideways(entries, at('', 20, top, bottom), direction)?.name;
  assert.deepEqual(
    [step(80, 85), step(100, 110), step(95, 100), step(80, 85, -1)],
    ['early', 'late', 'early', undefined],
  );
});

test('each track is one tab stop with a name, and the names of the columns are one more', async () => {
  const stops = await page.run(() =>
    [...document.querySelectorAll('.tl-col')].map((column) =>
      [...column.querySelectorAll('[tabindex="0"]:not(.is-legend-head)')].map(
        (stop) => !!stop.role && !!stop.ariaLabel,
      ),
    ),
  );
  assert.deepEqual(stops, Array(10).fill([true]));
  assert.equal(await count('.is-legend-head[tabindex="0"]'), 1);
});

test('the arrows walk a track into sight, with ring and tooltip, and a refresh and a zoom keep the place', async () => {
  await hook('setZoom(156)');
  await focus('.tl-col.is-git [tabindex="0"]');
  await check.key('End');
  const last = await focusedName();
  assert.equal(last, 'Push');
  await check.key('Down');
  assert.equal(await focusedName(), last);
  await page.run(() => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve))));
  assert.equal(await count('#tooltip[hidden]'), 0);
  const [ring, mark, frame] = [await boxOf('.tl-focus-ring'), await boxOf('.mark:focus'), await boxOf('.tl-scroll')];
  assert.deepEqual([ring.width, Math.round(mark.top - ring.top)], [mark.width + 6, 3]);
  assert.ok(ring.bottom < frame.bottom && ring.right < frame.right);

  await refresh();
  assert.deepEqual([await focusedName(), (await boxOf('.mark:focus')).top], [last, mark.top]);
  await hook('setZoom(64)');
  assert.equal(await focusedName(), last);
  await check.key('Right');
  // The last change in the first folder.
  assert.ok(Math.abs((await boxOf('.tl-col.is-dateien .bar:focus')).top - (await yOf(17.5 * 60))) < 4);
});

test('a redraw leaves the keyboard on every entry, also on those that touch, overlap or begin together', async () => {
  const { entries, moved } = await page.run(() => {
    const all = () => [
      ...document.querySelectorAll<HTMLElement>('.tl-col.is-aktiv .band, .tl-col.is-claude .bar[tabindex]'),
    ];
    const moved = [...all().keys()].flatMap((index) => {
      all()[index]?.focus({ preventScroll: true });
      Reflect.get(globalThis, 'trackerTest').redraw();
      return all()[index] === document.activeElement ? [] : `${index} ${all()[index]?.className}`;
    });
    return { entries: all().length, moved };
  });
  assert.deepEqual([entries > 10, moved], [true, []]);
});

test('the ring hides while its entry lies under the columns that stick', async () => {
  await focus('.tl-col.is-notizen [tabindex="0"]');
  await check.key('End');
  for (const [left, ring] of [
    [200, '.tl-focus-ring[hidden]'],
    [0, '.tl-focus-ring:not([hidden])'],
  ] as const) {
    await page.run((to) => document.querySelector('.tl-scroll')?.scrollTo({ left: to }), left);
    await page.appears(ring);
  }
});

test('a clicked bar gets no ring, and a refresh does not open its tooltip', async () => {
  await hook('setZoom("auto")');
  const bar = await boxOf('.bar.session[data-session="a3"]');
  await clickAt(bar.left + 10, bar.bottom - 4);
  await check.pointer('move', 100, 400);
  await refresh();
  assert.equal(await hasFocus('[data-session="a3"][tabindex="0"]'), true);
  assert.deepEqual([await count('.tl-focus-ring[hidden]'), await count('#tooltip[hidden]')], [1, 1]);
  assert.deepEqual(page.problems, []);
});
