import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { AnalyticsRequest } from '../../src/shared/bridge/trackerApi.js';
import { fullDay } from '../support/fullDay.js';
import { PageStage } from '../support/pages.js';
import { workingWeeks } from '../support/workingWeeks.js';
import { answerTo, HeldRequests, proposalFor, WITH_MODEL } from './assistantPage.js';
import { DATA_INFO, openData } from './dataPage.js';
import { dayAnswers } from './dayPage.js';
import { computed, openInsights } from './insightsPage.js';
import { click } from './settingsPage.js';

const stage = new PageStage();
after(() => stage.close());

const REPORT = { deletedRows: 5, deletedNotes: 0, deletedBackups: 0, clearedStateKeys: 0, seededAtNow: true };
const KEPT = '.ins-kpi, .simple-log-row, .simple-proposal-row, .day-totals';

test('after a deletion no area shows what it had read, nor an answer that was on its way', async () => {
  const requests = new HeldRequests();
  let recorded: Promise<void> | null = null;
  const page = await stage.open({
    answers: dayAnswers((dayKey) => fullDay(dayKey, '17:00'), {
      'tracker:analytics': async (request) => {
        await recorded;
        return workingWeeks(request as AnalyticsRequest);
      },
      'brain:get': WITH_MODEL,
      'brain:ask': requests.holding(answerTo),
      'brain:propose': proposalFor,
      'tracker:data-info': DATA_INFO,
      'tracker:data-count': { ok: true, value: { rows: 5, notes: 0 } },
      'tracker:data-delete': { ok: true, value: { ...REPORT, info: DATA_INFO } },
    }),
  });
  const ask = async (panel: string) => {
    await page.appears(`${panel} .simple-ask form`);
    await page.run((form) => {
      const field = document.querySelector<HTMLTextAreaElement>(`${form} textarea`);
      if (field) field.value = 'Woran?';
      field?.form?.requestSubmit();
    }, `${panel} .simple-ask form`);
    return requests.next();
  };
  const kept = () => page.run((wanted) => [...document.querySelectorAll(wanted)].map((each) => each.className), KEPT);
  const hasAnswer = () => page.run(() => document.body.textContent.includes('Rundung der Rechnungen in'));

  await page.appears('.simple-ablauf');
  (await ask('#panel-heute')).end();
  await click(page, '[data-focus="propose"]');
  await page.appears('.simple-proposal-row');
  assert.ok(await hasAnswer());
  await openInsights(page);
  await computed(page);
  const late = await ask('#panel-auswertungen');

  await openData(page);
  await click(page, '[data-focus="delete-all"]');
  await page.appears('.confirm-dialog');
  await click(page, '.confirm-dialog .btn-primary');
  await page.appears('#panel-daten .banner.is-ok');
  assert.deepEqual(await kept(), []);

  late.end();
  recorded = new Promise(() => {});
  await openInsights(page);
  await page.appears('.ins-computing');
  await click(page, '#tabbutton-heute');
  await page.appears('.simple-view .page-loading');
  await page.appears('[data-focus="propose"]');
  assert.deepEqual(await kept(), ['day-totals']);
  assert.equal(await hasAnswer(), false);
  assert.deepEqual(page.problems, []);
});
