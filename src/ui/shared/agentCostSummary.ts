import { emptyModelTotals, type ModelTotals, type TokenTotals } from '../../shared/agents/session.js';
import { agentWorkspaceName } from '../../shared/attribution/agentWorkspace.js';
import type { UiAgentSession } from '../../shared/bridge/day.js';
import { compareUnits } from '../../shared/day/compareText.js';
import { formatCount, formatCredits, formatNumber, textTable } from '../../shared/i18n/formatters.js';
import { t, tf } from '../../shared/i18n/texts.js';
import { addCredits, CACHE_WRITE_5M_FACTOR, countOf, estimateCost, totalTokens } from '../../shared/pricing/costs.js';
import {
  friendlyModelName,
  isCopilotModel,
  OPENAI_PRICING_AS_OF,
  PRICING_AS_OF,
  SYNTHETIC_MODEL,
} from '../../shared/pricing/modelPrices.js';

/** What tokens are paid for, in the order in which every table and bar shows it. */
export const AI_COST_KINDS = ['input', 'output', 'cacheWrite', 'cacheRead'] as const;

export type AiCostKind = (typeof AI_COST_KINDS)[number];

export const AI_COST_KIND_LABELS = textTable<AiCostKind>({
  input: { de: 'Input', en: 'Input' },
  output: { de: 'Output', en: 'Output' },
  cacheWrite: { de: 'Cache geschrieben', en: 'Cache written' },
  cacheRead: { de: 'Cache gelesen', en: 'Cache read' },
});

/** The usage of a session in the shown time. */
export interface CostSession extends Pick<UiAgentSession, 'usageByModel' | 'subagentUsageByModel'> {
  readonly prompts?: readonly number[];
}

export interface PromptRange {
  readonly fromMs: number;
  readonly toMs: number;
}

export interface CostModelRow {
  readonly modelId: string;
  readonly name: string;
  readonly totals: TokenTotals;
  readonly tokens: number;
  /** At list prices in US dollars; null for a model without one. */
  readonly costUsd: number | null;
}

export interface CostSummary {
  readonly sessionCount: number;
  /** Inside the range. */
  readonly prompts: number;
  /** The most expensive first, those without a price last. */
  readonly models: readonly CostModelRow[];
  readonly tokens: number;
  /** Of the models with a price. */
  readonly costUsd: number;
  /** The ids of the models without a price. */
  readonly unknownModels: readonly string[];
}

/** The range counts prompts alone: the usage arrives already cut to the shown time. */
export function summariseCost(
  sessions: readonly CostSession[],
  { fromMs, toMs }: PromptRange = { fromMs: 0, toMs: 0 },
): CostSummary {
  const models = Object.entries(sumByModel(sessions.map(({ usageByModel }) => usageByModel)))
    .map(([modelId, totals]): CostModelRow => {
      const name = friendlyModelName(modelId);
      return { modelId, name, totals, tokens: totalTokens(totals), costUsd: estimateCost(modelId, totals) };
    })
    .filter(({ modelId, tokens }) => tokens > 0 && modelId !== SYNTHETIC_MODEL)
    .sort(
      (a, b) =>
        Number(a.costUsd === null) - Number(b.costUsd === null) ||
        (b.costUsd ?? 0) - (a.costUsd ?? 0) ||
        b.tokens - a.tokens ||
        compareUnits(a.name, b.name),
    );
  return {
    sessionCount: sessions.length,
    prompts: sessions.flatMap(({ prompts = [] }) => prompts).filter((atMs) => atMs >= fromMs && atMs < toMs).length,
    models,
    tokens: models.reduce((sum, { tokens }) => sum + tokens, 0),
    costUsd: models.reduce((sum, { costUsd }) => sum + (costUsd ?? 0), 0),
    unknownModels: models.filter(({ costUsd }) => costUsd === null).map(({ modelId }) => modelId),
  };
}

export function sumByModel(usages: readonly Readonly<ModelTotals>[]): ModelTotals {
  const sums = emptyModelTotals();
  for (const [modelId, totals] of usages.flatMap((usage) => Object.entries(usage))) {
    sums[modelId] ??= { input: 0, output: 0, cacheRead: 0, cacheCreation5m: 0, cacheCreation1h: 0 };
    const sum = sums[modelId];
    sum.input += countOf(totals.input);
    sum.output += countOf(totals.output);
    sum.cacheRead += countOf(totals.cacheRead);
    sum.cacheCreation5m += countOf(totals.cacheCreation5m);
    sum.cacheCreation1h += countOf(totals.cacheCreation1h);
    addCredits(sum, totals);
  }
  return sums;
}

