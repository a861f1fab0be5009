import { AGENT_TRACK_IDS, type AgentTrackId, trackOfAgent } from '../../shared/agents/tracks.js';
import type { AgentKind } from '../../shared/model/signals.js';

/** The same in both languages. */
export const AGENT_TRACK_LABELS: Readonly<Record<AgentTrackId, string>> = {
  claude: 'Claude',
  codex: 'Codex',
  copilot: 'Copilot',
};

/** The window's name of an agent. */
export function agentName(agent: AgentKind): string {
  return AGENT_TRACK_LABELS[trackOfAgent(agent)];
}

interface AgentSessionLike {
  readonly agent?: unknown;
}

/** A session from before there were several agents names none and belongs to Claude. */
export function agentTrackOf({ agent }: AgentSessionLike): AgentTrackId {
  return trackOfAgent(agent);
}

export function sessionsOfTrack<Session extends AgentSessionLike>(
  sessions: readonly Session[],
  track: AgentTrackId,
): Session[] {
  return sessions.filter((session) => agentTrackOf(session) === track);
}

/** Claude always, as its empty track says why it is empty; the others only on a day with a session of theirs. */
export function visibleAgentTracks(sessions: readonly AgentSessionLike[]): AgentTrackId[] {
  const present = new Set(sessions.map(agentTrackOf));
  return AGENT_TRACK_IDS.filter((track) => track === 'claude' || present.has(track));
}

export function isAgentTrack(id: unknown): id is AgentTrackId {
  return AGENT_TRACK_IDS.some((track) => track === id);
}
