import { emptyModelTotals } from '../../shared/agents/session.js';
import {
  AGENT_USAGE_DIMENSIONS,
  type AgentSubscription,
  type AgentUsageDimension,
  type AgentUsageGroup,
  type AgentUsageGroupKey,
  type AgentUsageNumbers,
  type AgentUsageReport,
  DEFAULT_AGENT_USAGE_GROUP_BY,
} from '../../shared/agents/usage.js';
import type { ContextCatalog } from '../../shared/attribution/contextCatalog.js';
import type { Span } from '../../shared/attribution/spans.js';
import { collator } from '../../shared/i18n/texts.js';
import { asAgentKind, LOCAL_SOURCE } from '../../shared/model/signals.js';
import { isPlainObject } from '../../shared/model/validation.js';
import { PRICING_AS_OF_BY_PROVIDER } from '../../shared/pricing/modelPrices.js';
import { addTotals } from '../agents/modelTotals.js';
import { costByKindOfTokens, costOfTokens } from './modelCosts.js';
import { measureTime } from './sessionTime.js';
import { type EffectiveCost, SubscriptionCosts } from './subscriptionCosts.js';
import { reportedSessions, type UsageAtom, usageAtoms } from './usageAtoms.js';
import { usagePieces } from './usagePieces.js';
import type { AgentUsageSource, UsageSession } from './usageSources.js';

export interface AgentUsageInput {
  readonly ranges: readonly Span[];
  /** Names that are no dimension are passed over. */
  readonly groupBy?: readonly string[] | undefined;
  readonly sessions: readonly UsageSession[];
  /** Of every stored session, not only those of the ranges: a subscription is spread over whole months. */
  readonly usage: readonly AgentUsageSource[];
  readonly catalog: Pick<ContextCatalog, 'byKey' | 'keyForPath'>;
  readonly subscriptions?: readonly AgentSubscription[] | undefined;
  readonly nowMs: number;
}

/** How long the agents ran, what they used and what it cost, by whatever the caller wants to group it. */
export function computeAgentUsage({ groupBy, ...input }: AgentUsageInput): AgentUsageReport {
  return computeAgentUsageBy(input)(groupBy);
}

/** The same for several groupings of one input, which share everything but their groups. */
export function computeAgentUsageBy(
  input: Omit<AgentUsageInput, 'groupBy'>,
): (groupBy: readonly string[] | undefined) => AgentUsageReport {
  const pieces = usagePieces(input.ranges);
  const subscriptions = usableSubscriptions(input.subscriptions ?? []);
  const costs = new SubscriptionCosts(subscriptions, input.usage, input.nowMs);
  const atoms = reportedSessions(input.sessions, input.usage, input.catalog).flatMap((session) =>
    usageAtoms(session, pieces, costs),
  );
  const totals = summarise(atoms);
  return (wanted = []) => {
    const groupBy = usedDimensions(wanted);
    return {
      fromMs: pieces[0]?.beginMs ?? 0,
      toMs: pieces.at(-1)?.endMs ?? 0,
      groupBy,
      pricingAsOf: { ...PRICING_AS_OF_BY_PROVIDER },
      subscriptions,
      totals,
      groups: groupAtoms(atoms, groupBy),
    };
  };
}

function usedDimensions(wanted: readonly string[]): readonly AgentUsageDimension[] {
  const used = AGENT_USAGE_DIMENSIONS.filter((dimension) => wanted.includes(dimension));
  return used.length > 0 ? used : DEFAULT_AGENT_USAGE_GROUP_BY;
}

/** An amount of 0 is a subscription too: that agent's usage costs nothing. */
function usableSubscriptions(subscriptions: readonly AgentSubscription[]): AgentSubscription[] {
  return subscriptions
    .filter((entry) => isPlainObject(entry) && Number.isFinite(entry.monthlyUsd) && entry.monthlyUsd >= 0)
    .map(({ agent, label, monthlyUsd }) => ({ agent: asAgentKind(agent), label, monthlyUsd }));
}

