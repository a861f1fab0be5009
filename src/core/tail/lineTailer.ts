import { createHash } from 'node:crypto';
import { isPlainObject } from '../../shared/model/validation.js';
import { type FsPort, type FsStat, isMissing } from '../fs/fsPort.js';
import { localFs } from '../fs/localFs.js';
import type { SignalStore } from '../store/contract.js';
import { type KvKey, keyBelow } from '../store/kvKeys.js';
import { DEFAULT_MAX_LINE_BYTES, LineSplitter } from './lineSplitter.js';

const DEFAULT_CHUNK_BYTES = 1024 * 1024;

/** The part of a file that tells whether it is still the same: appending never changes it. */
const HEAD_BYTES = 256;

/** Before a position, tells whether lines above it are gone: it holds a line of a reflog, and no two are alike. */
const END_BYTES = 4096;

export interface LineTailerOptions {
  readonly store: Pick<SignalStore, 'kvGet' | 'kvSet' | 'kvDelete' | 'kvKeys'>;
  /** A file's position is stored under this prefix followed by its path. */
  readonly kvPrefix: KvKey;
  readonly fs?: Pick<FsPort, 'stat' | 'read'>;
  readonly chunkBytes?: number;
  /** Of a longer line only the start is handed out. */
  readonly maxLineBytes?: number;
  /** Reading a larger file fails. */
  readonly maxFileBytes?: number;
  /** Set where old lines may be taken out of the middle of a file. It then passes for another one. */
  readonly mayLoseLines?: boolean;
}

/** Where the reading of a file stopped, and what the file looked like then. */
export interface TailState {
  /** Just after the last complete line that was handed out. */
  readonly offset: number;
  readonly size: number;
  /** Whole milliseconds. */
  readonly mtimeMs: number;
  /** SHA-1 of the first `headLength` bytes. */
  readonly headHash: string;
  readonly headLength: number;
  /** SHA-1 of the last `END_BYTES` before the offset, where the file may lose lines. */
  readonly endHash?: string | undefined;
}

export interface TailReadResult {
  /** Includes an unfinished line that was read before. */
  readonly bytesRead: number;
  readonly lines: number;
  /** The file is not the one it was: reading began at its start again. */
  readonly reset: boolean;
}

/** A read whose new position is not stored yet. Without a commit the next read hands out the same lines again. */
export interface HeldTailReadResult extends TailReadResult {
  /** Whether there is a new position. An unchanged file has none. */
  readonly moved: boolean;
  /** Stores the position. Call it inside the store transaction that writes what was made of the lines. */
  commit(): void;
  /** In place of `commit`: once the file changes, it is read from its start and reported as `reset` again. */
  commitAsReset(): void;
}

export interface HeldReadOptions {
  readonly hold: true;
  readonly beforeLines?: (() => Promise<void>) | undefined;
}

/** Hands out the lines that were appended to files since the last call, also across restarts. */
export class LineTailer {
  readonly #store: LineTailerOptions['store'];
  readonly #kvPrefix: KvKey;
  readonly #fs: Pick<FsPort, 'stat' | 'read'>;
  readonly #chunkBytes: number;
  readonly #maxLineBytes: number;
  readonly #maxFileBytes: number;
  readonly #mayLoseLines: boolean;
  /** The stored states, null for a file without one: an unchanged file costs a `stat` and no database work. */
  readonly #cache = new Map<string, TailState | null>();

  constructor({
    store,
    kvPrefix,
    fs = localFs,
    chunkBytes = DEFAULT_CHUNK_BYTES,
    maxLineBytes = DEFAULT_MAX_LINE_BYTES,
    maxFileBytes = Number.POSITIVE_INFINITY,
    mayLoseLines = false,
  }: LineTailerOptions) {
    this.#maxLineBytes = maxLineBytes;
    this.#maxFileBytes = maxFileBytes;
    this.#mayLoseLines = mayLoseLines;
    this.#store = store;
    this.#kvPrefix = kvPrefix;
    this.#fs = fs;
    this.#chunkBytes = Number.isFinite(chunkBytes) && chunkBytes >= 1 ? Math.floor(chunkBytes) : DEFAULT_CHUNK_BYTES;
  }

