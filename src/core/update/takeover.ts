import { type WaitOptions, waitForOtherInstance } from './uninstall.js';

export interface InstanceLockOptions extends Omit<WaitOptions, 'pollMs' | 'tryLock'> {
  /** The first start after an installation. */
  readonly firstRun: boolean;
  /** A plain request for the lock. */
  readonly tryLock: () => PlainAnswer;
  /** A request for the lock that asks its holder to quit. */
  readonly requestQuit: () => boolean;
}

/** `running`: another instance has the lock and opens its window. `unreached`: it has it and does not know of us. */
type PlainAnswer = 'locked' | 'running' | 'unreached';

export type InstanceLock =
  { readonly kind: PlainAnswer } | { readonly kind: 'took-over' | 'timeout'; readonly waitedMs: number };

/**
 * Whoever holds the lock right after an installation is an outdated copy, whose window the user would take for the new
 * one. So that start asks it to quit, and makes no plain attempt, which would open that window first.
 */
export function acquireInstanceLock({ firstRun, tryLock, requestQuit, ...time }: InstanceLockOptions): InstanceLock {
  if (!firstRun) return { kind: tryLock() };
  const { outcome, waitedMs } = waitForOtherInstance({ ...time, tryLock: requestQuit });
  if (outcome === 'free') return { kind: 'locked' };
  return { kind: outcome === 'quit' ? 'took-over' : 'timeout', waitedMs };
}
