import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { GIT_ENVIRONMENT } from '../../core/git/runGit.js';
import {
  type ConnectionFailure,
  connectionClosedError,
  type ExecLimits,
  type RemoteConnection,
  RemoteShellError,
  type RemoteShellStatus,
  type ShellResponse,
} from '../../core/remote/connection.js';
import { isBase64 } from '../../core/remote/scripts/fileAnswers.js';
import { shQuote } from '../../core/remote/scripts/quoting.js';
import { clockSkewMs, REMOTE_TIME_COMMAND } from '../../core/remote/scripts/remoteClock.js';
import { type Schedule, scheduleInBackground } from '../../core/runtime/schedule.js';
import { createSerialQueue } from '../../shared/base/serialQueue.js';
import { sameJson } from '../../shared/model/sameJson.js';
import { sshAliasProblem } from '../../shared/remote/sshAlias.js';
import { buildFramedRequest, FrameReader } from './framing.js';
import {
  frameFailure,
  handshakeFailure,
  overflowFailure,
  pauseFailure,
  startFailure,
  timeoutFailure,
} from './shellFailures.js';
import { spawnClient, sshArguments, sshExecutable } from './sshClient.js';
import { classifySshError } from './sshErrors.js';

/** The pause after each failure in a row; the last one repeats. A machine that is off costs an attempt now and then. */
export const RECONNECT_BACKOFF_MS = [5_000, 30_000, 120_000, 300_000] as const;
export const DEFAULT_EXEC_TIMEOUT_MS = 30_000;
export const DEFAULT_EXEC_MAX_BYTES = 16 * 1024 * 1024;
export const DEFAULT_CONNECT_TIMEOUT_MS = 30_000;

const STDERR_TAIL_BYTES = 8 * 1024;
const FRAME_SLACK_BYTES = 8 * 1024;
const HANDSHAKE_MAX_BYTES = 64 * 1024;
const CLOCK_MAX_BYTES = 1024;

/** How long the last words of a client that ended are waited for. A proxy that it started may hold the pipe for ever. */
const LAST_WORDS_MS = 250;

/** Every tool answers untranslated, and git as it does on this machine. */
const ENVIRONMENT_SCRIPT = Object.entries({ LC_ALL: 'C', ...GIT_ENVIRONMENT })
  .map(([name, value]) => (value === undefined ? `unset ${name}\n` : `export ${name}=${shQuote(value)}\n`))
  .join('');
const HANDSHAKE_SCRIPT = `echo READY; printf '%s' "$HOME" | base64 -w0; echo`;

export interface RemoteShellOptions {
  readonly alias: string;
  readonly sshPath?: string;
  readonly connectTimeoutMs?: number;
  readonly deps?: Partial<RemoteShellDeps>;
}

export interface RemoteShellDeps {
  readonly spawn: (command: string, args: readonly string[]) => ChildProcessWithoutNullStreams;
  readonly now: () => number;
  readonly setTimer: Schedule;
  readonly nonce: () => string;
}

const DEFAULT_DEPS: RemoteShellDeps = {
  spawn: spawnClient,
  now: () => Date.now(),
  setTimer: scheduleInBackground,
  nonce: () => randomBytes(12).toString('hex'),
};

/** One run of the client. Whatever it still says after it was given up is ignored. */
interface Client {
  readonly process: ChildProcessWithoutNullStreams;
  readonly reader: FrameReader;
  stderrTail: string;
}

interface ActiveRequest {
  readonly maxBytes: number;
  readonly clearTimer: () => void;
  readonly resolve: (response: ShellResponse) => void;
  readonly reject: (error: RemoteShellError) => void;
}

/** A status while it is put together. */
type StatusFields = Pick<RemoteShellStatus, 'state'> & {
  readonly [Field in keyof RemoteShellStatus]: RemoteShellStatus[Field] | undefined;
};

/**
 * One lasting shell on a remote machine, through the user's own SSH client and configuration. The client of Windows
 * cannot share a connection, and a key exchange for every poll would cost far too much.
 */
