import { Worker } from 'node:worker_threads';
import type { DayAnalyticsInput, DayAnalyticsResult } from '../../shared/analytics/dayAnalytics.js';
import type { RangeContext, RangeContextInput } from '../../shared/attribution/rangeContext.js';
import { timeZoneMark } from '../../shared/i18n/texts.js';
import type { TopicBlocksInput, TopicBlocksResult } from '../../shared/topics/topicBlocks.js';
import type { TrackerLog } from '../log/processLog.js';
import type { NoteDay, NoteWorkspaces } from '../notes/noteWorkspaces.js';
import { type Computation, compute, type WorkerMessage, type WorkerRequest } from './computations.js';

/** How long a caller waits for a computation, its time in the queue included. */
const CONTEXT_TIMEOUT_MS = 30_000;

/** The `code` of the error by which callers know that a computation was not back in time. */
export const COMPUTATION_TIMEOUT = 'computation_timeout';

/** What the log calls the computations. */
const NAMES: Readonly<Record<Computation['kind'], string>> = {
  context: 'range context',
  topics: 'topic blocks',
  analytics: 'day analytics',
  notes: 'note workspaces',
};

const POOL_CLOSED = 'The range context pool is closed.';

export interface RangeContextPoolOptions {
  readonly log?: Pick<TrackerLog, 'write'> | undefined;
  readonly timeoutMs?: number;
  /** The script of the thread. */
  readonly workerUrl?: URL;
}

export class ComputationTimeoutError extends Error {
  override readonly name = 'ComputationTimeoutError';
  readonly code = COMPUTATION_TIMEOUT;

  constructor(timeoutMs: number) {
    super(`The range context took longer than ${timeoutMs} ms.`);
  }
}

interface Job extends WorkerRequest {
  readonly deadline: NodeJS.Timeout;
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
}

interface Thread {
  readonly worker: Worker;
  /** A thread stays in the time zone in which it started. */
  readonly zone: string;
  ready: boolean;
}

/**
 * Runs the computations that would stall the collectors for hundreds of milliseconds, one after the other on one thread.
 * The thread starts with the first of them. Where none can start, they run on this thread.
 */
export class RangeContextPool {
  readonly #log: Pick<TrackerLog, 'write'> | undefined;
  readonly #timeoutMs: number;
  readonly #workerUrl: URL;
  /** In the order of their calls. */
  readonly #waiting = new Map<number, Job>();
  #thread: Thread | null = null;
  #lastId = 0;
  #mode: 'worker' | 'inline' = 'worker';
  #closed = false;

  constructor({ log, timeoutMs = CONTEXT_TIMEOUT_MS, workerUrl }: RangeContextPoolOptions = {}) {
    this.#log = log;
    this.#timeoutMs = timeoutMs;
    this.#workerUrl = workerUrl ?? new URL('./computeWorker.js', import.meta.url);
  }

  /** `inline` once it is known that no thread can start. */
  get mode(): 'worker' | 'inline' {
    return this.#mode;
  }

  run(input: RangeContextInput): Promise<RangeContext> {
    return this.#submit({ kind: 'context', input }) as Promise<RangeContext>;
  }

  runTopicBlocks(input: TopicBlocksInput): Promise<TopicBlocksResult> {
    return this.#submit({ kind: 'topics', input }) as Promise<TopicBlocksResult>;
  }

  runAnalytics(input: DayAnalyticsInput): Promise<DayAnalyticsResult> {
    return this.#submit({ kind: 'analytics', input }) as Promise<DayAnalyticsResult>;
  }

  runNoteWorkspaces(input: NoteDay): Promise<NoteWorkspaces> {
    return this.#submit({ kind: 'notes', input }) as Promise<NoteWorkspaces>;
  }

  /** Fails what is waiting, and everything that comes later. */
  async close(): Promise<void> {
    this.#closed = true;
    const thread = this.#thread;
    this.#thread = null;
    this.#failAll(POOL_CLOSED);
    await thread?.worker.terminate();
  }

