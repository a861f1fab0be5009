import { type ChildProcess, spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { checkDatabase, type DatabaseHealth, type ReadOptions } from './health.js';

/** How long a check may take. A healthy file takes well under a second; a stuck disk must not hold the maintenance. */
const DB_CHECK_TIMEOUT_MS = 5 * 60 * 1000;

/** Daily checks in a row without a verdict from which on somebody should know. */
const MISSED_VERDICTS_TO_REPORT = 3;

/** What the worker says: once that it runs, and once how its check ended. */
export type DbCheckMessage =
  | { readonly ready: true }
  | { readonly ok: true; readonly health: DatabaseHealth }
  | { readonly ok: false; readonly message: string };

export interface OffThreadCheckOptions {
  readonly log?: ((level: 'warn' | 'error', event: string, message: string) => void) | undefined;
  readonly timeoutMs?: number;
  /** The check on this thread, for when the worker fails. */
  readonly inline?: typeof checkDatabase;
  /** The script of the worker. */
  readonly workerPath?: string;
}

type WorkerOutcome =
  | { readonly kind: 'verdict'; readonly health: DatabaseHealth }
  | { readonly kind: 'timeout' }
  | { readonly kind: 'failure'; readonly event: string; readonly text: string };

/**
 * `checkDatabase` without holding this thread; null when it did not finish in time, which says nothing about the file.
 * Never rejects.
 */
export async function checkDatabaseOffThread(
  dbPath: string,
  { allowWrite = true }: ReadOptions = {},
  options: OffThreadCheckOptions = {},
): Promise<DatabaseHealth | null> {
  const { log, inline = checkDatabase } = options;
  const workerPath = options.workerPath ?? fileURLToPath(new URL('./integrityWorker.js', import.meta.url));
  const timeoutMs = Math.max(1, Math.floor(options.timeoutMs ?? DB_CHECK_TIMEOUT_MS));
  const outcome = await runWorker([workerPath, dbPath, String(allowWrite)], timeoutMs);
  if (outcome.kind === 'verdict') return outcome.health;
  if (outcome.kind === 'timeout') {
    const text = `the database check was not back after ${timeoutMs} ms; it was stopped without a verdict`;
    log?.('warn', 'db_check_timeout', text);
    return null;
  }
  const text = `the database check worker ${outcome.text}; the database is checked on the main thread`;
  log?.('error', outcome.event, text);
  return inline(dbPath, { allowWrite });
}

/** A process and not a thread: quitting would wait for a thread that is inside SQLite. */
function runWorker(args: readonly string[], timeoutMs: number): Promise<WorkerOutcome> {
  return new Promise((resolve) => {
    let worker: ChildProcess;
    try {
      worker = spawn(process.execPath, args, { stdio: ['ignore', 'ignore', 'inherit', 'ipc'], windowsHide: true });
    } catch (error) {
      resolve({ kind: 'failure', event: 'db_check_worker_unavailable', text: `could not be created: ${error}` });
      return;
    }
    let isReady = false;
    const end = () => worker.kill('SIGKILL');
    // Only the first outcome counts: ending the worker makes it report its exit.
    const settle = (outcome: WorkerOutcome) => {
      clearTimeout(deadline);
      process.off('exit', end);
      end();
      resolve(outcome);
    };
    const fail = (reason: string) =>
      settle(
        isReady
          ? { kind: 'failure', event: 'db_check_worker_died', text: reason }
          : { kind: 'failure', event: 'db_check_worker_unavailable', text: `could not be started: it ${reason}` },
      );
    const deadline = setTimeout(() => settle({ kind: 'timeout' }), timeoutMs);
    worker.on('message', (message: DbCheckMessage) => {
      if ('ready' in message) isReady = true;
      else if (message.ok) settle({ kind: 'verdict', health: message.health });
      else settle({ kind: 'failure', event: 'db_check_failed', text: `failed: ${message.message}` });
    });
    worker.on('error', (error) => fail(`stopped: ${error.message}`));
    worker.on('exit', (code, signal) => fail(`exited with code ${code ?? signal}`));

    // A check neither keeps the program from ending nor outlives it.
    process.once('exit', end);
    deadline.unref();
    worker.unref();
    worker.channel?.unref();
  });
}

/** Counts the daily checks in a row that ended without a verdict. */
export class MissedVerdicts {
  #count = 0;

  get count(): number {
    return this.#count;
  }

  /** True when it is time to say so. */
  record(health: DatabaseHealth | null): boolean {
    this.#count = health ? 0 : this.#count + 1;
    return this.#count >= MISSED_VERDICTS_TO_REPORT;
  }
}
