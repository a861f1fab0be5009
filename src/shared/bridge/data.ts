import type { CollectorStatus } from '../model/trackerStatus.js';

/** The facts of the database. */
export interface UiDataInfo {
  readonly databasePath: string;
  readonly databaseBytes: number;
  /** The files that the database keeps beside itself. */
  readonly walBytes: number;
  readonly userDataPath: string;
  readonly journalMode: string;
  readonly totalRows: number;
  readonly countsByType: Readonly<Record<string, number>>;
  readonly oldestMs: number | null;
  /** Of this machine only: rows of remote hosts arrive late, with times of their own. */
  readonly newestMs: number | null;
  readonly retentionDays: number;
  readonly collectors: readonly CollectorStatus[];
  readonly platform: string;
  /** Entries of the key-value area. */
  readonly stateKeys: number;
  readonly backupsPath: string;
  readonly latestBackup: UiBackup | null;
}

export interface UiBackup {
  readonly fileName: string;
  readonly dayKey: string;
  readonly atMs: number;
  readonly bytes: number;
}

export const DELETE_SCOPES = ['today', 'range', 'all'] as const;

export type DeleteScope = (typeof DELETE_SCOPES)[number];

/** What to count or delete. `fromMs` and `toMs` belong to the scope `range`. */
export interface DeleteRequest {
  readonly scope: DeleteScope;
  /** The user's notes as well. */
  readonly notes?: boolean;
  readonly fromMs?: number;
  readonly toMs?: number;
}

export interface DataCount {
  readonly rows: number;
  readonly notes: number;
}

export interface DeletionReport {
  readonly deletedRows: number;
  readonly deletedNotes: number;
  readonly deletedBackups: number;
  readonly clearedStateKeys: number;
  /** Everything was deleted, and no file is read again from its start. Null while that is not known yet. */
  readonly seededAtNow: boolean | null;
  /** What went can still be found in the files of the database, until no other program reads them. */
  readonly isStillInFile?: boolean;
  /** The facts after the deletion. */
  readonly info: UiDataInfo;
}

export type UpdatePhase = 'unavailable' | 'idle' | 'checking' | 'up-to-date' | 'downloading' | 'ready' | 'error';

export interface UpdateStatus {
  readonly phase: UpdatePhase;
  readonly currentVersion: string;
  readonly availableVersion: string | null;
  /** Percent, while downloading. */
  readonly progress: number | null;
  readonly lastCheckMs: number | null;
  /** Why there are no updates, or what failed. */
  readonly message: string | null;
}

export interface UiUpdateStatus extends UpdateStatus {
  /** The user reads the feed with versions before their release. */
  readonly preview: boolean;
  readonly feed: string;
  /** The environment names another feed. */
  readonly feedOverridden: boolean;
}

/** Copies of the program that an earlier disk image left on a Mac. */
export interface LegacyCopiesAnswer {
  readonly copies: readonly string[];
  /** Empty when nothing went wrong. */
  readonly error: string;
}
