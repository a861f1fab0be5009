import type { SignalType, StoredSignal } from '../../shared/model/signals.js';
import { assertValidSignal, compareSignals, type RowStore, type SignalStore } from './contract.js';

/**
 * The way into the store for what can be observed only once. While the database takes no writes, because another
 * program holds it or the disk is full, the rows wait here and the recording goes on.
 */
export class ObservationStore implements RowStore {
  /** By id: an interval that grows waits once. */
  readonly #waiting = new Map<string, StoredSignal>();

  constructor(
    private readonly store: SignalStore,
    /** Told after every write how it went: its failure, or null. */
    private readonly report: (failure: unknown) => void,
  ) {}

  /** Throws only for a row that no store would take. */
  upsert(signal: StoredSignal): void {
    assertValidSignal(signal);
    this.#waiting.set(signal.id, signal);
    try {
      // First by itself: a row that a damaged database never takes must not hold up the others.
      this.store.upsert(signal);
      this.#waiting.delete(signal.id);
      this.flush();
    } catch (error) {
      this.report(error);
      return;
    }
    this.report(null);
  }

  /** Writes what waits. Throws when the database still refuses it. */
  flush(): void {
    if (this.#waiting.size === 0) return;
    this.store.upsertMany([...this.#waiting.values()]);
    this.#waiting.clear();
  }

  latestOfType(type: SignalType): StoredSignal | null {
    const stored = this.store.latestOfType(type);
    const waiting = [...this.#waiting.values()].filter((row) => row.type === type);
    // The sort is stable: of two versions of one row the waiting one, which is newer, comes last.
    return [...(stored ? [stored] : []), ...waiting].sort(compareSignals).at(-1) ?? null;
  }
}
