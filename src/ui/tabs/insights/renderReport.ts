import { formatDelta } from '../../../shared/analytics/aggregate/deltas.js';
import { isActiveDay } from '../../../shared/analytics/aggregate/totals.js';
import type { RenderResult } from '../../areaContract.js';
import { append, el } from '../../shared/elements.js';
import { errorText } from '../../shared/errorText.js';
import { createContext, type DashboardData } from './dashboardSpace.js';
import { DASHBOARDS } from './dashboards/allDashboards.js';
import type { PeriodState } from './periodLoader.js';

const SELF_TEST_WIDTH = 760;

/** What a computation that went wrong leaves in a text. */
const FAILED_COMPUTATION = /\b(?:NaN|Infinity|undefined)\b|\[object Object\]/;

export interface SelfCheck {
  /** The dashboards that were built without an exception. */
  readonly checked: number;
  readonly problems: readonly string[];
}

/** Builds every dashboard off screen, for the sweep through the window. */
export function selfTest(data: DashboardData): SelfCheck {
  let checked = 0;
  const problems: string[] = [];
  const previous = data.previous === 'pending' ? null : data.previous;
  for (const dashboard of DASHBOARDS) {
    const name = `dashboard ${dashboard.id}`;
    const context = createContext({ ...data, previous }, async () => {});
    try {
      const page = append(el('div'), ...dashboard.build(context));
      context.surface.drawAll(SELF_TEST_WIDTH);
      problems.push(...failedComputation(name, page));
      if (page.querySelector('.ins-svg-host:empty')) problems.push(`${name} left a chart undrawn`);
      checked += 1;
    } catch (error) {
      problems.push(`${name} threw: ${errorText(error)}`);
    } finally {
      context.surface.dispose();
    }
  }
  return { checked, problems };
}

/** What the area shows, in numbers. */
export function renderReport(root: HTMLElement, state: PeriodState, check: SelfCheck | null): RenderResult {
  const { current, previous, error } = state;
  const all = (selector: string) => [...root.querySelectorAll(selector)];
  const hosts = all('.ins-svg-host').length;
  const charts = all('.ins-svg-host > svg').length;
  const pending = formatDelta({ kind: 'pending' }).text;
  return {
    problems: [
      ...(check?.problems ?? []),
      ...(error === null ? [] : [error]),
      ...(charts < hosts ? [`${hosts - charts} of ${hosts} charts of the selected dashboard were not drawn`] : []),
      ...all('.ins-main').flatMap((space) => failedComputation('the selected dashboard', space)),
    ],
    counts: {
      dashboards: DASHBOARDS.length,
      rangeGroups: all('.ins-range-group').length,
      presets: all('.ins-presets .seg').length,
      calendarPresets: all('.ins-presets.is-calendar .seg').length,
      navItems: all('.ins-nav-item').length,
      dashboardsChecked: check?.checked ?? 0,
      kpis: all('.ins-kpi').length,
      charts,
      rankings: all('.ins-rank-row').length,
      pendingDeltas: all('.ins-kpi-delta').filter(({ textContent }) => textContent === pending).length,
      days: current?.days.length ?? 0,
      activeDays: current?.days.filter(isActiveDay).length ?? 0,
      failedDays: current?.failedDays.length ?? 0,
      previousDays: previous === null || typeof previous === 'string' ? -1 : previous.days.length,
      brainBand: all('.ins-pane [data-section="brain"]').length,
      brainLimited: all('.ins-pane .is-limited').length,
    },
  };
}

/** Text by text: joined, a value would run into its label and be no word any more. */
function failedComputation(name: string, root: Element): string[] {
  const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT);
  while (texts.nextNode()) {
    const found = FAILED_COMPUTATION.exec(texts.currentNode.textContent ?? '');
    if (found) return [`${name} shows "${found[0]}"`];
  }
  return [];
}
