import { PowerListeners } from '../common/powerListeners.js';
import type { Off, PowerEvent, ShellPower } from '../contract.js';
import type { DesktopHelper } from './desktopHelper.js';
import type { SystemTools } from './systemTools.js';

/** Without the helper each reading costs a process. */
const READ_EVERY_MS = 5_000;

/** Presence as the helper tells it. While there is none, the idle time is read from the system's list of devices. */
export class MacPower implements ShellPower {
  readonly #listeners: PowerListeners;
  #lastInputMs: number | null = null;
  /** Only the helper knows. */
  #isLocked: boolean | null = null;
  #toldLocked = false;
  #reading: NodeJS.Timeout | undefined;

  constructor(
    helper: DesktopHelper,
    private readonly tools: SystemTools,
    log: (message: string) => void,
  ) {
    this.#listeners = new PowerListeners(log);
    helper.on('power', ({ name }) => this.#listeners.tell(name));
    helper.on('gone', () => void this.doWithoutHelper());
    helper.on('state', ({ idleSeconds, screenLocked, onConsole }) => {
      this.close();
      this.#lastInputMs = Date.now() - idleSeconds * 1000;
      // Off the console another user has the screen.
      this.#isLocked = screenLocked || !onConsole;
      if (this.#isLocked === this.#toldLocked) return;
      this.#toldLocked = this.#isLocked;
      this.#listeners.tell(this.#isLocked ? 'lock' : 'unlock');
    });
  }

  /** Until the helper speaks. Settles after the first reading. */
  async doWithoutHelper(): Promise<void> {
    this.#isLocked = null;
    this.#reading ??= setInterval(() => void this.#read(), READ_EVERY_MS).unref();
    await this.#read();
  }

  idleSeconds(): number {
    if (this.#lastInputMs === null) throw new Error('this Mac does not tell how long the user has been idle');
    return Math.max(0, Math.floor((Date.now() - this.#lastInputMs) / 1000));
  }

  idleState(thresholdSec: number): 'active' | 'idle' | 'locked' | 'unknown' {
    if (this.#isLocked === null) return 'unknown';
    if (this.#isLocked) return 'locked';
    return this.idleSeconds() >= thresholdSec ? 'idle' : 'active';
  }

  on(event: PowerEvent, run: () => void): Off {
    return this.#listeners.on(event, run);
  }

  /** Here the end of a session is told as `shutdown`. */
  onSessionEnd(): Off {
    return () => {};
  }

  close(): void {
    clearInterval(this.#reading);
    this.#reading = undefined;
  }

  async #read(): Promise<void> {
    const devices = await this.tools.run('ioreg', ['-r', '-c', 'IOHIDSystem', '-d', '1']).catch(() => '');
    const nanoseconds = /"HIDIdleTime" = (\d+)/.exec(devices)?.[1];
    // The helper may have come back meanwhile.
    if (this.#reading) this.#lastInputMs = nanoseconds === undefined ? null : Date.now() - Number(nanoseconds) / 1e6;
  }
}
