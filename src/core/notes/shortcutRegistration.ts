import type { ShortcutStatus } from '../../shared/bridge/trackerApi.js';
import { normalizeAccelerator } from '../../shared/notes/accelerator.js';

export interface ShortcutRegistrationOptions {
  /** False when another program has the keys; throws when the system cannot grant them at all. */
  register(accelerator: string, run: () => void): boolean;
  unregister(accelerator: string): void;
  onTrigger(): void;
  log?(level: 'info' | 'warn', message: string): void;
}

const OFF: ShortcutStatus = { accelerator: '', state: 'off' };

/** Keeps the configured keys registered, and knows when they could not be had: the settings tell the user. */
export class ShortcutRegistration {
  #status = OFF;

  constructor(private readonly options: ShortcutRegistrationOptions) {}

  get status(): ShortcutStatus {
    return this.#status;
  }

  /** Called with every applied configuration: keys that work are left alone, taken ones are tried again. */
  apply(text: string): ShortcutStatus {
    const accelerator = normalizeAccelerator(text);
    const { accelerator: previous, state } = this.#status;
    if (state === 'registered' && accelerator === previous) return this.#status;
    this.#release();
    const next =
      accelerator === null ? ({ accelerator: text, state: 'invalid' } as const) : this.#register(accelerator);
    if (next.accelerator !== previous || next.state !== state) {
      const level = next.state === 'taken' || next.state === 'invalid' ? 'warn' : 'info';
      this.options.log?.(level, `note shortcut ${next.accelerator || '(none)'}: ${next.state}`);
    }
    this.#status = next;
    return next;
  }

  dispose(): void {
    this.#release();
    this.#status = OFF;
  }

  #register(accelerator: string): ShortcutStatus {
    if (accelerator === '') return OFF;
    try {
      const isOurs = this.options.register(accelerator, () => this.options.onTrigger());
      return { accelerator, state: isOurs ? 'registered' : 'taken' };
    } catch {
      return { accelerator, state: 'invalid' };
    }
  }

  #release(): void {
    if (this.#status.state !== 'registered') return;
    try {
      this.options.unregister(this.#status.accelerator);
    } catch {
      // A shortcut that has gone already is released.
    }
  }
}