function groupAtoms(atoms: readonly UsageAtom[], groupBy: readonly AgentUsageDimension[]): AgentUsageGroup[] {
  const groups = new Map<string, { key: AgentUsageGroupKey; model: string | undefined; atoms: UsageAtom[] }>();
  const byModel = groupBy.includes('model');
  for (const atom of atoms) {
    for (const model of byModel ? atom.models.map((used) => used.model) : [undefined]) {
      const identity = groupIdentity(atom, model, groupBy);
      const group = groups.get(identity);
      if (group === undefined) groups.set(identity, { key: groupKey(atom, model, groupBy), model, atoms: [atom] });
      else group.atoms.push(atom);
    }
  }
  return [...groups.values()]
    .map((group) => ({ key: group.key, ...summarise(group.atoms, group.model) }))
    .sort((a, b) => compareKeys(a.key, b.key));
}

/** Without the labels: two sessions of one group may give the same context different names. */
function groupIdentity({ of, dayKey }: UsageAtom, model: string | undefined, groupBy: readonly string[]): string {
  return groupBy
    .map((dimension) => {
      if (dimension === 'context') return of.context;
      if (dimension === 'agent') return of.agent;
      if (dimension === 'day') return dayKey;
      if (dimension === 'model') return model;
      return `${of.sourceId}\0${of.sessionId}`;
    })
    .join('\0');
}

function groupKey(
  { of, dayKey }: UsageAtom,
  model: string | undefined,
  groupBy: readonly AgentUsageDimension[],
): AgentUsageGroupKey {
  return {
    ...(groupBy.includes('context') ? { context: of.context, contextLabel: of.contextLabel } : {}),
    ...(groupBy.includes('agent') ? { agent: of.agent } : {}),
    ...(groupBy.includes('day') ? { day: dayKey } : {}),
    ...(model === undefined ? {} : { model }),
    ...(groupBy.includes('session')
      ? {
          sessionId: of.sessionId,
          ...(of.sourceId === LOCAL_SOURCE ? {} : { source: of.sourceId }),
          sessionLabel: of.sessionLabel,
        }
      : {}),
  };
}

const SORT_FIELDS = [
  'day',
  'contextLabel',
  'context',
  'agent',
  'sessionLabel',
  'source',
  'sessionId',
  'model',
] as const satisfies readonly (keyof AgentUsageGroupKey)[];

function compareKeys(a: AgentUsageGroupKey, b: AgentUsageGroupKey): number {
  for (const field of SORT_FIELDS) {
    // Most fields of two neighbours are equal, and the collator is slow to find that out.
    if (a[field] === b[field]) continue;
    const order = collator().compare(a[field] ?? '', b[field] ?? '');
    if (order !== 0) return order;
  }
  return 0;
}

/** With a model only its tokens count, and there are no times: they belong to sessions. */
function summarise(atoms: readonly UsageAtom[], onlyModel?: string): AgentUsageNumbers {
  const tokens = emptyModelTotals();
  const effectiveParts: EffectiveCost[] = [];
  for (const { models } of atoms) {
    for (const { model, totals, effective } of models) {
      if (onlyModel !== undefined && model !== onlyModel) continue;
      addTotals(tokens, model, totals);
      effectiveParts.push(effective);
    }
  }
  const effectiveUsd = effectiveParts.flatMap(({ usd }) => usd ?? []);
  const { costUsd, unknownModels } = costOfTokens(tokens);
  return {
    sessions: new Set(atoms.map(({ of }) => of)).size,
    ...(onlyModel === undefined
      ? { prompts: atoms.reduce((sum, { prompts }) => sum + prompts, 0), ...measureTime(atoms.map(({ time }) => time)) }
      : NO_TIMES),
    tokens,
    costUsd,
    costByKindUsd: costByKindOfTokens(tokens),
    costEffectiveUsd:
      effectiveParts.length > 0 && effectiveUsd.length === 0 ? null : effectiveUsd.reduce((sum, usd) => sum + usd, 0),
    effectiveProvisional: effectiveParts.some(({ provisional }) => provisional),
    unknownModels,
  };
}

const NO_TIMES = {
  prompts: null,
  userActiveMs: null,
  agentSoloMs: null,
  idleMs: null,
  wallMs: null,
  agentHoursMs: null,
  agentBusyMs: null,
};
