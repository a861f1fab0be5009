import { existsSync, mkdirSync, readdirSync, renameSync, rmSync } from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { startOfLocalDay } from '../../shared/attribution/localDays.js';
import type { Clock } from '../../shared/model/clock.js';
import type { SignalType, StoredSignal } from '../../shared/model/signals.js';
import { type Salvage, salvageRows } from './salvage.js';
import { SqliteStore } from './sqliteStore.js';

const IMPORT_CHUNK = 500;

/** The files that SQLite keeps beside a database. */
const COMPANION_SUFFIXES = ['-wal', '-shm'] as const;

/** The new database stands under this name until the damaged one has made way. */
const REBUILT_SUFFIX = '.rebuilt';

const QUARANTINE_NAME = /^corrupt-\d{4}-/;

export interface RecoveryReport {
  /** The folder that the damaged files were moved into. */
  readonly quarantineDir: string;
  readonly salvaged: number;
  readonly imported: number;
  readonly readErrors: number;
  /** Imported rows. */
  readonly byType: ReadonlyMap<SignalType, number>;
}

/** The damaged files could not be moved aside, most likely because another process holds them. */
export class DatabaseBusyError extends Error {
  override readonly name = 'DatabaseBusyError';
}

/**
 * Replaces a damaged database by a new one with the rows, the notes, the agents' sessions and the user's decisions. The
 * collectors read their sources again, but those may have gone since: agents delete old transcripts, and a worktree
 * takes its reflog along. The damaged files end in a folder beside it. When this throws, they are where they were.
 */
export function recoverDatabase(dbPath: string, clock: Clock): RecoveryReport {
  const salvage = salvageRows(dbPath);
  const rebuiltPath = dbPath + REBUILT_SUFFIX;
  try {
    removeDatabase(rebuiltPath);
    const byType = writeDatabase(rebuiltPath, salvage);
    const quarantineDir = quarantine(dbPath, clock.now());
    renameSync(rebuiltPath, dbPath);
    return {
      quarantineDir,
      salvaged: salvage.rows.length,
      imported: [...byType.values()].reduce((sum, count) => sum + count, 0),
      readErrors: salvage.readErrors,
      byType,
    };
  } catch (error) {
    // Once the damaged file is gone the new one is all there is: the next start puts it into place.
    if (existsSync(dbPath)) discardDatabase(rebuiltPath);
    throw error;
  }
}

/** Ends a recovery that was interrupted. Has to run at every start, before the database is checked. */
export function finishRecovery(dbPath: string, clock: Clock): void {
  const rebuiltPath = dbPath + REBUILT_SUFFIX;
  if (!existsSync(rebuiltPath)) return;
  if (existsSync(dbPath)) {
    discardDatabase(rebuiltPath);
    return;
  }
  // SQLite would replay a log that the damaged database left behind into the new one.
  if (COMPANION_SUFFIXES.some((suffix) => existsSync(dbPath + suffix))) quarantine(dbPath, clock.now());
  renameSync(rebuiltPath, dbPath);
}

/** One line about a recovery, for logs. */
export function describeRecovery({ imported, salvaged, readErrors, quarantineDir }: RecoveryReport): string {
  return (
    `${imported} of ${salvaged} salvaged signal(s) imported, ${readErrors} read error(s), ` +
    `broken files moved to ${quarantineDir}`
  );
}

export function quarantineDirName(atMs: number): string {
  const at = new Date(Number.isFinite(atMs) ? atMs : 0);
  return `corrupt-${at.toISOString().replaceAll(/[:.]/g, '-')}`;
}

/**
 * Removes the damaged databases that can hold data from `fromMs` on, or all of them for null: they are complete,
 * readable copies. As with the backups, the day decides.
 */
export function deleteQuarantinesFrom(directory: string, fromMs: number | null): void {
  const firstName = fromMs === null ? '' : quarantineDirName(startOfLocalDay(fromMs));
  for (const folder of listQuarantines(directory)) {
    if (path.basename(folder) >= firstName) rmSync(folder, { recursive: true });
  }
}

/** The paths of the folders with a damaged database. */
export function listQuarantines(directory: string): string[] {
  return readdirSync(directory, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && QUARANTINE_NAME.test(entry.name))
    .map(({ name }) => path.join(directory, name));
}

/** Moves the database and its companions into a new folder beside it, all or none, and answers the folder. */
export function quarantine(dbPath: string, atMs: number): string {
  const folder = freeFolder(path.join(path.dirname(dbPath), quarantineDirName(atMs)));
  mkdirSync(folder, { recursive: true });
  const moved: { readonly from: string; readonly to: string }[] = [];
  for (const suffix of ['', ...COMPANION_SUFFIXES]) {
    const from = dbPath + suffix;
    const to = path.join(folder, path.basename(from));
    if (!existsSync(from)) continue;
    try {
      renameSync(from, to);
      moved.push({ from, to });
    } catch (error) {
      const outcome = moveBack(moved)
        ? 'Nothing was moved. Another process is still using the database - end every tracker process and try again.'
        : `The database is now partly in ${folder}; move the files back by hand before starting the tracker again.`;
      throw new DatabaseBusyError(`${from} could not be moved to ${to}: ${error}. ${outcome}`);
    }
  }
  return folder;
}

function freeFolder(folder: string): string {
  if (!existsSync(folder)) return folder;
  for (let counter = 2; counter <= 99; counter++) {
    if (!existsSync(`${folder}-${counter}`)) return `${folder}-${counter}`;
  }
  return `${folder}-${Date.now()}`;
}

/** Whether every file went back. */
function moveBack(moved: readonly { readonly from: string; readonly to: string }[]): boolean {
  let complete = true;
  for (const { from, to } of moved.toReversed()) {
    try {
      renameSync(to, from);
    } catch {
      complete = false;
    }
  }
  return complete;
}

function removeDatabase(dbPath: string): void {
  for (const suffix of ['', ...COMPANION_SUFFIXES]) rmSync(dbPath + suffix, { force: true });
}

function discardDatabase(dbPath: string): void {
  try {
    removeDatabase(dbPath);
  } catch {
    // It only costs space, and the next start tries again.
  }
}

/** Writes a complete database file and answers how many rows of each type it got. */
function writeDatabase(dbPath: string, { rows, notes, values }: Salvage): ReadonlyMap<SignalType, number> {
  const store = SqliteStore.open(dbPath);
  try {
    for (let at = 0; at < rows.length; at += IMPORT_CHUNK) importRows(store, rows.slice(at, at + IMPORT_CHUNK));
    store.transaction(() => {
      for (const note of notes) store.saveNote(note);
      for (const [key, value] of values) store.kvSet(key, value);
    });
    // The file moves without its log, so nothing may be left in there.
    if (!store.checkpoint()) {
      throw new Database.SqliteError(`the rebuilt database could not be written to ${dbPath}`, 'SQLITE_IOERR');
    }
    return store.countsByType();
  } finally {
    store.close();
  }
}

function importRows(store: SqliteStore, rows: readonly StoredSignal[]): void {
  try {
    store.upsertMany(rows);
  } catch (error) {
    // A full disk is no fault of a row: going on would lose them all.
    if (error instanceof Database.SqliteError) throw error;
    for (const row of rows) {
      try {
        store.upsert(row);
      } catch {
        // One unusable row must not cost the others.
      }
    }
  }
}
