/**
 * Keeps the tasks that read first and write later apart from deletions: a task would write back what it read before
 * the deletion, and one that starts too early would import its whole history again.
 */
export class CollectionGate {
  readonly #tasks = new Set<Promise<unknown>>();
  #exclusiveCount = 0;
  #lastExclusive: Promise<unknown> = Promise.resolve();

  /** True while a deletion holds the gate or waits for it. */
  get isClosed(): boolean {
    return this.#exclusiveCount > 0;
  }

  get inFlight(): number {
    return this.#tasks.size;
  }

  /**
   * Runs a task, or answers undefined without running it while the gate is closed: its next tick does the work. The
   * task counts as in flight from the call on, and needs a deadline of its own, since a deletion waits for it.
   */
  async run<T>(task: () => Promise<T>): Promise<T | undefined> {
    if (this.isClosed) {
      return undefined;
    }
    const running = Promise.resolve().then(task);
    this.#tasks.add(running);
    try {
      return await running;
    } finally {
      this.#tasks.delete(running);
    }
  }

  /** For a task whose next tick is far away. */
  async whenOpen(): Promise<void> {
    while (this.isClosed) await this.#lastExclusive;
  }

  /** Runs an operation alone, after every task in flight and every exclusive operation requested before. */
  exclusive<T>(operation: () => Promise<T>): Promise<T> {
    this.#exclusiveCount++;
    const result = this.#runAlone(this.#lastExclusive, operation);
    this.#lastExclusive = result.catch(() => undefined);
    return result;
  }

  async #runAlone<T>(previous: Promise<unknown>, operation: () => Promise<T>): Promise<T> {
    try {
      await previous;
      await Promise.allSettled(this.#tasks);
      return await operation();
    } finally {
      this.#exclusiveCount--;
    }
  }
}
