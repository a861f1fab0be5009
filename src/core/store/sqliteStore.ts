import { open } from 'node:fs/promises';
import { setImmediate } from 'node:timers/promises';
import type Database from 'better-sqlite3';
import type { Note } from '../../shared/model/notes.js';
import { LOCAL_SOURCE, type SignalType, type StoredSignal } from '../../shared/model/signals.js';
import {
  applyNotePatch,
  assertValidNote,
  assertValidSignal,
  type ChangedRow,
  closeNoteAt,
  closeRefusal,
  type NotePatch,
  type NoteStore,
  normalizeLimit,
  type SaveNoteResult,
  type SignalChangeListener,
  SignalChangeListeners,
  type SignalQuery,
  type SignalStore,
  signalDataText,
  sourceToColumn,
  upsertedRows,
} from './contract.js';
import type { KvKey } from './kvKeys.js';
import { IS_INVERTED_SIGNAL, IS_LONG_SIGNAL, LONG_SIGNAL_MS, openDatabase, schemaVersionOf } from './sqliteFile.js';
import {
  NOTE_COLUMNS,
  type NoteRow,
  noteValues,
  SIGNAL_COLUMNS,
  type SignalRow,
  toNote,
  toSignal,
} from './sqliteRows.js';

/** Rows that the retention deletes at once. Zeroing freed pages is slow, so one large deletion would stall everything. */
const PRUNE_BATCH_ROWS = 2_000;

/** Ids per statement, well below SQLite's limit on bound parameters. */
const DELETE_IDS_CHUNK = 500;

/** Pages that a backup copies before it lets others run. */
const BACKUP_STEP_PAGES = 100;

interface Selection {
  readonly sql: string;
  readonly values: readonly unknown[];
}

export interface PruneOptions {
  readonly batchRows?: number;
  /** Waited for between two batches; by default one turn of the event loop. */
  readonly pause?: () => Promise<unknown>;
  readonly source?: string;
}

/** The store in one SQLite file; `:memory:` gives one that lives as long as the object. */
export class SqliteStore implements SignalStore, NoteStore {
  readonly path: string;
  readonly journalMode: string;
  readonly #db: Database.Database;
  readonly #statements = new Map<string, Database.Statement<unknown[], unknown>>();
  readonly #listeners = new SignalChangeListeners();
  #closed = false;
  #writeCount = 0;
  #generation = 0;

  private constructor(path: string, db: Database.Database) {
    this.path = path;
    this.#db = db;
    this.journalMode = String(db.pragma('journal_mode', { simple: true }) ?? 'unknown');
  }

  /** Throws SQLite's error for a file it cannot use, and for a schema newer than this program. */
  static open(dbPath: string): SqliteStore {
    return new SqliteStore(dbPath, openDatabase(dbPath));
  }

  /** Signals written through this object. An interval that grows counts again each time: a measure of activity. */
  get writeCount(): number {
    return this.#writeCount;
  }

  get generation(): number {
    return this.#generation;
  }

