import type { AgentUsageNumbers } from '../../../../shared/agents/usage.js';
import { sum, sumBy } from '../../../../shared/analytics/amounts.js';
import { formatCost, formatCredits, formatTokens } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import { creditsOfTokens } from '../../../../shared/pricing/costs.js';
import { isCopilotModel } from '../../../../shared/pricing/modelPrices.js';
import { usageTokens } from '../../../shared/agentUsageTexts.js';

/** Tokens and what they cost. Credits are never added into money, and what has no price is null, never 0. */
export interface UsageCell {
  readonly tokens: number;
  readonly costUsd: number | null;
  readonly credits: number | null;
}

export function usageOf(usage: AgentUsageNumbers): UsageCell {
  return { tokens: usageTokens(usage), costUsd: usage.costUsd, credits: creditsOfTokens(usage.tokens) };
}

export function sumUsage(cells: readonly UsageCell[]): UsageCell {
  return {
    tokens: sumBy(cells, ({ tokens }) => tokens),
    costUsd: sumKnown(cells.map(({ costUsd }) => costUsd)),
    credits: sumKnown(cells.map(({ credits }) => credits)),
  };
}

export function isUnused({ tokens, costUsd, credits }: UsageCell): boolean {
  return tokens === 0 && !costUsd && credits === null;
}

/** The amount, the credits, both, or a dash. */
export function costText(usage: UsageCell): string {
  return withCredits(usage, formatCost(usage.costUsd));
}

/** For the subtitle of a card. */
export function costSummary(usage: UsageCell): string {
  const amount = formatCost(usage.costUsd);
  return withCredits(usage, t({ de: `geschätzt ${amount}`, en: `an estimated ${amount}` }));
}

export function tokensText(tokens: number): string {
  return t({ de: `${formatTokens(tokens)} Token`, en: `${formatTokens(tokens)} tokens` });
}

/** Sentences about the models without a price. */
export function priceNotes(models: readonly string[]): string[] {
  const unpriced = models.filter((model) => !isCopilotModel(model)).join(', ');
  const credits = t({
    de: 'Copilot rechnet in AI Credits ab, wie sein Protokoll sie je Aufruf nennt; sie stehen in keiner Geldsumme.',
    en: 'Copilot bills in AI Credits, as its log names them per call; they are in no money total.',
  });
  return [
    ...(unpriced === '' ? [] : [t({ de: `Ohne Preis: ${unpriced}.`, en: `No price: ${unpriced}.` })]),
    ...(models.some(isCopilotModel) ? [credits] : []),
  ];
}

function withCredits({ costUsd, credits }: UsageCell, amount: string): string {
  if (credits === null) return amount;
  return costUsd === null ? formatCredits(credits) : `${amount} · ${formatCredits(credits)}`;
}

/** Null only when none of them is known. */
function sumKnown(values: readonly (number | null)[]): number | null {
  const known = values.filter((value) => value !== null);
  return known.length === 0 ? null : sum(known);
}
