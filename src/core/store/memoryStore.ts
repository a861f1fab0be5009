import type { Note } from '../../shared/model/notes.js';
import { LOCAL_SOURCE, type SignalType, type StoredSignal } from '../../shared/model/signals.js';
import {
  applyNotePatch,
  assertValidNote,
  assertValidSignal,
  type ChangedRow,
  cloneNote,
  cloneSignal,
  closeNoteAt,
  closeRefusal,
  compareNotes,
  compareSignals,
  matchesSource,
  type NotePatch,
  type NoteStore,
  normalizeLimit,
  overlapsRange,
  type SaveNoteResult,
  type SignalChange,
  type SignalChangeListener,
  SignalChangeListeners,
  type SignalQuery,
  type SignalStore,
  upsertedRows,
} from './contract.js';
import type { KvKey } from './kvKeys.js';

/** The store contract without a database. The tracker records into SQLite; this shows that the contract stands alone. */
export class MemoryStore implements SignalStore, NoteStore {
  #signals = new Map<string, StoredSignal>();
  /** JSON texts. */
  #values = new Map<string, string>();
  #notes = new Map<string, Note>();
  #generation = 0;
  readonly #listeners = new SignalChangeListeners();

  get generation(): number {
    return this.#generation;
  }

  upsert(signal: StoredSignal): void {
    this.upsertMany([signal]);
  }

