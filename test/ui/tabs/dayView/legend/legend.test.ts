import assert from 'node:assert/strict';
import { test } from 'node:test';
import { openAxisPage } from '../axisPage.js';

const { page, hook, count, boxOf, clickAt, fire, focus, hasFocus, press, refresh } = await openAxisPage(
  {},
  { isNewcomer: true },
);
const head = (lane: string) => `.is-legend-head[data-legend-lane="${lane}"]`;
/** The tracks in which something is dimmed. */
const dimmed = () =>
  page.run(() =>
    [...document.querySelectorAll('.tl-col:has(.is-dimmed)')].map(({ classList }) => classList[1]).join(' '),
  );

test('a newcomer is shown the "?" until the key was opened, which outlasts a refresh', async () => {
  await refresh();
  await fire('.help-intro-open', 'click');
  assert.deepEqual([await count('.help-intro'), await count('.legend-symbol')], [0, 28]);
  assert.equal(await page.run(() => localStorage.getItem('ov.today.helpIntro.v1')), 'done');
  await page.run(() => {
    document.querySelector('#legend-help')?.scrollTo({ top: 50 });
    return new Promise((resolve) => requestAnimationFrame(resolve));
  });
  await refresh();
  assert.deepEqual(
    [await hasFocus('#legend-help'), await page.run(() => document.activeElement?.scrollTop)],
    [true, 50],
  );
  assert.ok((await boxOf('#legend-help')).bottom <= 860 - 8);
  await press('Escape');
  assert.equal(await hasFocus('.tl-help[aria-expanded="false"]'), true);
  await refresh();
  assert.equal(await count('.help-intro, #legend-help'), 0);
});

test('the pointer wins over a click while it rests, and Git follows the agents alone', async () => {
  await fire(head('claude'), 'click');
  assert.equal(await dimmed(), 'is-claude is-git');
  assert.equal(await count('.mark[data-claude-key$="billing"].is-dimmed'), 0);
  await fire(head('fenster'), 'mouseenter');
  assert.deepEqual([await dimmed(), await count(`${head('claude')}[aria-pressed="true"]`)], ['is-fenster', 2]);
  await fire(head('fenster'), 'mouseleave');
  await refresh();
  assert.equal(await dimmed(), 'is-claude is-git');
  await press('Escape');
  assert.equal(await dimmed(), '');
});

test('a machine dims what the others did, in every track', async () => {
  await fire('.source-chip[data-legend-key="buildbox"]', 'click');
  const lit = await page.run(() =>
    [...document.querySelectorAll<HTMLElement>('.tl-col :is(.band, .bar, .mark):not(.is-source-dimmed)')].map(
      ({ dataset }) => dataset['sources'],
    ),
  );
  assert.deepEqual(new Set(lit), new Set(['buildbox']));
  await page.until(() =>
    [...document.querySelectorAll('.tl-col .band')].every((band) => getComputedStyle(band).opacity === '0.1'),
  );
  await fire('.source-chip[data-legend-key="local"]', 'click');
  assert.equal(await count('.band.is-source-dimmed'), 0);
  await fire('.source-chip[data-legend-key="local"]', 'click');
  assert.equal(await count('.is-source-dimmed, .is-source-filtering'), 0);
});

test('a double-click folds a workspace and leaves the filter as it was', async () => {
  for (const detail of [1, 2]) await fire(head('claude'), 'click', { detail });
  await fire(head('claude'), 'dblclick');
  assert.deepEqual([await count(head('claude')), await dimmed()], [2, '']);
});

test('the arrows walk the heads, and each explains itself', async () => {
  await focus('.is-legend-head[tabindex="0"]');
  await press('End');
  await press('ArrowRight');
  await refresh();
  assert.equal(await hasFocus(`${head('wlan')}[tabindex="0"][aria-label="Cafe am Platz · 0:20"]`), true);
  const tooltip = (lane: string) => hook<string>(`tooltipText(document.querySelector('${head(lane)}'))`);
  assert.match(await tooltip('claude'), /billing.*2 Sessions · 8 Eingaben.*Klick: hebt.*Doppelklick/s);
  assert.match(await tooltip('dateien'), /work\/billing.*Änderungen.*45.*Anteil/s);
});

test('a head that was clicked on and off dims nothing after a refresh', async () => {
  await page.run(() => document.querySelector('.tl-scroll')?.scrollTo({ left: 0 }));
  const { left, top } = await boxOf(head('fenster'));
  await clickAt(left + 8, top + 12);
  await page.window.check.pointer('move', 100, 400);
  await fire(head('fenster'), 'click');
  await refresh();
  assert.equal(await dimmed(), '');
  assert.deepEqual(page.problems, []);
});