  /** The settings of this connection, read live. */
  get durability(): { readonly synchronous: number; readonly walAutocheckpointPages: number } {
    return {
      synchronous: Number(this.#db.pragma('synchronous', { simple: true }) ?? -1),
      walAutocheckpointPages: Number(this.#db.pragma('wal_autocheckpoint', { simple: true }) ?? -1),
    };
  }

  get schemaVersion(): number {
    return schemaVersionOf(this.#db);
  }

  upsert(signal: StoredSignal): void {
    assertValidSignal(signal);
    const changed = this.#write(signal);
    this.#writeCount += 1;
    this.#generation += 1;
    this.#listeners.rows(changed);
  }

  upsertMany(signals: readonly StoredSignal[]): void {
    if (signals.length === 0) return;
    for (const signal of signals) assertValidSignal(signal);
    const changed = this.#atomically(() => signals.flatMap((signal) => this.#write(signal)));
    this.#writeCount += signals.length;
    this.#generation += 1;
    this.#listeners.rows(changed);
  }

  get(id: string): StoredSignal | null {
    return this.#readSignals(`SELECT ${SIGNAL_COLUMNS} FROM signals WHERE id = ?`, id)[0] ?? null;
  }

  queryRange(query: SignalQuery): StoredSignal[] {
    const limit = normalizeLimit(query.limit);
    if (limit === 0 || query.types?.length === 0) return [];
    const { sql, values } = selectRange(SIGNAL_COLUMNS, query);
    const ordered = `${sql} ORDER BY begin_ms, id`;
    return limit === null
      ? this.#readSignals(ordered, ...values)
      : this.#readSignals(`${ordered} LIMIT ?`, ...values, limit);
  }

  latestOfType(type: SignalType, source: string = LOCAL_SOURCE): StoredSignal | null {
    const sql = `SELECT ${SIGNAL_COLUMNS} FROM signals WHERE type = ? AND source = ?
      ORDER BY begin_ms DESC, id DESC LIMIT 1`;
    return this.#readSignals(sql, type, source)[0] ?? null;
  }

  pruneBefore(cutoffMs: number, source?: string): number {
    const parts = selectExpired(cutoffMs, source);
    const selected = parts.map((part) => part.sql).join(' UNION ALL ');
    return this.#prune(cutoffMs, { sql: selected, values: parts.flatMap((part) => part.values) });
  }

  /** `pruneBefore` in batches with a pause between them, in which everything else goes on. */
  async pruneBeforeInBatches(cutoffMs: number, options: PruneOptions = {}): Promise<number> {
    const { batchRows = PRUNE_BATCH_ROWS, pause = setImmediate, source } = options;
    const limit = Math.max(1, Math.floor(batchRows));
    let total = 0;
    for (const { sql, values } of selectExpired(cutoffMs, source)) {
      for (;;) {
        const deleted = this.#prune(cutoffMs, { sql: `${sql} LIMIT ?`, values: [...values, limit] });
        total += deleted;
        if (deleted < limit) break;
        await pause();
      }
    }
    return total;
  }

  deleteRange(fromMs: number, toMs: number, types?: readonly SignalType[], source?: string): number {
    if (types?.length === 0) return 0;
    const { sql, values } = selectRange('rowid', { fromMs, toMs, types, source });
    return this.#delete({ sql: `rowid IN (${sql})`, values });
  }

  deleteAll(source?: string): number {
    const filter = sourceFilter(source);
    const deleted = this.#run(`DELETE FROM signals WHERE TRUE${filter.sql}`, ...filter.values);
    if (deleted > 0) {
      this.#generation += 1;
      this.#listeners.emit({ kind: 'all' });
    }
    return deleted;
  }

  deleteIds(ids: readonly string[], source?: string): number {
    const filter = sourceFilter(source);
    let deleted = 0;
    for (let at = 0; at < ids.length; at += DELETE_IDS_CHUNK) {
      const chunk = ids.slice(at, at + DELETE_IDS_CHUNK);
      const sql = `id IN (${placeholders(chunk)})${filter.sql}`;
      deleted += this.#delete({ sql, values: [...chunk, ...filter.values] });
    }
    return deleted;
  }

  count(source?: string): number {
    const filter = sourceFilter(source);
    const sql = `SELECT COUNT(*) AS rows FROM signals WHERE TRUE${filter.sql}`;
    return this.#statement<{ rows: number }>(sql).get(...filter.values)?.rows ?? 0;
  }

  countsByType(source?: string): Map<SignalType, number> {
    const filter = sourceFilter(source);
    return this.#countTypes({ sql: `SELECT type FROM signals WHERE TRUE${filter.sql}`, values: filter.values });
  }

  countsByTypeInRange(fromMs: number, toMs: number, source?: string): Map<SignalType, number> {
    return this.#countTypes(selectRange('type', { fromMs, toMs, source }));
  }

  kvGet(key: string): unknown {
    const row = this.#statement<{ value: string }>('SELECT value FROM kv WHERE key = ?').get(key);
    return row && JSON.parse(row.value);
  }

  kvSet(key: string, value: unknown): void {
    this.#run(
      'INSERT INTO kv (key, value) VALUES (?, ?) ON CONFLICT (key) DO UPDATE SET value = excluded.value',
      key,
      JSON.stringify(value) ?? 'null',
    );
    this.#generation += 1;
  }

  kvDelete(key: string): void {
    if (this.#run('DELETE FROM kv WHERE key = ?', key) > 0) this.#generation += 1;
  }

  kvKeys(prefix = ''): KvKey[] {
    const keys: KvKey[] = [];
    // Keys with one prefix stand side by side in the index, from the prefix itself on.
    const sql = 'SELECT key FROM kv WHERE key >= ? ORDER BY key';
    for (const { key } of this.#statement<{ key: KvKey }>(sql).iterate(prefix)) {
      if (!key.startsWith(prefix)) break;
      keys.push(key);
    }
    // SQLite orders by UTF-8 bytes, the contract by UTF-16 code units.
    return keys.sort();
  }

  saveNote(note: Note, closeId?: string): SaveNoteResult {
    assertValidNote(note);
    const result = this.#atomically((): SaveNoteResult => {
      if (closeId !== undefined) {
        const toClose = this.getNote(closeId);
        const reason = closeRefusal(note, toClose);
        if (reason) return { ok: false, reason };
        if (toClose) this.#rewriteNote(closeNoteAt(toClose, note));
      }
      this.#run(`INSERT INTO notes (${NOTE_COLUMNS}) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`, note.id, ...noteValues(note));
      return { ok: true };
    });
    if (result.ok) this.#generation += 1;
    return result;
  }

  getNote(id: string): Note | null {
    const row = this.#statement<NoteRow>(`SELECT ${NOTE_COLUMNS} FROM notes WHERE id = ?`).get(id);
    return row ? toNote(row) : null;
  }

  updateNote(id: string, patch: NotePatch, updatedMs: number): Note | null {
    const stored = this.getNote(id);
    if (!stored) return null;
    const note = applyNotePatch(stored, patch, updatedMs);
    this.#rewriteNote(note);
    this.#generation += 1;
    return note;
  }

  deleteNote(id: string): boolean {
    return this.#deleteNotes('id = ?', id) > 0;
  }

  deleteNotesBetween(fromMs: number, toMs: number): number {
    return this.#deleteNotes('time_ms >= ? AND time_ms < ?', fromMs, toMs);
  }

  notesBetween(fromMs: number, toMs: number): Note[] {
    const sql = `SELECT ${NOTE_COLUMNS} FROM notes WHERE time_ms >= ? AND time_ms < ? ORDER BY time_ms, id`;
    return this.#statement<NoteRow>(sql).all(fromMs, toMs).map(toNote);
  }

  transaction<T>(run: () => T): T {
    const writeCount = this.#writeCount;
    const generation = this.#generation;
    return this.#listeners.joined(() => {
      try {
        return this.#atomically(run);
      } catch (error) {
        this.#writeCount = writeCount;
        // Whoever read inside may have kept what is now undone: the number must not come again for other content.
        if (this.#generation !== generation) this.#generation += 1;
        throw error;
      }
    });
  }

