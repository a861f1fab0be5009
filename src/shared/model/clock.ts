/** Tells the time in UTC epoch milliseconds. */
export interface Clock {
  now(): number;
}

export const systemClock: Clock = { now: () => Date.now() };

/** A clock that moves only when told. */
export class FakeClock implements Clock {
  #nowMs: number;

  constructor(nowMs = 0) {
    this.#nowMs = nowMs;
  }

  now(): number {
    return this.#nowMs;
  }

  /** Moves the time forward and answers the new time. */
  advance(ms: number): number {
    if (!Number.isFinite(ms) || ms < 0) {
      throw new RangeError(`advance() expects a non-negative number of milliseconds, got ${ms}`);
    }
    this.#nowMs += ms;
    return this.#nowMs;
  }

  set(ms: number): void {
    if (!Number.isFinite(ms)) throw new RangeError(`set() expects a finite number of milliseconds, got ${ms}`);
    this.#nowMs = ms;
  }
}
