import { MAX_NOTE_SPAN_MS, type Note, validateNote } from '../../shared/model/notes.js';
import {
  isRemoteSourceId,
  LOCAL_SOURCE,
  type SignalData,
  type SignalType,
  type StoredSignal,
  sourceIdOf,
} from '../../shared/model/signals.js';
import type { KvKey } from './kvKeys.js';

export interface SignalQuery {
  readonly fromMs: number;
  /** Exclusive. */
  readonly toMs: number;
  /** Absent for every type; an empty list selects nothing. */
  readonly types?: readonly SignalType[] | undefined;
  /** Absent for every source; `local` for this machine. */
  readonly source?: string | undefined;
  readonly limit?: number | undefined;
}

/** Where a written or deleted row stands, or stood. */
export interface ChangedRow {
  readonly type: SignalType;
  readonly beginMs: number;
}

/** What a committed write changed: single rows, everything, or everything before a moment. */
export type SignalChange =
  | { readonly kind: 'rows'; readonly rows: readonly ChangedRow[] }
  | { readonly kind: 'all' }
  | { readonly kind: 'before'; readonly cutoffMs: number };

export type SignalChangeListener = (change: SignalChange) => void;

/**
 * The recorded signals and a small area of JSON values under text keys.
 *
 * Every operation is synchronous: it has taken full effect, or failed without any, when it returns. Rows and values
 * are copied on the way in and out. An absent `source` selects every source, unless an operation says otherwise.
 */
export interface SignalStore {
  /** Inserts the row or replaces the one with the same id. */
  upsert(signal: StoredSignal): void;
  /** All or nothing: one invalid signal writes none. */
  upsertMany(signals: readonly StoredSignal[]): void;
  get(id: string): StoredSignal | null;
  /** The rows that overlap the range, by begin and then id. */
  queryRange(query: SignalQuery): StoredSignal[];
  /** The row with the latest begin. Without a source: of this machine. */
  latestOfType(type: SignalType, source?: string): StoredSignal | null;
  /** Deletes points that began and ranges that ended before the cutoff; answers how many. */
  pruneBefore(cutoffMs: number, source?: string): number;
  /** Deletes the rows that `queryRange` selects; answers how many. */
  deleteRange(fromMs: number, toMs: number, types?: readonly SignalType[], source?: string): number;
  deleteAll(source?: string): number;
  /** Skips ids that are not stored, or are stored under another source. */
  deleteIds(ids: readonly string[], source?: string): number;
  count(source?: string): number;
  /** Types without rows are absent. */
  countsByType(source?: string): Map<SignalType, number>;
  countsByTypeInRange(fromMs: number, toMs: number, source?: string): Map<SignalType, number>;

  /** Moves with every write that may have changed what the store holds, notes and values included. Never stored. */
  readonly generation: number;

  /** Undefined for a key that is not stored. */
  kvGet(key: string): unknown;
  kvSet(key: KvKey, value: unknown): void;
  kvDelete(key: string): void;
  /** The keys with the prefix, in code unit order. No character of it is a wildcard. */
  kvKeys(prefix?: string): KvKey[];

  /**
   * Runs several writes as one: all of them hold, with one change report after the commit, or none when `run` throws.
   * `run` must not be asynchronous. A transaction inside another one joins it.
   */
  transaction<T>(run: () => T): T;

  /** Reports every committed change of rows; answers the function that ends this registration. */
  onSignalsChanged(listener: SignalChangeListener): () => void;
  close(): void;
}

/** The part of a store that a collector of passing moments needs. */
export type RowStore = Pick<SignalStore, 'latestOfType' | 'upsert'>;

/** What a collector needs that goes on with stored rows, and replaces several of them by one. */
export interface BatchStore extends Pick<SignalStore, 'queryRange' | 'upsertMany'> {
  deleteIds(ids: readonly string[], source?: string): void;
  transaction(write: () => void): void;
}

/** A field that is present replaces the stored one, null included. */
export interface NotePatch {
  readonly text?: string;
  readonly time?: number;
  readonly endMs?: number | null;
  readonly noEnd?: boolean;
  readonly workspace?: string | null;
}

