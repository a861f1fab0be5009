import type { TokenTotals } from '../../../../shared/agents/session.js';
import type { AgentUsageGroup } from '../../../../shared/agents/usage.js';
import { sumBy } from '../../../../shared/analytics/amounts.js';
import { formatCost, formatTokens } from '../../../../shared/i18n/formatters.js';
import { type BilingualText, contextDisplayLabel, t } from '../../../../shared/i18n/texts.js';
import { chartCard } from '../charts/chartCard.js';
import { dataTable, numberColumn } from '../charts/dataTable.js';
import { rankingBars } from '../charts/rankingBars.js';
import { note, twoLines } from './blocks.js';
import {
  costSummary,
  costText,
  isUnused,
  priceNotes,
  sumUsage,
  tokensText,
  type UsageCell,
  usageOf,
} from './costTexts.js';
import type { DashboardContext } from './dashboardContext.js';

const MAX_MODEL_COLUMNS = 4;
const MAX_WORKSPACE_ROWS = 12;
const MAX_WORKSPACE_BARS = 10;

const NOT_COMPUTED: BilingualText = {
  de: 'Der Token-Verbrauch konnte für diesen Zeitraum nicht berechnet werden.',
  en: 'The token usage could not be computed for this period.',
};
const NO_TOKENS: BilingualText = { de: 'Keine Token im Zeitraum.', en: 'No tokens in this period.' };

/** The groups of a report that share a workspace or a model. */
interface UsageShare extends UsageCell {
  readonly key: string;
  readonly groups: readonly AgentUsageGroup[];
}

export function costsByModelCard({ current }: DashboardContext): HTMLElement {
  const title = t({ de: 'Token und Kosten nach Modell', en: 'Tokens and costs by model' });
  const report = current.range.agentUsageByModel;
  if (report === null) return chartCard(title, '', note(t(NOT_COMPUTED)));
  const total = usageOf(report.totals);
  const tokens = formatTokens(total.tokens);
  const { claude, openai } = report.pricingAsOf;
  const estimate = t({
    de: `Schätzung nach Listenpreis in US-Dollar (Preisstand Claude ${claude}, OpenAI ${openai}); Abos sind nicht abgezogen.`,
    en: `Estimate from list prices in US dollars (prices as of Claude ${claude}, OpenAI ${openai}); subscriptions are not deducted.`,
  });
  return chartCard(
    title,
    t({
      de: `Zusammen ${tokens} Token, ${costSummary(total)}`,
      en: `${tokens} tokens in total, ${costSummary(total)}`,
    }),
    report.groups.length === 0 ? note(t(NO_TOKENS)) : modelTable(report.groups),
    note([estimate, ...priceNotes(report.totals.unknownModels)].join(' ')),
  );
}

export function costsByWorkspaceCard(context: DashboardContext): HTMLElement {
  const title = t({
    de: 'Token und Kosten nach Arbeitsbereich und Modell',
    en: 'Tokens and costs by workspace and model',
  });
  const report = context.current.range.agentUsageByContextModel;
  if (report === null) return chartCard(title, '', note(t(NOT_COMPUTED)));
  const groups = report.groups.filter((group) => !isUnused(usageOf(group)));
  if (groups.length === 0) return chartCard(title, '', note(t(NO_TOKENS)));

  const workspaces = sharesBy(groups, ({ key }) => key.context ?? '');
  const columns = modelColumns(sharesBy(groups, modelOf).map(({ key }) => key));
  const total = sumUsage(workspaces);
  const tokens = formatTokens(total.tokens);
  return chartCard(
    title,
    t({
      de: `Nach dem Arbeitsordner der Sitzung · zusammen ${tokens} Token, ${costSummary(total)}`,
      en: `By the working folder of the session · ${tokens} tokens in total, ${costSummary(total)}`,
    }),
    workspaceBars(context, workspaces.slice(0, MAX_WORKSPACE_BARS), total),
    crossTable(context, workspaces.slice(0, MAX_WORKSPACE_ROWS), columns),
    note([...crossTableNotes(workspaces.length, columns), ...priceNotes(report.totals.unknownModels)].join(' ')),
  );
}

function modelOf({ key }: AgentUsageGroup): string {
  return key.model || t({ de: 'unbekannt', en: 'unknown' });
}

