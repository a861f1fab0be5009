import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { dayKeysToRange, todayKey } from '../../../../src/shared/i18n/formatters.js';
import { PageStage } from '../../../support/pages.js';
import { BOOTSTRAP, STATUS, trackerAnswers } from '../../../support/trackerAnswers.js';
import { DATA_INFO, openData } from '../../dataPage.js';
import { focus, focusedKey, press, textOf } from '../../pairingPage.js';
import { click, enter } from '../../settingsPage.js';

const stage = new PageStage();
after(() => stage.close());

const REPORT = { deletedRows: 5, deletedNotes: 0, deletedBackups: 2, clearedStateKeys: 0, seededAtNow: false };

test('a deletion counts, asks, and takes exactly the days that were typed', async () => {
  let rows = 5;
  const counted: unknown[] = [];
  const deleted: unknown[] = [];
  const page = await stage.open({
    answers: trackerAnswers({
      'tracker:data-info': DATA_INFO,
      'tracker:data-count': (request) => {
        counted.push(request);
        return { ok: true, value: { rows, notes: 0 } };
      },
      'tracker:data-delete': (request) => {
        deleted.push(request);
        return { ok: true, value: { ...REPORT, info: DATA_INFO } };
      },
    }),
  });
  await openData(page);
  await enter(page, 'delete-from', '');
  await press(page, 'delete-range');
  assert.equal(await textOf(page, '#panel-daten .banner.is-error'), 'Bitte zwei gültige Tage angeben.');

  await enter(page, 'delete-from', '05.09.2026');
  await enter(page, 'delete-to', '06.09.2026');
  const cardTop = () => page.run(() => document.querySelector('.delete-row')?.getBoundingClientRect().top);
  await page.run(() => document.querySelector('#panel-daten > :last-child')?.scrollIntoView());
  const top = (await cardTop()) ?? 0;
  await click(page, '[data-focus="delete-range"]');
  await page.appears('.confirm-dialog');
  assert.match((await textOf(page, '.confirm-dialog')) ?? '', /Zeitraum: 0?5\.\s?–\s?0?6\. September 2026/);
  assert.ok(Math.abs(((await cardTop()) ?? 0) - top) < 2, 'the page stays where it is');
  await page.appears('[data-focus="delete-all"]:disabled');
  await click(page, '.confirm-dialog .btn:not(.btn-primary)');
  await page.appears('[data-focus="delete-all"]:enabled');
  assert.deepEqual(deleted, []);
  assert.equal(await textOf(page, '#panel-daten .banner'), undefined);
  assert.equal(await focusedKey(page), 'delete-range');

  await click(page, '#data-delete-notes');
  await press(page, 'delete-range');
  await page.appears('.confirm-dialog');
  await click(page, '.confirm-dialog .btn-primary');
  await page.appears('#panel-daten .banner.is-ok');
  assert.deepEqual(deleted, [{ scope: 'range', notes: true, ...dayKeysToRange('2026-09-05', '2026-09-06') }]);

  rows = 0;
  await press(page, 'delete-today');
  await page.appears('#panel-daten .banner.is-warn');
  assert.deepEqual(counted.at(-1), { scope: 'range', notes: true, ...dayKeysToRange(todayKey(), todayKey()) });
  assert.equal(deleted.length, 1);
});

test('the demo does not say that its sources were switched off', async () => {
  const demo = { anchor: todayKey(), days: [], display: { badge: true, bar: true } };
  const collectors = [{ id: 'git', status: 'disabled', detail: 'Demo' } as const];
  const page = await stage.open({
    answers: trackerAnswers({
      'tracker:bootstrap': { ...BOOTSTRAP, demo },
      'tracker:data-info': { ...DATA_INFO, collectors },
      'tracker:status': { ...STATUS, collectors },
    }),
  });
  await openData(page);
  assert.equal(await textOf(page, '.source-table tbody'), 'GitausgeschaltetDemo');
});

test('a first reading that fails can be tried again, and a pushed pause shows without disturbing anybody', async () => {
  let isBroken = true;
  const read = () => (isBroken ? Promise.reject(new Error('no answer')) : DATA_INFO);
  const page = await stage.open({ answers: trackerAnswers({ 'tracker:data-info': read, 'tracker:resume': STATUS }) });
  await page.appears('.tab.is-active');
  await click(page, '#tabbutton-daten');
  await page.appears('#panel-daten > .banner.is-error');
  isBroken = false;
  await click(page, '#panel-daten .btn');
  await page.appears('[data-focus="resume"]:disabled');
  assert.equal(await textOf(page, '#panel-daten .banner'), undefined);

  await focus(page, 'delete-from');
  const collectors = [{ id: 'git', status: 'disabled', detail: 'pausiert' }];
  page.window.push('tracker:status-changed', { ...STATUS, recording: false, paused: true, collectors });
  await page.appears('[data-focus="resume"]:enabled');
  assert.equal(await textOf(page, '#panel-daten .state-warn'), 'pausiert bis Fortsetzen');
  assert.match((await textOf(page, '.source-table tbody')) ?? '', /^Gitausgeschaltetpausiert[^.]+\.$/);
  assert.equal(await focusedKey(page), 'delete-from');
  await press(page, 'resume');
  await page.appears('.recording-state.state-ok');
});