/** Why a note cannot be ended by the new one. */
export type CloseRefusal =
  | 'close_needs_point'
  | 'close_unknown'
  | 'close_already_ended'
  | 'close_no_end'
  | 'close_not_before'
  | 'close_too_long';

export type SaveNoteResult = { readonly ok: true } | { readonly ok: false; readonly reason: CloseRefusal };

/** The user's notes. They are selected by their `time` alone, not by the span they cover. */
export interface NoteStore {
  /** Stores a new note; with `closeId` that note ends where the new one begins, both or neither. */
  saveNote(note: Note, closeId?: string): SaveNoteResult;
  getNote(id: string): Note | null;
  /** Answers the changed note, or null when there is none with the id. */
  updateNote(id: string, patch: NotePatch, updatedMs: number): Note | null;
  deleteNote(id: string): boolean;
  /** Answers how many went. */
  deleteNotesBetween(fromMs: number, toMs: number): number;
  /** By time and then id. */
  notesBetween(fromMs: number, toMs: number): Note[];
}

// The rules that every store shares, so that no two of them can decide one differently.

/** Throws unless a store can keep the value as a signal. It demands no more: the type may be one we do not know. */
export function assertValidSignal(value: unknown): asserts value is StoredSignal {
  if (typeof value !== 'object' || value === null) throw new TypeError('signal must be an object');
  const { id, type, beginMs, endMs, source } = value as Partial<Record<keyof StoredSignal, unknown>>;
  if (typeof id !== 'string' || id === '') throw new TypeError('signal.id must be a non-empty string');
  if (typeof type !== 'string' || type === '') {
    throw new TypeError(`signal.type must be a non-empty string (id ${id})`);
  }
  // The database would keep a fraction without complaint.
  if (!Number.isInteger(beginMs)) {
    throw new TypeError(`signal.beginMs must be an integer number of milliseconds (id ${id})`);
  }
  if (endMs !== null && !Number.isInteger(endMs)) {
    throw new TypeError(`signal.endMs must be null or an integer number of milliseconds (id ${id})`);
  }
  if (source !== undefined && source !== LOCAL_SOURCE && !isRemoteSourceId(source)) {
    throw new TypeError(`signal.source must be absent, 'local' or a host id slug (id ${id})`);
  }
}

/** The source as a store keeps it. */
export function sourceToColumn(source: string | null | undefined): string {
  return source || LOCAL_SOURCE;
}

/** The source as a row carries it: none for this machine. */
export function sourceFromColumn(column: string | null | undefined): string | undefined {
  return column && column !== LOCAL_SOURCE ? column : undefined;
}

export function matchesSource(signal: Pick<StoredSignal, 'source'>, source: string | undefined): boolean {
  return source === undefined || sourceIdOf(signal) === source;
}

/** Whether a row belongs to the range, end exclusive. Holds literally for an inverted range and an inverted row. */
export function overlapsRange(signal: Pick<StoredSignal, 'beginMs' | 'endMs'>, fromMs: number, toMs: number): boolean {
  return signal.beginMs < toMs && (signal.endMs === null ? signal.beginMs >= fromMs : signal.endMs > fromMs);
}

export function compareSignals(a: StoredSignal, b: StoredSignal): number {
  return a.beginMs - b.beginMs || compareText(a.id, b.id);
}

/** How many rows an answer may hold; null for all of them. */
export function normalizeLimit(limit: number | null | undefined): number | null {
  return typeof limit === 'number' && Number.isFinite(limit) ? Math.max(0, Math.floor(limit)) : null;
}

/** Copies through the JSON text, which is what a database would hand back. */
function cloneSignalData(data: unknown): SignalData {
  return parseSignalData(signalDataText(data));
}

export function signalDataText(data: unknown): string {
  return JSON.stringify(data) ?? '{}';
}

export function parseSignalData(text: string): SignalData {
  return JSON.parse(text) ?? {};
}

export function cloneSignal(signal: StoredSignal): StoredSignal {
  const source = sourceFromColumn(signal.source);
  return {
    id: signal.id,
    type: signal.type,
    beginMs: signal.beginMs,
    endMs: signal.endMs,
    data: cloneSignalData(signal.data),
    ...(source !== undefined && { source }),
  };
}