  state(filePath: string): TailState | null {
    const state = this.#load(filePath);
    return state && { ...state };
  }

  /** Every file with a position. */
  knownPaths(): string[] {
    return this.#store.kvKeys(this.#kvPrefix).map((key) => key.slice(this.#kvPrefix.length));
  }

  /** Whether the file begins as the one at the known path did when it was last read. */
  async beginsLike(filePath: string, knownPath: string): Promise<boolean> {
    const known = this.#load(knownPath);
    const head = await this.#readHead(filePath, HEAD_BYTES);
    return known !== null && head !== null && hasHead(known, head);
  }

  /** The file goes on at its new path where it stopped at the former one. */
  move(formerPath: string, filePath: string): void {
    const state = this.#load(formerPath);
    if (state) this.#save(filePath, state);
    this.forget(formerPath);
  }

  /** The next read starts at the begin of the file. */
  forget(filePath: string): void {
    this.#store.kvDelete(this.#kvPrefix + filePath);
    this.#cache.set(filePath, null);
  }

  /** Needed after somebody else changed the stored positions. */
  clearCache(): void {
    this.#cache.clear();
  }

  /** Drops the positions of files that are gone and last changed before `beforeMs`; answers their paths. */
  async pruneMissing(beforeMs: number): Promise<string[]> {
    const pruned: string[] = [];
    for (const filePath of this.knownPaths()) {
      const state = this.#load(filePath);
      // A file that is gone only for a while, with its folder or its drive, must not be read again from its start.
      if (state && state.mtimeMs >= beforeMs) continue;
      if (!(await this.#isGone(filePath))) continue;
      this.#store.kvDelete(this.#kvPrefix + filePath);
      this.#cache.delete(filePath);
      pruned.push(filePath);
    }
    return pruned;
  }

  /** Marks the file as read up to its end; false when there is no such file. */
  async seedAtEnd(filePath: string): Promise<boolean> {
    const file = await this.#fs.stat(filePath);
    const head = file?.isFile ? await this.#readHead(filePath, file.size) : null;
    if (!file || !head) return false;
    this.#save(filePath, {
      ...stateOf(file, head, file.size),
      endHash: await this.#endHash(filePath, file.size, head),
    });
    return true;
  }

  /**
   * Passes every complete, non-empty line that is new to `onLine`. The position is stored after the last of them, so
   * after a failure the same lines come again. With `hold` it waits for the `commit` of the answer. A file that changed
   * is read once `beforeLines` is done.
   */
  readNewLines(filePath: string, onLine: (line: string) => void, options: HeldReadOptions): Promise<HeldTailReadResult>;
  readNewLines(filePath: string, onLine: (line: string) => void): Promise<TailReadResult>;
  async readNewLines(
    filePath: string,
    onLine: (line: string) => void,
    options?: HeldReadOptions,
  ): Promise<TailReadResult | HeldTailReadResult> {
    const { state, ...result } = await this.#read(filePath, onLine, options?.beforeLines);
    if (options?.hold) {
      const store = (change: Partial<TailState>) => {
        if (!state) return;
        this.#store.kvSet(keyBelow(this.#kvPrefix, filePath), { ...state, ...change });
        // The transaction around this may still fail: the next read asks the store which position holds.
        this.#cache.delete(filePath);
      };
      // No file has the empty hash.
      return {
        ...result,
        moved: state !== null,
        commit: () => store({}),
        commitAsReset: () => store({ headHash: '' }),
      };
    }
    if (state) this.#save(filePath, state);
    return result;
  }

