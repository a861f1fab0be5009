import type { AgentKind } from '../model/signals.js';

/** The day view's agent tracks in the order in which they are drawn. */
export const AGENT_TRACK_IDS = ['claude', 'codex', 'copilot'] as const;

export type AgentTrackId = (typeof AGENT_TRACK_IDS)[number];

export const AGENT_OF_TRACK: Readonly<Record<AgentTrackId, AgentKind>> = {
  claude: 'claude-code',
  codex: 'codex',
  copilot: 'copilot',
};

/** The track that draws an agent's sessions. Sessions from before there were several agents name none. */
export function trackOfAgent(agent: unknown): AgentTrackId {
  return AGENT_TRACK_IDS.find((track) => AGENT_OF_TRACK[track] === agent) ?? 'claude';
}
