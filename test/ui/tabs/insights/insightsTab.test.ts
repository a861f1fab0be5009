import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { formatRangeLabel } from '../../../../src/shared/analytics/aggregate/dayKeys.js';
import { presetRange } from '../../../../src/shared/analytics/aggregate/ranges.js';
import type { RangeAnalytics } from '../../../../src/shared/analytics/rangeAnalytics.js';
import type { RenderReport } from '../../../../src/shared/bridge/status.js';
import type { AnalyticsRequest } from '../../../../src/shared/bridge/trackerApi.js';
import { todayKey } from '../../../../src/shared/i18n/formatters.js';
import { PageStage, type StagedPage } from '../../../support/pages.js';
import { BOOTSTRAP } from '../../../support/trackerAnswers.js';
import { workingWeeks } from '../../../support/workingWeeks.js';
import { computed, insightsAnswers, openInsights, showDashboard, storeChoices, textsOf } from '../../insightsPage.js';
import { click } from '../../settingsPage.js';

const stage = new PageStage();
after(() => stage.close());

const SEPTEMBER = { preset: 'custom', fromDayKey: '2025-09-01', toDayKey: '2025-09-14' };

/** A tracker that answers when the test says so. */
async function openWaiting() {
  const asked: { request: AnalyticsRequest; answer(): void; fail(): void }[] = [];
  const rangeOf = (request: AnalyticsRequest) =>
    new Promise<RangeAnalytics>((resolve, reject) => {
      asked.push({ request, answer: () => resolve(workingWeeks(request)), fail: () => reject(new Error('locked')) });
    });
  const page = await stage.open({ answers: insightsAnswers(rangeOf) });
  await storeChoices(page, {});
  await openInsights(page);
  const request = async (index: number) => {
    for (let tries = 0; tries < 1_000 && asked[index] === undefined; tries += 1) await wait(20);
    return asked[index] ?? assert.fail(`request ${index} never came`);
  };
  return { page, asked, request };
}

const status = async (page: StagedPage) => (await textsOf(page, '.ins-status-part')).join(' · ');
const preset = (page: StagedPage, id: string) => click(page, `[data-preset="${id}"]`);

test('the period is drawn before its comparison, and only the newest load counts', async () => {
  const { page, asked, request } = await openWaiting();
  await request(0);
  await click(page, '#tabbutton-koppeln');
  await openInsights(page);
  await preset(page, 'last-14');
  await preset(page, 'last-week');
  const lastWeek = presetRange('last-week', todayKey());
  assert.deepEqual((await request(1)).request, { ...lastWeek, refresh: false }, 'a load that is out goes on');
  asked[1]?.answer();
  await page.appears('.ins-svg-host > svg');
  assert.deepEqual(new Set(await textsOf(page, '.ins-kpi-delta')), new Set(['Vergleich …']));
  await page.run(() => document.querySelector('.ins-page')?.classList.add('first-drawing'));

  asked[0]?.answer();
  (await request(2)).answer();
  await computed(page);
  assert.match(await status(page), /7 Tage · berechnet um 14:00 · .*Vergleich/);
  assert.ok((await status(page)).startsWith(formatRangeLabel(lastWeek.fromDayKey, lastWeek.toDayKey)));
  assert.match((await textsOf(page, '.first-drawing .ins-kpi-delta')).join(), /^[^…]+$/);
  assert.equal(asked.length, 3);
  assert.deepEqual(page.problems, []);
});

test('a failed load keeps the figures of its own range only, and ends the wait for a comparison', async () => {
  const { page, request } = await openWaiting();
  (await request(0)).answer();
  const comparison = await request(1);
  await click(page, '[data-focus="recompute"]');
  assert.equal((await request(2)).request.refresh, true);
  (await request(2)).fail();
  comparison.answer();
  await page.appears('.ins-messages .is-error');
  await computed(page);
  assert.match(await status(page), /Vergleich nicht verfügbar$/);
  assert.deepEqual(new Set(await textsOf(page, '.ins-kpi-delta')), new Set(['kein Vergleich']));

  await preset(page, 'today');
  (await request(3)).fail();
  await page.appears('.ins-empty');
  assert.match(await status(page), / · 1 Tag$/);
  assert.deepEqual(await textsOf(page, '.ins-empty > strong, .ins-kpi'), ['Keine Auswertung']);

  await openInsights(page);
  (await request(4)).answer();
  await page.appears('.ins-messages:empty');
});

test('a period long ago can be typed: it applies when both fields are done', async () => {
  const asked: string[] = [];
  const page = await stage.open({
    answers: insightsAnswers((request) => {
      if (request.refresh === false) asked.push(`${request.fromDayKey} ${request.toDayKey}`);
      return workingWeeks(request, '9999');
    }),
  });
  await storeChoices(page, { 'insights.range.v1': JSON.stringify(SEPTEMBER) });
  await openInsights(page);
  await computed(page);
  const type = (field: number, text: string, next: string | null) =>
    page.run(
      (index, value, selector) => {
        const input = document.querySelectorAll<HTMLInputElement>('.ins-dates [type="text"]')[index];
        if (!input) return;
        input.value = value;
        input.dispatchEvent(new Event('change'));
        const relatedTarget = selector === null ? null : document.querySelector(selector);
        if (relatedTarget) input.dispatchEvent(new FocusEvent('focusout', { bubbles: true, relatedTarget }));
        else input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
      },
      field,
      text,
      next,
    );
  await type(0, '03.02.2025', '.ins-dates [aria-label="Bis"]');
  await type(1, '10.02.2025', '.ins-nav-item');
  await computed(page);
  await type(1, '30.06.2025', null);
  await computed(page);
  assert.match((await textsOf(page, '.ins-messages')).join(), /höchstens 62 Tage .* am Mittwoch, 30\.04\.2025\.$/);
  assert.match((await textsOf(page, '.ins-brain-limit')).join(), / 31 Tage, der gewählte Zeitraum hat 62\./);

  await page.run(() => {
    const [from, to] = document.querySelectorAll<HTMLInputElement>('.ins-dates [type="date"]');
    if (!from || !to) return;
    [from.value, to.value] = ['2025-01-11', '2025-01-12'];
    to.dispatchEvent(new Event('change', { bubbles: true }));
  });
  await computed(page);
  await page.appears('.ins-weekend-toggle.is-disabled :disabled');
  assert.deepEqual(asked, [
    '2025-09-01 2025-09-14',
    '2025-02-03 2025-02-10',
    '2025-04-30 2025-06-30',
    '2025-01-11 2025-01-12',
  ]);
});