  /** Empties the log into the main file. False when it is not empty now, or when there is no log. Never throws. */
  checkpoint(): boolean {
    return this.tryCheckpoint() === 'done';
  }

  /** `checkpoint` with the reason. `busy`: another connection reads or writes just now. */
  tryCheckpoint(): 'done' | 'busy' | 'failed' | 'noLog' {
    if (this.journalMode.toLowerCase() !== 'wal') return 'noLog';
    try {
      // SQLite tells of the other connection in the first column of its answer, not with an error.
      return this.#db.pragma('wal_checkpoint(TRUNCATE)', { simple: true }) === 0 ? 'done' : 'busy';
    } catch {
      return 'failed';
    }
  }

  /**
   * Writes the database anew, so that nothing deleted is left in an unused part of a page. Holds the thread for as long
   * as it takes to copy what is stored, and needs a checkpoint behind it.
   */
  vacuum(): void {
    this.#assertOpen();
    this.#db.exec('VACUUM');
  }

  /** Copies the whole database in small steps, between which the store goes on. Closing the store ends it in failure. */
  async backupTo(targetPath: string): Promise<void> {
    this.#assertOpen();
    // The last step waits until the whole copy is on the disk. When most of it is there already, that is short.
    let flushing = false;
    let flushed = false;
    const done = () => {
      flushed = true;
    };
    await this.#db.backup(targetPath, {
      progress: ({ remainingPages }) => {
        if (flushed || remainingPages > BACKUP_STEP_PAGES) return BACKUP_STEP_PAGES;
        if (!flushing) flushToDisk(targetPath).then(done, done);
        flushing = true;
        return 0;
      },
    });
  }

  onSignalsChanged(listener: SignalChangeListener): () => void {
    return this.#listeners.add(listener);
  }

  close(): void {
    if (this.#closed) return;
    this.checkpoint();
    this.#closed = true;
    this.#statements.clear();
    this.#db.close();
  }

  #assertOpen(): void {
    if (this.#closed) throw new Error('the store is closed');
  }

  #statement<Row>(sql: string): Database.Statement<unknown[], Row> {
    this.#assertOpen();
    let statement = this.#statements.get(sql);
    if (!statement) {
      statement = this.#db.prepare<unknown[], unknown>(sql);
      this.#statements.set(sql, statement);
    }
    return statement as Database.Statement<unknown[], Row>;
  }

  #readSignals(sql: string, ...values: readonly unknown[]): StoredSignal[] {
    return this.#statement<SignalRow>(sql)
      .raw()
      .all(...values)
      .map(toSignal);
  }

  /** Executes a statement and answers how many rows it changed. */
  #run(sql: string, ...values: readonly unknown[]): number {
    return this.#statement(sql).run(...values).changes;
  }

  /** All writes of `work` or none. Inside a running transaction it undoes only its own. */
  #atomically<T>(work: () => T): T {
    this.#assertOpen();
    return this.#db.transaction(work)();
  }

  /** Writes one row and answers what that changes, as far as anybody wants to know. */
  #write(signal: StoredSignal): ChangedRow[] {
    const previous = this.#listeners.active
      ? this.#statement<ChangedRow>('SELECT type, begin_ms AS beginMs FROM signals WHERE id = ?').get(signal.id)
      : undefined;
    this.#run(
      `INSERT INTO signals (${SIGNAL_COLUMNS}) VALUES (?, ?, ?, ?, ?, ?)
      ON CONFLICT (id) DO UPDATE SET type = excluded.type, begin_ms = excluded.begin_ms, end_ms = excluded.end_ms,
        data = excluded.data, source = excluded.source`,
      signal.id,
      signal.type,
      signal.beginMs,
      signal.endMs,
      signalDataText(signal.data),
      sourceToColumn(signal.source),
    );
    return this.#listeners.active ? upsertedRows(signal, previous) : [];
  }

  #delete({ sql, values }: Selection): number {
    const statement = `DELETE FROM signals WHERE ${sql}`;
    let rows: readonly ChangedRow[] = [];
    let deleted: number;
    if (this.#listeners.active) {
      rows = this.#statement<ChangedRow>(`${statement} RETURNING type, begin_ms AS beginMs`).all(...values);
      deleted = rows.length;
    } else {
      deleted = this.#run(statement, ...values);
    }
    if (deleted > 0) this.#generation += 1;
    this.#listeners.rows(rows);
    return deleted;
  }

  #prune(cutoffMs: number, { sql, values }: Selection): number {
    const deleted = this.#run(`DELETE FROM signals WHERE rowid IN (${sql})`, ...values);
    if (deleted > 0) {
      this.#generation += 1;
      this.#listeners.emit({ kind: 'before', cutoffMs });
    }
    return deleted;
  }

  #countTypes({ sql, values }: Selection): Map<SignalType, number> {
    const counts = this.#statement<{ type: SignalType; rows: number }>(
      `SELECT type, COUNT(*) AS rows FROM (${sql}) GROUP BY type`,
    ).all(...values);
    return new Map(counts.map(({ type, rows }) => [type, rows]));
  }

  #rewriteNote(note: Note): void {
    assertValidNote(note);
    this.#run(
      `UPDATE notes SET time_ms = ?, end_ms = ?, no_end = ?, text = ?, workspace = ?, created_ms = ?, updated_ms = ?
      WHERE id = ?`,
      ...noteValues(note),
      note.id,
    );
  }

  #deleteNotes(condition: string, ...values: readonly unknown[]): number {
    const deleted = this.#run(`DELETE FROM notes WHERE ${condition}`, ...values);
    if (deleted > 0) this.#generation += 1;
    return deleted;
  }
}

