import type { Transport } from './transport.js';

export interface PushedEvent<Args extends readonly unknown[]> {
  readonly channel: string;
  /** What the listener is called with; null drops the push. */
  read(payload: unknown): Args | null;
  /** What a listener that is set later still hears: the last push every time, or once what nobody has heard. */
  readonly keep?: 'last' | 'unheard';
  /** Joins a push that nobody heard with the next one, which replaces it otherwise. */
  merge?(unheard: Args, next: Args): Args;
}

/**
 * The one listener of a pushed event. Answers the function that sets it, replacing the one before; anything but a
 * function means none.
 */
export function listenerSlot<Args extends readonly unknown[]>(
  onPush: Transport['onPush'],
  { channel, read, keep, merge = (_, next) => next }: PushedEvent<Args>,
): (listener: ((...args: Args) => void) | null) => void {
  let listener: ((...args: Args) => void) | null = null;
  let kept: Args | null = null;

  const tell = (args: Args) => {
    try {
      listener?.(...args);
    } catch (error) {
      // Shown like any error of the page; the messages behind this one still have to arrive.
      reportError(error);
    }
  };

  onPush(channel, (payload) => {
    const args = read(payload);
    if (args === null) return;
    if (keep === 'last') kept = args;
    if (keep === 'unheard' && listener === null) kept = kept === null ? args : merge(kept, args);
    tell(args);
  });

  return (next) => {
    listener = typeof next === 'function' ? next : null;
    if (listener === null || kept === null) return;
    const args = kept;
    if (keep === 'unheard') kept = null;
    tell(args);
  };
}

export function readBoolean(payload: unknown): [boolean] | null {
  return typeof payload === 'boolean' ? [payload] : null;
}

export function readList<Item>(payload: unknown): [readonly Item[]] | null {
  return Array.isArray(payload) ? [payload] : null;
}