  /** Answers the new state of the file, or null when nothing changed. */
  async #read(
    filePath: string,
    onLine: (line: string) => void,
    beforeLines?: () => Promise<void>,
  ): Promise<TailReadResult & { readonly state: TailState | null }> {
    const unchanged = { bytesRead: 0, lines: 0, reset: false, state: null };
    const file = await this.#fs.stat(filePath);
    if (!file?.isFile) return unchanged;
    const previous = this.#load(filePath);
    if (previous && previous.size === file.size && previous.mtimeMs === Math.floor(file.mtimeMs)) return unchanged;
    if (file.size > this.#maxFileBytes) throw new Error(`'${filePath}' is larger than ${this.#maxFileBytes} bytes`);
    const head = await this.#readHead(filePath, file.size);
    if (!head) return unchanged;
    await beforeLines?.();

    const offset = previous && Number.isInteger(previous.offset) ? Math.max(0, previous.offset) : 0;
    // Positions of older versions have none.
    const endHash = previous?.endHash && (await this.#endHash(filePath, offset, head));
    const reset = previous !== null && (file.size < offset || !hasHead(previous, head) || endHash !== previous.endHash);
    const splitter = new LineSplitter(reset ? 0 : offset, this.#maxLineBytes, onLine);
    const { start } = splitter;
    while (splitter.position < file.size) {
      const length = Math.min(this.#chunkBytes, file.size - splitter.position);
      const chunk = await ignoreMissing(this.#fs.read(filePath, splitter.position, length));
      if (!chunk || chunk.length === 0) break;
      splitter.push(chunk);
    }
    // A file that vanished on the way may come back as it was: with the full size it would pass for read.
    const reached = { ...file, size: Math.min(file.size, splitter.position) };
    return {
      bytesRead: splitter.position - start,
      lines: splitter.lines,
      reset,
      state: {
        ...stateOf(reached, head, splitter.consumed),
        endHash: await this.#endHash(filePath, splitter.consumed, head),
      },
    };
  }

  #load(filePath: string): TailState | null {
    let state = this.#cache.get(filePath);
    if (state === undefined) {
      const stored = this.#store.kvGet(this.#kvPrefix + filePath);
      // Only the tailer writes these values. The checks on the way bear a field that is missing.
      state = isPlainObject(stored) ? (stored as unknown as TailState) : null;
      this.#cache.set(filePath, state);
    }
    return state;
  }

  #save(filePath: string, state: TailState): void {
    this.#store.kvSet(keyBelow(this.#kvPrefix, filePath), state);
    this.#cache.set(filePath, state);
  }

  #readHead(filePath: string, size: number): Promise<Buffer | null> {
    // Most reflogs are that short, and cost no further read then.
    return this.#readPart(filePath, 0, Math.min(this.#mayLoseLines ? END_BYTES : HEAD_BYTES, size));
  }

  async #endHash(filePath: string, offset: number, head: Buffer): Promise<string | undefined> {
    if (!this.#mayLoseLines) return undefined;
    const from = Math.max(0, offset - END_BYTES);
    const end = offset <= head.length ? head.subarray(from, offset) : await this.#readPart(filePath, from, offset);
    return end ? sha1(end) : undefined;
  }

  /** Null when the file vanished. */
  async #readPart(filePath: string, from: number, to: number): Promise<Buffer | null> {
    return from === to ? Buffer.alloc(0) : ignoreMissing(this.#fs.read(filePath, from, to - from));
  }

  async #isGone(filePath: string): Promise<boolean> {
    try {
      return (await this.#fs.stat(filePath)) === null;
    } catch {
      // Not knowing is no reason to lose a position.
      return false;
    }
  }
}

function stateOf(file: FsStat, head: Buffer, offset: number): TailState {
  return {
    offset,
    size: file.size,
    // Some file systems report fractions, which would make an unchanged file look changed.
    mtimeMs: Math.floor(file.mtimeMs),
    headHash: sha1(head),
    headLength: head.length,
  };
}

function hasHead(state: TailState, head: Buffer): boolean {
  const length = Number.isInteger(state.headLength) ? state.headLength : HEAD_BYTES;
  return length <= head.length && sha1(head.subarray(0, length)) === state.headHash;
}

function sha1(bytes: Buffer): string {
  return createHash('sha1').update(bytes).digest('hex');
}

async function ignoreMissing<T>(work: Promise<T>): Promise<T | null> {
  try {
    return await work;
  } catch (error) {
    if (isMissing(error)) return null;
    throw error;
  }
}