  upsertMany(signals: readonly StoredSignal[]): void {
    if (signals.length === 0) return;
    for (const signal of signals) assertValidSignal(signal);
    const changed: ChangedRow[] = [];
    for (const row of signals.map(cloneSignal)) {
      changed.push(...upsertedRows(row, this.#signals.get(row.id)));
      this.#signals.set(row.id, row);
    }
    this.#generation += 1;
    this.#listeners.rows(changed);
  }

  get(id: string): StoredSignal | null {
    const signal = this.#signals.get(id);
    return signal ? cloneSignal(signal) : null;
  }

  queryRange({ fromMs, toMs, types, source, limit }: SignalQuery): StoredSignal[] {
    return [...this.#signals.values()]
      .filter((signal) => isSelected(signal, { fromMs, toMs, types, source }))
      .sort(compareSignals)
      .slice(0, normalizeLimit(limit) ?? undefined)
      .map(cloneSignal);
  }

  latestOfType(type: SignalType, source: string = LOCAL_SOURCE): StoredSignal | null {
    const latest = [...this.#signals.values()]
      .filter((signal) => signal.type === type && matchesSource(signal, source))
      .sort(compareSignals)
      .at(-1);
    return latest ? cloneSignal(latest) : null;
  }

  pruneBefore(cutoffMs: number, source?: string): number {
    return this.#delete(
      (signal) => (signal.endMs ?? signal.beginMs) < cutoffMs && matchesSource(signal, source),
      () => ({ kind: 'before', cutoffMs }),
    );
  }

  deleteRange(fromMs: number, toMs: number, types?: readonly SignalType[], source?: string): number {
    return this.#delete((signal) => isSelected(signal, { fromMs, toMs, types, source }));
  }

  deleteAll(source?: string): number {
    return this.#delete(
      (signal) => matchesSource(signal, source),
      () => ({ kind: 'all' }),
    );
  }

  deleteIds(ids: readonly string[], source?: string): number {
    const wanted = new Set(ids);
    return this.#delete((signal) => wanted.has(signal.id) && matchesSource(signal, source));
  }

  count(source?: string): number {
    return [...this.#signals.values()].filter((signal) => matchesSource(signal, source)).length;
  }

  countsByType(source?: string): Map<SignalType, number> {
    return this.#countTypes((signal) => matchesSource(signal, source));
  }

  countsByTypeInRange(fromMs: number, toMs: number, source?: string): Map<SignalType, number> {
    return this.#countTypes((signal) => isSelected(signal, { fromMs, toMs, source }));
  }

  kvGet(key: string): unknown {
    const text = this.#values.get(key);
    return text === undefined ? undefined : JSON.parse(text);
  }

  kvSet(key: string, value: unknown): void {
    this.#values.set(key, JSON.stringify(value) ?? 'null');
    this.#generation += 1;
  }

  kvDelete(key: string): void {
    if (this.#values.delete(key)) this.#generation += 1;
  }

  kvKeys(prefix = ''): KvKey[] {
    return [...this.#values.keys()].filter((key) => key.startsWith(prefix)).sort() as KvKey[];
  }

  saveNote(note: Note, closeId?: string): SaveNoteResult {
    assertValidNote(note);
    if (this.#notes.has(note.id)) throw new Error(`a note with id ${note.id} already exists`);
    if (closeId !== undefined) {
      const toClose = this.getNote(closeId);
      const reason = closeRefusal(note, toClose);
      if (reason) return { ok: false, reason };
      if (toClose) this.#writeNote(closeNoteAt(toClose, note));
    }
    this.#writeNote(note);
    this.#generation += 1;
    return { ok: true };
  }

  getNote(id: string): Note | null {
    const note = this.#notes.get(id);
    return note ? cloneNote(note) : null;
  }

  updateNote(id: string, patch: NotePatch, updatedMs: number): Note | null {
    const stored = this.#notes.get(id);
    if (!stored) return null;
    this.#writeNote(applyNotePatch(stored, patch, updatedMs));
    this.#generation += 1;
    return this.getNote(id);
  }

  deleteNote(id: string): boolean {
    return this.#deleteNotes((note) => note.id === id) > 0;
  }

  deleteNotesBetween(fromMs: number, toMs: number): number {
    return this.#deleteNotes((note) => note.time >= fromMs && note.time < toMs);
  }

  notesBetween(fromMs: number, toMs: number): Note[] {
    return [...this.#notes.values()]
      .filter((note) => note.time >= fromMs && note.time < toMs)
      .sort(compareNotes)
      .map(cloneNote);
  }

  transaction<T>(run: () => T): T {
    const before = { signals: new Map(this.#signals), values: new Map(this.#values), notes: new Map(this.#notes) };
    const generation = this.#generation;
    return this.#listeners.joined(() => {
      try {
        const result = run();
        if (result instanceof Promise) throw new TypeError('a transaction cannot be asynchronous');
        return result;
      } catch (error) {
        this.#signals = before.signals;
        this.#values = before.values;
        this.#notes = before.notes;
        // Whoever read inside may have kept what is now undone: the number must not come again for other content.
        if (this.#generation !== generation) this.#generation += 1;
        throw error;
      }
    });
  }

  onSignalsChanged(listener: SignalChangeListener): () => void {
    return this.#listeners.add(listener);
  }

  /** There is nothing to release: the object stays usable. */
  close(): void {}

  /** Deletes what matches, answers how many, and reports the rows unless the caller says it in another way. */
  #delete(
    matches: (signal: StoredSignal) => boolean,
    describe: (rows: readonly ChangedRow[]) => SignalChange = (rows) => ({ kind: 'rows', rows }),
  ): number {
    const deleted = [...this.#signals.values()].filter(matches);
    if (deleted.length === 0) return 0;
    for (const { id } of deleted) this.#signals.delete(id);
    this.#generation += 1;
    this.#listeners.emit(describe(deleted.map(({ type, beginMs }) => ({ type, beginMs }))));
    return deleted.length;
  }

  #countTypes(matches: (signal: StoredSignal) => boolean): Map<SignalType, number> {
    const counts = new Map<SignalType, number>();
    for (const signal of this.#signals.values()) {
      if (matches(signal)) counts.set(signal.type, (counts.get(signal.type) ?? 0) + 1);
    }
    return counts;
  }

  #writeNote(note: Note): void {
    assertValidNote(note);
    this.#notes.set(note.id, cloneNote(note));
  }

  #deleteNotes(matches: (note: Note) => boolean): number {
    const deleted = [...this.#notes.values()].filter(matches);
    for (const { id } of deleted) this.#notes.delete(id);
    if (deleted.length > 0) this.#generation += 1;
    return deleted.length;
  }
}

function isSelected(signal: StoredSignal, { fromMs, toMs, types, source }: SignalQuery): boolean {
  return overlapsRange(signal, fromMs, toMs) && (types?.includes(signal.type) ?? true) && matchesSource(signal, source);
}
