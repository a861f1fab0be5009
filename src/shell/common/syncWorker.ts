import { MessageChannel, type MessagePort, parentPort, receiveMessageOnPort, Worker } from 'node:worker_threads';

/** Questions come in bursts, such as a start or a row of attempts; between them the thread's memory is given back. */
const KEEP_MS = 10_000;

interface Question {
  readonly input: unknown;
  readonly answered: Int32Array;
  readonly port: MessagePort;
}

/**
 * Runs a module made with `answerQuestions` in a thread of its own, for the few questions that need an answer at once
 * and that only somebody slow can give. Asking takes about a millisecond, the first time some 50 for the thread.
 */
export class SyncWorker {
  #worker: Worker | null = null;
  #idle: NodeJS.Timeout | null = null;

  constructor(private readonly module: URL) {}

  /** Starts the thread without waiting for it. */
  warmUp(): Worker {
    if (this.#idle) clearTimeout(this.#idle);
    this.#idle = setTimeout(() => this.close(), KEEP_MS).unref();
    if (!this.#worker) {
      this.#worker = new Worker(this.module, { execArgv: [] });
      this.#worker.unref();
      // What went wrong in there shows as the missing answer.
      this.#worker.on('error', () => this.close());
    }
    return this.#worker;
  }

  /** Stands still until the answer is there. Undefined when the other side failed or took longer. */
  ask<T>(input: unknown, timeoutMs: number): T | undefined {
    const answered = new Int32Array(new SharedArrayBuffer(4));
    const { port1, port2 } = new MessageChannel();
    const question: Question = { input, answered, port: port2 };
    this.warmUp().postMessage(question, [port2]);
    Atomics.wait(answered, 0, 0, timeoutMs);
    const answer = receiveMessageOnPort(port1) as { message: T } | undefined;
    port1.close();
    return answer?.message;
  }

  close(): void {
    if (this.#idle) clearTimeout(this.#idle);
    void this.#worker?.terminate();
    this.#idle = this.#worker = null;
  }
}

/** The one statement of a module that a `SyncWorker` runs. */
export function answerQuestions<I, O>(run: (input: I) => Promise<O>): void {
  parentPort?.on('message', async ({ input, answered, port }: Question) => {
    try {
      port.postMessage(await run(input as I));
    } catch {
      // No answer is the answer.
    }
    port.close();
    Atomics.store(answered, 0, 1);
    Atomics.notify(answered, 0);
  });
}
