import type { UiAccess } from '../../shared/bridge/pairing.js';

const CAPACITY = 200;

/** The last requests to the API, in memory. Holds neither a token nor a query. */
export class AccessLog {
  #entries: readonly UiAccess[] = [];

  add(entry: UiAccess): void {
    this.#entries = [...this.#entries, entry].slice(-CAPACITY);
  }

  /** Oldest first. */
  entries(): readonly UiAccess[] {
    return this.#entries;
  }
}
