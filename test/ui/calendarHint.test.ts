import assert from 'node:assert/strict';
import { after, test } from 'node:test';
import type { UiPairing } from '../../src/shared/bridge/pairing.js';
import { type CalendarHintState, calendarHintVisible } from '../../src/ui/calendarHint.js';
import { fullDay } from '../support/fullDay.js';
import { PageStage } from '../support/pages.js';
import { STATUS, trackerAnswers } from '../support/trackerAnswers.js';
import { dayAnswers } from './dayPage.js';

const DAY_MS = 24 * 60 * 60 * 1000;

test('the calendar is offered from the second day on, as long as none is paired', () => {
  const nowMs = new Date(2026, 8, 16, 9).getTime();
  const midnight = new Date(2026, 8, 16).getTime();
  const state: CalendarHintState = {
    tokenCount: 0,
    apiEnabled: true,
    oldestMs: midnight - 1,
    isDismissed: false,
    tab: 'heute',
    nowMs,
  };
  assert.equal(calendarHintVisible(state), true);
  const hiddenBy: readonly Partial<CalendarHintState>[] = [
    { oldestMs: midnight },
    { oldestMs: null },
    { tokenCount: 1 },
    { tokenCount: null },
    { apiEnabled: false },
    { tab: 'koppeln' },
    { isDismissed: true },
  ];
  for (const difference of hiddenBy) assert.equal(calendarHintVisible({ ...state, ...difference }), false);
});

const stage = new PageStage();
after(() => stage.close());

test('the offer goes with the API and the pairing area, and for good when it is closed', async () => {
  let reads = 0;
  const pairing = trackerAnswers()['tracker:pairing'] as UiPairing;
  const answers = {
    ...trackerAnswers({
      'tracker:pairing': () => {
        reads += 1;
        return pairing;
      },
    }),
    'tracker:data-info': { oldestMs: Date.now() - 3 * DAY_MS },
  };
  const page = await stage.open({ answers });
  const becomes = (isHidden: boolean) =>
    page.until((hidden) => document.querySelector<HTMLElement>('.rail-hint')?.hidden === hidden, isHidden);
  const select = (tab: string) => page.run((id) => document.getElementById(`tabbutton-${id}`)?.click(), tab);

  await becomes(false);
  page.window.push('tracker:status-changed', { ...STATUS, apiEnabled: false });
  await becomes(true);
  page.window.push('tracker:status-changed', STATUS);
  await becomes(false);
  await select('koppeln');
  await becomes(true);
  await select('daten');
  await becomes(false);

  await page.run(() => document.querySelector<HTMLElement>('.rail-hint-close')?.click());
  assert.equal(await page.run(() => document.activeElement?.id), 'tabbutton-daten');
  const before = reads;
  await select('agenten');
  await page.until(() => document.querySelector('#tabbutton-agenten.is-active'));
  assert.equal(reads, before, 'a closed offer asks for nothing');
  assert.equal(await page.run(() => localStorage.getItem('ov.calendarHint.dismissed.v1')), '1');
});

test('a calendar that is allowed in the prompt shows at once in the window behind it', async () => {
  const { 'tracker:pairing': paired, ...answers } = dayAnswers((dayKey) => fullDay(dayKey));
  let pairing = trackerAnswers()['tracker:pairing'];
  const page = await stage.open({
    answers: { ...answers, 'tracker:pairing': () => pairing, 'tracker:data-info': { oldestMs: 0 } },
  });
  await page.run(() => localStorage.clear());
  await page.run(() => location.reload());
  await page.appears('.rail-hint:not([hidden])');
  await page.appears('.simple-main');

  pairing = paired;
  page.window.push('tracker:pairing-requests-changed', []);
  await page.appears('.rail-hint[hidden]');
  await page.appears('.day-calendar');
});
