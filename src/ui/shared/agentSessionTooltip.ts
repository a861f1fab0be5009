import type { ModelTotals, TokenTotals } from '../../shared/agents/session.js';
import type { UiAgentSession } from '../../shared/bridge/day.js';
import {
  formatCost,
  formatCredits,
  formatDuration,
  formatPercent,
  formatTokens,
} from '../../shared/i18n/formatters.js';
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
  type CostSummary,
  costFootnotes,
  firstPromptField,
  noTokensField,
  promptCountText,
  sessionBarTitle,
  summariseCost,
} from './agentCostSummary.js';
import type { EffectiveCost, SessionLayers, SessionUsageSummary } from './agentUsageTexts.js';
import type { TooltipAgentSession, TooltipContent, TooltipModel, TooltipShare } from './tooltipContent.js';

/** From this share on, a model's tokens count as made by subagents alone. */
const ALL_SUBAGENTS = 0.995;

export interface SessionTooltipOptions {
  readonly session: Omit<UiAgentSession, 'blocks' | 'prompts' | 'turnEnds' | 'tokens'>;
  /** The time of the block that is explained. */
  readonly range: string;
  /** The prompts of that block. */
  readonly prompts: number;
  /** Absent when the day's report lacks the session. */
  readonly usage: SessionUsageSummary | undefined;
  readonly colour: string;
  /** What "effective" means for the agent's subscription. */
  readonly effectiveNote: string;
}

/** Explains a bar of an agent track. The usage is that of the shown day. */
export function buildSessionTooltip(options: SessionTooltipOptions): TooltipContent {
  const { session, range, prompts, usage, colour, effectiveNote } = options;
  const { project, client } = session;
  const summary = summariseCost([session]);
  const layers = usage?.layers ?? null;
  const effective = usage?.effective ?? null;
  const hasModels = summary.models.length > 0;
  const fields = [
    ...firstPromptField(session),
    ...(client ? [['Client', copilotClientName(client)] as const] : []),
    ...(hasModels ? [] : [noTokensField()]),
  ];
  return {
    title: sessionBarTitle(session),
    range: `${range} · ${promptCountText(prompts)}`,
    note: project,
    fields,
    ...((hasModels || layers) && {
      agentSession: {
        colour,
        layers: layers && layerParts(layers),
        ...usageTable(summary, session.subagentUsageByModel, effective),
      },
    }),
    footnotes: [
      ...costFootnotes(summary),
      ...(effective && hasModels && effectiveNote !== '' ? [effectiveNote] : []),
      sessionName(session),
    ],
  };
}

function sessionName({ agent, id }: Pick<UiAgentSession, 'agent' | 'id'>): string {
  if (agent === 'codex') return t({ de: `Codex-Session ${id}`, en: `Codex session ${id}` });
  if (agent === 'copilot') return t({ de: `Copilot-Session ${id}`, en: `Copilot session ${id}` });
  return `Session ${id}`;
}

/** The product behind the name that a Copilot session recorded. */
function copilotClientName(client: string): string {
  if (client === 'vscode-agent-host') return 'VS Code';
  return client === 'github/autopilot' ? t({ de: 'Copilot-App', en: 'Copilot app' }) : client;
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
  effective: EffectiveCost | null,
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
        cost: model.costUsd === null ? creditsText(copilotCredits(model.totals)) : `≈ ${formatCost(model.costUsd)}`,
        costMix: costMix.some(({ share }) => share > 0) ? used(costMix) : null,
      };
    }),
    apiTotal: models.length === 0 ? '' : apiTotal(isPriced ? summary.costUsd : null, credits),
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

function apiTotal(costUsd: number | null, credits: number | null): string {
  if (costUsd === null) return creditsText(credits);
  return [`≈ ${formatCost(costUsd)}`, credits !== null && formatCredits(credits)].filter(Boolean).join(' · ');
}

function effectiveTotal({ models, costUsd }: CostSummary, effective: EffectiveCost) {
  const { ratio, amountUsd, provisional, plans } = effective;
  const isPriced = models.some((model) => model.costUsd !== null);
  const amount = isPriced ? ratio !== null && costUsd * ratio : amountUsd;
  const names = plans.join(', ');
  const label =
    names === ''
      ? t({ de: 'effektiv mit Abo', en: 'effective with subscription' })
      : t({ de: `effektiv mit Abo ${names}`, en: `effective with ${names}` });
  return {
    effectiveTotal: typeof amount === 'number' ? formatCost(amount) : creditsText(creditsOfModels(models)),
    effectiveLabel: provisional ? `${label} (${t({ de: 'vorläufig', en: 'provisional' })})` : label,
  };
}

/** A model's part of what the subscription really cost; null when nothing says how much that is. */
function effectiveAmount(
  { costUsd, totals, tokens, modelId }: CostModelRow,
  models: readonly CostModelRow[],
  { ratio, amountUsd }: EffectiveCost,
): number | null {
  if (costUsd !== null) return ratio === null ? null : costUsd * ratio;
  if (amountUsd === null || !isCopilotModel(modelId)) return null;
  // Without a list price the amount is spread by credits, and in a month without credits by tokens.
  const credits = creditsOfModels(models) ?? 0;
  if (credits > 0) return (amountUsd * (copilotCredits(totals) ?? 0)) / credits;
  return (amountUsd * tokens) / models.reduce((sum, model) => sum + model.tokens, 0);
}

function creditsOfModels(models: readonly CostModelRow[]): number | null {
  return creditsOfTokens(Object.fromEntries(models.map(({ modelId, totals }) => [modelId, totals])));
}

function creditsText(credits: number | null): string {
  return credits === null ? unknownAmount() : formatCredits(credits);
}

function unknownAmount(): string {
  return t({ de: 'unbekannt', en: 'unknown' });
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
