import type { ModelTotals, TokenTotals } from '../../shared/agents/session.js';
import { formatCost, formatDuration, formatPercent, formatTokens } from '../../shared/i18n/formatters.js';
import { t, tf } from '../../shared/i18n/texts.js';
import {
  copilotCredits,
  countOf,
  creditsOfTokens,
  estimateCostByKind,
  totalTokens,
} from '../../shared/pricing/costs.js';
import { isCopilotModel } from '../../shared/pricing/modelPrices.js';
import {
  AI_COST_KIND_LABELS,
  AI_COST_KINDS,
  type AiCostKind,
  type CostModelRow,
  type CostSession,
  type CostSummary,
  costFootnotes,
  creditsOrUnknown,
  noTokensField,
  type PromptRange,
  sumByModel,
  summariseCost,
  withCredits,
} from './agentCostSummary.js';
import type { AgentSessionEffective, SessionLayers } from './agentSessionUsage.js';
import type { TooltipAgentSession, TooltipModel, TooltipShare } from './tooltipContent.js';

/** From this share on, a model's tokens count as made by subagents alone. */
const ALL_SUBAGENTS = 0.995;

export interface AgentSessionInput {
  readonly sessions: readonly CostSession[];
  /** Absent where no prompts are counted. */
  readonly range?: PromptRange | undefined;
  readonly layers: SessionLayers | null;
  readonly effective: AgentSessionEffective | null;
  readonly colour: string;
  /** What "effective" means for the subscriptions in play. */
  readonly effectiveNote?: string | undefined;
}

export interface AgentSessionContent {
  readonly summary: CostSummary;
  /** Absent without models and times. */
  readonly agentSession?: TooltipAgentSession;
  readonly fields: readonly (readonly [label: string, value: string])[];
  readonly footnotes: readonly string[];
}

/** What every tooltip about agent sessions has in common: times, tokens and money. */
export function agentSessionContent(input: AgentSessionInput): AgentSessionContent {
  const { sessions, range, layers, effective, colour, effectiveNote } = input;
  const summary = summariseCost(sessions, range);
  const hasModels = summary.models.length > 0;
  const subagentUsage = sumByModel(sessions.map(({ subagentUsageByModel }) => subagentUsageByModel));
  return {
    summary,
    ...((hasModels || layers) && {
      agentSession: { colour, layers: layers && layerParts(layers), ...usageTable(summary, subagentUsage, effective) },
    }),
    fields: hasModels ? [] : [noTokensField()],
    footnotes: [...costFootnotes(summary), ...(effective && hasModels && effectiveNote ? [effectiveNote] : [])],
  };
}

function layerParts({ userMs, agentMs, idleMs }: SessionLayers): NonNullable<TooltipAgentSession['layers']> {
  const parts = [
    { key: 'user', label: t({ de: 'Du mit KI', en: 'You with AI' }), ms: countOf(userMs) },
    { key: 'agent', label: t({ de: 'Agent allein', en: 'Agent alone' }), ms: countOf(agentMs) },
    { key: 'idle', label: t({ de: 'Leerlauf', en: 'Idle' }), ms: countOf(idleMs) },
  ];
  const totalMs = parts.reduce((sum, { ms }) => sum + ms, 0);
  return parts.map(({ key, label, ms }) => ({
    key,
    label,
    value: formatDuration(ms),
    share: totalMs > 0 ? ms / totalMs : 0,
  }));
}

function usageTable(
  summary: CostSummary,
  subagentUsage: Readonly<ModelTotals>,
  effective: AgentSessionEffective | null,
): Omit<TooltipAgentSession, 'colour' | 'layers'> {
  const { models, tokens } = summary;
  const credits = creditsOfModels(models);
  const isPriced = models.some(({ costUsd }) => costUsd !== null);
  const rows = models.map((model) => ({
    model,
    tokenMix: mix(tokensByKind(model.totals)),
    costMix: mix(estimateCostByKind(model.modelId, model.totals)),
  }));
  const columns = AI_COST_KINDS.filter((_, index) =>
    rows.some(({ tokenMix, costMix }) => [tokenMix, costMix].some((cells) => (cells[index]?.share ?? 0) > 0)),
  );
  const used = (cells: readonly TooltipShare[]) =>
    cells.filter(({ kind }) => columns.some((column) => column === kind));
  return {
    columns: columns.map((kind) => ({ label: AI_COST_KIND_LABELS[kind] })),
    models: rows.map(({ model, tokenMix, costMix }): TooltipModel => {
      const subagents = subagentsText(totalTokens(subagentUsage[model.modelId]), model.tokens);
      const amount = effective && effectiveAmount(model, models, effective);
      return {
        name: model.name,
        ...(subagents !== '' && { subagents }),
        ...(amount !== null && { effective: `eff. ${formatCost(amount)}` }),
        tokens: formatTokens(model.tokens),
        tokenMix: used(tokenMix),
        cost:
          model.costUsd === null ? creditsOrUnknown(copilotCredits(model.totals)) : `≈ ${formatCost(model.costUsd)}`,
        costMix: costMix.some(({ share }) => share > 0) ? used(costMix) : null,
      };
    }),
    apiTotal: models.length === 0 ? '' : withCredits(isPriced ? `≈ ${formatCost(summary.costUsd)}` : null, credits),
    ...(effective && models.length > 0 && effectiveTotal(summary, effective)),
    summary: tokens > 0 ? `${formatTokens(tokens)} ${t({ de: 'Tokens', en: 'tokens' })}` : '',
    labels: {
      tokens: 'Tokens',
      cost: t({ de: 'Kosten', en: 'Cost' }),
      total: t({ de: 'Summe', en: 'Total' }),
      // AI Credits are no list price.
      api: !isPriced && credits !== null ? 'Credits' : 'API',
    },
  };
}

