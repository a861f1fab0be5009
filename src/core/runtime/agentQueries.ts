import { type AgentSession, compareSessions, type SessionRangeUsage } from '../../shared/agents/session.js';
import type { AgentUsageReport } from '../../shared/agents/usage.js';
import { startOfLocalDay, startOfNextLocalDay } from '../../shared/attribution/localDays.js';
import type { Span } from '../../shared/attribution/spans.js';
import type { TrackerConfig } from '../../shared/config/schema.js';
import type { Clock } from '../../shared/model/clock.js';
import type { RepoInfo } from '../../shared/model/repo.js';
import { LOCAL_SOURCE } from '../../shared/model/signals.js';
import {
  type RemoteSessionStates,
  remoteAgentSessions,
  remoteAgentStates,
  remoteAgentUsage,
  remoteAgentUsageBySource,
} from '../remote/remoteSessions.js';
import type { SignalStore } from '../store/contract.js';
import { queryAgentUsageReports } from '../usage/queryAgentUsage.js';
import { type AgentUsageSource, usageSourcesFromStates } from '../usage/usageSources.js';
import type { LocalAgent } from './collectors.js';

/** Sessions that a caller has already read, with the range it read them for. */
export interface ReadSessions {
  readonly fromMs: number;
  readonly toMs: number;
  readonly sessions: readonly AgentSession[];
}

export interface AgentQueriesOptions {
  readonly store: SignalStore;
  readonly clock: Clock;
  readonly config: () => TrackerConfig;
  readonly agents: readonly LocalAgent[];
  readonly remoteSessions: RemoteSessionStates;
}

/**
 * The coding agents' sessions and tokens, of this machine and of every remote host that ever recorded some. Each answer
 * is read anew.
 */
export class AgentQueries {
  readonly #options: AgentQueriesOptions;

  constructor(options: AgentQueriesOptions) {
    this.#options = options;
  }

  /** Parses the stored sessions in short steps. Without it the first question does, and holds up everything else. */
  async load(): Promise<void> {
    const { agents, remoteSessions } = this.#options;
    for (const { collector } of agents) await collector.loadStates();
    await remoteSessions.load();
  }

  /** The sessions with a block in the range, by the begin of their first block. */
  sessions(fromMs: number, toMs: number): AgentSession[] {
    const { agents, config, remoteSessions } = this.#options;
    const { claude, codex, copilot } = config();
    return [
      ...agents.flatMap(({ collector }) => collector.getSessions(fromMs, toMs)),
      ...remoteAgentSessions(remoteSessions, claude, fromMs, toMs, { codex, copilot }),
    ].sort(compareSessions);
  }

  /** The usage inside the range by session id. */
  usage(fromMs: number, toMs: number): Map<string, SessionRangeUsage> {
    return new Map([
      ...this.#localUsage(fromMs, toMs),
      ...remoteAgentUsage(this.#options.remoteSessions, fromMs, toMs),
    ]);
  }

  /** The same by machine: sessions of two machines may share an id. */
  usageBySource(fromMs: number, toMs: number): Map<string, Map<string, SessionRangeUsage>> {
    return new Map([
      [LOCAL_SOURCE, this.#localUsage(fromMs, toMs)],
      ...remoteAgentUsageBySource(this.#options.remoteSessions, fromMs, toMs),
    ]);
  }

  /** Every stored session, whatever its time: a subscription is spread over whole months. */
  usageSources(): AgentUsageSource[] {
    const { agents, remoteSessions } = this.#options;
    const local = agents.flatMap(({ collector }) =>
      collector.getStates().map((state) => ({ sourceId: LOCAL_SOURCE, agent: collector.agent, state })),
    );
    return usageSourcesFromStates([...local, ...remoteAgentStates(remoteSessions)]);
  }

  /** One report per grouping. The work contexts come from the whole local days that the ranges touch. */
  usageReports(
    ranges: readonly Span[],
    groupBys: readonly (readonly string[])[],
    repos: readonly RepoInfo[],
    read?: ReadSessions,
  ): AgentUsageReport[] {
    const { clock, config, store } = this.#options;
    const catalogFromMs = startOfLocalDay(Math.min(...ranges.map(({ beginMs }) => beginMs)));
    const catalogToMs = startOfNextLocalDay(Math.max(...ranges.map(({ endMs }) => endMs)) - 1);
    const isRead = read?.fromMs === catalogFromMs && read.toMs === catalogToMs;
    const query = {
      store,
      sessions: isRead ? read.sessions : this.sessions(catalogFromMs, catalogToMs),
      usage: this.usageSources(),
      repos,
      ranges,
      catalogFromMs,
      catalogToMs,
      subscriptions: config().usage.subscriptions,
      nowMs: clock.now(),
    };
    return queryAgentUsageReports(query, groupBys);
  }

  #localUsage(fromMs: number, toMs: number): Map<string, SessionRangeUsage> {
    return new Map(this.#options.agents.flatMap(({ collector }) => [...collector.getUsage(fromMs, toMs)]));
  }
}
