import type { AgentSession, SessionRangeUsage } from '../../shared/agents/session.js';
import type { AgentSubscription } from '../../shared/agents/usage.js';
import { buildRangeContext, type RangeContext, type RangeContextInput } from '../../shared/attribution/rangeContext.js';
import type { TrackerConfig } from '../../shared/config/schema.js';
import type { Clock } from '../../shared/model/clock.js';
import type { RepoInfo } from '../../shared/model/repo.js';
import type { TrackerInfo } from '../../shared/model/trackerStatus.js';
import { buildTopicBlocks, type TopicBlocksInput, type TopicBlocksResult } from '../../shared/topics/topicBlocks.js';
import type { DayViewSettings } from '../config/dayViewSettings.js';
import type { PairingRequests } from '../pairing/pairingRequests.js';
import type { NoteStore, SignalStore } from '../store/contract.js';
import type { AgentUsageSource } from '../usage/usageSources.js';

/** Where the routes read. Everything is asked anew for each request; nothing is ever written. */
export interface RouterDeps extends Partial<OptionalSources> {
  readonly store: Pick<SignalStore, 'queryRange' | 'onSignalsChanged'>;
  readonly clock: Clock;
  readonly info: () => TrackerInfo;
  /** Without it the API has no notes. */
  readonly notes?: Pick<NoteStore, 'notesBetween'>;
  /** Without it the API has no one-click pairing. */
  readonly pairing?: PairingRequests;
  /** One proof for every token of the origin, newest first. */
  readonly tokenProofs?: (origin: string, challenge: string) => string[];
}

export interface OptionalSources {
  /** The sessions of all machines with a block in the range. */
  readonly agentSessions: (fromMs: number, toMs: number) => readonly AgentSession[];
  /** The usage inside the range, by machine and session. */
  readonly agentUsage: (fromMs: number, toMs: number) => ReadonlyMap<string, ReadonlyMap<string, SessionRangeUsage>>;
  /** Of every stored session. */
  readonly agentUsageSources: () => readonly AgentUsageSource[];
  readonly repos: () => readonly RepoInfo[];
  readonly subscriptions: () => readonly AgentSubscription[];
  readonly currency: () => TrackerConfig['usage']['currency'];
  readonly computeRangeContext: (input: RangeContextInput) => Promise<RangeContext>;
  readonly computeTopicBlocks: (input: TopicBlocksInput) => Promise<TopicBlocksResult>;
  /** Texts whose words are the user's own names. */
  readonly topicIdentity: () => readonly string[];
  readonly dayView: () => DayViewSettings;
}

export type RouteSources = RouterDeps & OptionalSources;

/** What a route reads where a dependency is missing. */
export const NO_SOURCES: OptionalSources = {
  agentSessions: () => [],
  agentUsage: () => new Map(),
  agentUsageSources: () => [],
  repos: () => [],
  subscriptions: () => [],
  currency: () => 'EUR',
  computeRangeContext: async (input) => buildRangeContext(input),
  computeTopicBlocks: async (input) => buildTopicBlocks(input),
  topicIdentity: () => [],
  dayView: () => ({ includeFolders: [], remoteFolders: [], colours: { byContext: {} }, sourceLabels: () => undefined }),
};