  async #submit(computation: Computation): Promise<unknown> {
    if (this.#closed) throw new Error(POOL_CLOSED);
    if (this.#thread !== null && this.#thread.zone !== timeZoneMark()) this.#replaceThread();
    if (this.#mode === 'inline') {
      // Never inside the call: whoever calls goes on first, as with a thread.
      await null;
      return compute(computation);
    }
    return new Promise((resolve, reject) => {
      this.#lastId += 1;
      const deadline = setTimeout(() => this.#giveUp(job), this.#timeoutMs).unref();
      const job: Job = { id: this.#lastId, computation, deadline, resolve, reject };
      this.#waiting.set(job.id, job);
      this.#post(job);
    });
  }

  #post(job: Job): void {
    const thread = this.#thread ?? this.#start();
    if (thread === null) return;
    // An idle thread does not keep the process; one with work does.
    thread.worker.ref();
    try {
      const request: WorkerRequest = { id: job.id, computation: job.computation };
      thread.worker.postMessage(request);
    } catch (error) {
      // Not plain data: the thread will never hear of it.
      this.#settle(job);
      job.reject(error as Error);
    }
  }

  /** Null when the system has no thread for us; the waiting computations are done then. */
  #start(): Thread | null {
    let thread: Thread;
    try {
      thread = { worker: new Worker(this.#workerUrl), zone: timeZoneMark(), ready: false };
    } catch (error) {
      this.#computeInline(String(error));
      return null;
    }
    this.#thread = thread;
    thread.worker.on('message', (message: WorkerMessage) => this.#receive(thread, message));
    thread.worker.on('error', (error) => this.#lose(thread, String(error)));
    thread.worker.on('exit', (code) => this.#lose(thread, `The range context worker exited with code ${code}.`));
    return thread;
  }

  #receive(thread: Thread, message: WorkerMessage): void {
    if ('ready' in message) {
      thread.ready = true;
      return;
    }
    // An answer that comes after its deadline finds nobody waiting.
    const job = this.#waiting.get(message.id);
    if (job === undefined) return;
    this.#settle(job);
    if (message.ok) job.resolve(message.result);
    else job.reject(new Error(message.message));
  }

  /** The thread is stuck, on this job or on one before it. The others get a new one; their deadlines go on. */
  #giveUp(job: Job): void {
    this.#settle(job);
    job.reject(new ComputationTimeoutError(this.#timeoutMs));
    const text = `${NAMES[job.computation.kind]} not back after ${this.#timeoutMs} ms, worker restarted`;
    this.#log?.write('warn', 'context_timeout', text);
    this.#replaceThread();
  }

  #replaceThread(): void {
    void this.#thread?.worker.terminate();
    this.#thread = null;
    for (const waiting of [...this.#waiting.values()]) this.#post(waiting);
  }

  /** The thread ended by itself. It reports that twice after an error, and we may have ended it. */
  #lose(thread: Thread, errorText: string): void {
    if (thread !== this.#thread) return;
    this.#thread = null;
    if (!thread.ready) {
      this.#computeInline(errorText);
      return;
    }
    if (this.#waiting.size > 0) this.#log?.write('error', 'context_worker_died', errorText);
    this.#failAll(`The range context worker stopped: ${errorText}`);
  }

  #computeInline(errorText: string): void {
    this.#mode = 'inline';
    const text = 'the range context worker could not be started, it is computed on the main thread';
    this.#log?.write('error', 'context_worker_unavailable', `${text}: ${errorText}`);
    for (const job of [...this.#waiting.values()]) {
      this.#settle(job);
      try {
        job.resolve(compute(job.computation));
      } catch (error) {
        job.reject(error as Error);
      }
    }
  }

  #failAll(message: string): void {
    for (const job of [...this.#waiting.values()]) {
      this.#settle(job);
      job.reject(new Error(message));
    }
  }

  #settle(job: Job): void {
    clearTimeout(job.deadline);
    this.#waiting.delete(job.id);
    if (this.#waiting.size === 0) this.#thread?.worker.unref();
  }
}
