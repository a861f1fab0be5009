import { realpath, stat } from 'node:fs/promises';
import path from 'node:path';
import type { FileChangeEvent } from '../../core/providers/ports.js';
import { endsWithin } from '../../shared/base/deadline.js';
import { createSerialQueue } from '../../shared/base/serialQueue.js';
import type { Clock } from '../../shared/model/clock.js';

/** A drive that is gone never answers. */
const LONGEST_LOOK_MS = 15_000;
/** Looks that pass at the most until a folder that could not be watched is tried again. */
const LONGEST_BREAK = 64;

/**
 * The library keeps one native watch for all subscriptions to a folder, and ends it in the background. A subscription
 * that began meanwhile would stay silent, so in the whole process one change waits for the other.
 */
const inTurn = createSerialQueue();

export type TreeChange = Pick<FileChangeEvent, 'path' | 'kind'>;

export interface TreeListener {
  changed(changes: readonly TreeChange[]): void;
  /** Parts of the tree are not watched, and why; null when all of it is again. */
  incomplete(problem: string | null): void;
  /** Nothing will be told any more. */
  ended(problem: string): void;
}

export interface Subscription {
  unsubscribe(): Promise<void>;
}

/** Watches everything below a folder. Rejects when that is not possible. */
export type Subscribe = (folder: string, listener: TreeListener) => Promise<Subscription>;

/** The folder that a path leads to. */
interface Target {
  readonly realPath: string;
  /** Differs for another folder at the same path, such as a drive that was mounted there. */
  readonly identity: string;
}

/** Watches whichever folder a chosen path leads to, and reports its changes below that path. */
export class FolderWatch {
  #problem: string | null = null;
  /** Holds only until the drive answers again; its subscription goes on meanwhile. */
  #isSilent = false;
  #subscription: Subscription | null = null;
  /** Of the folder that was last subscribed to, also in vain. */
  #identity: string | null = null;
  #failures = 0;
  /** Looks that are left until a failed subscription is tried again. */
  #break = 0;
  /** Outlives a look that gave up on it: each further question would cost another thread. */
  #target: Promise<Target | null> | null = null;
  #isLooking = false;
  #isClosed = false;

  constructor(
    readonly root: string,
    private readonly subscribe: Subscribe,
    private readonly clock: Clock,
    private readonly listener: (events: readonly FileChangeEvent[]) => void,
  ) {}

  get isWatching(): boolean {
    return this.#subscription !== null;
  }

  /** Why it is not watched, or what the system complained about last. */
  get problem(): string | null {
    return this.#isSilent ? 'the folder does not answer' : this.#problem;
  }

  /** Follows the path to the folder that is there now. Never rejects. */
  async look(): Promise<void> {
    if (this.#isLooking) return;
    this.#isLooking = true;
    try {
      this.#target ??= findTarget(this.root).finally(() => {
        this.#target = null;
      });
      const found = this.#target;
      this.#isSilent = !(await endsWithin(found, LONGEST_LOOK_MS));
      if (this.#isSilent) return;
      const target = await found;
      this.#break = Math.max(0, this.#break - 1);
      const isDue = this.#failures > 0 && this.#break === 0;
      if (isDue || target === null || target.identity !== this.#identity) await inTurn(() => this.#switchTo(target));
    } catch (error) {
      this.#problem = String(error);
      this.#break = Math.min(2 ** this.#failures, LONGEST_BREAK);
      this.#failures += 1;
    } finally {
      this.#isLooking = false;
    }
  }

  close(): Promise<void> {
    this.#isClosed = true;
    return inTurn(() => this.#release());
  }

  async #switchTo(target: Target | null): Promise<void> {
    await this.#release();
    this.#identity = target?.identity ?? null;
    this.#problem = target === null ? 'the folder does not exist' : null;
    if (target === null || this.#isClosed) return;
    this.#subscription = await this.subscribe(target.realPath, {
      changed: (changes) => this.#deliver(target, changes),
      incomplete: (problem) => {
        this.#problem = problem;
      },
      ended: (problem) => {
        this.#problem = problem;
        this.#identity = null;
      },
    });
    this.#failures = 0;
  }

  async #release(): Promise<void> {
    const subscription = this.#subscription;
    this.#subscription = null;
    // A release fails only for a subscription that is already gone.
    await subscription?.unsubscribe().catch(() => undefined);
  }

  #deliver({ realPath }: Target, found: readonly TreeChange[]): void {
    // A folder that is made in its place may get the same number from the file system.
    if (found.some((change) => change.path === realPath && change.kind === 'delete')) this.#identity = null;
    const { root } = this;
    const atMs = Math.round(this.clock.now());
    const belowRoot = (changed: string) =>
      realPath === root ? changed : path.join(root, path.relative(realPath, changed));
    const changes = found
      .filter((change) => change.path !== '')
      .map((change): FileChangeEvent => ({ path: belowRoot(change.path), kind: change.kind, atMs, root }));
    if (changes.length === 0) return;
    try {
      this.listener(changes);
    } catch {
      // The listener reports its own failures; later batches must still arrive.
    }
  }
}

async function findTarget(root: string): Promise<Target | null> {
  try {
    const realPath = await realpath(root);
    const folder = await stat(realPath);
    return folder.isDirectory() ? { realPath, identity: `${folder.dev}:${folder.ino}:${realPath}` } : null;
  } catch {
    // Whatever keeps it from being found, the next look tries again.
    return null;
  }
}
