import type { AgentUsageNumbers, AgentUsageReport } from '../../shared/agents/usage.js';
import { MINUTE_MS } from '../../shared/base/time.js';
import { LOCAL_SOURCE_ID } from '../../shared/day/daySources.js';
import { formatCost } from '../../shared/i18n/formatters.js';
import { t, tf } from '../../shared/i18n/texts.js';
import type { AgentKind } from '../../shared/model/signals.js';
import { totalTokens } from '../../shared/pricing/costs.js';
import { sumByModel } from './agentCostSummary.js';
import { AGENT_TRACK_LABELS, agentTrackOf } from './agentTracks.js';

/** How the time of agent sessions divides. */
export interface SessionLayers {
  readonly userMs: number;
  readonly agentMs: number;
  readonly idleMs: number;
}

/** What a subscription made of a usage. */
export interface EffectiveCost {
  /** Of the price at the API; null when one of the two is unknown. */
  readonly ratio: number | null;
  readonly amountUsd: number | null;
  /** The month of the subscription is still running. */
  readonly provisional: boolean;
  readonly plans: readonly string[];
}

export interface SessionUsageSummary {
  /** Null without any times. */
  readonly layers: SessionLayers | null;
  /** Null without a subscription or tokens. */
  readonly effective: EffectiveCost | null;
}

/** Hours and minutes, such as `12:05`. */
export function formatHm(ms: number | null | undefined): string {
  if (ms === null || ms === undefined || !Number.isFinite(ms)) return '–';
  const minutes = Math.max(0, Math.round(ms / MINUTE_MS));
  return `${Math.floor(minutes / 60)}:${String(minutes % 60).padStart(2, '0')}`;
}

/** The day's time with an agent for the head of its track: wordings from long to short, and the full sentence. */
export function agentHeadTexts({
  userActiveMs,
  agentSoloMs,
}: Pick<AgentUsageNumbers, 'userActiveMs' | 'agentSoloMs'>): {
  readonly variants: readonly string[];
  readonly label: string;
} {
  const user = formatHm(userActiveMs);
  const agent = formatHm(agentSoloMs);
  return {
    variants: [
      t({ de: `${user} du · ${agent} Agent`, en: `${user} you · ${agent} agent` }),
      `${user} · ${agent}`,
      `${user}·${agent}`,
    ],
    label: t({ de: `Du mit KI ${user} · Agent allein ${agent}`, en: `You with AI ${user} · Agent alone ${agent}` }),
  };
}

export function usageOfAgent(report: AgentUsageReport, agent: AgentKind): AgentUsageNumbers | undefined {
  return report.groups.find(({ key }) => key.agent === agent);
}

/** The usage of one session over all contexts that it ran in; undefined when the report lacks it. */
export function sessionUsage(
  report: AgentUsageReport | undefined,
  sessionId: string,
  sourceId: string,
): SessionUsageSummary | undefined {
  const groups = (report?.groups ?? []).filter(
    ({ key }) => key.sessionId === sessionId && (key.source ?? LOCAL_SOURCE_ID) === sourceId,
  );
  const agent = groups[0]?.key.agent ?? 'claude-code';
  if (!report || groups.length === 0) return undefined;
  return { layers: layersOf(groups), effective: effectiveOf(groups, report, agent) };
}

/** What "effective" means for an agent with a subscription; empty for one without. */
export function agentSubscriptionNote(report: AgentUsageReport, agent: AgentKind): string {
  const own = report.subscriptions.filter((subscription) => subscription.agent === agent);
  if (own.length === 0) return '';
  const name = AGENT_TRACK_LABELS[agentTrackOf({ agent })];
  const plans = own.map(({ label, monthlyUsd }) =>
    tf(
      {
        de: (plan: string, amount: string) => `${plan}: ${amount} im Monat`,
        en: (plan: string, amount: string) => `${plan}: ${amount} per month`,
      },
      label === '' ? name : `${name} (${label})`,
      formatCost(monthlyUsd),
    ),
  );
  const basis =
    agent === 'copilot'
      ? t({
          de: 'im Verhältnis zu den AI Credits (in einem Monat ohne Credits: zu den Tokens)',
          en: 'in proportion to the AI Credits (in a month without credits: to the tokens)',
        })
      : t({
          de: 'im Verhältnis zum API-Gegenwert (in einem Monat ohne bepreiste Nutzung: zu den Tokens)',
          en: 'in proportion to the API equivalent (in a month without priced usage: to the tokens)',
        });
  return t({
    de: `Effektiv: das Abo (${plans.join(', ')}) verteilt auf die Nutzung des Kalendermonats, ${basis}. Vorläufig, solange der Monat läuft.`,
    en: `Effective: the subscription (${plans.join(', ')}) spread over the usage of the calendar month, ${basis}. Provisional while the month is running.`,
  });
}

function layersOf(groups: readonly AgentUsageNumbers[]): SessionLayers | null {
  const known = groups.some(
    ({ userActiveMs, agentSoloMs, idleMs }) => userActiveMs !== null || agentSoloMs !== null || idleMs !== null,
  );
  if (!known) return null;
  const sum = (field: 'userActiveMs' | 'agentSoloMs' | 'idleMs') =>
    groups.reduce((total, group) => total + (group[field] ?? 0), 0);
  return { userMs: sum('userActiveMs'), agentMs: sum('agentSoloMs'), idleMs: sum('idleMs') };
}

function effectiveOf(
  groups: readonly AgentUsageNumbers[],
  report: AgentUsageReport,
  agent: AgentKind,
): EffectiveCost | null {
  const own = report.subscriptions.filter((subscription) => subscription.agent === agent);
  const tokens = Object.values(sumByModel(groups.map((group) => group.tokens)));
  if (own.length === 0 || !tokens.some((totals) => totalTokens(totals) > 0)) return null;
  const costUsd = knownSum(groups.map((group) => group.costUsd));
  const amountUsd = knownSum(groups.map((group) => group.costEffectiveUsd));
  return {
    ratio: costUsd !== null && costUsd > 0 && amountUsd !== null ? amountUsd / costUsd : null,
    amountUsd,
    provisional: groups.some(({ effectiveProvisional }) => effectiveProvisional),
    plans: own.map(({ label }) => label).filter((label) => label !== ''),
  };
}

/** Null as soon as one amount is unknown. */
function knownSum(amounts: readonly (number | null)[]): number | null {
  return amounts.reduce((sum, amount) => (sum === null || amount === null ? null : sum + amount), 0);
}
