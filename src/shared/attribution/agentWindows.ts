import { agentWorkspaceName } from './agentWorkspace.js';
import type { Absent, AttrSession } from './attrSignal.js';
import { userActiveWindows } from './userActiveWindows.js';

/** A stretch in which the user was active in an agent session of a workspace. */
export interface AgentWindow {
  readonly beginMs: number;
  readonly endMs: number;
  readonly workspace: string;
}

/** The user's windows in all agent sessions, by begin. Computed once per day and handed to every lookup. */
export function agentWindows(
  sessions: readonly (Pick<AttrSession, 'project' | 'prompts' | 'turnEnds'> | Absent)[],
): AgentWindow[] {
  return sessions
    .flatMap((session) => {
      const workspace = agentWorkspaceName(session?.project);
      if (workspace === '') return [];
      return userActiveWindows(session).map(({ beginMs, endMs }) => ({ beginMs, endMs, workspace }));
    })
    .sort((a, b) => a.beginMs - b.beginMs);
}

/**
 * The workspace in which the user was active for most of a span; empty for none. The title of an agent's own window
 * says nothing about the work, so time has to tell.
 */
export function agentWorkspaceForSpan(beginMs: number, endMs: number, windows: readonly AgentWindow[]): string {
  if (!Number.isFinite(beginMs) || !Number.isFinite(endMs)) return '';
  const from = Math.min(beginMs, endMs);
  const to = Math.max(beginMs, endMs);
  const sums = new Map<string, number>();
  for (const window of windows) {
    const overlap = Math.min(to, window.endMs) - Math.max(from, window.beginMs);
    // A window row without an end still belongs to the stretch it falls into.
    if (overlap <= 0 && !(overlap === 0 && from === to)) continue;
    sums.set(window.workspace, (sums.get(window.workspace) ?? 0) + Math.max(1, overlap));
  }
  let best = '';
  for (const [workspace, sum] of sums) {
    if (sum > (sums.get(best) ?? 0)) best = workspace;
  }
  return best;
}
