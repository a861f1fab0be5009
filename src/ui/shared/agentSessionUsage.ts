import type { AgentUsageGroup, AgentUsageNumbers, AgentUsageReport } from '../../shared/agents/usage.js';
import type { DayAgentUsage } from '../../shared/bridge/day.js';
import { LOCAL_SOURCE_ID } from '../../shared/day/daySources.js';
import { t } from '../../shared/i18n/texts.js';
import type { AgentKind } from '../../shared/model/signals.js';
import { isCopilotModel, pricingProviderOf } from '../../shared/pricing/modelPrices.js';
import { agentName } from './agentTracks.js';
import { hasSubscription, usageTokens } from './agentUsageTexts.js';

// The figures of a tooltip, summed from the groups of a usage report.

/** How the time of agent sessions divides. */
export interface SessionLayers {
  readonly userMs: number;
  readonly agentMs: number;
  readonly idleMs: number;
}

/** What a subscription made of a usage. */
export interface AgentSessionEffective {
  /** Of the price at the API; null when one of the two is unknown. */
  readonly ratio: number | null;
  readonly amountUsd: number | null;
  /** Copilot's part of the amount. Only for a usage that is, or may hold, Copilot's. */
  readonly copilotAmountUsd?: number | null;
  /** Stands for `ratio` where the models belong to several agents. */
  readonly modelRatio?: (modelId: string) => number | null;
  /** The month of the subscription is still running. */
  readonly provisional: boolean;
  readonly plans: readonly string[];
}

export interface SessionUsageSummary {
  /** Null without any times. */
  readonly layers: SessionLayers | null;
  /** Null without a subscription or tokens. */
  readonly effective: AgentSessionEffective | null;
  /** The layers are a plain sum over sessions that may have run at the same time. */
  readonly summed: boolean;
}

interface SessionName {
  readonly id: string;
  readonly sourceId: string;
}

/** The usage of one session over all contexts that it ran in; undefined when the report lacks it. */
export function sessionUsage(
  report: AgentUsageReport | undefined,
  id: string,
  sourceId: string,
): SessionUsageSummary | undefined {
  return report && summaryOf(groupsOfSessions(report, [{ id, sourceId }]), report, false);
}

/** The usage of the sessions of one workspace; undefined when the day has none of them. */
export function workspaceUsage(
  reports: DayAgentUsage | undefined,
  sessions: readonly SessionName[],
): SessionUsageSummary | undefined {
  if (!reports) return undefined;
  const { byContext, byContextSession } = reports;
  const own = groupsOfSessions(byContextSession, sessions);
  if (new Set(own.map(sessionKeyOf)).size <= 1) return summaryOf(own, byContextSession, false);

  // A context's row counts overlapping sessions once, but serves only where no other session ran in that context.
  const contexts = new Set(own.map(contextKeyOf));
  const inContexts = ({ groups }: AgentUsageReport) => groups.filter((group) => contexts.has(contextKeyOf(group)));
  const rows = inContexts(byContext);
  const ownsContexts = inContexts(byContextSession).length === own.length && rows.length === contexts.size;
  return summaryOf(ownsContexts ? rows : own, byContextSession, !ownsContexts);
}

/** A group from before there were several agents names none. */
export function agentOfGroup({ key }: AgentUsageGroup): AgentKind {
  return key.agent ?? 'claude-code';
}

/** The same for a context's group and the groups of its sessions. */
export function contextKeyOf(group: AgentUsageGroup): string {
  return `${group.key.context ?? ''}|${agentOfGroup(group)}`;
}

/** In the order of their first appearance. */
export function agentsOf({ groups }: AgentUsageReport): AgentKind[] {
  return [...new Set(groups.map(agentOfGroup))];
}

/** Null without any times. */
export function usageLayers(usages: readonly AgentUsageNumbers[]): SessionLayers | null {
  const known = usages.some(
    ({ userActiveMs, agentSoloMs, idleMs }) => userActiveMs !== null || agentSoloMs !== null || idleMs !== null,
  );
  if (!known) return null;
  return { userMs: sum(usages, 'userActiveMs'), agentMs: sum(usages, 'agentSoloMs'), idleMs: sum(usages, 'idleMs') };
}

