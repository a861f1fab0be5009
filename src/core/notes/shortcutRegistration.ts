import type { ShortcutStatus } from '../../shared/bridge/trackerApi.js';
import { normalizeAccelerator } from '../../shared/notes/accelerator.js';

export interface ShortcutRegistrationOptions {
  /**
   * False when another program has the keys; throws when the system cannot grant them at all. A promise where the
   * desktop asks the user: false when they are not granted. `onLost`: they have to be registered again.
   */
  register(accelerator: string, run: () => void, onLost: () => void): boolean | Promise<boolean>;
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

  /**
   * Called with every applied configuration. Keys that work are left alone, and so is a question to the user, answered
   * or not; taken keys are tried again.
   */
  apply(text: string): ShortcutStatus {
    const accelerator = normalizeAccelerator(text);
    if (this.#isHeld && accelerator === this.#status.accelerator) return this.#status;
    this.#release();
    if (accelerator === null) this.#become({ accelerator: text, state: 'invalid' });
    else if (accelerator === '') this.#become(OFF);
    else this.#register(accelerator);
    return this.#status;
  }

  dispose(): void {
    this.#release();
    this.#status = OFF;
  }

  #register(accelerator: string): void {
    try {
      const onLost = () => this.#register(accelerator);
      const answer = this.options.register(accelerator, () => this.options.onTrigger(), onLost);
      if (typeof answer === 'boolean') this.#become({ accelerator, state: answer ? 'registered' : 'taken' });
      else this.#await(accelerator, answer);
    } catch {
      this.#become({ accelerator, state: 'invalid' });
    }
  }

  #await(accelerator: string, answer: Promise<boolean>): void {
    const asked: ShortcutStatus = { accelerator, state: 'ungranted' };
    this.#become(asked);
    const settle = (state: ShortcutStatus['state']): void => {
      // Other keys may have been chosen meanwhile.
      if (this.#status === asked) this.#become({ accelerator, state });
    };
    answer.then(
      (isGranted) => settle(isGranted ? 'registered' : 'ungranted'),
      () => settle('invalid'),
    );
  }

  #become(next: ShortcutStatus): void {
    const { accelerator, state } = this.#status;
    this.#status = next;
    if (next.accelerator === accelerator && next.state === state) return;
    const level = next.state === 'taken' || next.state === 'invalid' ? 'warn' : 'info';
    this.options.log?.(level, `note shortcut ${next.accelerator || '(none)'}: ${next.state}`);
  }

  get #isHeld(): boolean {
    return this.#status.state === 'registered' || this.#status.state === 'ungranted';
  }

  #release(): void {
    if (!this.#isHeld) return;
    try {
      this.options.unregister(this.#status.accelerator);
    } catch {
      // A shortcut that has gone already is released.
    }
  }
}
