import type { Absent } from './attrSignal.js';
import { lastPathSegment } from './paths.js';

/** The one workspace that all chats of the Copilot app without a project share. */
export const COPILOT_APP_WORKSPACE_NAME = 'Copilot-App';

/**
 * The workspace folder that an agent session belongs to. Agents make folders of their own for a session, a worktree
 * below the repository or one folder per chat; taken as they are, every such session would be a workspace named after a
 * random folder.
 */
export function agentWorkspacePath(project: string | Absent): string {
  const path = project ?? '';
  return copilotChatsPath(path) ?? claudeRepositoryPath(path) ?? path;
}

/** The name of that workspace as it is shown. */
export function agentWorkspaceName(project: string | Absent): string {
  const path = project ?? '';
  return copilotChatsPath(path) === null ? lastPathSegment(agentWorkspacePath(path)) : COPILOT_APP_WORKSPACE_NAME;
}

/** `…/.copilot/chats` of a chat in `…/.copilot/chats/<date>/<chat>`. */
function copilotChatsPath(path: string): string | null {
  const place = findFolders(path, '.copilot', 'chats', 2);
  return place === null ? null : path.slice(0, place.second.end);
}

/** `<repository>/<below>` of a folder in `<repository>/.claude/worktrees/<name>/<below>`. */
function claudeRepositoryPath(path: string): string | null {
  const place = findFolders(path, '.claude', 'worktrees', 1);
  const [worktree, below] = place?.following ?? [];
  if (!place?.parent || worktree === undefined) return null;
  const repository = path.slice(0, place.parent.end);
  return below === undefined ? repository : repository + path.slice(worktree.end);
}

interface Segment {
  readonly name: string;
  readonly begin: number;
  readonly end: number;
}

interface FolderPlace {
  /** The segment in front of the two folders, if there is one. */
  readonly parent: Segment | undefined;
  readonly second: Segment;
  readonly following: readonly Segment[];
}

/** The first place where the two folders follow each other below a separator, with enough segments behind them. */
function findFolders(path: string, first: string, second: string, minFollowing: number): FolderPlace | null {
  const segments: Segment[] = [];
  for (const match of path.matchAll(/[^\\/]+/g)) {
    segments.push({ name: match[0].toLowerCase(), begin: match.index, end: match.index + match[0].length });
  }
  for (const [index, segment] of segments.entries()) {
    const next = segments[index + 1];
    if (segment.name !== first || next?.name !== second || segment.begin === 0) continue;
    const following = segments.slice(index + 2);
    return following.length < minFollowing ? null : { parent: segments[index - 1], second: next, following };
  }
  return null;
}
