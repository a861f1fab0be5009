import { EventEmitter, once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { type Handle, user32 } from '../../win32/library.js';
import { GATE, type SystemEvents, type TrayCommand, WM } from './messages.js';

const PostMessageW = user32('int PostMessageW(void *window, uint32 message, uintptr_t first, intptr_t second)');
const SendMessageTimeoutW = user32(
  'intptr_t SendMessageTimeoutW(void *window, uint32 message, uintptr_t first, intptr_t second, uint32 flags, uint32 timeoutMs, _Out_ uintptr_t *answer)',
);

/** The thread answers at once, unless it waits for a task bar that hangs. */
const ANSWER_TIMEOUT_MS = 5_000;

/**
 * Windows tells of keys, clicks, sleep and the end of the session through a window, whose thread has to wait for
 * nothing else. This is the main thread's end of that thread; `messageLoop.ts` is the other.
 */
export class MessageThread extends EventEmitter<SystemEvents> {
  readonly #gates = new Int32Array(new SharedArrayBuffer(Object.keys(GATE).length * Int32Array.BYTES_PER_ELEMENT));
  readonly #closeAtExit = () => this.close();
  #worker: Worker | null = null;
  #window: Handle = null;

  constructor(private readonly log: (message: string) => void) {
    super();
  }

  /** Settles when the window is there, or has failed. */
  async start(): Promise<void> {
    const worker = new Worker(new URL('./messageLoop.js', import.meta.url), { workerData: this.#gates, execArgv: [] });
    this.#worker = worker;
    this.once('ready', (window) => {
      this.#window = window;
      worker.unref();
    });
    worker.on('message', ([event, ...details]: [keyof SystemEvents, ...unknown[]]) => {
      (this as EventEmitter).emit(event, ...details);
      if (event === 'suspend') this.#open(GATE.suspendHeard);
    });
    worker.on('error', (error: Error) => {
      this.#window = null;
      this.log(`no tray icon, shortcuts and power events: ${error.message}`);
    });
    // Every exit waits for the thread, which by itself would wait for the next message.
    process.once('exit', this.#closeAtExit);
    await once(worker, 'message').catch(() => {
      // Told above.
    });
  }

  get isRunning(): boolean {
    return this.#window !== null;
  }

  tell(command: TrayCommand): void {
    if (this.#window === null) return;
    this.#worker?.postMessage(command);
    PostMessageW(this.#window, WM.COMMANDS, 0, 0);
  }

  /** What the thread answers to a message; null when it does not. */
  ask(message: number, first = 0, second = 0): number | null {
    if (this.#window === null) return null;
    const answer: [number] = [0];
    const isAnswered = SendMessageTimeoutW(this.#window, message, first, second, 0, ANSWER_TIMEOUT_MS, answer);
    return isAnswered ? Number(answer[0]) : null;
  }

  /** Returns when the icon has left the tray: one whose process has gone stays until the pointer touches it. */
  close(): void {
    process.off('exit', this.#closeAtExit);
    this.#open(GATE.closed);
    this.ask(WM.FINISH);
    this.#window = null;
  }

  #open(gate: number): void {
    Atomics.store(this.#gates, gate, 1);
    Atomics.notify(this.#gates, gate);
  }
}
