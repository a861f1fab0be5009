import type { RangeAnalytics } from '../../src/shared/analytics/rangeAnalytics.js';
import type { AnalyticsRequest } from '../../src/shared/bridge/trackerApi.js';
import { todayKey } from '../../src/shared/i18n/formatters.js';
import type { StagedPage } from '../support/pages.js';
import { BOOTSTRAP, type trackerAnswers } from '../support/trackerAnswers.js';
import { uiDay } from '../support/uiDay.js';
import { workingWeeks } from '../support/workingWeeks.js';
import { dayAnswers } from './dayPage.js';
import { click } from './settingsPage.js';

/** The answers of a tracker without an assistant that computes these ranges. */
export function insightsAnswers(
  rangeOf: (request: AnalyticsRequest) => RangeAnalytics | Promise<RangeAnalytics>,
  different: Parameters<typeof trackerAnswers>[0] = {},
): ReturnType<typeof trackerAnswers> {
  return dayAnswers((dayKey) => uiDay(dayKey), {
    'tracker:analytics': (payload) => {
      const request = payload as AnalyticsRequest;
      const isOfDayView = request.refresh === undefined && request.fromDayKey === todayKey();
      return isOfDayView ? workingWeeks(request) : rangeOf(request);
    },
    'tracker:config-get': BOOTSTRAP.config,
    ...different,
  });
}

export async function openInsights(page: StagedPage): Promise<void> {
  await page.appears('.tab.is-active');
  await click(page, '#tabbutton-auswertungen');
  await page.appears('.ins-root');
  // The next page of the stage would open on this area, with the choices of this one.
  await page.run(() => localStorage.removeItem('novlet.lastTab'));
}

/** Settles when the period and its comparison are there. */
export function computed(page: StagedPage): Promise<void> {
  return page.appears('.ins-root:has(.ins-status > .ins-spinner[hidden]) .ins-page');
}

export function showDashboard(page: StagedPage, id: string): Promise<unknown> {
  return click(page, `[data-focus="dashboard:${id}"]`);
}

/** In place of everything that earlier pages stored. The area reads it when it is first opened. */
export async function storeChoices(page: StagedPage, choices: Readonly<Record<string, string>>): Promise<void> {
  await page.appears('.tab.is-active');
  await page.run((entries) => {
    localStorage.clear();
    for (const [key, value] of Object.entries(entries)) localStorage.setItem(key, value);
  }, choices);
}

/** Of every such element, its pieces of text joined by " | ". */
export function textsOf(page: StagedPage, selector: string): Promise<string[]> {
  return page.run((wanted) => {
    const pieces = (node: Node): string[] =>
      node instanceof Text ? [node.data.replaceAll('\u00a0', ' ')] : [...node.childNodes].flatMap(pieces);
    return [...document.querySelectorAll(wanted)].map((element) => pieces(element).filter(Boolean).join(' | '));
  }, selector);
}