test('choices are remembered, and other dashboards and the weekends work on the answer that is held', async () => {
  let requests = 0;
  const page = await stage.open({
    answers: insightsAnswers((request) => {
      requests += 1;
      return workingWeeks(request);
    }),
  });
  await storeChoices(page, {
    'insights.range.v1': JSON.stringify({ ...SEPTEMBER, hideWeekends: true }),
    'insights.dashboard.v1': 'projekte',
    'insights.paneWidth.v1': '900',
  });
  await openInsights(page);
  await computed(page);
  const look = () =>
    page.run(() => ({
      title: document.querySelector('.ins-title')?.textContent,
      columns: document.querySelector('.ins-svg-host')?.querySelectorAll('.ins-hit').length,
      paneWidth: document.querySelector('.ins-pane')?.clientWidth,
      storedWidth: localStorage.getItem('insights.paneWidth.v1'),
      storedDashboard: localStorage.getItem('insights.dashboard.v1'),
    }));
  assert.deepEqual(await look(), {
    title: 'Arbeitsbereiche',
    columns: 10,
    paneWidth: 680,
    storedWidth: '900',
    storedDashboard: 'arbeitsbereiche',
  });

  await page.run(() => {
    document.querySelector('.ins-pane .simple-ask')?.classList.add('first-box');
    document
      .querySelector('.ins-pane-frame > .draft-splitter')
      ?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Home' }));
  });
  await click(page, '.ins-weekend-toggle input');
  await showDashboard(page, 'fokus');
  assert.deepEqual(await look(), {
    title: 'Fokus & Unterbrechungen',
    columns: 14,
    paneWidth: 330,
    storedWidth: null,
    storedDashboard: 'fokus',
  });
  assert.equal((await textsOf(page, '.ins-pane .first-box')).length, 1);
  assert.equal(requests, 2);

  await click(page, '.ins-pane-tab');
  await page.until(() => Number(document.querySelector('.ins-svg-host > svg')?.getAttribute('width')) > 700);
});

test('in a sweep every dashboard is built and drawn, over a full period and over an empty one', async (t) => {
  let hear = (_: RenderReport) => {};
  t.after(stage.shell.channels.on('tracker:rendered', (_, report) => hear(report as RenderReport)));
  for (const firstDayKey of ['', '9999']) {
    const reported = new Promise<RenderReport>((resolve) => {
      hear = (report) => report.tab === 'auswertungen' && resolve(report);
    });
    const bootstrap = { 'tracker:bootstrap': { ...BOOTSTRAP, uitest: true } };
    const page = await stage.open({ answers: insightsAnswers((range) => workingWeeks(range, firstDayKey), bootstrap) });
    await storeChoices(page, { 'insights.range.v1': JSON.stringify(SEPTEMBER) });
    await openInsights(page);
    const { counts, problems } = await reported;
    assert.deepEqual([...problems, ...page.problems], []);
    const { activeDays, ...fixed } = counts;
    assert.equal(activeDays === 0, firstDayKey !== '');
    assert.deepEqual(fixed, {
      ...{ dashboards: 10, navItems: 10, dashboardsChecked: 10, rangeGroups: 3, presets: 9, calendarPresets: 6 },
      ...(firstDayKey === '' ? { kpis: 7, charts: 1, rankings: 5 } : { kpis: 0, charts: 0, rankings: 0 }),
      ...{ pendingDeltas: 0, days: 14, failedDays: 0, previousDays: 14, brainBand: 1, brainLimited: 0 },
    });
  }
});

test('the status promises no arrows that the tiles do not have, and a failure is said once', async () => {
  const failure = 'Die Auswertungen konnten nicht berechnet werden: locked';
  let recordedSince: string | null = '';
  const page = await stage.open({
    answers: insightsAnswers((request) =>
      recordedSince === null ? Promise.reject(new Error(failure)) : workingWeeks(request, recordedSince),
    ),
  });
  await storeChoices(page, { 'insights.range.v1': JSON.stringify(SEPTEMBER) });
  await openInsights(page);
  await computed(page);
  assert.match(await status(page), /Pfeile: Vergleich mit 01\.08\./);

  recordedSince = '2025-08-13';
  await click(page, '[data-focus="recompute"]');
  await computed(page);
  assert.match(await status(page), /zu wenige Daten zum Vergleich$/);

  recordedSince = null;
  await click(page, '[data-focus="recompute"]');
  await page.appears('.ins-messages .is-error');
  assert.deepEqual(await textsOf(page, '.ins-messages'), [failure]);
});
