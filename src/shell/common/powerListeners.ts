import { errorText } from '../../shared/base/text.js';
import type { Off, PowerEvent } from '../contract.js';

/** Those who wait for power events. One that fails keeps no other from hearing of a sleep. */
export class PowerListeners {
  readonly #listeners = new Map<PowerEvent, Set<() => void>>();

  constructor(private readonly log: (message: string) => void) {}

  on(event: PowerEvent, run: () => void): Off {
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners);
    listeners.add(run);
    return () => listeners.delete(run);
  }

  tell(event: PowerEvent): void {
    for (const run of [...(this.#listeners.get(event) ?? [])]) {
      try {
        run();
      } catch (error) {
        this.log(`a listener for ${event} failed: ${errorText(error)}`);
      }
    }
  }
}
