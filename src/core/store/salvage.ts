import { existsSync } from 'node:fs';
import type Database from 'better-sqlite3';
import { type Note, validateNote } from '../../shared/model/notes.js';
import {
  isRemoteSourceId,
  LOCAL_SOURCE,
  SIGNAL_TYPES,
  type SignalType,
  type StoredSignal,
} from '../../shared/model/signals.js';
import { isPlainObject } from '../../shared/model/validation.js';
import { compareSignals, sourceFromColumn } from './contract.js';
import { type ReadOptions, withDatabase } from './health.js';
import { outlivesRecovery } from './kvKeys.js';
import { type NoteRow, toNote } from './sqliteRows.js';

/** Rowids in a row without a row after which the end of a table is taken for reached. */
const SALVAGE_MISS_RUN = 1_000;

/** The highest rowid that is tried, for when not even the highest one can be read. */
const SALVAGE_HARD_CAP = 5_000_000;

export interface Salvage {
  /** By begin and id, no id twice. */
  readonly rows: readonly StoredSignal[];
  readonly notes: readonly Note[];
  /** The key-value entries that outlive a recovery. */
  readonly values: ReadonlyMap<string, unknown>;
  /** Reads of signals that failed. */
  readonly readErrors: number;
}

type RawRow = Readonly<Record<string, unknown>>;

/** Reads what can still be read from a database that ordinary queries can no longer walk. Never throws. */
export function salvageRows(dbPath: string, options: ReadOptions = {}): Salvage {
  const nothing = { rows: [], notes: [], values: new Map(), readErrors: 0 };
  if (!existsSync(dbPath)) return nothing;
  try {
    return withDatabase(dbPath, options, (db) => {
      // SQLite opens a file only when it is first read. If it cannot, the next connection may.
      db.prepare('SELECT COUNT(*) FROM sqlite_master').get();
      return { ...salvageSignals(db), notes: salvageNotes(db), values: salvageValues(db) };
    });
  } catch {
    return { ...nothing, readErrors: 1 };
  }
}

function salvageSignals(db: Database.Database): Pick<Salvage, 'rows' | 'readErrors'> {
  const found = new Map<string, StoredSignal>();
  let readErrors = 0;
  const onError = () => {
    readErrors += 1;
  };
  const keep = (row: RawRow) => {
    const signal = toSalvagedSignal(row);
    const known = signal && found.get(signal.id);
    // Two rows with one id mean that the file disagrees with itself: the one that goes on longer is more complete.
    if (signal && (!known || endOf(signal) > endOf(known))) found.set(signal.id, signal);
  };
  // The first pass reaches rows that the indexes lost, the second one rows behind a broken page of the table.
  readByRowid(db, 'signals', keep, onError);
  for (const type of SIGNAL_TYPES) readAll(db, 'SELECT * FROM signals WHERE type = ?', [type], keep, onError);
  return { rows: [...found.values()].sort(compareSignals), readErrors };
}

function salvageNotes(db: Database.Database): readonly Note[] {
  const found = new Map<string, Note>();
  const keep = (row: RawRow) => {
    // Older databases have no mark for notes without an end.
    const note = validateNote(toNote({ no_end: 0, ...row } as unknown as NoteRow));
    if (note.ok && !found.has(note.value.id)) found.set(note.value.id, note.value);
  };
  readByRowid(db, 'notes', keep);
  readAll(db, 'SELECT * FROM notes ORDER BY time_ms', [], keep);
  return [...found.values()];
}

function salvageValues(db: Database.Database): ReadonlyMap<string, unknown> {
  const found = new Map<string, unknown>();
  const keep = ({ key, value }: RawRow) => {
    if (typeof key !== 'string' || found.has(key) || !outlivesRecovery(key)) return;
    const parsed = parseJson(value);
    if (parsed !== undefined) found.set(key, parsed);
  };
  readByRowid(db, 'kv', keep);
  readAll(db, 'SELECT * FROM kv ORDER BY key', [], keep);
  return found;
}

/** Reads a table row by row without its indexes; a read that fails costs one row. */
function readByRowid(
  db: Database.Database,
  table: 'signals' | 'notes' | 'kv',
  onRow: (row: RawRow) => void,
  onError: () => void = () => {},
): void {
  let statement: Database.Statement<[number], RawRow>;
  try {
    statement = db.prepare(`SELECT * FROM ${table} NOT INDEXED WHERE rowid = ?`);
  } catch {
    onError();
    return;
  }
  const highest = highestRowid(db, table);
  const last = highest > 0 ? Math.min(highest + SALVAGE_MISS_RUN, SALVAGE_HARD_CAP) : SALVAGE_HARD_CAP;
  let lastHit = 0;
  for (let rowid = 1; rowid <= last; rowid++) {
    if (rowid > highest && rowid - lastHit > SALVAGE_MISS_RUN) break;
    try {
      const row = statement.get(rowid);
      if (!row) continue;
      lastHit = rowid;
      onRow(row);
    } catch {
      onError();
    }
  }
}

/** 0 when it cannot be read. */
function highestRowid(db: Database.Database, table: string): number {
  try {
    return Number(db.prepare(`SELECT MAX(rowid) FROM ${table} NOT INDEXED`).pluck().get()) || 0;
  } catch {
    return 0;
  }
}

/** Reads an answer up to its end or its first error. */
function readAll(
  db: Database.Database,
  sql: string,
  values: readonly unknown[],
  onRow: (row: RawRow) => void,
  onError: () => void = () => {},
): void {
  try {
    for (const row of db.prepare<unknown[], RawRow>(sql).iterate(...values)) onRow(row);
  } catch {
    onError();
  }
}

/** The row as a signal, or null when it is none. */
function toSalvagedSignal({ id, type, begin_ms, end_ms, data: text, source }: RawRow): StoredSignal | null {
  if (typeof id !== 'string' || id === '' || !isSignalType(type)) return null;
  if (!isWholeNumber(begin_ms) || (end_ms !== null && !isWholeNumber(end_ms))) return null;
  const data = parseJson(text ?? '{}');
  if (!isPlainObject(data)) return null;
  const isLocal = source === undefined || source === null || source === LOCAL_SOURCE;
  if (!isLocal && !isRemoteSourceId(source)) return null;
  const remote = isLocal ? undefined : sourceFromColumn(source);
  return {
    id,
    type,
    beginMs: begin_ms,
    endMs: end_ms,
    // An interval that was open when the file broke ended for none of the known reasons.
    data: data['endReason'] === null ? { ...data, endReason: 'unclean' } : data,
    ...(remote !== undefined && { source: remote }),
  };
}

function endOf(signal: StoredSignal): number {
  return signal.endMs ?? signal.beginMs;
}

function isSignalType(value: unknown): value is SignalType {
  return SIGNAL_TYPES.some((type) => type === value);
}

function isWholeNumber(value: unknown): value is number {
  return Number.isInteger(value);
}

function parseJson(text: unknown): unknown {
  try {
    return typeof text === 'string' ? JSON.parse(text) : undefined;
  } catch {
    return undefined;
  }
}
