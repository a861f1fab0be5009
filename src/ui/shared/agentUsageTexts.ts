import type { AgentSubscription, AgentUsageNumbers, AgentUsageReport } from '../../shared/agents/usage.js';
import { MINUTE_MS } from '../../shared/base/time.js';
import { formatCost, formatCredits, formatTokens } from '../../shared/i18n/formatters.js';
import { t, tf } from '../../shared/i18n/texts.js';
import type { AgentKind } from '../../shared/model/signals.js';
import { creditsOfTokens, totalTokens } from '../../shared/pricing/costs.js';
import { withCredits } from './agentCostSummary.js';
import { agentName } from './agentTracks.js';

// The words for the numbers of a usage report. Nothing is measured or priced here.

const NO_TOKENS = '–';

export interface AiHeadlinePart {
  readonly label: string;
  readonly value: string;
  /** Shown only while the details are switched on. */
  readonly detail: boolean;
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

export function usageTokens({ tokens }: AgentUsageNumbers): number {
  return Object.values(tokens).reduce((sum, totals) => sum + totalTokens(totals), 0);
}

/** Of that agent, or of any. */
export function hasSubscription({ subscriptions }: AgentUsageReport, agent?: AgentKind): boolean {
  return subscriptions.some((subscription) => agent === undefined || subscription.agent === agent);
}

/** The price at the API, with the credits beside it. */
export function formatApiCost(usage: AgentUsageNumbers): string {
  return moneyText(usage, usage.costUsd === null ? null : `≈ ${formatCost(usage.costUsd)}`, true);
}

/** An amount of a usage for a table cell. */
export function formatAmountShort(usage: AgentUsageNumbers, amountUsd: number | null): string {
  if (usageTokens(usage) === 0) return NO_TOKENS;
  if (amountUsd !== null) return formatCost(amountUsd);
  const credits = creditsOfTokens(usage.tokens);
  return credits === null ? t({ de: 'unbek.', en: 'unkn.' }) : formatCredits(credits);
}

export function formatEffectiveCost(usage: AgentUsageNumbers, creditsBeside = false): string {
  const { costEffectiveUsd, effectiveProvisional } = usage;
  const suffix = effectiveProvisional ? ` ${t({ de: 'vorläufig', en: 'provisional' })}` : '';
  return moneyText(usage, costEffectiveUsd === null ? null : formatCost(costEffectiveUsd) + suffix, creditsBeside);
}

/** AI Credits are no list price. */
export function apiCostLabel({ costUsd, tokens }: AgentUsageNumbers): 'API' | 'Credits' {
  return costUsd === null && creditsOfTokens(tokens) !== null ? 'Credits' : 'API';
}

/** What the user really paid for a usage; null when nothing says so. */
export function realCostUsd({ costEffectiveUsd, costUsd }: AgentUsageNumbers, subscribed: boolean): number | null {
  return costEffectiveUsd ?? (subscribed ? null : costUsd);
}

/** What some usages of a report cost together, such as those that a search leaves visible. */
export function usagesCostText(
  shown: readonly { readonly usage: AgentUsageNumbers; readonly agent: AgentKind }[],
  report: AgentUsageReport,
): string {
  const used = shown.filter(({ usage }) => usageTokens(usage) > 0);
  if (used.length === 0) return NO_TOKENS;
  const isEffective = hasSubscription(report);
  let moneyUsd: number | null = null;
  let credits: number | null = null;
  for (const { usage, agent } of used) {
    const amountUsd = isEffective ? realCostUsd(usage, hasSubscription(report, agent)) : usage.costUsd;
    const ownCredits = creditsOfTokens(usage.tokens);
    if (amountUsd !== null) moneyUsd = (moneyUsd ?? 0) + amountUsd;
    else if (ownCredits !== null) credits = (credits ?? 0) + ownCredits;
    else return withCredits(null, null);
  }
  return withCredits(moneyUsd === null ? null : `${isEffective ? '' : '≈ '}${formatCost(moneyUsd)}`, credits);
}

export function aiHeadline(report: AgentUsageReport): AiHeadlinePart[] {
  const { totals } = report;
  const cost = t({ de: 'Kosten', en: 'Cost' });
  const tokens = usageTokens(totals);
  // Tokens are kept by the hour: those of a part of one are not known.
  const isUnknown = tokens === 0 && (totals.agentBusyMs ?? 0) > 0;
  const parts = [
    { label: t({ de: 'Du mit KI', en: 'You with AI' }), value: formatHm(totals.userActiveMs), detail: false },
    { label: t({ de: 'Agent allein', en: 'Agent alone' }), value: formatHm(totals.agentSoloMs), detail: false },
    { label: 'Tokens', value: isUnknown ? NO_TOKENS : formatTokens(tokens), detail: true },
  ];
  if (!hasSubscription(report)) {
    return [
      ...parts,
      { label: cost, value: formatApiCost(totals) + (totals.costUsd === null ? '' : ' (API)'), detail: false },
    ];
  }
  return [
    ...parts,
    { label: cost, value: formatEffectiveCost(totals, !hasSubscription(report, 'copilot')), detail: false },
    { label: t({ de: 'zu API-Preisen', en: 'at API prices' }), value: formatApiCost(totals), detail: true },
  ];
}

/** What the day or the selection really cost. */
export function aiHeadFigure(report: AgentUsageReport): string {
  const { totals } = report;
  if (!hasSubscription(report)) return formatApiCost(totals);
  const money = totals.costEffectiveUsd === null ? null : formatCost(totals.costEffectiveUsd);
  return moneyText(totals, money, !hasSubscription(report, 'copilot'));
}

/** What "effective" means for an agent with a subscription; empty for one without. */
export function agentSubscriptionNote(report: AgentUsageReport, agent: AgentKind): string {
  return subscriptionNote(report.subscriptions.filter((subscription) => subscription.agent === agent));
}

/** What "effective" means under these subscriptions; empty for none. */
export function subscriptionNote(subscriptions: readonly AgentSubscription[]): string {
  if (subscriptions.length === 0) return '';
  const plans = subscriptions.map(({ agent, label, monthlyUsd }) =>
    tf(
      {
        de: (plan: string, amount: string) => `${plan}: ${amount} im Monat`,
        en: (plan: string, amount: string) => `${plan}: ${amount} per month`,
      },
      label === '' ? agentName(agent) : `${agentName(agent)} (${label})`,
      formatCost(monthlyUsd),
    ),
  );
  const basis = spreadingBasis(subscriptions);
  return t({
    de: `Effektiv: das Abo (${plans.join(', ')}) verteilt auf die Nutzung des Kalendermonats, ${basis}. Vorläufig, solange der Monat läuft.`,
    en: `Effective: the subscription (${plans.join(', ')}) spread over the usage of the calendar month, ${basis}. Provisional while the month is running.`,
  });
}

function spreadingBasis(subscriptions: readonly AgentSubscription[]): string {
  const ofCopilot = subscriptions.filter(({ agent }) => agent === 'copilot').length;
  if (ofCopilot === 0) {
    return t({
      de: 'im Verhältnis zum API-Gegenwert (in einem Monat ohne bepreiste Nutzung: zu den Tokens)',
      en: 'in proportion to the API equivalent (in a month without priced usage: to the tokens)',
    });
  }
  if (ofCopilot === subscriptions.length) {
    return t({
      de: 'im Verhältnis zu den AI Credits (in einem Monat ohne Credits: zu den Tokens)',
      en: 'in proportion to the AI Credits (in a month without credits: to the tokens)',
    });
  }
  return t({
    de: 'im Verhältnis zum API-Gegenwert, Copilot zu den AI Credits (in einem Monat ohne beides: zu den Tokens)',
    en: 'in proportion to the API equivalent, Copilot to the AI Credits (in a month without either: to the tokens)',
  });
}

function moneyText(usage: AgentUsageNumbers, money: string | null, creditsBeside: boolean): string {
  if (usageTokens(usage) === 0) return NO_TOKENS;
  return withCredits(money, money === null || creditsBeside ? creditsOfTokens(usage.tokens) : null);
}