/**
 * The rows that overlap a range, in two parts that both start at an index. One plain condition would have no lower
 * bound for the begin of an interval and walk every row since the oldest.
 */
function selectRange(columns: string, query: SignalQuery): Selection {
  const { fromMs, toMs, types, source } = query;
  const earliestMs = fromMs - LONG_SIGNAL_MS;
  const ofSource = sourceFilter(source);
  const ofTypes = (column: string) => (types ? ` AND ${column} IN (${placeholders(types)})` : '');
  const filterValues = [...(types ?? []), ...ofSource.values];
  // The unary plus keeps the planner, which has no statistics, from preferring an index over far more rows.
  const sql = `
    SELECT ${columns} FROM signals
    WHERE begin_ms >= ? AND begin_ms < ? AND (end_ms > ? OR (end_ms IS NULL AND begin_ms >= ?))
      ${ofTypes('type')}${ofSource.sql}
    UNION ALL
    SELECT ${columns} FROM signals
    WHERE ${IS_LONG_SIGNAL} AND end_ms > ? AND +begin_ms < ?${ofTypes('+type')}${ofSource.sql}`;
  const recent = [earliestMs, toMs, fromMs, fromMs, ...filterValues];
  // The smaller bound only matters for an inverted range.
  const long = [fromMs, Math.min(earliestMs, toMs), ...filterValues];
  return { sql, values: [...recent, ...long] };
}

/** What the retention deletes, in two parts that both start at an index: expired rows, and those ending before they begin. */
function selectExpired(cutoffMs: number, source: string | undefined): readonly Selection[] {
  const ofSource = sourceFilter(source);
  return [
    {
      sql: `SELECT rowid FROM signals WHERE begin_ms < ? AND (end_ms IS NULL OR end_ms < ?)${ofSource.sql}`,
      values: [cutoffMs, cutoffMs, ...ofSource.values],
    },
    {
      sql: `SELECT rowid FROM signals WHERE ${IS_INVERTED_SIGNAL} AND end_ms < ?${ofSource.sql}`,
      values: [cutoffMs, ...ofSource.values],
    },
  ];
}

async function flushToDisk(filePath: string): Promise<void> {
  const file = await open(filePath, 'r+');
  try {
    await file.sync();
  } finally {
    await file.close();
  }
}

function sourceFilter(source: string | undefined): Selection {
  return source === undefined ? { sql: '', values: [] } : { sql: ' AND source = ?', values: [source] };
}

function placeholders(values: readonly unknown[]): string {
  return values.map(() => '?').join(', ');
}
