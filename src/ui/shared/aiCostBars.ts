import { countOf } from '../../shared/pricing/costs.js';
import { AI_COST_KINDS, type AiCostKind } from './agentCostSummary.js';
import type { AiUsageRow } from './aiUsageRows.js';

/** The narrowest piece that has its percentage written in, as a part of a full bar: 36 px of a panel of 300 px. */
export const SHARE_LABEL_MIN = 0.12;

export interface AiCostBarsModel {
  readonly blocks: readonly AiCostBlock[];
  /** Some bar is split by the kind of token. */
  readonly split: boolean;
}

export interface AiCostLine {
  readonly row: AiUsageRow;
  readonly bar: AiCostBar | null;
}

export interface AiCostBlock extends AiCostLine {
  readonly sessions: readonly AiCostLine[];
}

export interface AiCostBar {
  /** Above 0 and at most 1. */
  readonly length: number;
  readonly parts: readonly AiCostBarPart[];
}

export interface AiCostBarPart {
  /** `total` for a bar in one piece. */
  readonly kind: AiCostKind | 'total';
  /** In US dollars; null in a bar by time. */
  readonly amount: number | null;
  /** Of its own bar. */
  readonly share: number;
  readonly labelled: boolean;
}

/** Bars of the price at the API. Sessions are measured against the sessions of all blocks, so that any two compare. */
export function aiCostBars(rows: readonly AiUsageRow[]): AiCostBarsModel {
  const sessionRows = rows.flatMap(({ children }) => children);
  const blockBar = barsOver(rows, true);
  const sessionBar = barsOver(sessionRows, false);
  const blocks = sortByCost(rows).map((row) => ({
    row,
    bar: blockBar(row),
    sessions: sortByCost(row.children).map((child) => ({ row: child, bar: sessionBar(child) })),
  }));
  const lines = blocks.flatMap((block): AiCostLine[] => [block, ...block.sessions]);
  return { blocks, split: lines.some(({ bar }) => bar?.parts.some(({ kind }) => kind !== 'total')) };
}

/** The most expensive first; rows without a price follow even those that cost nothing. */
export function sortByCost(rows: readonly AiUsageRow[]): AiUsageRow[] {
  return rows.toSorted(
    (a, b) =>
      Number(a.group.costUsd === null) - Number(b.group.costUsd === null) ||
      (b.group.costUsd ?? 0) - (a.group.costUsd ?? 0) ||
      b.wallMs - a.wallMs,
  );
}

/** The bar of a row among these rows: by money, or by time where none of them cost anything. */
function barsOver(rows: readonly AiUsageRow[], withLabels: boolean): (row: AiUsageRow) => AiCostBar | null {
  const byMoney = rows.some(({ group }) => countOf(group.costUsd) > 0);
  const measure = (row: AiUsageRow) => countOf(byMoney ? row.group.costUsd : row.wallMs);
  const longest = rows.reduce((most, row) => Math.max(most, measure(row)), 0);
  return (row) => {
    if (measure(row) === 0) return null;
    const length = measure(row) / longest;
    const { costUsd, costByKindUsd } = row.group;
    const sum = AI_COST_KINDS.reduce((total, kind) => total + countOf(costByKindUsd?.[kind]), 0);
    if (!byMoney || !costByKindUsd || sum === 0) {
      return { length, parts: [{ kind: 'total', amount: byMoney ? costUsd : null, share: 1, labelled: false }] };
    }
    const parts = AI_COST_KINDS.filter((kind) => costByKindUsd[kind] > 0).map((kind) => {
      const amount = costByKindUsd[kind];
      const share = amount / sum;
      return { kind, amount, share, labelled: withLabels && share * length >= SHARE_LABEL_MIN };
    });
    return { length, parts };
  };
}
