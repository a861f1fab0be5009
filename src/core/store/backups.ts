import { mkdirSync, readdirSync, renameSync, rmSync, type Stats, statSync } from 'node:fs';
import path from 'node:path';
import { dayKeyOf, dayKeyToStartMs } from '../../shared/i18n/formatters.js';
import { checkDatabase, type DatabaseHealth } from './health.js';

export const BACKUP_FOLDER_NAME = 'backups';

/** Daily backups that stay after a run. */
const BACKUP_KEEP = 7;

const BACKUP_NAME = /^signals-(\d{4}-\d{2}-\d{2})\.sqlite$/;

/** A copy that is not published yet, with the files that SQLite put beside it. */
const TEMPORARY_NAME = /^signals-.*\.sqlite\.tmp/;

export interface BackupFile {
  readonly fileName: string;
  readonly path: string;
  /** The local day, such as `2026-09-21`. */
  readonly dayKey: string;
  /** The local midnight that begins the day. */
  readonly atMs: number;
  readonly bytes: number;
}

export interface BackupOptions {
  readonly directory: string;
  readonly nowMs: number;
  /** Writes a complete copy of the database to the path. */
  readonly copy: (targetPath: string) => Promise<unknown>;
  readonly verify?: (copyPath: string) => Promise<DatabaseHealth>;
  readonly keep?: number;
}

export interface BackupResult {
  readonly path: string;
  readonly fileName: string;
  readonly bytes: number;
  /** File names that the rotation removed, newest first. */
  readonly deleted: readonly string[];
}

/**
 * Takes the backup of a day. Only a verified copy replaces anything, and only after it does the rotation remove old
 * ones: a week of failures costs no backup.
 */
export async function runBackup(options: BackupOptions): Promise<BackupResult> {
  const { directory, nowMs, copy, verify = checkCopy, keep } = options;
  mkdirSync(directory, { recursive: true });
  const fileName = backupFileName(nowMs);
  const finalPath = path.join(directory, fileName);
  const temporaryPath = `${finalPath}.tmp`;
  // A run that was killed left a full copy behind.
  removeTemporaryFiles(directory);
  try {
    await copy(temporaryPath);
    const health = await verify(temporaryPath);
    if (!health.ok) throw new Error(`the copy is not readable: ${health.problems.join(' | ')}`);
    renameSync(temporaryPath, finalPath);
  } finally {
    removeTemporaryFiles(directory);
  }
  return {
    path: finalPath,
    fileName,
    bytes: fileStat(finalPath)?.size ?? 0,
    deleted: pruneBackups(directory, nowMs, keep),
  };
}

/** A backup belongs to its local day, not to the UTC one. */
function backupFileName(atMs: number): string {
  return `signals-${dayKeyOf(atMs)}.sqlite`;
}

/** Newest first. A folder that cannot be read has none. */
export function listBackups(directory: string): readonly BackupFile[] {
  return fileNames(directory)
    .flatMap((fileName) => toBackup(directory, fileName) ?? [])
    .sort((a, b) => (a.dayKey < b.dayKey ? 1 : -1));
}

/** Newest first. One from a day that has not come was taken while the clock was ahead, and counts as the oldest. */
function backupsByAge(directory: string, nowMs: number): readonly BackupFile[] {
  return listBackups(directory).toSorted((a, b) => Number(a.atMs > nowMs) - Number(b.atMs > nowMs));
}

export function newestBackup(directory: string, nowMs: number): BackupFile | null {
  return backupsByAge(directory, nowMs)[0] ?? null;
}

/** Removes every backup but the newest ones and answers the removed names. */
export function pruneBackups(directory: string, nowMs: number, keep = BACKUP_KEEP): readonly string[] {
  return backupsByAge(directory, nowMs)
    .slice(Math.max(0, keep))
    .filter((backup) => tryRemove(backup.path))
    .map((backup) => backup.fileName);
}

/**
 * Removes every backup that can hold data from `fromMs` on, or all of them for null, and answers the removed names.
 * Throws when one cannot be removed: what the user deleted must not stay in a copy unnoticed.
 */
export function deleteBackupsFrom(directory: string, fromMs: number | null): readonly string[] {
  deleteUnpublishedBackups(directory);
  const firstDay = fromMs === null ? '' : dayKeyOf(fromMs);
  const doomed = listBackups(directory).filter((backup) => backup.dayKey >= firstDay);
  for (const backup of doomed) rmSync(backup.path);
  return doomed.map((backup) => backup.fileName);
}

/** For a deletion: they can hold anything. Throws when one cannot be removed. */
export function deleteUnpublishedBackups(directory: string): void {
  for (const fileName of fileNames(directory)) {
    if (TEMPORARY_NAME.test(fileName)) rmSync(path.join(directory, fileName), { force: true });
  }
}

/** The newest backup, listed again only when the folder changed: the status asks every few seconds. */
export class NewestBackupCache {
  #listed: { readonly directory: string; readonly mtimeMs: number; readonly newest: BackupFile | null } | null = null;

  get(directory: string, nowMs: number): BackupFile | null {
    const mtimeMs = fileStat(directory)?.mtimeMs;
    if (mtimeMs === undefined) {
      this.#listed = null;
      return null;
    }
    if (this.#listed?.directory !== directory || this.#listed.mtimeMs !== mtimeMs) {
      this.#listed = { directory, mtimeMs, newest: newestBackup(directory, nowMs) };
    }
    return this.#listed.newest;
  }

  /** For folder times that are too coarse to show a change. */
  invalidate(): void {
    this.#listed = null;
  }
}

async function checkCopy(copyPath: string): Promise<DatabaseHealth> {
  return checkDatabase(copyPath, { allowWrite: false });
}

function toBackup(directory: string, fileName: string): BackupFile | null {
  const dayKey = BACKUP_NAME.exec(fileName)?.[1];
  const atMs = dayKeyToStartMs(dayKey);
  // A date that does not exist comes back as another one.
  if (dayKey === undefined || atMs === null || dayKeyOf(atMs) !== dayKey) return null;
  const filePath = path.join(directory, fileName);
  const stat = fileStat(filePath);
  return stat?.isFile() ? { fileName, path: filePath, dayKey, atMs, bytes: stat.size } : null;
}

function removeTemporaryFiles(directory: string): void {
  for (const fileName of fileNames(directory)) {
    if (TEMPORARY_NAME.test(fileName)) tryRemove(path.join(directory, fileName));
  }
}

/** A file that stays only costs space. */
function tryRemove(filePath: string): boolean {
  try {
    rmSync(filePath);
    return true;
  } catch {
    return false;
  }
}

function fileNames(directory: string): readonly string[] {
  try {
    return readdirSync(directory);
  } catch {
    return [];
  }
}

function fileStat(filePath: string): Stats | null {
  try {
    return statSync(filePath);
  } catch {
    return null;
  }
}
