import type { TrackerConfig } from '../config/schema.js';
import type { UiStatus } from './status.js';

/** The connection test of a remote machine. A connection that fails is a result too. */
export interface RemoteTestResult {
  /** No check found an error. */
  readonly ok: boolean;
  readonly checks: readonly RemoteCheck[];
  // The rest only from a machine that answered.
  readonly home?: string;
  readonly gitEmail?: string;
  readonly claudeSessions?: number | null;
  readonly codexSessions?: number | null;
  readonly copilotSessions?: number | null;
}

export interface RemoteCheck {
  readonly id: string;
  readonly status: 'ok' | 'warn' | 'error';
  readonly label: string;
  readonly message: string;
}

/** The folders inside a folder of a remote machine. Paths below the home folder begin with `~`. */
export interface RemoteDirListing {
  readonly path: string;
  readonly parent: string | null;
  readonly entries: readonly { readonly name: string; readonly path: string }[];
  /** There are more than the list holds. */
  readonly truncated: boolean;
}

/** A folder that holds repositories. */
export interface RepoSuggestion {
  readonly path: string;
  readonly repos: number;
}

export interface RootCheck {
  readonly path: string;
  readonly exists: boolean;
  readonly repos: number;
  /** The line that the card shows. */
  readonly text: string;
}

/** Where the agents of a remote machine keep their sessions, when not in the usual folders. */
export interface RemoteAgentFolders {
  readonly claudeProjectsDir?: string | null;
  readonly codexSessionsDir?: string | null;
  readonly copilotSessionStateDir?: string | null;
}

export interface RemoteHostRemoved {
  readonly config: TrackerConfig;
  readonly status: UiStatus;
  /** The host is gone, but something about it needs the user's attention. */
  readonly warning?: string;
  /** Only when its signals were to be deleted as well. */
  readonly deleted?: { readonly rows: number; readonly keys: number };
  /** They can still be found in the files of the database, until no other program reads them. */
  readonly isStillInFile?: boolean;
}
