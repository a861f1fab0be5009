import type { PageMessage, ShellLine, ShellMessage } from '../shared/bridge/wire.js';

// The shell runs a bridge script inside a function that has its end of the line as a parameter. No global leads
// there, so the page's own scripts reach only what a bridge script hands them.
declare const novletShell: ShellLine;

/** The raw road to the main process. It stays inside the bridge script; the page gets named functions. */
export interface Transport {
  /** Sends a request. Rejects with the sentence of the handler that refused it. */
  request(channel: string, payload?: unknown): Promise<unknown>;
  /** Sends a report that nobody answers. */
  report(channel: string, payload?: unknown): void;
  /** Hears the pushes of one channel, from the start of the page on. A channel has one listener. */
  onPush(channel: string, run: (payload: unknown) => void): void;
}

/**
 * Connects a bridge script to the main process. A whole bridge script:
 *
 *     const { request, onPush } = connect();
 *     expose('novletNote', { getContext: () => request('note:context') });
 */
export function connect(): Transport {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(reason: Error): void }>();
  const listeners = new Map<string, (payload: unknown) => void>();
  const send = (message: PageMessage) => novletShell.send(JSON.stringify(message));
  let lastId = 0;

  const take = (text: string) => {
    const message = JSON.parse(text) as ShellMessage;
    if (message.kind === 'push') {
      listeners.get(message.channel)?.(message.payload);
      return;
    }
    const request = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.kind === 'answer') request?.resolve(message.value);
    else request?.reject(new Error(message.message));
  };
  // Whoever calls `take` is no script of the page: an error of a listener would end there unseen.
  const takeSafely = (text: string) => {
    try {
      take(text);
    } catch (error) {
      reportError(error);
    }
  };
  novletShell.receive(inOrder(takeSafely));

  return {
    request: (channel, payload) =>
      new Promise((resolve, reject) => {
        refuseNonNumbers(payload);
        const id = ++lastId;
        waiting.set(id, { resolve, reject });
        send({ kind: 'request', id, channel, payload });
      }),
    report: (channel, payload) => send({ kind: 'report', channel, payload }),
    onPush: (channel, run) => {
      listeners.set(channel, run);
    },
  };
}

/** Hands the page its bridge object, which no script can replace or change. */
export function expose(name: string, bridge: object): void {
  Object.defineProperty(globalThis, name, { value: Object.freeze(bridge), enumerable: true });
}

/** JSON makes null of such a number, and null means something: no end of a note, a pause until further notice. */
function refuseNonNumbers(payload: unknown): void {
  JSON.stringify(payload, (key, value: unknown) => {
    if (typeof value === 'number' && !Number.isFinite(value)) throw new TypeError(`${key || 'the value'} is ${value}`);
    return value;
  });
}

/** Inflating a long message takes a moment: whatever comes after it waits. */
function inOrder(take: (text: string) => void): (message: string) => void {
  let last: Promise<void> | null = null;
  return (message) => {
    const isPlain = message.startsWith('{');
    if (isPlain && !last) {
      take(message);
      return;
    }
    const text = isPlain ? message : inflate(message);
    const turn: Promise<void> = (last ?? Promise.resolve())
      .then(async () => take(await text))
      .finally(() => {
        if (last === turn) last = null;
      });
    last = turn;
  };
}

async function inflate(base64: string): Promise<string> {
  const bytes = Uint8Array.from(atob(base64), (char) => char.charCodeAt(0));
  const stream = new Blob([bytes]).stream().pipeThrough(new DecompressionStream('deflate-raw'));
  return new Response(stream).text();
}
