import { existsSync } from 'node:fs';
import Database from 'better-sqlite3';

const QUICK_CHECK_LIMIT = 20;
const INTEGRITY_CHECK_LIMIT = 10;

export type DatabaseHealth =
  | { readonly ok: true }
  | {
      readonly ok: false;
      /** Never empty. */
      readonly problems: readonly string[];
      /**
       * Whether the content of the file is at fault. A lock, a missing right or a full disk says nothing about it:
       * such a file must stay where it is.
       */
      readonly damaged: boolean;
    };

export interface ReadOptions {
  /** Permits a second attempt that may write: after a crash only that one can replay the log. On by default. */
  readonly allowWrite?: boolean;
}

/** A verdict on a database file. Never throws: what goes wrong is part of the verdict. A missing file is healthy. */
export function checkDatabase(dbPath: string, options: ReadOptions = {}): DatabaseHealth {
  if (!existsSync(dbPath)) return { ok: true };
  try {
    const problems = withDatabase(dbPath, options, findProblems);
    return problems.length === 0 ? { ok: true } : { ok: false, problems, damaged: true };
  } catch (error) {
    return { ok: false, problems: [String(error)], damaged: tellsOfDamage(error) };
  }
}

/**
 * Answers what `use` makes of the open database. Where it throws on a read-only connection, a writable one gets the
 * next try, if permitted; the last error is thrown.
 */
export function withDatabase<T>(
  dbPath: string,
  { allowWrite = true }: ReadOptions,
  use: (db: Database.Database) => T,
): T {
  try {
    return useOnce(dbPath, true, use);
  } catch (error) {
    if (!allowWrite) throw error;
    return useOnce(dbPath, false, use);
  }
}

function useOnce<T>(dbPath: string, readonly: boolean, use: (db: Database.Database) => T): T {
  const db = new Database(dbPath, { readonly, fileMustExist: true, timeout: 0 });
  try {
    return use(db);
  } finally {
    try {
      db.close();
    } catch {
      // A damaged file can fail to close. What was read from it still counts.
    }
  }
}

function findProblems(db: Database.Database): readonly string[] {
  const problems = [...checkLines(db, `quick_check(${QUICK_CHECK_LIMIT})`), ...compareCounts(db)];
  if (problems.length === 0) return problems;
  try {
    return [...problems, ...checkLines(db, `integrity_check(${INTEGRITY_CHECK_LIMIT})`)];
  } catch (error) {
    return [...problems, `integrity_check failed: ${error}`];
  }
}

function checkLines(db: Database.Database, pragma: string): readonly string[] {
  const lines = db.prepare(`PRAGMA ${pragma}`).pluck().all().map(String);
  return lines.filter((line) => line !== '' && line.toLowerCase() !== 'ok');
}

/** Finds rows that an index lost, which the quick check does not look for. */
function compareCounts(db: Database.Database): readonly string[] {
  const count = (sql: string) => Number(db.prepare(`SELECT ${sql}`).pluck().get());
  // One read transaction: rows written between the counts would look like damage.
  const { scanned, indexed, distinctIds } = db.transaction(() => ({
    scanned: count('COUNT(*) FROM signals NOT INDEXED'),
    indexed: count('COUNT(*) FROM signals'),
    distinctIds: count('COUNT(DISTINCT id) FROM signals'),
  }))();
  const problems: string[] = [];
  if (indexed !== scanned) {
    problems.push(`index disagrees with the table: ${indexed} row(s) through the index, ${scanned} in the table`);
  }
  if (distinctIds !== scanned) {
    problems.push(
      `primary key index disagrees with the table: ${distinctIds} distinct id(s) through the index, ` +
        `${scanned} row(s) in the table`,
    );
  }
  return problems;
}

/** `SQLITE_ERROR` is a missing table here: the statements of the check are always the same. */
function tellsOfDamage(error: unknown): boolean {
  return error instanceof Database.SqliteError && /^SQLITE_(CORRUPT|NOTADB|ERROR)/.test(error.code);
}
