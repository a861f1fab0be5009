import { shorten } from '../../shared/base/text.js';
import type { BoardProvider, BoardTask, BoardTaskDetail } from '../../shared/taskboard/board.js';
import type { FileVersion } from './history/historyReader.js';
import type { AgentProcess, SessionHistory } from './history/sessionHistory.js';

// What the listings of both agents have in common.

export const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;

/** Of the agents' desktop apps. */
export const APP_SCHEMES: Readonly<Record<BoardProvider, string>> = { claude: 'claude', codex: 'codex' };

const PREVIEW_MAX = 500;

export interface Listing {
  readonly sessions: readonly ListedSession[];
  /** Files and folders that exist and could not be looked at, each with its failure. */
  readonly gaps: ReadonlyMap<string, unknown>;
}

/** A session file before it is read. */
export interface ListedSession {
  readonly provider: BoardProvider;
  /** Null where only the records can tell. */
  readonly id: string | null;
  readonly file: string;
  /** When it last changed. */
  readonly atMs: number;
  readonly version?: FileVersion;
  readonly living?: AgentProcess | undefined;
  /** Null for a session that does not belong on the board. */
  describe(history: SessionHistory): SessionDescription | null;
}

interface SessionDescription {
  readonly facts: SessionFacts;
  /** Opens the session in its desktop app. */
  readonly url: string | null;
  /** The session that has taken this one over, once it has a file. */
  readonly successorId: string | null;
}

/** What the agent's own index knows of a session. */
export type SessionFacts = Pick<
  BoardTask,
  'id' | 'provider' | 'title' | 'project' | 'cwd' | 'model' | 'updatedAt' | 'canOpen'
>;

export function toTask(
  { sessionId, continuedIn, ...history }: SessionHistory,
  { id, provider, title, project, cwd, model, updatedAt, canOpen }: SessionFacts,
): BoardTaskDetail {
  return {
    ...history,
    id,
    provider,
    title,
    project,
    cwd,
    model,
    updatedAt: Math.max(updatedAt, history.updatedAt),
    completionPreview: shorten(history.completionMessage, PREVIEW_MAX),
    canOpen,
    lastKnown: false,
  };
}
