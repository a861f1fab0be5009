import { type WaitOptions, waitForOtherInstance } from './uninstall.js';

export interface InstanceLockOptions extends Omit<WaitOptions, 'pollMs'> {
  /** The first start after an installation. */
  readonly firstRun: boolean;
  /** A request for the lock that asks its holder to quit. */
  readonly requestQuit: () => boolean;
}

export type InstanceLock =
  /** `running`: another instance has the lock and opens its window. */
  { readonly kind: 'locked' | 'running' } | { readonly kind: 'took-over' | 'timeout'; readonly waitedMs: number };

/**
 * Whoever holds the lock right after an installation is an outdated copy, whose window the user would take for the new
 * one. So that start asks it to quit, and makes no plain attempt, which would open that window first.
 */
export function acquireInstanceLock({ firstRun, tryLock, requestQuit, ...time }: InstanceLockOptions): InstanceLock {
  if (!firstRun) return { kind: tryLock() ? 'locked' : 'running' };
  const { outcome, waitedMs } = waitForOtherInstance({ ...time, tryLock: requestQuit });
  if (outcome === 'free') return { kind: 'locked' };
  return { kind: outcome === 'quit' ? 'took-over' : 'timeout', waitedMs };
}