/** What the amounts of a summary leave out. */
export function costFootnotes({ models, unknownModels }: CostSummary): string[] {
  const listed = models.filter(({ modelId }) => !isCopilotModel(modelId));
  const unpriced = unknownModels.filter((modelId) => !isCopilotModel(modelId));
  const footnotes: string[] = [];
  if (unpriced.length > 0) footnotes.push(unpricedFootnote(unpriced));
  if (listed.length < models.length) {
    footnotes.push(
      t({
        de: 'Copilot rechnet in AI Credits ab, wie sein Protokoll sie je Aufruf nennt - nicht zu Listenpreisen. Die Credits stehen in keiner Geldsumme; ein Copilot-Abo wird nach ihnen verteilt, in einem Monat ohne Credits nach den Tokens.',
        en: 'Copilot bills in AI Credits, as its log names them per call - not at list prices. The credits are in no money total; a Copilot subscription is distributed by them, in a month without credits by the tokens.',
      }),
    );
  }
  if (listed.some(({ totals }) => totals.cacheCreation5m + totals.cacheCreation1h > 0)) {
    const writes = {
      de: (factor: string) => `Cache geschrieben: 5 min kostet ${factor}×, 1 h 2× den Input-Preis.`,
      en: (factor: string) => `Cache written: 5 min costs ${factor}×, 1 h 2× the input price.`,
    };
    footnotes.push(tf(writes, formatNumber(CACHE_WRITE_5M_FACTOR, 2)));
  }
  if (listed.length > 0) {
    footnotes.push(
      t({
        de: `Schätzung nach API-Listenpreisen, Stand Claude ${PRICING_AS_OF}, OpenAI ${OPENAI_PRICING_AS_OF} (ohne Long-Context-Aufschlag); ein Abo wird anders abgerechnet.`,
        en: `Estimate from API list prices, as of Claude ${PRICING_AS_OF}, OpenAI ${OPENAI_PRICING_AS_OF} (without the long-context surcharge); a subscription is billed differently.`,
      }),
    );
  }
  return footnotes;
}

export function promptCountText(count: number): string {
  return tf(
    {
      de: (text: string) => `${text} ${count === 1 ? 'Eingabe' : 'Eingaben'}`,
      en: (text: string) => `${text} ${count === 1 ? 'prompt' : 'prompts'}`,
    },
    formatCount(count),
  );
}

export function sessionCountText(count: number): string {
  return tf(
    {
      de: (text: string) => `${text} ${count === 1 ? 'Session' : 'Sessions'}`,
      en: (text: string) => `${text} ${count === 1 ? 'session' : 'sessions'}`,
    },
    formatCount(count),
  );
}

/** Stands where an amount would that has no price. */
export function creditsOrUnknown(credits: number | null): string {
  return credits === null ? t({ de: 'unbekannt', en: 'unknown' }) : formatCredits(credits);
}

/** Credits are never added into money: they follow it, or stand alone. */
export function withCredits(money: string | null, credits: number | null): string {
  if (money === null) return creditsOrUnknown(credits);
  return credits === null ? money : `${money} · ${formatCredits(credits)}`;
}

/** Stands where the table of models would. */
export function noTokensField(): [label: string, value: string] {
  const none = { de: 'für diesen Tag liegen keine Token-Angaben vor', en: 'there is no token data for this day' };
  return ['Tokens', t(none)];
}

/** The session's own title, or the agent with the workspace. */
export function sessionBarTitle({
  title,
  agent,
  project,
  id,
}: Pick<UiAgentSession, 'title' | 'agent' | 'project' | 'id'>): string {
  const own = title.trim();
  if (own !== '') return own;
  const place = agentWorkspaceName(project) || id.trim();
  return [untitledSession(agent), place].filter(Boolean).join(' · ');
}

/** None when the session took its title from the prompt. */
export function firstPromptField({
  firstPrompt,
  title,
}: {
  readonly firstPrompt?: string | undefined;
  readonly title: string;
}): [label: string, value: string][] {
  const prompt = firstPrompt?.trim() ?? '';
  return prompt === '' || prompt === title.trim() ? [] : [[t({ de: 'Erster Prompt', en: 'First prompt' }), prompt]];
}

function untitledSession(agent: UiAgentSession['agent']): string {
  if (agent === 'codex') return t({ de: 'Codex-Session', en: 'Codex session' });
  if (agent === 'copilot') return t({ de: 'Copilot-Session', en: 'Copilot session' });
  return t({ de: 'Claude-Session', en: 'Claude session' });
}

function unpricedFootnote(modelIds: readonly string[]): string {
  const models = modelIds.length === 1 ? '1 model has' : `${formatCount(modelIds.length)} models have`;
  const ids = modelIds.join(', ');
  return t({
    de: `Für ${formatCount(modelIds.length)} Modell(e) gibt es keinen Listenpreis: ${ids}. Deren Tokens sind gezählt, deren Kosten nicht.`,
    en: `${models} no list price: ${ids}. Their tokens are counted, their cost is not.`,
  });
}
