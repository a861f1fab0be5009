/** Sent with a request for the lock, it asks the running instance to quit: that closes its database, a kill does not. */
export const UNINSTALL_REQUEST = { novlet: 'uninstall' } as const;

/** A normal quit takes well under a second. */
export const UNINSTALL_WAIT_MS = 20_000;
export const UNINSTALL_POLL_MS = 200;

export function isUninstallRequest(additionalData: unknown): boolean {
  if (typeof additionalData !== 'object' || additionalData === null) return false;
  return 'novlet' in additionalData && additionalData.novlet === UNINSTALL_REQUEST.novlet;
}

/** Time for what runs before the event loop does. */
export interface BlockingTime {
  /** Stops the thread. */
  readonly sleep: (ms: number) => void;
  readonly now: () => number;
}

export interface WaitOptions extends BlockingTime {
  /** Whether this process holds the lock now. Every failed attempt tells the running instance once more. */
  readonly tryLock: () => boolean;
  readonly timeoutMs?: number;
  readonly pollMs?: number;
}

export interface WaitResult {
  /** `free`: the first attempt got the lock. `quit`: a later one did. */
  readonly outcome: 'free' | 'quit' | 'timeout';
  readonly waitedMs: number;
}

export function waitForOtherInstance(options: WaitOptions): WaitResult {
  const { tryLock, sleep, now, timeoutMs = UNINSTALL_WAIT_MS, pollMs = UNINSTALL_POLL_MS } = options;
  const beginMs = now();
  if (tryLock()) return { outcome: 'free', waitedMs: 0 };
  while (now() - beginMs < timeoutMs) {
    sleep(pollMs);
    if (tryLock()) return { outcome: 'quit', waitedMs: now() - beginMs };
  }
  return { outcome: 'timeout', waitedMs: now() - beginMs };
}
