import type { TokenTotals } from '../../shared/agents/session.js';
import type { AgentSubscription } from '../../shared/agents/usage.js';
import type { AgentKind } from '../../shared/model/signals.js';
import { countOf, estimateCost, totalTokens } from '../../shared/pricing/costs.js';
import type { UsagePiece } from './usagePieces.js';
import { type AgentUsageSource, countedTokens } from './usageSources.js';

export interface EffectiveCost {
  /** Null for a model without a price whose agent has no subscription. */
  readonly usd: number | null;
  /** The month has not ended: later usage will lower the share. */
  readonly provisional: boolean;
}

interface MonthTotals {
  readonly usd: number;
  readonly nanoAiu: number;
  readonly tokens: number;
}

/** Spreads what the user pays for an agent each month over everything the agent did in that month. */
export class SubscriptionCosts {
  readonly #monthlyUsd = new Map<AgentKind, number>();
  readonly #monthTotals = new Map<string, MonthTotals>();

  constructor(
    subscriptions: readonly AgentSubscription[],
    private readonly sources: readonly AgentUsageSource[],
    private readonly nowMs: number,
  ) {
    for (const { agent, monthlyUsd } of subscriptions) {
      this.#monthlyUsd.set(agent, (this.#monthlyUsd.get(agent) ?? 0) + monthlyUsd);
    }
  }

  costOf(agent: AgentKind, model: string, totals: Readonly<TokenTotals>, piece: UsagePiece): EffectiveCost {
    const listPrice = estimateCost(model, totals);
    const monthlyUsd = this.#monthlyUsd.get(agent);
    if (monthlyUsd === undefined) return { usd: listPrice, provisional: false };
    const month = this.#totalsOf(agent, piece);
    let usd = 0;
    if (month.usd > 0) usd = (monthlyUsd * (listPrice ?? 0)) / month.usd;
    else if (month.nanoAiu > 0) usd = (monthlyUsd * countOf(totals.nanoAiu)) / month.nanoAiu;
    else if (month.tokens > 0) usd = (monthlyUsd * totalTokens(totals)) / month.tokens;
    return { usd, provisional: piece.monthEndMs > this.nowMs };
  }

  #totalsOf(agent: AgentKind, { monthStartMs, monthEndMs }: UsagePiece): MonthTotals {
    const key = `${agent} ${monthStartMs}`;
    const known = this.#monthTotals.get(key);
    if (known !== undefined) return known;
    const month = { usd: 0, nanoAiu: 0, tokens: 0 };
    for (const source of this.sources) {
      if (source.agent !== agent) continue;
      for (const [model, totals] of countedTokens(source, monthStartMs, monthEndMs)) {
        month.usd += estimateCost(model, totals) ?? 0;
        month.nanoAiu += countOf(totals.nanoAiu);
        month.tokens += totalTokens(totals);
      }
    }
    this.#monthTotals.set(key, month);
    return month;
  }
}
