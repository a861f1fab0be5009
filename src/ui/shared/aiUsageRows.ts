import { type AgentTrackId, trackOfAgent } from '../../shared/agents/tracks.js';
import type { AgentUsageGroup, AgentUsageNumbers, AgentUsageReport } from '../../shared/agents/usage.js';
import { compareUnits } from '../../shared/day/compareText.js';
import { formatDuration, formatPercent, formatTokens } from '../../shared/i18n/formatters.js';
import { collator, contextDisplayLabel, numberFormat, t } from '../../shared/i18n/texts.js';
import type { AgentKind } from '../../shared/model/signals.js';
import { countOf } from '../../shared/pricing/costs.js';
import { promptCountText, sessionCountText } from './agentCostSummary.js';
import { type AgentSessionInput, agentSessionContent } from './agentSessionContent.js';
import {
  agentOfGroup,
  agentsOf,
  contextKeyOf,
  effectiveRatio,
  totalsEffective,
  usageEffective,
  usageLayers,
} from './agentSessionUsage.js';
import { agentName } from './agentTracks.js';
import {
  agentSubscriptionNote,
  formatAmountShort,
  formatApiCost,
  formatEffectiveCost,
  hasSubscription,
  realCostUsd,
  subscriptionNote,
  usageTokens,
} from './agentUsageTexts.js';
import type { TooltipContent } from './tooltipContent.js';

const SESSION_ID_LABEL_LENGTH = 8;
/** Agents that overlapped for less than this did not work in parallel to speak of. */
const PARALLEL_MIN_MS = 30_000;

/** One context with one agent, or one session below such a row. */
export interface AiUsageRow {
  readonly key: string;
  readonly level: 'context' | 'session';
  readonly contextKey: string;
  readonly label: string;
  readonly agent: AgentKind;
  readonly track: AgentTrackId;
  readonly sessions: number;
  /** The sessions of a context, the prompts of a session. */
  readonly count: number;
  /** Empty for a context. */
  readonly sessionId: string;
  readonly userMs: number;
  readonly agentMs: number;
  readonly idleMs: number;
  readonly wallMs: number;
  /** Of `wallMs`. */
  readonly shares: { readonly user: number; readonly agent: number; readonly idle: number };
  readonly tokens: number;
  /** Null for an agent without a subscription. */
  readonly effectiveText: string | null;
  /** What the row really cost. */
  readonly amountText: string;
  readonly apiText: string;
  readonly tokensText: string;
  /** What the subscription saved or added; empty when there is nothing to say. */
  readonly subscriptionText: string;
  readonly group: AgentUsageGroup;
  /** Each session is measured alone: where they overlapped, their times add up to more than the context's. */
  readonly children: readonly AiUsageRow[];
}

/** The rows of a report by context and agent, the longest first, with the sessions of a report by session below. */
export function aiUsageRows(report: AgentUsageReport, sessions?: AgentUsageReport | null): AiUsageRow[] {
  const sessionRows = sessions
    ? sessions.groups.filter(({ key }) => key.sessionId).map((group) => sessionRow(group, sessions))
    : [];
  const children = new Map<string, AiUsageRow[]>(report.groups.map((group) => [contextKeyOf(group), []]));
  for (const row of sessionRows.sort(compareRows)) children.get(contextKeyOf(row.group))?.push(row);
  return report.groups
    .map((group) => ({ ...contextRow(group, report), children: children.get(contextKeyOf(group)) ?? [] }))
    .sort(compareRows);
}

export function aiRowTooltip(
  { label, agent, group }: AiUsageRow,
  report: AgentUsageReport,
  colour = 'var(--neutral)',
): TooltipContent {
  return {
    title: `${label} · ${agentName(agent)}`,
    ...usageContent(group, {
      effective: usageEffective([group], report, agent),
      colour,
      effectiveNote: agentSubscriptionNote(report, agent),
    }),
  };
}

export function aiTotalsTooltip(report: AgentUsageReport, scope: 'selection' | 'day'): TooltipContent {
  const agents = agentsOf(report).map(agentName);
  const content = usageContent(report.totals, {
    effective: totalsEffective(report),
    colour: 'var(--accent)',
    effectiveNote: subscriptionNote(report.subscriptions),
  });
  return {
    ...content,
    title:
      scope === 'selection'
        ? t({ de: 'KI-Nutzung der Auswahl', en: 'AI usage of the selection' })
        : t({ de: 'KI-Nutzung des Tages', en: 'AI usage of the day' }),
    fields:
      agents.length > 1 ? [[t({ de: 'Agenten', en: 'Agents' }), agents.join(', ')], ...content.fields] : content.fields,
    footnotes: [
      ...content.footnotes,
      t({
        de: 'Du mit KI: deine eigenen Minuten in den Sessions, Lesen und Schreiben rund um jeden Prompt.',
        en: 'You with AI: your own minutes in the sessions, reading and writing around every prompt.',
      }),
      t({
        de: 'Agent allein: der Agent arbeitete an einem Prompt, während du nicht in der Session warst.',
        en: 'Agent alone: the agent worked on a prompt while you were not in the session.',
      }),
    ],
  };
}

