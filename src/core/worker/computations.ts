import { buildDayAnalytics } from '../../shared/analytics/day/buildDayAnalytics.js';
import type { DayAnalyticsInput, DayAnalyticsResult } from '../../shared/analytics/dayAnalytics.js';
import { buildRangeContext, type RangeContext, type RangeContextInput } from '../../shared/attribution/rangeContext.js';
import { buildTopicBlocks, type TopicBlocksInput, type TopicBlocksResult } from '../../shared/topics/topicBlocks.js';
import { type NoteDay, type NoteWorkspaces, noteWorkspaces } from '../notes/noteWorkspaces.js';

/** A computation for the worker thread. Input and result are plain data, which the threads copy to each other. */
export type Computation =
  | { readonly kind: 'context'; readonly input: RangeContextInput }
  | { readonly kind: 'topics'; readonly input: TopicBlocksInput }
  | { readonly kind: 'analytics'; readonly input: DayAnalyticsInput }
  | { readonly kind: 'notes'; readonly input: NoteDay };

export function compute({
  kind,
  input,
}: Computation): RangeContext | TopicBlocksResult | DayAnalyticsResult | NoteWorkspaces {
  switch (kind) {
    case 'context':
      return buildRangeContext(input);
    case 'topics':
      return buildTopicBlocks(input);
    case 'analytics':
      return buildDayAnalytics(input);
    case 'notes':
      return noteWorkspaces(input);
  }
}

/** What the pool sends: one per computation. */
export interface WorkerRequest {
  readonly id: number;
  readonly computation: Computation;
}

/** What the thread sends: once that it runs, then one answer per request. */
export type WorkerMessage =
  | { readonly ready: true }
  | { readonly id: number; readonly ok: true; readonly result: unknown }
  | { readonly id: number; readonly ok: false; readonly message: string };
