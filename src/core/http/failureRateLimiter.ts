import type { Clock } from '../../shared/model/clock.js';

const RATE_LIMIT_MAX_FAILURES = 10;
const RATE_LIMIT_WINDOW_MS = 60_000;

/**
 * Blocks an origin that keeps presenting wrong tokens. A blocked origin's tokens are not looked at, so none ever has
 * more failures than the limit.
 */
export class FailureRateLimiter {
  /** Times by origin, oldest first. */
  readonly #failures = new Map<string, readonly number[]>();

  constructor(private readonly clock: Clock) {}

  recordFailure(origin: string): void {
    const now = this.clock.now();
    this.#failures.set(origin, [...this.#recentFailures(origin, now), now]);
  }

  /** Whole seconds until the origin is heard again; 0 while it is not blocked. */
  retryAfterSec(origin: string): number {
    const now = this.clock.now();
    const recent = this.#recentFailures(origin, now);
    const [oldest] = recent;
    if (oldest === undefined || recent.length < RATE_LIMIT_MAX_FAILURES) return 0;
    return Math.ceil((oldest + RATE_LIMIT_WINDOW_MS - now) / 1000);
  }

  /** Failures in the future are from before the clock was set back, and would block for as long as it was. */
  #recentFailures(origin: string, now: number): readonly number[] {
    return (this.#failures.get(origin) ?? []).filter((atMs) => atMs > now - RATE_LIMIT_WINDOW_MS && atMs <= now);
  }
}
