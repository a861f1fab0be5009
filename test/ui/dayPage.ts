import type { UiDay } from '../../src/shared/bridge/day.js';
import type { UiPairing } from '../../src/shared/bridge/pairing.js';
import { analyticsOf, topicBlocksOf } from '../support/dayEvaluation.js';
import type { StagedPage } from '../support/pages.js';
import { trackerAnswers } from '../support/trackerAnswers.js';

/** The hours that the days of a week were active, from Monday on. */
const WEEK_HOURS = [7.2, 8.4, 0, 0.4, 6.1, 9.9, 5];

const PAIRED: UiPairing = {
  origins: [
    {
      origin: 'https://orvane.example',
      environment: null,
      testEnvironment: false,
      removable: true,
      tokens: [{ id: 't1', label: 'Firefox', createdAtMs: 0, lastUsedMs: null }],
    },
  ],
  apiEnabled: true,
  apiAddress: 'http://127.0.0.1:41337',
  apiPort: 41337,
  accessLog: [],
  requests: [],
};

/** The answers of a paired tracker that recorded these days. */
export function dayAnswers(
  dayOf: (dayKey: string) => UiDay,
  different: Parameters<typeof trackerAnswers>[0] = {},
): ReturnType<typeof trackerAnswers> {
  return trackerAnswers({
    'tracker:day': (payload) => dayOf((payload as { dayKey: string }).dayKey),
    'tracker:active-days': (payload) =>
      (payload as { dayKeys: readonly string[] }).dayKeys.map((dayKey, i) => ({
        dayKey,
        activeMs: (WEEK_HOURS[i] ?? 0) * 3_600_000,
      })),
    'tracker:analytics': (payload) => analyticsOf(dayOf((payload as { fromDayKey: string }).fromDayKey)),
    'tracker:topic-blocks': (payload) => topicBlocksOf(dayOf((payload as { dayKey: string }).dayKey)),
    'tracker:pairing': PAIRED,
    ...different,
  });
}

/** Settles when the tracks of the day are drawn, with nothing over them unless the user is a newcomer. */
export async function openDetails(page: StagedPage, { isNewcomer = false } = {}): Promise<void> {
  await page.until(() => document.querySelector('.simple-main, .today-main'));
  await page.run(() => document.querySelector<HTMLElement>('.day-mode-button[data-mode="details"]')?.click());
  await page.until(() => document.querySelector('.today-main'));
  if (isNewcomer) return;
  await page.run(() => {
    document.querySelector<HTMLElement>('.help-intro-hide')?.click();
    document.querySelector<HTMLElement>('.tl-help')?.blur();
  });
}

/** Settles when the page has taken every push, and the answers to whatever those made it ask. */
export async function hearsAll(page: StagedPage): Promise<void> {
  // Messages keep their order: the first answer comes after the pushes, the second after the answers to them.
  for (const _ of ['pushes', 'answers']) await page.run(() => tracker.getStatus());
}
