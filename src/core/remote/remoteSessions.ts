import type { AgentSession, SessionRangeUsage, SessionState } from '../../shared/agents/session.js';
import { type AgentKind, isRemoteSourceId } from '../../shared/model/signals.js';
import type { DeriveOptions } from '../agents/deriveSession.js';
import { SessionStateCache } from '../agents/sessionStateCache.js';
import { sessionsInRange, usageInRange } from '../agents/storedSessions.js';
import type { AgentTranscriptSource } from '../agents/transcriptSource.js';
import { CLAUDE_SOURCE } from '../claude/claudeSource.js';
import { CODEX_SOURCE } from '../codex/codexSource.js';
import { COPILOT_SOURCE } from '../copilot/copilotSource.js';
import type { SignalStore } from '../store/contract.js';
import { createScopedStore, remoteKvPrefix } from './scopedStore.js';

// The agent sessions that remote hosts left in the store. The hosts come from the stored keys and not from the
// configuration: what was recorded stays visible after a host was removed.

export const AGENT_SESSION_SOURCES = [CLAUDE_SOURCE, CODEX_SOURCE, COPILOT_SOURCE] as const;

/** The prefixes of the session states inside a host's scope. */
export const AGENT_SESSION_KV_PREFIXES: readonly string[] = AGENT_SESSION_SOURCES.map(
  (source) => source.sessionKvPrefix,
);

/** The ids of the hosts with at least one stored session, sorted. */
export function remoteSourcesWithSessions(base: Pick<SignalStore, 'kvKeys'>): string[] {
  const hostIds = new Set<string>();
  for (const key of base.kvKeys('remote.')) {
    const [, hostId, scopedKey = ''] = /^remote\.([^.]+)\.(.*)$/s.exec(key) ?? [];
    if (isRemoteSourceId(hostId) && AGENT_SESSION_KV_PREFIXES.some((prefix) => scopedKey.startsWith(prefix))) {
      hostIds.add(hostId);
    }
  }
  return [...hostIds].sort();
}

/** The stored sessions of every host and agent, each parsed once. A host's collectors write through these caches. */
export class RemoteSessionStates {
  /** By the key prefix of the sessions. */
  readonly #caches = new Map<string, SessionStateCache>();
  #hosts: { readonly generation: number; readonly ids: readonly string[] } | null = null;

  constructor(private readonly base: SignalStore) {}

  get hostIds(): readonly string[] {
    const { generation } = this.base;
    if (this.#hosts?.generation !== generation) this.#hosts = { generation, ids: remoteSourcesWithSessions(this.base) };
    return this.#hosts.ids;
  }

  cacheOf(hostId: string, source: AgentTranscriptSource): SessionStateCache {
    const key = remoteKvPrefix(hostId) + source.sessionKvPrefix;
    const cache = this.#caches.get(key) ?? new SessionStateCache(createScopedStore(this.base, hostId), source);
    this.#caches.set(key, cache);
    return cache;
  }

  async load(): Promise<void> {
    for (const cache of this.#allCaches()) await cache.load();
  }

  /** Deletes the sessions without activity since the cutoff, also of hosts that are switched off or removed. */
  async pruneBefore(cutoffMs: number): Promise<void> {
    for (const cache of this.#allCaches()) await cache.pruneBefore(cutoffMs);
  }

  /** For a store whose sessions were changed past the caches. */
  clear(): void {
    for (const cache of this.#caches.values()) cache.clear();
  }

  #allCaches(): SessionStateCache[] {
    return this.hostIds.flatMap((hostId) => AGENT_SESSION_SOURCES.map((source) => this.cacheOf(hostId, source)));
  }
}

/** The sessions of every host with a block in the range; `optionsByAgent` wins over `options`. */
export function remoteAgentSessions(
  stored: RemoteSessionStates,
  options: DeriveOptions,
  fromMs: number,
  toMs: number,
  optionsByAgent: Partial<Readonly<Record<AgentKind, DeriveOptions>>> = {},
): AgentSession[] {
  return stored.hostIds.flatMap((hostId) =>
    AGENT_SESSION_SOURCES.flatMap((source) => {
      const states = stored.cacheOf(hostId, source).reaching(fromMs, toMs);
      return sessionsInRange(states, { ...options, ...optionsByAgent[source.agent] }, fromMs, toMs, source);
    }).map((session) => ({ ...session, source: hostId })),
  );
}

/** Every stored session of every host, whatever its time. */
export function remoteAgentStates(
  stored: RemoteSessionStates,
): { readonly sourceId: string; readonly agent: AgentKind; readonly state: Readonly<SessionState> }[] {
  return stored.hostIds.flatMap((sourceId) =>
    AGENT_SESSION_SOURCES.flatMap((source) =>
      stored
        .cacheOf(sourceId, source)
        .all()
        .map(({ state }) => ({ sourceId, agent: source.agent, state })),
    ),
  );
}

/** The token usage inside the range of every remote session, by session id. */
export function remoteAgentUsage(
  stored: RemoteSessionStates,
  fromMs: number,
  toMs: number,
): Map<string, SessionRangeUsage> {
  return new Map([...remoteAgentUsageBySource(stored, fromMs, toMs).values()].flatMap((usage) => [...usage]));
}

/** The same usage by host: sessions of different hosts may share an id. */
export function remoteAgentUsageBySource(
  stored: RemoteSessionStates,
  fromMs: number,
  toMs: number,
): Map<string, Map<string, SessionRangeUsage>> {
  return new Map(
    stored.hostIds.map((hostId) => {
      const kept = AGENT_SESSION_SOURCES.flatMap((source) => stored.cacheOf(hostId, source).all());
      const states = kept.map(({ state }) => state);
      return [hostId, usageInRange(states, fromMs, toMs)];
    }),
  );
}
