import Database from 'better-sqlite3';

/** The schema version that this program writes, and the newest it opens. */
const SQLITE_SCHEMA_VERSION = 4;

/** A fifth of SQLite's usual threshold: it bounds the log, and with it what a restart has to replay. */
const WAL_AUTOCHECKPOINT_PAGES = 200;

/** Intervals longer than this have an index of their own, since a range read looks only this far back for the others. */
export const LONG_SIGNAL_MS = 3_600_000;

// SQLite considers a partial index only for a query that repeats its condition word for word.
export const IS_LONG_SIGNAL = `end_ms - begin_ms > ${LONG_SIGNAL_MS}`;
export const IS_INVERTED_SIGNAL = 'end_ms < begin_ms';

const SCHEMA = `
CREATE TABLE IF NOT EXISTS signals (
  id TEXT PRIMARY KEY,
  type TEXT NOT NULL,
  begin_ms INTEGER NOT NULL,
  end_ms INTEGER,
  data TEXT NOT NULL,
  source TEXT NOT NULL DEFAULT 'local'
);
CREATE INDEX IF NOT EXISTS ix_signals_type_begin ON signals (type, begin_ms);
CREATE INDEX IF NOT EXISTS ix_signals_begin ON signals (begin_ms);
CREATE INDEX IF NOT EXISTS ix_signals_long ON signals (end_ms, begin_ms) WHERE ${IS_LONG_SIGNAL};
CREATE INDEX IF NOT EXISTS ix_signals_inverted ON signals (end_ms) WHERE ${IS_INVERTED_SIGNAL};
CREATE TABLE IF NOT EXISTS kv (
  key TEXT PRIMARY KEY,
  value TEXT NOT NULL
);
CREATE TABLE IF NOT EXISTS notes (
  id TEXT PRIMARY KEY,
  time_ms INTEGER NOT NULL,
  end_ms INTEGER,
  text TEXT NOT NULL,
  workspace TEXT,
  created_ms INTEGER NOT NULL,
  updated_ms INTEGER NOT NULL,
  no_end INTEGER NOT NULL DEFAULT 0
);
CREATE INDEX IF NOT EXISTS ix_notes_time ON notes (time_ms);
`;

/** Opens or creates the database and brings it to the current schema; leaves a newer one untouched and throws. */
export function openDatabase(dbPath: string): Database.Database {
  // No busy timeout: waiting for a lock would hold the main thread.
  const db = new Database(dbPath, { timeout: 0 });
  try {
    const version = schemaVersionOf(db);
    if (version > SQLITE_SCHEMA_VERSION) {
      throw new Error(
        `database schema version ${version} is newer than the supported version ${SQLITE_SCHEMA_VERSION}`,
      );
    }
    db.pragma('journal_mode = WAL');
    // Each commit waits for the disk: at a few small writes every few seconds that is cheap, and a power cut
    // leaves a consistent file.
    db.pragma('synchronous = FULL');
    db.pragma(`wal_autocheckpoint = ${WAL_AUTOCHECKPOINT_PAGES}`);
    // What the user deleted must not linger in free pages.
    db.pragma('secure_delete = ON');
    db.transaction(() => migrate(db, version))();
    return db;
  } catch (error) {
    db.close();
    throw error;
  }
}

export function schemaVersionOf(db: Database.Database): number {
  return Number(db.pragma('user_version', { simple: true }) ?? 0);
}

function migrate(db: Database.Database, version: number): void {
  db.exec(SCHEMA);
  // The columns decide, not the version: a file that never got its version written may hold the old tables.
  if (!hasColumn(db, 'signals', 'source')) {
    db.exec("ALTER TABLE signals ADD COLUMN source TEXT NOT NULL DEFAULT 'local'");
  }
  if (!hasColumn(db, 'notes', 'no_end')) db.exec('ALTER TABLE notes ADD COLUMN no_end INTEGER NOT NULL DEFAULT 0');
  if (version !== SQLITE_SCHEMA_VERSION) db.pragma(`user_version = ${SQLITE_SCHEMA_VERSION}`);
}

/** Whether a table has a column, as SQLite's own table information lists them. */
function hasColumn(db: Database.Database, table: string, column: string): boolean {
  return db.prepare('SELECT 1 FROM pragma_table_info(?) WHERE name = ?').get(table, column) !== undefined;
}
