import type { AgentKind } from '../model/signals.js';
import type { CostByKind } from '../pricing/costs.js';
import type { PricingProvider } from '../pricing/modelPrices.js';
import type { ModelTotals } from './session.js';

export type AgentUsageDimension = 'context' | 'agent' | 'day' | 'model' | 'session';

/** What a report can be grouped by, in the order in which a report names its dimensions. */
export const AGENT_USAGE_DIMENSIONS: readonly AgentUsageDimension[] = ['context', 'agent', 'day', 'model', 'session'];

export const DEFAULT_AGENT_USAGE_GROUP_BY: readonly AgentUsageDimension[] = ['context', 'agent'];

/** A monthly amount the user pays for an agent. */
export interface AgentSubscription {
  readonly agent: AgentKind;
  readonly label: string;
  readonly monthlyUsd: number;
}

/** How long the agents ran, what they used and what that costs. */
export interface AgentUsageReport {
  readonly fromMs: number;
  readonly toMs: number;
  readonly groupBy: readonly AgentUsageDimension[];
  /** The month in which each price table was last compared with the published list. */
  readonly pricingAsOf: Readonly<Record<PricingProvider, string>>;
  readonly subscriptions: readonly AgentSubscription[];
  readonly totals: AgentUsageNumbers;
  readonly groups: readonly AgentUsageGroup[];
}

/** Carries only the fields of the dimensions the report is grouped by. */
export interface AgentUsageGroupKey {
  readonly context?: string;
  readonly contextLabel?: string;
  readonly agent?: AgentKind;
  /** Local day, `YYYY-MM-DD`. */
  readonly day?: string;
  readonly model?: string;
  readonly sessionId?: string;
  /** Id of a remote host; absent for this machine. */
  readonly source?: string;
  readonly sessionLabel?: string;
}

/** The times are null in a group of one model: time belongs to sessions, not to models. */
export interface AgentUsageNumbers {
  readonly sessions: number;
  readonly prompts: number | null;
  /** The user's own time in the sessions. */
  readonly userActiveMs: number | null;
  /** An agent in a turn while the user was not active. */
  readonly agentSoloMs: number | null;
  /** The rest of the blocks. */
  readonly idleMs: number | null;
  /** Time in which at least one block ran: the sum of the three above. */
  readonly wallMs: number | null;
  /** Turn time summed over the sessions; parallel sessions add up. */
  readonly agentHoursMs: number | null;
  /** Time in which at least one agent was in a turn. */
  readonly agentBusyMs: number | null;
  readonly tokens: Readonly<ModelTotals>;
  /** At list prices. Null when there are tokens and none of their models has a price. */
  readonly costUsd: number | null;
  readonly costByKindUsd: CostByKind | null;
  /** The share of the subscriptions, and the list price for agents without one. */
  readonly costEffectiveUsd: number | null;
  /** A subscription's share belongs to a month that has not ended. */
  readonly effectiveProvisional: boolean;
  readonly unknownModels: readonly string[];
}

export interface AgentUsageGroup extends AgentUsageNumbers {
  readonly key: AgentUsageGroupKey;
}
