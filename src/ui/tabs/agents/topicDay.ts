import type { UiDay } from '../../../shared/bridge/day.js';
import { createContextResolver } from '../../../shared/colours/contextResolver.js';
import { computeServedDayColours, type ServedColourEntry } from '../../../shared/colours/dayColours.js';
import { colourPathKey } from '../../../shared/colours/pathMatcher.js';

/** The work that a folder belongs to, in the colour that the day view gives it. */
export interface Topic {
  /** Empty for a workspace that lies in no context. */
  readonly label: string;
  readonly light: string;
  readonly dark: string;
}

/** `neutral`: the day draws the folder grey. Null: it does not know the folder, and another day may. */
export type FoundTopic = Topic | 'neutral' | null;

export interface TopicDay {
  /** When the day was read. */
  readonly atMs: number;
  topicIn(folder: string): FoundTopic;
}

export function topicDayOf(day: UiDay, atMs: number): TopicDay {
  const { contexts } = day.dayContext;
  const { forPath, labelOf } = createContextResolver(contexts);
  const topicOf = ({ neutral, light, dark }: ServedColourEntry, contextKey = ''): FoundTopic =>
    neutral ? 'neutral' : { label: labelOf(contextKey), light, dark };
  const byContext = new Map<string | null, FoundTopic>();
  const byWorkspace = new Map<string, FoundTopic>();
  for (const entry of computeServedDayColours(day, { contexts })) {
    if (entry.kind === 'context') byContext.set(entry.key, topicOf(entry, entry.key));
    if (entry.kind === 'claude-project') byWorkspace.set(colourPathKey(entry.path), topicOf(entry, entry.contextKey));
  }
  return {
    atMs,
    topicIn(folder) {
      const key = colourPathKey(folder);
      if (key === '') return null;
      return byWorkspace.get(key) ?? byContext.get(forPath(folder, { containing: true })) ?? null;
    },
  };
}