export class RemoteShell implements RemoteConnection {
  readonly alias: string;
  readonly #sshPath: string;
  readonly #connectTimeoutMs: number;
  readonly #deps: RemoteShellDeps;
  readonly #inTurn = createSerialQueue();
  readonly #listeners = new Set<(status: RemoteShellStatus) => void>();
  #status: RemoteShellStatus = { state: 'idle' };
  #client: Client | null = null;
  #active: ActiveRequest | null = null;
  /** Moves with every `close`: a request that was waiting then must not connect again. */
  #generation = 0;
  #failuresInARow = 0;
  /** Present during the pause after a failure. Its timer ends it also when the clock was set back. */
  #pause: { readonly untilMs: number; readonly clearTimer: () => void } | null = null;

  /** Starts nothing yet. Throws for an alias that cannot be the destination of the client. */
  constructor({ alias, sshPath = sshExecutable(), connectTimeoutMs, deps }: RemoteShellOptions) {
    const problem = sshAliasProblem(alias);
    if (problem !== null) throw new Error(problem);
    this.alias = alias;
    this.#sshPath = sshPath;
    this.#connectTimeoutMs = connectTimeoutMs ?? DEFAULT_CONNECT_TIMEOUT_MS;
    this.#deps = { ...DEFAULT_DEPS, ...deps };
  }

  get home(): string | undefined {
    return this.#status.home;
  }

  status(): RemoteShellStatus {
    return { ...this.#status };
  }

  onStatus(listener: (status: RemoteShellStatus) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  exec(script: string, limits: ExecLimits = {}): Promise<ShellResponse> {
    const { timeoutMs = DEFAULT_EXEC_TIMEOUT_MS, maxBytes = DEFAULT_EXEC_MAX_BYTES } = limits;
    const generation = this.#generation;
    return this.#inTurn(async () => {
      if (generation !== this.#generation) throw connectionClosedError();
      const client = this.#client ?? (await this.#connect());
      const response = await this.#send(client, script, timeoutMs, maxBytes);
      this.#publish({ ...this.#status, lastOkMs: this.#deps.now() });
      return response;
    });
  }

  resetBackoff(): void {
    this.#forgetFailures();
    this.#publish({ ...this.#status, retryAtMs: undefined });
  }

  close(): void {
    this.#generation += 1;
    this.#forgetFailures();
    this.#disconnect(connectionClosedError());
    this.#enter({ state: 'idle' });
  }

  async #connect(): Promise<Client> {
    const { now } = this.#deps;
    const pauseLeftMs = this.#pause === null ? 0 : this.#pause.untilMs - now();
    if (pauseLeftMs > 0) throw new RemoteShellError(pauseFailure(this.#status, pauseLeftMs));
    const client = this.#startClient();
    const greeting = await this.#send(client, HANDSHAKE_SCRIPT, this.#connectTimeoutMs, HANDSHAKE_MAX_BYTES);
    // Before it stands whatever the start files over there print, perhaps without a line end.
    const [ready, home] = greeting.stdout.toString('latin1').split('\n').slice(-3);
    if (!ready?.endsWith('READY') || home === undefined || !isBase64(home)) throw this.#fail(handshakeFailure());

    const beforeMs = now();
    const time = await this.#send(client, REMOTE_TIME_COMMAND, this.#connectTimeoutMs, CLOCK_MAX_BYTES);
    const afterMs = now();
    if (client !== this.#client) throw connectionClosedError();
    this.#forgetFailures();
    this.#publish({
      state: 'connected',
      lastOkMs: afterMs,
      home: Buffer.from(home, 'base64').toString('utf8'),
      clockSkewMs: clockSkewMs(beforeMs, afterMs, time.stdout.toString('latin1')),
    });
    return client;
  }

  #startClient(): Client {
    this.#enter({ state: 'connecting' });
    let process: ChildProcessWithoutNullStreams;
    try {
      process = this.#deps.spawn(this.#sshPath, sshArguments(this.alias));
    } catch (error) {
      throw this.#fail(startFailure(error));
    }
    const client: Client = { process, reader: new FrameReader(), stderrTail: '' };
    this.#client = client;
    const fail = (failure: ConnectionFailure) => client === this.#client && this.#fail(failure);
    process.on('error', (error) => fail(startFailure(error)));
    process.on('exit', (exitCode) => {
      const classify = () => fail(classifySshError(client.stderrTail, exitCode, this.alias));
      process.on('close', classify);
      this.#deps.setTimer(classify, LAST_WORDS_MS);
    });
    // A write fails only when the client has ended, and its end tells why.
    process.stdin.on('error', () => {});
    process.stdout.on('data', (chunk: Buffer) => this.#receive(client, chunk));
    process.stderr.setEncoding('utf8').on('data', (text: string) => {
      client.stderrTail = (client.stderrTail + text).slice(-STDERR_TAIL_BYTES);
    });
    process.stdin.write(ENVIRONMENT_SCRIPT);
    return client;
  }

  #send(client: Client, script: string, timeoutMs: number, maxBytes: number): Promise<ShellResponse> {
    return new Promise((resolve, reject) => {
      if (client !== this.#client) throw connectionClosedError();
      const nonce = this.#deps.nonce();
      const request = buildFramedRequest(script, nonce);
      const giveUp = () => this.#fail(timeoutFailure(this.alias, this.#status.state === 'connecting'));
      this.#active = { maxBytes, resolve, reject, clearTimer: this.#deps.setTimer(giveUp, timeoutMs) };
      client.reader.begin(nonce);
      client.process.stdin.write(request);
    });
  }

  #receive(client: Client, chunk: Buffer): void {
    if (client !== this.#client) return;
    const result = client.reader.push(chunk);
    const active = this.#active;
    if (active === null) return;
    if (result.state === 'done') {
      this.#active = null;
      active.clearTimer();
      active.resolve(result.response);
    } else if (result.state === 'invalid') {
      this.#fail(frameFailure(result.reason));
    } else if (client.reader.length > active.maxBytes + FRAME_SLACK_BYTES) {
      this.#fail(overflowFailure(active.maxBytes));
    }
  }

  /** Every failure ends the client: nobody knows where in its answer it stands. */
  #fail(failure: ConnectionFailure): RemoteShellError {
    const error = new RemoteShellError(failure);
    const { kind, message, hint, detail } = error;
    this.#disconnect(error);
    if (kind === 'overflow') this.#enter({ state: 'idle' });
    else this.#enter({ state: 'error', errorKind: kind, message, hint, detail, retryAtMs: this.#beginPause() });
    return error;
  }

