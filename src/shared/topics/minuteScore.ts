import type { DayTopics } from './dayTopics.js';
import type { MinuteRow } from './minuteRow.js';
import { addTo, type Tally } from './tally.js';
import { UNCLEAR_TOPIC_ID } from './topic.js';

/** The points that a minute's evidence gives to its topics. */
export const TOPIC_WEIGHTS = {
  meeting: 3,
  window: 2,
  /** Shared among the sessions of the minute. */
  prompts: 2,
  /** Shared among the topics of the commit's context. */
  commit: 2,
  agent: 0.3,
  /** Shared among the topics of the files' context. */
  files: 1,
} as const;

/** The points of the unclear topic in every minute: less than any evidence of the user's own. */
export const UNCLEAR_SCORE = 0.5;

/** What a change of topic from one minute to the next costs. */
export const SWITCH_COST = 2.5;

/** `base` are the points of the unclear topic, `note` those of a minute that a note claims. */
export type ScoreSource = keyof typeof TOPIC_WEIGHTS | 'base' | 'note';

/** Maps keep the order in which their entries came: it decides ties. */
export interface MinuteScore {
  readonly total: ReadonlyMap<string, number>;
  readonly bySource: ReadonlyMap<string, ReadonlyMap<ScoreSource, number>>;
}

export function scoreMinute(row: MinuteRow, day: Pick<DayTopics, 'windows' | 'topicsByContext'>): MinuteScore {
  const total: Tally = new Map();
  const bySource = new Map<string, Tally<ScoreSource>>();
  const add = (topic: string, source: ScoreSource, points: number) => {
    addTo(total, topic, points);
    const sources: Tally<ScoreSource> = bySource.get(topic) ?? new Map();
    addTo(sources, source, points);
    bySource.set(topic, sources);
  };
  const addShared = (context: string, source: 'commit' | 'files') => {
    const topics = day.topicsByContext.get(context) ?? [];
    for (const { id } of topics) add(id, source, TOPIC_WEIGHTS[source] / topics.length);
  };

  if (row.meeting !== '') add(row.meeting, 'meeting', TOPIC_WEIGHTS.meeting);
  const windowTopic = day.windows.get(row.topWindow)?.topic;
  if (windowTopic) add(windowTopic, 'window', TOPIC_WEIGHTS.window);
  for (const session of row.prompts) add(session, 'prompts', TOPIC_WEIGHTS.prompts / row.prompts.size);
  for (const context of row.commits.keys()) addShared(context, 'commit');
  for (const session of row.agents) add(session, 'agent', TOPIC_WEIGHTS.agent);
  for (const context of row.files.keys()) addShared(context, 'files');
  add(UNCLEAR_TOPIC_ID, 'base', UNCLEAR_SCORE);
  return { total, bySource };
}
