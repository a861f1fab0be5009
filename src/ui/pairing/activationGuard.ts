/** How long a question has to be on screen before its buttons take a press, and how long the hint to wait stays. */
export const PAIRING_ACTIVATION_DELAY_MS = 1000;

/**
 * Decides whether a press on the buttons of a question counts. Questions appear under the user's hands: a key or a click
 * that was meant for something else must not answer one that nobody has read. The caller hands in every time, from a
 * clock that a change of the system time does not move.
 */
export class PairingActivationGuard {
  readonly #shownSinceMs = new Map<string, number>();
  /** Since when every question waits again. */
  #waitFromMs = Number.NEGATIVE_INFINITY;

  constructor(private readonly delayMs = PAIRING_ACTIVATION_DELAY_MS) {}

  /** Takes the ids of all questions on screen. */
  show(requests: readonly string[], nowMs: number): void {
    for (const request of this.#shownSinceMs.keys()) {
      if (requests.includes(request)) continue;
      this.#shownSinceMs.delete(request);
      // The questions behind it have moved up, under the pointer.
      this.#restart(nowMs);
    }
    for (const request of requests) {
      if (!this.#shownSinceMs.has(request)) this.#shownSinceMs.set(request, nowMs);
    }
  }

  /** The window came to the front: every question waits again. */
  revealed(nowMs: number): void {
    this.#restart(nowMs);
  }

  /** A key was pressed that presses no button: the user is typing, and every question waits again. */
  typed(nowMs: number): void {
    this.#restart(nowMs);
  }

  accepts(request: string, nowMs: number): boolean {
    const sinceMs = this.#shownSinceMs.get(request);
    return sinceMs !== undefined && nowMs - Math.max(sinceMs, this.#waitFromMs) >= this.delayMs;
  }

  #restart(nowMs: number): void {
    this.#waitFromMs = Math.max(this.#waitFromMs, nowMs);
  }
}
