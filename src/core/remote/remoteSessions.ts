import type { AgentSession, SessionRangeUsage, SessionState } from '../../shared/agents/session.js';
import { type AgentKind, isRemoteSourceId } from '../../shared/model/signals.js';
import type { DeriveOptions } from '../agents/deriveSession.js';
import { readStoredSessions, readStoredStates, readStoredUsage } from '../agents/storedSessions.js';
import { CLAUDE_SOURCE } from '../claude/claudeSource.js';
import { CODEX_SOURCE } from '../codex/codexSource.js';
import { COPILOT_SOURCE } from '../copilot/copilotSource.js';
import type { SignalStore } from '../store/contract.js';
import { createScopedStore, type ScopedStore } from './scopedStore.js';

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

/** The sessions of every host with a block in the range; `optionsByAgent` wins over `options`. */
export function remoteAgentSessions(
  base: SignalStore,
  options: DeriveOptions,
  fromMs: number,
  toMs: number,
  optionsByAgent: Partial<Readonly<Record<AgentKind, DeriveOptions>>> = {},
): AgentSession[] {
  return hostScopes(base).flatMap(({ hostId, scope }) =>
    AGENT_SESSION_SOURCES.flatMap((source) =>
      readStoredSessions(scope, { ...options, ...optionsByAgent[source.agent] }, fromMs, toMs, source),
    ).map((session) => ({ ...session, source: hostId })),
  );
}

/** Every stored session of every host, whatever its time. */
export function remoteAgentStates(
  base: SignalStore,
): { readonly sourceId: string; readonly agent: AgentKind; readonly state: SessionState }[] {
  return hostScopes(base).flatMap(({ hostId, scope }) =>
    AGENT_SESSION_SOURCES.flatMap((source) =>
      readStoredStates(scope, source).map((state) => ({ sourceId: hostId, agent: source.agent, state })),
    ),
  );
}

/** The token usage inside the range of every remote session, by session id. */
export function remoteAgentUsage(base: SignalStore, fromMs: number, toMs: number): Map<string, SessionRangeUsage> {
  return new Map([...remoteAgentUsageBySource(base, fromMs, toMs).values()].flatMap((usage) => [...usage]));
}

/** The same usage by host: sessions of different hosts may share an id. */
export function remoteAgentUsageBySource(
  base: SignalStore,
  fromMs: number,
  toMs: number,
): Map<string, Map<string, SessionRangeUsage>> {
  return new Map(
    hostScopes(base).map(({ hostId, scope }) => [
      hostId,
      new Map(AGENT_SESSION_SOURCES.flatMap((source) => [...readStoredUsage(scope, fromMs, toMs, source)])),
    ]),
  );
}

function hostScopes(base: SignalStore): { readonly hostId: string; readonly scope: ScopedStore }[] {
  return remoteSourcesWithSessions(base).map((hostId) => ({ hostId, scope: createScopedStore(base, hostId) }));
}
