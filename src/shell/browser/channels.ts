import type { Json, Off, Sender, ShellChannels } from '../contract.js';

/** The handlers of all channels, whichever window asks. */
export class ChannelRegistry implements ShellChannels {
  readonly #handlers = new Map<string, (sender: Sender, payload: Json) => Json | Promise<Json>>();
  readonly #listeners = new Map<string, (sender: Sender, payload: Json) => void>();

  handle(channel: string, run: (sender: Sender, payload: Json) => Json | Promise<Json>): Off {
    return register(this.#handlers, channel, run);
  }

  on(channel: string, run: (sender: Sender, payload: Json) => void): Off {
    return register(this.#listeners, channel, run);
  }

  /** Answers a request; rejects when its handler refuses it, or when there is none. */
  async answer(channel: string, sender: Sender, payload: Json): Promise<Json> {
    const run = this.#handlers.get(channel);
    if (!run) throw new Error(`nobody answers "${channel}"`);
    return run(sender, payload);
  }

  report(channel: string, sender: Sender, payload: Json): void {
    try {
      this.#listeners.get(channel)?.(sender, payload);
    } catch {
      // A report has no answer in which the failure could travel.
    }
  }
}

function register<T>(runs: Map<string, T>, channel: string, run: T): Off {
  if (runs.has(channel)) throw new Error(`the channel "${channel}" has a handler already`);
  runs.set(channel, run);
  return () => {
    if (runs.get(channel) === run) runs.delete(channel);
  };
}
