import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { Socket } from 'node:net';
import { errorText, firstLine } from '../shared/base/text.js';

/** A healthy helper answers within milliseconds. */
const HELPER_TIMEOUT_MS = 4000;

/** A broken helper must not become a process start at every poll. */
const RESTART_BACKOFF_MS = 60_000;

const STDERR_TAIL_LENGTH = 500;

/** The helper is not there: a broken installation. */
export class HelperMissingError extends Error {
  override readonly name = 'HelperMissingError';

  constructor(helper: string) {
    super(`${helper} was not built into this application`);
  }
}

interface Program {
  readonly file: string;
  readonly args: readonly string[];
}

export interface ResidentHelperOptions {
  /** Begins every error message. */
  readonly name: string;
  /** Finds the program; asked once. */
  readonly locate: () => Program | null;
  readonly now?: () => number;
  readonly timeoutMs?: number;
}

interface Question {
  readonly resolve: (line: string) => void;
  readonly reject: (error: Error) => void;
  readonly timer: NodeJS.Timeout;
}

/**
 * A helper program that stays running: one line "query" in, one line out. It is started at the first question
 * and ends when its standard input closes, with this process at the latest.
 */
export class ResidentHelper {
  readonly #options: ResidentHelperOptions;
  readonly #now: () => number;
  #program: Program | null | undefined;
  #process: ChildProcessWithoutNullStreams | null = null;
  #question: Question | null = null;
  #inFlight: Promise<string> | null = null;
  #lastFailure: { readonly atMs: number; readonly reason: string } | null = null;

  constructor(options: ResidentHelperOptions) {
    this.#options = options;
    this.#now = options.now ?? Date.now;
  }

  /** The helper's answer of now. Callers that overlap share one. */
  query(): Promise<string> {
    this.#inFlight ??= this.#ask().finally(() => {
      this.#inFlight = null;
    });
    return this.#inFlight;
  }

  /** Ends the helper. A later question starts it again. */
  dispose(): void {
    const helper = this.#process;
    this.#process = null;
    helper?.stdin.end();
    helper?.kill();
    this.#takeQuestion()?.reject(this.#error('stopped'));
  }

  async #ask(): Promise<string> {
    const helper = this.#process ?? this.#start();
    const timeoutMs = this.#options.timeoutMs ?? HELPER_TIMEOUT_MS;
    return new Promise((resolve, reject) => {
      const timer = setTimeout(() => {
        this.#gone(helper, `no answer within ${timeoutMs} ms`);
        helper.kill('SIGKILL');
      }, timeoutMs);
      this.#question = { resolve, reject, timer };
      helper.stdin.write('query\n');
    });
  }

  #start(): ChildProcessWithoutNullStreams {
    if (this.#program === undefined) this.#program = this.#options.locate();
    if (this.#program === null) throw new HelperMissingError(this.#options.name);
    const failure = this.#lastFailure;
    if (failure && this.#now() - failure.atMs < RESTART_BACKOFF_MS) {
      throw this.#error(`${failure.reason}, waiting before it is started again`);
    }
    let helper: ChildProcessWithoutNullStreams;
    try {
      helper = spawn(this.#program.file, this.#program.args, { stdio: 'pipe', windowsHide: true });
    } catch (error) {
      // Windows refuses a damaged or blocked program this way.
      throw this.#failed(firstLine(errorText(error)));
    }
    this.#process = helper;
    // Neither the helper nor its pipes may keep this process alive.
    helper.unref();
    for (const pipe of helper.stdio) if (pipe instanceof Socket) pipe.unref();
    // Writing to a helper that has just died fails; its end reports the death.
    helper.stdin.on('error', () => undefined);
    this.#listen(helper);
    return helper;
  }

  #listen(helper: ChildProcessWithoutNullStreams): void {
    let received = '';
    helper.stdout.setEncoding('utf8').on('data', (text: string) => {
      if (helper !== this.#process) return;
      const lines = (received + text).split('\n');
      received = lines.pop() ?? '';
      for (const line of lines) if (line.trim() !== '') this.#takeQuestion()?.resolve(line.trim());
    });
    let complaints = '';
    helper.stderr.setEncoding('utf8').on('data', (text: string) => {
      complaints = (complaints + text).slice(-STDERR_TAIL_LENGTH);
    });
    helper.on('error', (error) => this.#gone(helper, firstLine(error.message)));
    helper.on('close', (code) => {
      const lastWords = complaints.trim().split(/\r?\n/).at(-1);
      this.#gone(helper, `exited with code ${code}${lastWords ? `: ${lastWords}` : ''}`);
    });
  }

  #gone(helper: ChildProcessWithoutNullStreams, reason: string): void {
    if (helper !== this.#process) return;
    this.#process = null;
    const failure = this.#failed(reason);
    this.#takeQuestion()?.reject(failure);
  }

  #failed(reason: string): Error {
    this.#lastFailure = { atMs: this.#now(), reason };
    return this.#error(reason);
  }

  #takeQuestion(): Question | null {
    const question = this.#question;
    this.#question = null;
    clearTimeout(question?.timer);
    return question;
  }

  #error(reason: string): Error {
    return new Error(`${this.#options.name}: ${reason}`);
  }
}
