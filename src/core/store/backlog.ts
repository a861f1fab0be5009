import { readFileSync, rmSync } from 'node:fs';
import { LOCAL_SOURCE, type StoredSignal } from '../../shared/model/signals.js';
import { removeUnfinishedWrites, writeFileAtomicSync } from '../fs/writeFileAtomic.js';
import { assertValidSignal, type SignalStore } from './contract.js';
import type { KvKey } from './kvKeys.js';

/** Beside the database, and only while something waits. */
export const BACKLOG_FILE_NAME = 'backlog.json';

/**
 * What the database did not take yet, because another program holds it or the disk is full. It outlives every runtime,
 * and in its file the process.
 */
export class Backlog {
  /** By id: an interval that grows waits once. */
  readonly rows = new Map<string, StoredSignal>();
  /** Stored rows that a waiting one takes the place of. */
  readonly replacedIds = new Set<string>();
  /** By key; null for one that is to go. */
  readonly values = new Map<KvKey, unknown>();
  #hasFile = false;

  /** Takes in what the last run left. */
  constructor(private readonly filePath: string) {
    try {
      const text = readFileSync(filePath, 'utf8');
      this.#hasFile = true;
      const { rows, replacedIds = [], values } = JSON.parse(text);
      for (const row of rows) {
        assertValidSignal(row);
        this.rows.set(row.id, row);
      }
      for (const id of replacedIds) this.replacedIds.add(String(id));
      for (const [key, value] of values) this.values.set(String(key) as KvKey, value);
    } catch {
      // Mostly there is none. Of a damaged one there is no more to be had.
    }
    try {
      // They hold titles, and no deletion would find them.
      removeUnfinishedWrites(filePath);
    } catch {
      // The next start tries again.
    }
  }

  get isEmpty(): boolean {
    return this.rows.size === 0 && this.replacedIds.size === 0 && this.values.size === 0;
  }

  /** Throws when the database still refuses it. */
  writeTo(store: SignalStore): void {
    if (!this.isEmpty) {
      store.transaction(() => {
        store.deleteIds([...this.replacedIds], LOCAL_SOURCE);
        store.upsertMany([...this.rows.values()]);
        for (const [key, value] of this.values) {
          if (value === null) store.kvDelete(key);
          else store.kvSet(key, value);
        }
      });
      this.rows.clear();
      this.replacedIds.clear();
      this.values.clear();
    }
    this.keep();
  }

  /** Makes the file say what waits now. */
  keep(): void {
    if (!this.isEmpty) {
      const waiting = { rows: [...this.rows.values()], replacedIds: [...this.replacedIds], values: [...this.values] };
      writeFileAtomicSync(this.filePath, JSON.stringify(waiting));
    } else if (this.#hasFile) {
      rmSync(this.filePath, { force: true });
    }
    this.#hasFile = !this.isEmpty;
  }
}
