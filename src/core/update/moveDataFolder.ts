import { existsSync, renameSync } from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { DATABASE_FILE_NAME } from '../runtime/runtimeOptions.js';

/** Renames a data folder, and throws while its database is open. Only Windows would refuse that by itself. */
export function moveDataFolder(from: string, to: string): void {
  const file = path.join(from, DATABASE_FILE_NAME);
  if (existsSync(file)) refuseOpenDatabase(file);
  renameSync(from, to);
}

/** Leaving the write-ahead log works only for the sole connection. The store turns it on again. */
function refuseOpenDatabase(file: string): void {
  let database: Database.Database | undefined;
  try {
    database = new Database(file, { timeout: 0, fileMustExist: true });
    database.pragma('journal_mode = DELETE');
  } catch (error) {
    // A damaged file moves as it is: the store salvages what it can.
    if (error instanceof Database.SqliteError && /^SQLITE_(BUSY|LOCKED)/.test(error.code)) throw error;
  } finally {
    database?.close();
  }
}
