import type { ModelTotals, SessionState, TokenTotals } from '../../shared/agents/session.js';
import type { AttrSession } from '../../shared/attribution/attrSignal.js';
import type { AgentKind } from '../../shared/model/signals.js';
import { totalTokens } from '../../shared/pricing/costs.js';
import { SYNTHETIC_MODEL } from '../../shared/pricing/modelPrices.js';
import { sessionUsageIndex } from '../agents/sessionUsage.js';

/** An agent session as the usage report reads it. */
export interface UsageSession extends AttrSession {
  /** Id of the remote host; absent for this machine. */
  readonly source?: string;
}

/** The stored token usage of one session, whatever its time. */
export interface AgentUsageSource {
  /** `local` or the id of a remote host. */
  readonly sourceId: string;
  readonly sessionId: string;
  readonly agent: AgentKind;
  readonly project: string;
  /** The tokens by model, subagents included, of the UTC hours that start in [fromMs, toMs). */
  usage(fromMs: number, toMs: number): Readonly<ModelTotals>;
}

export interface StoredUsageState {
  readonly sourceId: string;
  readonly agent: AgentKind;
  readonly state: Readonly<SessionState>;
}

export function usageSourcesFromStates(entries: readonly StoredUsageState[]): AgentUsageSource[] {
  return entries.map(({ sourceId, agent, state }) => {
    const index = sessionUsageIndex(state);
    return {
      sourceId,
      sessionId: state.sessionId,
      agent,
      project: state.project,
      usage: (fromMs, toMs) => index(fromMs, toMs).byModel,
    };
  });
}

/** The usage of a source that a report counts: not what was generated locally, and no model without a token. */
export function countedTokens(
  source: AgentUsageSource,
  fromMs: number,
  toMs: number,
): (readonly [model: string, totals: TokenTotals])[] {
  return Object.entries(source.usage(fromMs, toMs)).filter(
    ([model, totals]) => model !== SYNTHETIC_MODEL && totalTokens(totals) > 0,
  );
}
