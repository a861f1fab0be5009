import { buildDayAnalytics } from '../../src/shared/analytics/day/buildDayAnalytics.js';
import type { RangeAnalytics } from '../../src/shared/analytics/rangeAnalytics.js';
import type { UiDay } from '../../src/shared/bridge/day.js';
import type { TopicBlocksOutline } from '../../src/shared/topics/topic.js';
import { buildTopicBlocks, outlineTopicBlocks, type TopicNote } from '../../src/shared/topics/topicBlocks.js';

// What the main process computes about a day, from the day that the window was given.

export function analyticsOf(day: UiDay): RangeAnalytics {
  const { analytics, contexts } = buildDayAnalytics({ ...day, repos: reposOf(day) });
  return {
    fromDayKey: day.dayKey,
    toDayKey: day.dayKey,
    fromMs: day.fromMs,
    toMs: day.toMs,
    computedAtMs: day.nowMs,
    days: [analytics],
    contexts,
    sourceLabels: {},
    agentUsageByModel: null,
    agentUsageByContext: null,
    agentUsageByContextModel: null,
    topSessions: [],
    failedDays: [],
  };
}

export function topicBlocksOf(day: UiDay, notes: readonly TopicNote[] = []): TopicBlocksOutline {
  const bounds = { dayStartMs: day.fromMs, nextDayMs: day.toMs };
  return outlineTopicBlocks(
    buildTopicBlocks({ ...day, ...bounds, repos: reposOf(day), history: [], identity: [], notes }),
  );
}

function reposOf({ dayContext }: UiDay) {
  return dayContext.contexts
    .filter(({ key }) => key.startsWith('repo:'))
    .flatMap(({ key, roots }) => roots.map((workTree) => ({ workTree, key: key.slice('repo:'.length), isMain: true })));
}
