import type { AgentSession, SessionRangeUsage } from '../../../shared/agents/session.js';
import {
  AGENT_USAGE_DIMENSIONS,
  type AgentUsageNumbers,
  type AgentUsageReport,
  DEFAULT_AGENT_USAGE_GROUP_BY,
} from '../../../shared/agents/usage.js';
import { sourceIdOf } from '../../../shared/model/signals.js';
import { costByKindByModel, costByModel } from '../../usage/modelCosts.js';
import { queryAgentUsage } from '../../usage/queryAgentUsage.js';
import { sessionRangeMetrics } from '../../usage/sessionTime.js';
import { toIsoString } from '../documents.js';
import { parseNames, parseRange, type TimeRange } from '../queryParameters.js';
import type { RouteResult } from '../routeResult.js';
import type { RouteSources } from '../routerDeps.js';

const GROUP_BY = {
  parameter: 'groupBy',
  names: AGENT_USAGE_DIMENSIONS,
  errorCode: 'invalid_group_by',
  unknownName: 'groupBy names something /agent-usage cannot group by.',
  noName: 'groupBy must name context, agent, day, model or session.',
};

const NO_USAGE: SessionRangeUsage = { byModel: {}, subagentByModel: {} };

/** The sessions of the coding agents, with what each did and used inside the range. */
export function agentSessionsRoute(query: URLSearchParams, sources: RouteSources): RouteResult {
  const range = parseRange(query);
  if (!range.ok) return range.refusal;
  const { fromMs, toMs } = range.value;
  const usage = sources.agentUsage(fromMs, toMs);
  const sessions = sources.agentSessions(fromMs, toMs).map((session) => {
    // Sessions of two machines may share an id.
    const used = usage.get(sourceIdOf(session))?.get(session.id) ?? NO_USAGE;
    return servedSession(session, used, range.value);
  });
  return { status: 200, body: { sessions } };
}

function servedSession(session: AgentSession, used: SessionRangeUsage, { fromMs, toMs }: TimeRange) {
  const { source: _servedAsSourceId, ...fields } = session;
  return {
    ...fields,
    rangeTokens: used.byModel,
    rangeSubagentTokens: used.subagentByModel,
    rangeCostUsd: costByModel(used.byModel),
    rangeCostByKindUsd: costByKindByModel(used.byModel),
    ...sessionRangeMetrics(session, fromMs, toMs),
    sourceId: sourceIdOf(session),
  };
}

/** How long the agents ran in the range, what they used and what it cost, grouped. */
export function agentUsageRoute(query: URLSearchParams, sources: RouteSources): RouteResult {
  const range = parseRange(query);
  if (!range.ok) return range.refusal;
  const groupBy = parseNames(query, GROUP_BY);
  if (!groupBy.ok) return groupBy.refusal;
  const { fromMs, toMs } = range.value;
  const report = queryAgentUsage({
    store: sources.store,
    sessions: sources.agentSessions(fromMs, toMs),
    usage: sources.agentUsageSources(),
    repos: sources.repos(),
    ranges: [{ beginMs: fromMs, endMs: toMs }],
    // The range of the work blocks, so that both name the same contexts.
    catalogFromMs: fromMs,
    catalogToMs: toMs,
    groupBy: groupBy.value ?? DEFAULT_AGENT_USAGE_GROUP_BY,
    subscriptions: sources.subscriptions(),
    nowMs: sources.clock.now(),
  });
  return { status: 200, body: usageAnswer(report, sources.currency()) };
}

function usageAnswer(report: AgentUsageReport, currency: string) {
  const { fromMs, toMs, groupBy, pricingAsOf, subscriptions, totals, groups } = report;
  return {
    from: toIsoString(fromMs),
    to: toIsoString(toMs),
    groupBy,
    pricingAsOf,
    currency,
    subscriptions,
    totals: usageNumbers(totals),
    groups: groups.map((group) => ({ key: group.key, ...usageNumbers(group) })),
  };
}

/** Field by field: what the report gets one day for the window is not for the API. */
function usageNumbers(numbers: AgentUsageNumbers): AgentUsageNumbers {
  return {
    sessions: numbers.sessions,
    prompts: numbers.prompts,
    userActiveMs: numbers.userActiveMs,
    agentSoloMs: numbers.agentSoloMs,
    idleMs: numbers.idleMs,
    wallMs: numbers.wallMs,
    agentHoursMs: numbers.agentHoursMs,
    agentBusyMs: numbers.agentBusyMs,
    tokens: numbers.tokens,
    costUsd: numbers.costUsd,
    costByKindUsd: numbers.costByKindUsd,
    costEffectiveUsd: numbers.costEffectiveUsd,
    effectiveProvisional: numbers.effectiveProvisional,
    unknownModels: numbers.unknownModels,
  };
}
