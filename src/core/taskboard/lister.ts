import { type ChildProcess, spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';
import { DeadlineError } from '../../shared/base/deadline.js';
import type { JsonRecord } from '../agents/parseHelpers.js';
import { LONGEST_OPERATION_MS } from '../fs/localFs.js';
import { SilentFolders } from '../fs/silentFolders.js';
import type { FileVersion } from './history/historyReader.js';

/** A process that hangs is ended after this time, and its folder is then asked again. */
const LONGEST_HANG_MS = 3 * LONGEST_OPERATION_MS;
/** The wait for a folder that did not answer the last time: the rest of the board must not stand still again. */
const RETRY_LIMIT_MS = 1000;
/** Without a question for so long, nobody looks at the board. */
const IDLE_MS = 15_000;

export type FolderEntry =
  | { readonly kind: 'folder'; readonly name: string }
  | ({ readonly kind: 'file'; readonly name: string } & FileVersion)
  | { readonly kind: 'unreadable'; readonly name: string; readonly failure: ListingFailure };

/** Looks into the agents' folders. Every question answers or fails within seconds; a failure carries its code. */
export interface Lister {
  /** The folders in it, and its regular files with that ending. */
  entries(folder: string, suffix: string): Promise<readonly FolderEntry[]>;
  /** The rows of the threads in Codex's state database that changed since `cutoffMs`. */
  codexThreads(codexHome: string, cutoffMs: number): Promise<readonly JsonRecord[]>;
  stop(): void;
}

export type ListingQuestion =
  | { readonly kind: 'entries'; readonly folder: string; readonly suffix: string }
  | { readonly kind: 'codexThreads'; readonly folder: string; readonly cutoffMs: number };

export type ListingAnswer<Value> = { readonly value: Value } | { readonly failure: ListingFailure };

export interface ListingFailure {
  readonly code: string | null;
  readonly message: string;
}

/**
 * Lists in a process of its own, which lives while it is asked. Not through `FsPort`: awaited one by one, thousands of
 * files cost twenty times as much, and what hangs takes the collectors' threads. Nor on a thread: one that hangs inside
 * SQLite cannot be ended, and may hold a lock that every database of the process needs.
 */
export class ProcessLister implements Lister {
  readonly #folders = new SilentFolders(LONGEST_OPERATION_MS);
  /** The folders whose last question has missed its deadline. */
  readonly #late = new Set<string>();
  readonly #processes = new Set<ChildProcess>();
  #idle: ChildProcess | null = null;
  #idleEnd: NodeJS.Timeout | undefined;
  #isStopped = false;

  entries(folder: string, suffix: string): Promise<readonly FolderEntry[]> {
    return this.#ask({ kind: 'entries', folder, suffix });
  }

  codexThreads(codexHome: string, cutoffMs: number): Promise<readonly JsonRecord[]> {
    return this.#ask({ kind: 'codexThreads', folder: codexHome, cutoffMs });
  }

  stop(): void {
    this.#isStopped = true;
    clearTimeout(this.#idleEnd);
    for (const child of this.#processes) this.#end(child);
  }

  async #ask<Value>(question: ListingQuestion): Promise<Value> {
    if (this.#isStopped) throw new Error('the listing was stopped');
    const { folder } = question;
    const limitMs = this.#late.has(folder) ? RETRY_LIMIT_MS : LONGEST_OPERATION_MS;
    const answer = await this.#folders
      .ask(folder, () => this.#send<Value>(question), limitMs)
      .catch((error) => {
        if (error instanceof DeadlineError) this.#late.add(folder);
        throw error;
      });
    if ('value' in answer) return answer.value;
    throw Object.assign(new Error(answer.failure.message), { code: answer.failure.code });
  }

  /** Settles with the answer or with the end of the process: beside one that cannot be ended, no other is begun. */
  #send<Value>(question: ListingQuestion): Promise<ListingAnswer<Value>> {
    const child = this.#idle ?? this.#start();
    this.#idle = null;
    clearTimeout(this.#idleEnd);
    const giveUp = setTimeout(() => this.#end(child), LONGEST_HANG_MS).unref();
    return new Promise<ListingAnswer<Value>>((resolve, reject) => {
      const ended = (reason: unknown) => reject(new Error(`the listing process ended: ${reason}`));
      const exited = (code: number | null, signal: string | null) => ended(code ?? signal);
      child.once('error', ended).once('exit', exited);
      child.once('message', (answer: ListingAnswer<Value>) => {
        child.off('error', ended).off('exit', exited);
        this.#late.delete(question.folder);
        this.#rest(child);
        resolve(answer);
      });
      // A process that could not be started has no channel, and says so in a moment.
      if (child.connected) child.send(question);
    }).finally(() => clearTimeout(giveUp));
  }

  #start(): ChildProcess {
    const script = fileURLToPath(new URL('./listerProcess.js', import.meta.url));
    const child = spawn(process.execPath, [script], {
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      windowsHide: true,
    });
    this.#processes.add(child);
    child.on('error', () => this.#end(child)).on('exit', () => this.#end(child));
    child.unref();
    child.channel?.unref();
    return child;
  }

  #rest(child: ChildProcess): void {
    if (this.#idle || !this.#processes.has(child)) {
      this.#end(child);
      return;
    }
    this.#idle = child;
    this.#idleEnd = setTimeout(() => this.#end(child), IDLE_MS).unref();
  }

  #end(child: ChildProcess): void {
    if (this.#idle === child) this.#idle = null;
    if (this.#processes.delete(child)) child.kill('SIGKILL');
  }
}
