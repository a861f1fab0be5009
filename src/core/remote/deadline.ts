import { MINUTE_MS } from '../../shared/base/time.js';
import type { Clock } from '../../shared/model/clock.js';
import type { ExecLimits, RemoteExecutor, ShellResponse } from './connection.js';
import { shQuote } from './scripts/quoting.js';

/** What is left of a request's time for the way there and back. */
const MARGIN_MS = 5_000;
const ENDED_BY_TIMEOUT = 124;

/** Every try keeps the other parts of the host waiting for nearly a minute. */
const SLOW_LISTING_RETRY_MS = 10 * MINUTE_MS;

/** The machine ended a script that took too long. The connection is fine. */
export class TooSlowError extends Error {
  constructor(
    what: string,
    readonly afterMs: number,
  ) {
    super(`${what} took longer than ${afterMs / 1000} s`);
  }
}

/**
 * Lets the machine end a slow script itself, with all that it started, before the request runs out of time: that would
 * cost the connection, at the same place in every poll, and nothing behind it would ever be read. Rejects then with a
 * `TooSlowError` whose message begins with `what`.
 */
export async function execWithDeadline(
  executor: RemoteExecutor,
  what: string,
  script: string,
  limits: ExecLimits & { readonly timeoutMs: number },
): Promise<ShellResponse> {
  const longestMs = limits.timeoutMs - MARGIN_MS;
  const timeout = `$(command -v timeout >/dev/null && echo timeout ${longestMs / 1000})`;
  const response = await executor.exec(`${timeout} sh -c ${shQuote(script)}`, limits);
  if (response.exitCode === ENDED_BY_TIMEOUT) throw new TooSlowError(what, longestMs);
  return response;
}

/** Remembers the folders whose listing was too slow, so that not every tick waits for them again. */
export class SlowListings {
  readonly #failures = new Map<string, { readonly error: TooSlowError; readonly atMs: number }>();

  constructor(private readonly clock: Clock) {}

  /** For a while after a `TooSlowError`, rejects with it again instead of listing. */
  async list<Listing>(folder: string, list: () => Promise<Listing>): Promise<Listing> {
    const last = this.#failures.get(folder);
    if (last !== undefined && Math.abs(this.clock.now() - last.atMs) < SLOW_LISTING_RETRY_MS) throw last.error;
    try {
      return await list();
    } catch (error) {
      if (error instanceof TooSlowError) this.#failures.set(folder, { error, atMs: this.clock.now() });
      throw error;
    }
  }
}