function sessionRow(group: AgentUsageGroup, report: AgentUsageReport): AiUsageRow {
  const { sessionId = '', source = '', sessionLabel } = group.key;
  return {
    ...contextRow(group, report),
    key: `${contextKeyOf(group)}|${source}|${sessionId}`,
    level: 'session',
    label: sessionLabel ?? `Session ${sessionId.slice(0, SESSION_ID_LABEL_LENGTH)}`,
    count: group.prompts ?? 0,
    sessionId,
  };
}

function contextRow(group: AgentUsageGroup, report: AgentUsageReport): AiUsageRow {
  const { context = '', contextLabel = context } = group.key;
  const agent = agentOfGroup(group);
  const subscribed = hasSubscription(report, agent);
  const wallMs = group.wallMs ?? 0;
  const share = (ms: number | null) => (wallMs > 0 ? countOf(ms) / wallMs : 0);
  const tokens = usageTokens(group);
  return {
    key: contextKeyOf(group),
    level: 'context',
    contextKey: context,
    label: contextDisplayLabel(context, contextLabel),
    agent,
    track: trackOfAgent(agent),
    sessions: group.sessions,
    count: group.sessions,
    sessionId: '',
    userMs: group.userActiveMs ?? 0,
    agentMs: group.agentSoloMs ?? 0,
    idleMs: group.idleMs ?? 0,
    wallMs,
    shares: { user: share(group.userActiveMs), agent: share(group.agentSoloMs), idle: share(group.idleMs) },
    tokens,
    effectiveText: subscribed ? formatEffectiveCost(group) : null,
    amountText: formatAmountShort(group, realCostUsd(group, subscribed)),
    apiText: formatApiCost(group),
    tokensText: formatTokens(tokens),
    subscriptionText: subscriptionText(group, report),
    group,
    children: [],
  };
}

function subscriptionText(group: AgentUsageGroup, report: AgentUsageReport): string {
  if (!hasSubscription(report)) return '';
  if (!hasSubscription(report, agentOfGroup(group))) return t({ de: 'ohne Abo', en: 'no subscription' });
  const ratio = effectiveRatio(group.costEffectiveUsd, group.costUsd);
  if (ratio === null) return '';
  const change = Math.abs(1 - ratio);
  // A subscription can cost a multiple of the API price, and a share ends at 100 %.
  const percent =
    change > 1 ? numberFormat({ style: 'percent', maximumFractionDigits: 0 }).format(change) : formatPercent(change);
  return ratio <= 1
    ? t({ de: `Abo spart ${percent}`, en: `subscription saves ${percent}` })
    : t({ de: `Abo kostet ${percent} mehr`, en: `subscription costs ${percent} more` });
}

function compareRows(a: AiUsageRow, b: AiUsageRow): number {
  return b.wallMs - a.wallMs || collator().compare(a.label, b.label) || compareUnits(a.agent, b.agent);
}

function usageContent(usage: AgentUsageNumbers, input: Omit<AgentSessionInput, 'sessions' | 'layers'>) {
  const { agentSession, fields, footnotes } = agentSessionContent({
    ...input,
    sessions: [{ usageByModel: usage.tokens, subagentUsageByModel: {} }],
    layers: usageLayers([usage]),
  });
  return {
    range: `${sessionCountText(usage.sessions)} · ${promptCountText(usage.prompts ?? 0)}`,
    fields: [...parallelFields(usage), ...fields],
    ...(agentSession && { agentSession }),
    footnotes,
  };
}

function parallelFields(usage: AgentUsageNumbers): [label: string, value: string][] {
  const summedMs = usage.agentHoursMs ?? 0;
  const busyMs = usage.agentBusyMs ?? 0;
  if (busyMs <= 0 || summedMs - busyMs <= PARALLEL_MIN_MS) return [];
  const [summed, busy] = [formatDuration(summedMs), formatDuration(busyMs)];
  return [
    [
      t({ de: 'Agenten parallel', en: 'Agents in parallel' }),
      t({ de: `${summed} Agentenzeit in ${busy}`, en: `${summed} agent time in ${busy}` }),
    ],
  ];
}