function effectiveTotal({ models, costUsd }: CostSummary, effective: AgentSessionEffective) {
  const { ratio, amountUsd, provisional, plans } = effective;
  const pricedAmount = ratio === null ? null : costUsd * ratio;
  const amount = models.some((model) => model.costUsd !== null) ? pricedAmount : amountUsd;
  const creditsOutside = copilotAmount(models, effective) === null ? creditsOfModels(copilotModels(models)) : null;
  const names = plans.join(', ');
  const label =
    names === ''
      ? t({ de: 'effektiv mit Abo', en: 'effective with subscription' })
      : t({ de: `effektiv mit Abo ${names}`, en: `effective with ${names}` });
  return {
    effectiveTotal: withCredits(amount === null ? null : formatCost(amount), creditsOutside),
    effectiveLabel: provisional ? `${label} (${t({ de: 'vorläufig', en: 'provisional' })})` : label,
  };
}

/** A model's part of what the subscription really cost; null when nothing says how much that is. */
function effectiveAmount(
  { costUsd, totals, tokens, modelId }: CostModelRow,
  models: readonly CostModelRow[],
  effective: AgentSessionEffective,
): number | null {
  if (costUsd !== null) {
    const ratio = effective.modelRatio ? effective.modelRatio(modelId) : effective.ratio;
    return ratio === null ? null : costUsd * ratio;
  }
  const amountUsd = copilotAmount(models, effective);
  if (amountUsd === null || !isCopilotModel(modelId)) return null;
  // Without a list price the amount is spread by credits, and in a month without credits by tokens.
  const sharing = copilotModels(models);
  const credits = creditsOfModels(sharing) ?? 0;
  if (credits > 0) return (amountUsd * (copilotCredits(totals) ?? 0)) / credits;
  return (amountUsd * tokens) / sharing.reduce((sum, model) => sum + model.tokens, 0);
}

/** The effective amount that the Copilot models divide among themselves. */
function copilotAmount(models: readonly CostModelRow[], effective: AgentSessionEffective): number | null {
  if (effective.copilotAmountUsd !== undefined) return effective.copilotAmountUsd;
  return copilotModels(models).length === models.length ? effective.amountUsd : null;
}

function copilotModels(models: readonly CostModelRow[]): CostModelRow[] {
  return models.filter(({ modelId }) => isCopilotModel(modelId));
}

function creditsOfModels(models: readonly CostModelRow[]): number | null {
  return creditsOfTokens(Object.fromEntries(models.map(({ modelId, totals }) => [modelId, totals])));
}

function subagentsText(subagentTokens: number, tokens: number): string {
  const share = subagentTokens / tokens;
  if (!(share > 0)) return '';
  if (share >= ALL_SUBAGENTS) return t({ de: 'Subagenten', en: 'subagents' });
  return tf(
    { de: (part: string) => `${part} Subagenten`, en: (part: string) => `${part} subagents` },
    formatPercent(share),
  );
}

function tokensByKind(totals: TokenTotals): Record<AiCostKind, number> {
  return {
    input: totals.input,
    output: totals.output,
    cacheWrite: totals.cacheCreation5m + totals.cacheCreation1h,
    cacheRead: totals.cacheRead,
  };
}

/** One cell per kind, in the fixed order. */
function mix(amounts: Readonly<Record<AiCostKind, number>> | null): TooltipShare[] {
  const values = AI_COST_KINDS.map((kind) => countOf(amounts?.[kind]));
  const sum = values.reduce((total, value) => total + value, 0);
  return AI_COST_KINDS.map((kind, index) => {
    const share = sum > 0 ? (values[index] ?? 0) / sum : 0;
    return { kind, share, percent: share > 0 ? formatPercent(share) : '–' };
  });
}
