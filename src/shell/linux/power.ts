import { PowerListeners } from '../common/powerListeners.js';
import type { Off, PowerEvent, ShellPower } from '../contract.js';
import type { Bus, BusObject } from './bus.js';
import { SleepInhibitor } from './sleepInhibitor.js';

const LOGIN_MANAGER: BusObject = {
  service: 'org.freedesktop.login1',
  path: '/org/freedesktop/login1',
  interface: 'org.freedesktop.login1.Manager',
};

/**
 * Sleep and shutdown as the login manager reports them, and the idle time of whoever knows it. The screen lock is left
 * out: desktops tell of it unreliably, and a missed unlock would stop the recording of windows for good.
 */
export class LinuxPower implements ShellPower {
  readonly #listeners: PowerListeners;
  #inhibitor: SleepInhibitor | null = null;

  constructor(
    private readonly lastInputMs: () => number | null,
    log: (message: string) => void,
  ) {
    this.#listeners = new PowerListeners(log);
  }

  /** Hears the login manager from here on. */
  follow(systemBus: Bus, programName: string): void {
    const inhibitor = new SleepInhibitor(programName);
    this.#inhibitor = inhibitor;
    systemBus.onOwner(LOGIN_MANAGER.service, (owner) => {
      if (owner) inhibitor.hold();
    });
    systemBus.onSignal(LOGIN_MANAGER, 'PrepareForSleep', (begins) => {
      this.#listeners.tell(begins ? 'suspend' : 'resume');
      if (begins) inhibitor.release();
      else inhibitor.hold();
    });
    systemBus.onSignal(LOGIN_MANAGER, 'PrepareForShutdown', (begins) => {
      if (begins) this.#listeners.tell('shutdown');
    });
  }

  idleSeconds(): number {
    const lastInputMs = this.lastInputMs();
    if (lastInputMs === null) throw new Error('this desktop does not tell how long the user has been idle');
    return secondsSince(lastInputMs);
  }

  idleState(thresholdSec: number): 'active' | 'idle' | 'unknown' {
    const lastInputMs = this.lastInputMs();
    if (lastInputMs === null) return 'unknown';
    return secondsSince(lastInputMs) >= thresholdSec ? 'idle' : 'active';
  }

  on(event: PowerEvent, run: () => void): Off {
    return this.#listeners.on(event, run);
  }

  /** The display or the compositor has ended. Not every desktop asks its programs to end with it. */
  sessionEnded(): void {
    this.#listeners.tell('shutdown');
  }

  /** Here the end of a session is told as `shutdown`. */
  onSessionEnd(): Off {
    return () => {};
  }

  close(): void {
    this.#inhibitor?.release();
  }
}

/** Never negative, whatever happened to the clock. */
function secondsSince(thenMs: number): number {
  return Math.max(0, Math.floor((Date.now() - thenMs) / 1000));
}
