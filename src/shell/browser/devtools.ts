import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';
import type { Off } from '../contract.js';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
type Listener = (params: never) => void;

interface Incoming {
  readonly id?: number;
  readonly sessionId?: string;
  readonly method?: string;
  readonly params?: unknown;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
}

interface Request {
  readonly method: string;
  readonly sessionId: string | undefined;
  resolve(value: unknown): void;
  reject(reason: Error): void;
}

const NOTHING_LEFT = 'the browser has gone';

/** The wire to the browser: JSON texts with a zero byte after each, over two pipes that no other process can open. */
export class DevTools {
  /** Speaks with the browser itself. */
  readonly browser: DevToolsSession;
  readonly #sessions = new Map<string | undefined, DevToolsSession>();
  readonly #waiting = new Map<number, Request>();
  #parts: Buffer[] = [];
  #lastId = 0;
  #open = true;

  /** `onClose` hears the end of the line before anybody who waits for an answer. */
  constructor(
    private readonly output: Writable,
    input: Readable,
    private readonly onClose: () => void,
  ) {
    this.browser = this.session();
    input.on('data', (chunk: Buffer) => this.#read(chunk));
    input.on('close', () => this.close());
    // A browser that ended reads no more; `close` follows and tells everybody who waits.
    output.on('error', () => {});
    input.on('error', () => {});
  }

  /** The session of one page, as the browser announced it. */
  session(id?: string): DevToolsSession {
    let session = this.#sessions.get(id);
    if (!session) {
      session = new DevToolsSession((method, params) => this.#send(method, params, id));
      this.#sessions.set(id, session);
    }
    return session;
  }

  /** The page has gone. The browser never answers what it was still asked. */
  forget(id: string): void {
    this.#sessions.delete(id);
    for (const [number, { method, sessionId, reject }] of this.#waiting) {
      if (sessionId !== id) continue;
      this.#waiting.delete(number);
      reject(new Error(`${method}: the page has gone`));
    }
  }

  /** Hangs up, upon which the browser ends. */
  close(): void {
    if (!this.#open) return;
    this.#open = false;
    this.output.end();
    this.onClose();
    for (const { reject } of this.#waiting.values()) reject(new Error(NOTHING_LEFT));
    this.#waiting.clear();
  }

  #send(method: string, params: unknown, sessionId: string | undefined): Promise<unknown> {
    if (!this.#open) return Promise.reject(new Error(NOTHING_LEFT));
    return new Promise((resolve, reject) => {
      const id = ++this.#lastId;
      this.#waiting.set(id, { method, sessionId, resolve, reject });
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  #read(chunk: Buffer): void {
    let from = 0;
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, from)) {
      this.#parts.push(chunk.subarray(from, end));
      const text = Buffer.concat(this.#parts).toString('utf8');
      this.#parts = [];
      from = end + 1;
      this.#take(JSON.parse(text) as Incoming);
    }
    if (from < chunk.length) this.#parts.push(chunk.subarray(from));
  }

  #take(message: Incoming): void {
    if (message.id === undefined) {
      if (message.method) this.#sessions.get(message.sessionId)?.emit(message.method, message.params);
      return;
    }
    const request = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.error) request?.reject(new Error(`${request.method}: ${message.error.message}`));
    else request?.resolve(message.result);
  }
}

/** Commands to and events from one page, or the browser itself. */
export class DevToolsSession {
  readonly #listeners = new Map<string, Set<Listener>>();

  constructor(private readonly post: (method: string, params: unknown) => Promise<unknown>) {}

  send<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): Promise<Commands[M]['returnType']> {
    return this.post(method, params[0]) as Promise<Commands[M]['returnType']>;
  }

  on<E extends keyof Events>(event: E, run: (...params: Events[E]) => void): Off {
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners.add(run as unknown as Listener));
    return () => listeners.delete(run as unknown as Listener);
  }

  emit(event: string, params: unknown): void {
    for (const run of this.#listeners.get(event) ?? []) run(params as never);
  }
}
