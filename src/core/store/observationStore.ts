import type { SignalType, StoredSignal } from '../../shared/model/signals.js';
import type { Backlog } from './backlog.js';
import {
  assertValidSignal,
  type BatchStore,
  compareSignals,
  overlapsRange,
  type RowStore,
  type SignalQuery,
  type SignalStore,
} from './contract.js';
import type { KvKey } from './kvKeys.js';

/**
 * The way into the store for what can be observed only once. While the database takes no writes, it waits in the
 * backlog and the recording goes on.
 */
export class ObservationStore implements RowStore, BatchStore {
  constructor(
    /** Null without a database: everything waits. */
    private readonly store: SignalStore | null,
    private readonly backlog: Backlog,
    /** Told after every write of a row how it went: its failure, or null. */
    private readonly report: (failure: unknown) => void,
  ) {}

  /** Throws only for a row that no store would take. */
  upsert(signal: StoredSignal): void {
    assertValidSignal(signal);
    this.backlog.rows.set(signal.id, signal);
    this.#writeAndReport((store) => {
      // First by itself: a row that a damaged database never takes must not hold up the others.
      store.upsert(signal);
      this.backlog.rows.delete(signal.id);
      this.flush();
    });
  }

  /** Written with the end of the `transaction` around it, like `deleteIds`. */
  upsertMany(signals: readonly StoredSignal[]): void {
    for (const signal of signals) assertValidSignal(signal);
    for (const signal of signals) this.backlog.rows.set(signal.id, signal);
  }

  deleteIds(ids: readonly string[]): void {
    for (const id of ids) {
      this.backlog.rows.delete(id);
      this.backlog.replacedIds.add(id);
    }
  }

  transaction(write: () => void): void {
    write();
    this.#writeAndReport(() => this.flush());
  }

  /** As the store will answer once it has taken what waits, which is all of this machine. */
  queryRange(query: Omit<SignalQuery, 'limit'>): StoredSignal[] {
    const { rows, replacedIds } = this.backlog;
    const stored = this.store?.queryRange(query).filter(({ id }) => !rows.has(id) && !replacedIds.has(id)) ?? [];
    const waiting = [...rows.values()].filter(
      (row) => overlapsRange(row, query.fromMs, query.toMs) && (query.types?.includes(row.type) ?? true),
    );
    return [...stored, ...waiting].sort(compareSignals);
  }

  /** Writes what waits. Throws when the database still refuses it. */
  flush(): void {
    if (this.store !== null) this.backlog.writeTo(this.store);
  }

  latestOfType(type: SignalType): StoredSignal | null {
    const stored = this.store?.latestOfType(type);
    const waiting = [...this.backlog.rows.values()].filter((row) => row.type === type);
    // The sort is stable: of two versions of one row the waiting one, which is newer, comes last.
    return [...(stored ? [stored] : []), ...waiting].sort(compareSignals).at(-1) ?? null;
  }

  kvGet(key: KvKey): unknown {
    const { values } = this.backlog;
    return values.has(key) ? (values.get(key) ?? undefined) : this.store?.kvGet(key);
  }

  /** Throws when the database refuses the value, which waits all the same. */
  kvSet(key: KvKey, value: unknown): void {
    this.backlog.values.set(key, value);
    try {
      this.flush();
    } finally {
      this.#keepAtOnce();
    }
  }

  kvDelete(key: KvKey): void {
    this.kvSet(key, null);
  }

  #writeAndReport(write: (store: SignalStore) => void): void {
    if (this.store === null) return;
    try {
      write(this.store);
    } catch (error) {
      this.report(error);
      return;
    }
    this.report(null);
  }

  /** A value is a wish of the user, such as a pause: it must not wait for the next heartbeat to outlive a kill. */
  #keepAtOnce(): void {
    try {
      this.backlog.keep();
    } catch {
      // A full disk refuses the file as well. The heartbeat tries again.
    }
  }
}
