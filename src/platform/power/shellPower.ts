import type { IdleProvider, PowerEvent, PowerEvents } from '../../core/providers/ports.js';

/** What the desktop shell knows of the user's presence. */
export interface PowerMonitor {
  idleSeconds(): number;
  idleState(thresholdSec: number): 'active' | 'idle' | 'locked' | 'unknown';
  on(event: PowerEvent, run: () => void): () => void;
}

export class ShellIdleProvider implements IdleProvider {
  readonly #thresholdSec: number;

  constructor(
    private readonly monitor: PowerMonitor,
    idleThresholdSec: number,
    private readonly platform: NodeJS.Platform = process.platform,
  ) {
    this.#thresholdSec = Math.max(1, Math.round(idleThresholdSec));
  }

  getIdleSeconds(): number {
    const seconds = this.monitor.idleSeconds();
    return Number.isFinite(seconds) ? Math.max(0, seconds) : 0;
  }

  isLocked(): boolean | null {
    // Not to be trusted there, and a wrong "unlocked" would end a lock too early.
    if (this.platform === 'linux') return null;
    const state = this.monitor.idleState(this.#thresholdSec);
    return state === 'unknown' ? null : state === 'locked';
  }
}

export class ShellPowerEvents implements PowerEvents {
  readonly #events: readonly PowerEvent[];

  constructor(
    private readonly monitor: PowerMonitor,
    platform: NodeJS.Platform = process.platform,
  ) {
    const everywhere: readonly PowerEvent[] = ['suspend', 'resume', 'lock', 'unlock'];
    const tellsShutdown = platform === 'linux' || platform === 'darwin';
    this.#events = tellsShutdown ? [...everywhere, 'shutdown'] : everywhere;
  }

  on(listener: (event: PowerEvent) => void): () => void {
    let offs = this.#events.map((event) =>
      this.monitor.on(event, () => {
        try {
          listener(event);
        } catch {
          // The listener reports its own failures; this one must not reach the shell's other listeners.
        }
      }),
    );
    return () => {
      for (const off of offs) off();
      offs = [];
    };
  }
}
