import type { AgentUsageReport } from '../../../../../shared/agents/usage.js';
import type { UiAgentSession } from '../../../../../shared/bridge/day.js';
import { type Sourced, sourceIdOf } from '../../../../../shared/day/daySources.js';
import { matchesQuery } from '../../../../../shared/day/panelSearch.js';
import { agentName } from '../../../../shared/agentTracks.js';
import { usagesCostText } from '../../../../shared/agentUsageTexts.js';
import type { AiUsageRow } from '../../../../shared/aiUsageRows.js';

/** The session of the day that a row stands for. */
export type SessionLookup = (row: AiUsageRow) => UiAgentSession | undefined;

/** Two machines may use the same id. */
export function sessionLookup(sessions: readonly UiAgentSession[]): SessionLookup {
  const keyOf = (machine: Sourced, id: string) => `${sourceIdOf(machine)}|${id}`;
  const byKey = new Map(sessions.map((session) => [keyOf(session, session.id), session]));
  return ({ group, sessionId }) => byKey.get(keyOf(group.key, sessionId));
}

/** Whether a block is found by itself, and so with all its sessions. */
export function aiRowMatches({ label, agent }: AiUsageRow, terms: readonly string[]): boolean {
  return matchesQuery(terms, label, agentName(agent));
}

/** The blocks that are found by themselves, and the others with only those of their sessions that are. */
export function searchAiRows(
  rows: readonly AiUsageRow[],
  terms: readonly string[],
  sessionOf: SessionLookup,
): AiUsageRow[] {
  return rows.flatMap((row) => {
    if (aiRowMatches(row, terms)) return [row];
    const children = row.children.filter((child) =>
      matchesQuery(terms, child.label, sessionOf(child)?.firstPrompt, row.label, agentName(row.agent)),
    );
    return children.length > 0 ? [{ ...row, children }] : [];
  });
}

/** What the rows that a search found cost together. */
export function shownCost(rows: readonly AiUsageRow[], terms: readonly string[], report: AgentUsageReport): string {
  const counted = rows.flatMap((row) => (aiRowMatches(row, terms) ? [row] : row.children));
  return usagesCostText(
    counted.map(({ group, agent }) => ({ usage: group, agent })),
    report,
  );
}