function modelTable(groups: readonly AgentUsageGroup[]): HTMLElement {
  const columns = [
    { label: t({ de: 'Modell', en: 'Model' }) },
    numberColumn(t({ de: 'Eingabe', en: 'Input' })),
    numberColumn(t({ de: 'Ausgabe', en: 'Output' })),
    numberColumn(t({ de: 'Cache gelesen', en: 'Cache read' })),
    numberColumn(t({ de: 'Cache geschrieben', en: 'Cache written' })),
    numberColumn(t({ de: 'Kosten (geschätzt)', en: 'Cost (estimated)' })),
  ];
  const rows = groups
    .toSorted((a, b) => (b.costUsd ?? 0) - (a.costUsd ?? 0))
    .map((group) => {
      const tokens = (pick: (totals: TokenTotals) => number) => formatTokens(sumBy(Object.values(group.tokens), pick));
      return [
        modelOf(group),
        tokens(({ input }) => input),
        tokens(({ output }) => output),
        tokens(({ cacheRead }) => cacheRead),
        tokens(({ cacheCreation5m, cacheCreation1h }) => cacheCreation5m + cacheCreation1h),
        costText(usageOf(group)),
      ];
    });
  return dataTable(columns, rows);
}

/** The most expensive first, then by tokens. */
function sharesBy(groups: readonly AgentUsageGroup[], keyOf: (group: AgentUsageGroup) => string): UsageShare[] {
  return [...Map.groupBy(groups, keyOf)]
    .map(([key, own]) => ({ key, groups: own, ...sumUsage(own.map(usageOf)) }))
    .sort((a, b) => (b.costUsd ?? 0) - (a.costUsd ?? 0) || b.tokens - a.tokens);
}

/** The report has a catalog of its own, and may know a workspace that the days do not. */
function workspaceLabel(context: DashboardContext, { key, groups }: UsageShare): string {
  const label = context.label(key);
  const reported = groups[0]?.key.contextLabel;
  return label === key && reported ? contextDisplayLabel(key, reported) : label;
}

/** By cost, or by tokens where nothing has one. */
function workspaceBars(context: DashboardContext, workspaces: readonly UsageShare[], total: UsageCell): HTMLElement {
  const costUsd = total.costUsd ?? 0;
  const items = workspaces.map((workspace) => ({
    label: workspaceLabel(context, workspace),
    colour: context.colours.context(workspace.key),
    ...(costUsd > 0 ? { value: workspace.costUsd, sub: tokensText(workspace.tokens) } : { value: workspace.tokens }),
  }));
  const byCost = t({ de: 'Geschätzte Kosten nach Arbeitsbereich', en: 'Estimated costs by workspace' });
  const byTokens = t({ de: 'Token nach Arbeitsbereich', en: 'Tokens by workspace' });
  return costUsd > 0
    ? rankingBars(items, { ariaLabel: byCost, format: formatCost, total: costUsd })
    : rankingBars(items, { ariaLabel: byTokens, format: tokensText, total: total.tokens });
}

interface ModelColumn {
  readonly label: string;
  readonly models: readonly string[];
}

/** The last column holds all further models, unless that would be only one. */
function modelColumns(models: readonly string[]): ModelColumn[] {
  const own = models.map((model) => ({ label: model, models: [model] }));
  const rest = models.slice(MAX_MODEL_COLUMNS);
  if (rest.length <= 1) return own;
  const label = t({ de: `${rest.length} weitere`, en: `${rest.length} more` });
  return [...own.slice(0, MAX_MODEL_COLUMNS), { label, models: rest }];
}

function crossTable(context: DashboardContext, workspaces: readonly UsageShare[], columns: readonly ModelColumn[]) {
  const cell = (usage: UsageCell) => (isUnused(usage) ? '–' : twoLines(costText(usage), tokensText(usage.tokens)));
  const usageIn = ({ groups }: UsageShare, { models }: ModelColumn) =>
    sumUsage(groups.filter((group) => models.includes(modelOf(group))).map(usageOf));
  return dataTable(
    [
      { label: t({ de: 'Arbeitsbereich', en: 'Workspace' }) },
      ...columns.map(({ label }) => numberColumn(label)),
      numberColumn(t({ de: 'Summe', en: 'Total' })),
    ],
    workspaces.map((workspace) => [
      workspaceLabel(context, workspace),
      ...columns.map((column) => cell(usageIn(workspace, column))),
      cell(workspace),
    ]),
  );
}

function crossTableNotes(workspaces: number, columns: readonly ModelColumn[]): string[] {
  const cut = t({
    de: `Die ${MAX_WORKSPACE_ROWS} teuersten von ${workspaces} Arbeitsbereichen.`,
    en: `The ${MAX_WORKSPACE_ROWS} most expensive of ${workspaces} workspaces.`,
  });
  return [
    ...(workspaces > MAX_WORKSPACE_ROWS ? [cut] : []),
    ...columns
      .filter(({ models }) => models.length > 1)
      .map(({ label, models }) => `${t({ de: `„${label}“`, en: `“${label}”` })}: ${models.join(', ')}.`),
    t({
      de: 'Token sind Eingabe, Ausgabe und Cache zusammen; Kosten wie oben nach Listenpreis.',
      en: 'Tokens are input, output and cache together; costs from list prices as above.',
    }),
  ];
}
