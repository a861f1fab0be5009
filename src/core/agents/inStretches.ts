import { setImmediate as nextTurn } from 'node:timers/promises';
import type { SignalStore } from '../store/contract.js';

/** Work on the store gives the event loop back after this long. Its commit takes about as long again. */
const LONGEST_STRETCH_MS = 10;

/** Handles the items in transactions that are short enough for the event loop, each in a turn of its own. */
export async function inStretches<T>(
  store: Pick<SignalStore, 'transaction'>,
  items: readonly T[],
  handle: (item: T) => void,
): Promise<void> {
  const rest = items.values();
  let next = rest.next();
  while (!next.done) {
    await nextTurn();
    store.transaction(() => {
      const startedMs = performance.now();
      while (!next.done && performance.now() - startedMs < LONGEST_STRETCH_MS) {
        handle(next.value);
        next = rest.next();
      }
    });
  }
}