/** The rows that an upsert touches: the written one, after the one it replaced if that stood elsewhere. */
export function upsertedRows(signal: ChangedRow, previous: ChangedRow | null | undefined): ChangedRow[] {
  const written = { type: signal.type, beginMs: signal.beginMs };
  const moved = previous && (previous.type !== signal.type || previous.beginMs !== signal.beginMs);
  return moved ? [{ type: previous.type, beginMs: previous.beginMs }, written] : [written];
}

/** The change listeners of one store. Called in the order in which they came; one that throws is ignored. */
export class SignalChangeListeners {
  #registrations: readonly { readonly listener: SignalChangeListener }[] = [];
  /** The changes of the running transaction. */
  #held: SignalChange[] | null = null;

  /** Whether anybody listens. Without listeners a store spares itself the reads that an exact report needs. */
  get active(): boolean {
    return this.#registrations.length > 0;
  }

  add(listener: SignalChangeListener): () => void {
    const registration = { listener };
    this.#registrations = [...this.#registrations, registration];
    return () => {
      this.#registrations = this.#registrations.filter((each) => each !== registration);
    };
  }

  rows(rows: readonly ChangedRow[]): void {
    if (rows.length > 0) this.emit({ kind: 'rows', rows });
  }

  emit(change: SignalChange): void {
    if (this.#held) {
      this.#held.push(change);
      return;
    }
    for (const { listener } of this.#registrations) {
      try {
        listener(change);
      } catch {
        // The write is committed and stays, whatever a cache makes of it.
      }
    }
  }

  /** Holds back what `work` reports and sends it as one change afterwards; nothing when `work` throws. */
  joined<T>(work: () => T): T {
    const outer = this.#held;
    const held: SignalChange[] = [];
    this.#held = held;
    let result: T;
    try {
      result = work();
    } finally {
      this.#held = outer;
    }
    const change = joinChanges(held);
    if (change) this.emit(change);
    return result;
  }
}

/** One change for several. Kinds that do not add up become `all`, which costs a cache more but never misses a row. */
function joinChanges(changes: readonly SignalChange[]): SignalChange | undefined {
  if (changes.length < 2) return changes[0];
  const rows = changes.map((change) => (change.kind === 'rows' ? change.rows : null));
  return rows.includes(null) ? { kind: 'all' } : { kind: 'rows', rows: rows.flatMap((each) => each ?? []) };
}

export function assertValidNote(note: unknown): asserts note is Note {
  const result = validateNote(note);
  if (!result.ok) throw new TypeError(`invalid note (${result.error.field}): ${result.error.message}`);
}

/** Why `note` cannot end the stored note, or null when it can. */
export function closeRefusal(note: Note, toClose: Note | null): CloseRefusal | null {
  if (note.endMs !== null) return 'close_needs_point';
  if (!toClose) return 'close_unknown';
  if (toClose.endMs !== null) return 'close_already_ended';
  if (toClose.noEnd) return 'close_no_end';
  if (toClose.time >= note.time) return 'close_not_before';
  return note.time - toClose.time > MAX_NOTE_SPAN_MS ? 'close_too_long' : null;
}

/** The stored note as the new one ends it. */
export function closeNoteAt(toClose: Note, note: Note): Note {
  return { ...toClose, endMs: note.time, updatedMs: note.updatedMs };
}

export function applyNotePatch(note: Note, patch: NotePatch, updatedMs: number): Note {
  const { text = note.text, time = note.time, endMs = note.endMs, workspace = note.workspace } = patch;
  // A note that gets an end is no longer one "without an end", unless the patch insists and fails for it.
  const noEnd = patch.noEnd ?? (endMs === null && note.noEnd);
  return { ...note, time, endMs, noEnd, text, workspace, updatedMs };
}

export function compareNotes(a: Note, b: Note): number {
  return a.time - b.time || compareText(a.id, b.id);
}

export function cloneNote(note: Note): Note {
  const { id, time, endMs, noEnd, text, workspace, createdMs, updatedMs } = note;
  return { id, time, endMs, noEnd, text, workspace, createdMs, updatedMs };
}

/** By UTF-16 code unit, unlike a collator. */
function compareText(a: string, b: string): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
