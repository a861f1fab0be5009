import { ANALYTICS_UNASSIGNED_KEY } from '../../../../shared/analytics/constants.js';
import type { AnalyticsContext, DayAnalytics } from '../../../../shared/analytics/dayAnalytics.js';
import { textField } from '../../../../shared/attribution/attrSignal.js';
import { lastPathSegment } from '../../../../shared/attribution/paths.js';
import { WORKSPACE_KEY_PREFIX } from '../../../../shared/attribution/workContext.js';
import { clipLine } from '../../../../shared/base/text.js';
import type { UiDay } from '../../../../shared/bridge/day.js';
import type { ContextResolver } from '../../../../shared/colours/contextResolver.js';
import { colourToken } from '../../../../shared/colours/palette.js';
import type { OverviewContextOf } from '../../../../shared/day/dayOverview.js';
import { buildDaySummary, type DaySummary } from '../../../../shared/day/daySummary.js';
import { t, withDisplayLabels } from '../../../../shared/i18n/texts.js';
import type { DayModel } from '../../../shared/dayModel.js';
import { byType } from '../helpers.js';

const MAX_COMMIT_CHARS = 80;
const MAX_SESSION_CHARS = 36;
const MEETING_TOPIC_PREFIX = 'm:';

export interface DayFigures {
  readonly day: DayAnalytics;
  readonly contexts: readonly AnalyticsContext[];
}

export async function loadFigures(dayKey: string): Promise<DayFigures> {
  const { days, contexts, failedDays } = await tracker.getAnalytics({ fromDayKey: dayKey, toDayKey: dayKey });
  const day = days.find((each) => each.dayKey === dayKey);
  if (day) return { day, contexts };
  const failure = failedDays.find((each) => each.dayKey === dayKey)?.message;
  throw new Error(failure ?? t({ de: 'Der Tag ließ sich nicht auswerten.', en: 'The day could not be evaluated.' }));
}

/** The day as its analytics see it: the counts of each topic, and what is easily forgotten. */
export function summarize(day: UiDay, model: DayModel, figures: DayFigures): DaySummary {
  const { resolver } = model.legend;
  return buildDaySummary({
    dayStartMs: day.fromMs,
    contexts: withDisplayLabels(figures.contexts),
    contextMinutes: new Map(Object.entries(figures.day.contextMinutes)),
    unassignedKey: ANALYTICS_UNASSIGNED_KEY,
    runs: figures.day.contextRuns,
    commitsByContext: new Map(Object.entries(figures.day.commitsByContext)),
    meetings: withDisplayLabels(model.meetings),
    commits: byType(day.signals, 'git.commit').map((commit) => {
      const workTree = textField(commit, 'ArtifactUri');
      const [firstLine = ''] = textField(commit, 'ChangeSetComment').split(/\r?\n/, 1);
      return {
        atMs: commit.beginMs,
        key: resolver.forPath(workTree),
        repo: lastPathSegment(workTree),
        message: clipLine(firstLine, MAX_COMMIT_CHARS),
      };
    }),
    sessions: day.sessions
      .filter(({ blocks }) => blocks.some(({ beginMs, endMs }) => beginMs < day.toMs && endMs > day.fromMs))
      .map(({ project, title, firstPrompt, agent }) => ({
        key: resolver.forPath(project),
        label: clipLine(title || (firstPrompt ?? ''), MAX_SESSION_CHARS),
        agent,
      })),
    titles: leadingTitles(model),
  });
}

/** The topic blocks know their contexts from three weeks, the day view from one day: the keys may differ. */
export function contextMapping(resolver: ContextResolver): OverviewContextOf {
  return (contextKey, servedLabel) => {
    const namesake = servedLabel === '' ? null : resolver.forWindowContext(WORKSPACE_KEY_PREFIX + servedLabel);
    // A repository is no workspace merely because the workspace also goes by its name.
    const isSameKind = namesake !== null && kindPrefix(namesake) === kindPrefix(contextKey);
    const key = resolver.forWindowContext(contextKey) ?? (isSameKind ? namesake : null);
    return key === null ? null : { key, label: resolver.labelOf(key) };
  };
}

export function topicColour({ legend }: DayModel, key: string): string {
  return key.startsWith(MEETING_TOPIC_PREFIX) ? 'var(--mic)' : colourToken(legend.work.colorIndexByKey.get(key));
}

function kindPrefix(key: string): string {
  return key.slice(0, key.indexOf(':') + 1);
}

/** By context, the first title of its block with the most time in front. */
function leadingTitles({ blocks, legend }: DayModel): Map<string, string> {
  const leading = new Map<string, string>();
  for (const { contextKey, titles } of blocks.toSorted((a, b) => b.foregroundMs - a.foregroundMs)) {
    const key = legend.resolver.forWindowContext(contextKey) ?? contextKey;
    if (titles[0]?.title && !leading.has(key)) leading.set(key, titles[0].title);
  }
  return leading;
}
