import { scriptGroup } from '../scriptGroup.js';

export interface YesterdayReading {
  /** Yesterday by the page's clock, as a date field holds it. */
  readonly expected: string;
  readonly from: string;
  readonly to: string;
  readonly pressed: readonly string[];
  readonly weekend: boolean;
  readonly weekendDisabled: boolean;
  readonly brainAsksForOneDay: boolean;
  readonly brainLimitedForEightWeeks: boolean;
}

export interface PaneReading {
  readonly before: boolean;
  readonly folded: { readonly paneShown: boolean; readonly tabOnScreen: boolean };
  readonly after: boolean;
  /** Between the dashboard and the panel; -1 when one is missing. */
  readonly gap: number;
  /** By one arrow key. */
  readonly widened: number;
  readonly restored: boolean;
  readonly narrowest: number;
}

export const INSIGHTS_SCRIPTS = scriptGroup<{
  /** Leaves the area on eight weeks. */
  tryYesterday(): YesterdayReading | null;
  /** Leaves the panel shown, at its automatic width. */
  tryPane(): PaneReading | null;
  /** Answers the name of the dashboard; null behind the last one. */
  clickDashboard(index: number): string | null;
}>('insights');
