import type { Bus, BusObject } from './bus.js';
import { watchPauses } from './waylandIdle.js';

const MONITOR: BusObject = {
  service: 'org.gnome.Mutter.IdleMonitor',
  path: '/org/gnome/Mutter/IdleMonitor/Core',
  interface: 'org.gnome.Mutter.IdleMonitor',
};
/** Pauses shorter than this count as input: the desktop need not report every one of them. */
const SHORTEST_PAUSE_MS = 5_000;
/** At a busy login the desktop may take its time. An answer given up would be missing for the whole session. */
const NO_TIMEOUT = 0;

/**
 * The user's last input where no program sees the keys. The desktop tells when a pause begins and when it ends, so
 * nobody has to ask.
 */
export class IdleService {
  /** Null while the user is at work. */
  #pauseSinceMs: number | null = null;
  #stop = (): void => {};

  /** Null where the desktop has no such service. Settles when the desktop has answered, however long that takes. */
  static async on(sessionBus: Bus): Promise<IdleService | null> {
    const idle = new IdleService();
    return (await idle.#followMonitor(sessionBus)) || (await idle.#followCompositor()) ? idle : null;
  }

  get lastInputMs(): number {
    return this.#pauseSinceMs ?? Date.now();
  }

  close(): void {
    this.#stop();
  }

  async #followMonitor(sessionBus: Bus): Promise<boolean> {
    const ask = (member: string, signature = '', body: readonly unknown[] = []) =>
      sessionBus.call<number>(MONITOR, member, signature, body, NO_TIMEOUT);
    try {
      const idleMs = await ask('GetIdletime');
      const pause = await ask('AddIdleWatch', 't', [SHORTEST_PAUSE_MS]);
      let input: number | null = null;
      const awaitInput = async (sinceMs: number): Promise<void> => {
        this.#pauseSinceMs = sinceMs;
        input = await ask('AddUserActiveWatch');
      };
      sessionBus.onSignal(MONITOR, 'WatchFired', (watch) => {
        if (watch === pause) awaitInput(Date.now() - SHORTEST_PAUSE_MS).catch(() => {});
        else if (watch === input) this.#pauseSinceMs = null;
      });
      if (idleMs >= SHORTEST_PAUSE_MS) await awaitInput(Date.now() - idleMs);
      return true;
    } catch {
      return false;
    }
  }

  async #followCompositor(): Promise<boolean> {
    const stop = await watchPauses(SHORTEST_PAUSE_MS, (paused) => {
      this.#pauseSinceMs = paused ? Date.now() - SHORTEST_PAUSE_MS : null;
    });
    if (!stop) return false;
    this.#stop = stop;
    return true;
  }
}
