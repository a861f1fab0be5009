import type { AgentUsageReport } from '../../shared/agents/usage.js';
import { buildContextCatalog } from '../../shared/attribution/contextCatalog.js';
import type { RepoInfo } from '../../shared/model/repo.js';
import type { SignalStore } from '../store/contract.js';
import { type AgentUsageInput, computeAgentUsage, computeAgentUsageBy } from './agentUsage.js';

/** Two months of history usually hold a few hundred. */
export const MAX_GIT_ROWS = 20_000;

export interface AgentUsageQuery extends Omit<AgentUsageInput, 'catalog'> {
  readonly store: Pick<SignalStore, 'queryRange'>;
  readonly repos: readonly RepoInfo[];
  /** The range whose work contexts the sessions are counted under: the one that the work blocks use. */
  readonly catalogFromMs: number;
  readonly catalogToMs: number;
}

export function queryAgentUsage(query: AgentUsageQuery): AgentUsageReport {
  return computeAgentUsage({ ...query, catalog: readCatalog(query) });
}

/** One report per grouping, in that order, from one reading of the store. */
export function queryAgentUsageReports(
  query: Omit<AgentUsageQuery, 'groupBy'>,
  groupBys: readonly (readonly string[])[],
): AgentUsageReport[] {
  const report = computeAgentUsageBy({ ...query, catalog: readCatalog(query) });
  return groupBys.map(report);
}

/** Only what gives a context its folders: window titles would add names and never a folder. */
function readCatalog({ store, sessions, repos, catalogFromMs, catalogToMs }: AgentUsageQuery) {
  const signals = store.queryRange({
    fromMs: catalogFromMs,
    toMs: catalogToMs,
    types: ['git.commit', 'git.checkout'],
    limit: MAX_GIT_ROWS,
  });
  return buildContextCatalog({ signals, sessions, repos });
}
