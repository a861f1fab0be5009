import path from 'node:path';
import { errorText } from '../../shared/base/text.js';
import { PENDREL_PACK_ID } from '../../shared/config/distribution.js';
import type { BlockingTime } from './uninstall.js';

/** The data folder of Pendrel, and of Zemrik before it. */
export const PENDREL_USER_DATA_FOLDER = 'orvane-zemrik';

/** The files of a predecessor that has just quit can stay locked for a moment. */
export const RENAME_RETRY_MS = 10_000;
export const RENAME_POLL_MS = 250;

/** Every operation tells of a failure by throwing. */
export interface MigrationOptions extends BlockingTime {
  /** Null where the predecessor cannot be installed. */
  readonly localAppData: string | null;
  readonly oldUserDataPath: string;
  readonly newUserDataPath: string;
  readonly exists: (path: string) => boolean;
  readonly list: (folder: string) => readonly string[];
  readonly uninstall: (updateExe: string) => void;
  /** Must refuse a folder whose database is in use. */
  readonly rename: (from: string, to: string) => void;
  readonly removeEmptyFolder: (folder: string) => void;
}

export interface MigrationResult {
  readonly uninstall: 'none' | 'done' | 'failed';
  /** `kept`: the new folder has data of its own. `skipped`: the uninstall failed. */
  readonly data: 'none' | 'moved' | 'kept' | 'skipped' | 'failed';
  readonly errors: readonly string[];
}

export const NOTHING_MIGRATED: MigrationResult = { uninstall: 'none', data: 'none', errors: [] };

export function pendrelUninstaller(localAppData: string): string {
  return path.join(localAppData, PENDREL_PACK_ID, 'Update.exe');
}

/**
 * Uninstalls the predecessor, which would record next to this program, and then takes over its data folder. That is
 * one rename, so a database is never moved half; and nothing is moved while the predecessor can come back.
 */
export function migrateFromPendrel(options: MigrationOptions): MigrationResult {
  const uninstaller = options.localAppData === null ? null : pendrelUninstaller(options.localAppData);
  const isInstalled = uninstaller !== null && options.exists(uninstaller);
  try {
    if (isInstalled) explaining('uninstalling Pendrel failed', () => options.uninstall(uninstaller));
  } catch (error) {
    return { uninstall: 'failed', data: 'skipped', errors: [errorText(error)] };
  }
  const uninstall = isInstalled ? 'done' : 'none';
  try {
    return { uninstall, data: moveData(options), errors: [] };
  } catch (error) {
    return { uninstall, data: 'failed', errors: [errorText(error)] };
  }
}

function moveData(options: MigrationOptions): MigrationResult['data'] {
  const { oldUserDataPath: from, newUserDataPath: to, exists, list, removeEmptyFolder } = options;
  if (!exists(from)) return 'none';
  if (exists(to)) {
    if (explaining(`could not read ${to}`, () => list(to)).length > 0) return 'kept';
    // On Windows a rename replaces no folder, not even an empty one.
    explaining(`could not remove the empty ${to}`, () => removeEmptyFolder(to));
  }
  return explaining(`moving ${from} to ${to} failed`, () => renamePatiently(options));
}

function renamePatiently(options: MigrationOptions): 'moved' | 'none' {
  const { oldUserDataPath: from, newUserDataPath: to, exists, rename, sleep, now } = options;
  const beginMs = now();
  for (;;) {
    try {
      rename(from, to);
      return 'moved';
    } catch (error) {
      // No lock is held yet: a second start of this program was faster.
      if (!exists(from)) return 'none';
      if (now() - beginMs >= RENAME_RETRY_MS) throw error;
      sleep(RENAME_POLL_MS);
    }
  }
}

function explaining<Result>(failure: string, step: () => Result): Result {
  try {
    return step();
  } catch (error) {
    throw new Error(`${failure}: ${errorText(error)}`, { cause: error });
  }
}