  #disconnect(error: RemoteShellError): void {
    const [active, client] = [this.#active, this.#client];
    this.#active = null;
    this.#client = null;
    active?.clearTimer();
    active?.reject(error);
    if (client === null) return;
    const { stdin, stdout, stderr } = client.process;
    for (const pipe of [stdin, stdout, stderr]) pipe.destroy();
    client.process.kill();
  }

  /** Answers when it ends. */
  #beginPause(): number {
    const pauseMs = RECONNECT_BACKOFF_MS[this.#failuresInARow] ?? Math.max(...RECONNECT_BACKOFF_MS);
    this.#failuresInARow += 1;
    this.#endPause();
    const untilMs = this.#deps.now() + pauseMs;
    this.#pause = { untilMs, clearTimer: this.#deps.setTimer(() => this.#endPause(), pauseMs) };
    return untilMs;
  }

  #endPause(): void {
    this.#pause?.clearTimer();
    this.#pause = null;
  }

  #forgetFailures(): void {
    this.#failuresInARow = 0;
    this.#endPause();
  }

  /** Another state, with what is known of the machine from earlier ones. */
  #enter(fields: StatusFields): void {
    const { lastOkMs, home, clockSkewMs } = this.#status;
    this.#publish({ ...fields, lastOkMs, home, clockSkewMs });
  }

  #publish(fields: StatusFields): void {
    const present = Object.entries(fields).filter(([, value]) => value !== undefined);
    const status: RemoteShellStatus = { ...Object.fromEntries(present), state: fields.state };
    if (sameJson(status, this.#status)) return;
    this.#status = status;
    for (const listener of [...this.#listeners]) listener({ ...status });
  }
}
