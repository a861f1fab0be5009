import type { AgentUsageReport } from '../agents/usage.js';
import type { AnalyticsContext, DayAnalytics, SessionShare } from './dayAnalytics.js';

/** Local days from the first to the last, both included. */
export interface DayRange {
  readonly fromDayKey: string;
  readonly toDayKey: string;
}

/** Some local days in numbers. */
export interface RangeAnalytics extends DayRange {
  readonly fromMs: number;
  readonly toMs: number;
  readonly computedAtMs: number;
  /** In their order, without the failed ones. */
  readonly days: readonly DayAnalytics[];
  /** Every context of the days, as the newest of them names it. */
  readonly contexts: readonly AnalyticsContext[];
  /** By source id. */
  readonly sourceLabels: Readonly<Record<string, string>>;
  /** All three are null when the usage could not be computed. */
  readonly agentUsageByModel: AgentUsageReport | null;
  readonly agentUsageByContext: AgentUsageReport | null;
  readonly agentUsageByContextModel: AgentUsageReport | null;
  /** The longest first. */
  readonly topSessions: readonly TopSession[];
  readonly failedDays: readonly FailedDay[];
}

/** One agent session's shares of all days together. */
export type TopSession = SessionShare;

export interface FailedDay {
  readonly dayKey: string;
  /** Why, in the language of the window. */
  readonly message: string;
}