/** Of usages of one agent; null without a subscription of that agent or without tokens. */
export function usageEffective(
  usages: readonly AgentUsageNumbers[],
  report: AgentUsageReport,
  agent: AgentKind,
): AgentSessionEffective | null {
  const own = report.subscriptions.filter((subscription) => subscription.agent === agent);
  if (own.length === 0 || !usages.some((usage) => usageTokens(usage) > 0)) return null;
  const amountUsd = knownSum(usages, 'costEffectiveUsd');
  return {
    ratio: effectiveRatio(amountUsd, knownSum(usages, 'costUsd')),
    amountUsd,
    ...(agent === 'copilot' && { copilotAmountUsd: amountUsd }),
    provisional: usages.some(({ effectiveProvisional }) => effectiveProvisional),
    plans: own.map(({ label }) => label).filter((label) => label !== ''),
  };
}

/** Of a whole report, in which some agents may have a subscription and others none. */
export function totalsEffective(report: AgentUsageReport): AgentSessionEffective | null {
  const { totals, subscriptions } = report;
  if (!hasSubscription(report) || usageTokens(totals) === 0) return null;
  const groupsOf = (agent: AgentKind) => report.groups.filter((group) => agentOfGroup(group) === agent);
  const amountOf = (agent: AgentKind) =>
    hasSubscription(report, agent) && groupsOf(agent).length > 0 ? knownSum(groupsOf(agent), 'costEffectiveUsd') : null;
  return {
    ratio: effectiveRatio(totals.costEffectiveUsd, totals.costUsd),
    amountUsd: totals.costEffectiveUsd,
    copilotAmountUsd: amountOf('copilot'),
    modelRatio: (modelId) => {
      const agent = agentOfModel(modelId);
      return effectiveRatio(amountOf(agent), sum(groupsOf(agent), 'costUsd'));
    },
    provisional: totals.effectiveProvisional,
    plans: [
      ...subscriptions.map(({ agent, label }) => (label === '' ? agentName(agent) : `${agentName(agent)} ${label}`)),
      ...agentsOf(report)
        .filter((agent) => !hasSubscription(report, agent))
        .map((agent) => t({ de: `${agentName(agent)} ohne Abo`, en: `${agentName(agent)} without subscription` })),
    ],
  };
}

/** What was paid, as a multiple of the price at the API. */
export function effectiveRatio(effectiveUsd: number | null, apiUsd: number | null): number | null {
  return effectiveUsd !== null && apiUsd !== null && apiUsd > 0 ? effectiveUsd / apiUsd : null;
}

function groupsOfSessions({ groups }: AgentUsageReport, sessions: readonly SessionName[]): AgentUsageGroup[] {
  const wanted = new Set(sessions.map(({ id, sourceId }) => `${sourceId}|${id}`));
  return groups.filter((group) => group.key.sessionId !== undefined && wanted.has(sessionKeyOf(group)));
}

function sessionKeyOf({ key }: AgentUsageGroup): string {
  return `${key.source ?? LOCAL_SOURCE_ID}|${key.sessionId}`;
}

function summaryOf(
  groups: readonly AgentUsageGroup[],
  report: AgentUsageReport,
  summed: boolean,
): SessionUsageSummary | undefined {
  const [first] = groups;
  return (
    first && { layers: usageLayers(groups), effective: usageEffective(groups, report, agentOfGroup(first)), summed }
  );
}

function agentOfModel(modelId: string): AgentKind {
  if (pricingProviderOf(modelId) === 'openai') return 'codex';
  return isCopilotModel(modelId) ? 'copilot' : 'claude-code';
}

type Figure = 'userActiveMs' | 'agentSoloMs' | 'idleMs' | 'costUsd' | 'costEffectiveUsd';

function sum(usages: readonly AgentUsageNumbers[], figure: Figure): number {
  return usages.reduce((total, usage) => total + (usage[figure] ?? 0), 0);
}

/** Null as soon as one amount is unknown. */
function knownSum(usages: readonly AgentUsageNumbers[], figure: Figure): number | null {
  return usages.some((usage) => usage[figure] === null) ? null : sum(usages, figure);
}
