import type { DayAnalyticsResult, SessionShare } from '../../shared/analytics/dayAnalytics.js';
import type { RangeAnalytics, TopSession } from '../../shared/analytics/rangeAnalytics.js';
import type { SourceLabels } from '../../shared/config/recordingSetup.js';
import { LOCAL_SOURCE, sourceIdOf } from '../../shared/model/signals.js';
import { LOCAL_SOURCE_LABEL } from '../ipc/uiDay.js';

const TOP_SESSIONS = 15;

/** What the days of a range, oldest first, say together. */
export function mergeDays(results: readonly DayAnalyticsResult[], hostIds: readonly string[], labelOf: SourceLabels) {
  const days = results.map(({ analytics }) => analytics);
  const contexts = new Map(results.flatMap((day) => day.contexts).map((context) => [context.key, context]));
  // The sessions of a host can outlive its place in the settings.
  const sourceIds = [LOCAL_SOURCE, ...hostIds, ...days.flatMap(({ agents }) => Object.keys(agents.bySourceMs))];
  const labels = sourceIds.map((id) => [id, id === LOCAL_SOURCE ? LOCAL_SOURCE_LABEL : (labelOf(id) ?? id)] as const);
  return {
    days,
    contexts: [...contexts.values()],
    sourceLabels: Object.fromEntries(labels),
    topSessions: longestSessions(results.flatMap(({ sessions }) => sessions)),
  } satisfies Partial<RangeAnalytics>;
}

function longestSessions(shares: readonly SessionShare[]): TopSession[] {
  return [...Map.groupBy(shares, (share) => `${sourceIdOf(share)}\0${share.id}`).values()]
    .map((ofSession) => ofSession.reduce(joinShares))
    .filter(({ agentMs, prompts }) => agentMs > 0 || prompts > 0)
    .sort((a, b) => b.agentMs - a.agentMs || b.prompts - a.prompts || a.beginMs - b.beginMs)
    .slice(0, TOP_SESSIONS);
}

function joinShares(earlier: SessionShare, later: SessionShare): SessionShare {
  return {
    ...earlier,
    title: later.title || earlier.title,
    contextKey: later.contextKey,
    beginMs: Math.min(earlier.beginMs, later.beginMs),
    endMs: Math.max(earlier.endMs, later.endMs),
    agentMs: earlier.agentMs + later.agentMs,
    prompts: earlier.prompts + later.prompts,
  };
}
