import { posix } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { firstLine, inQuotes } from '../../shared/base/text.js';
import type { FsDirEntry, FsStat, LinkedFsPort } from '../fs/fsPort.js';
import type { RemoteExecutor, ShellResponse } from './connection.js';
import { execWithDeadline } from './deadline.js';
import { expandHome, withoutEndSlashes } from './remoteFolders.js';
import {
  dirEntryOf,
  type ListedEntry,
  parseListFiles,
  parseRead,
  parseReaddir,
  parseReadStarts,
  parseRealpath,
  parseStat,
  parseStatMany,
  statOf,
} from './scripts/fileAnswers.js';
import {
  buildListFilesScript,
  buildReaddirScript,
  buildReadScript,
  buildReadStartsScript,
  buildRealpathScript,
  buildStatManyScript,
  buildStatScript,
  DEFAULT_LIST_MAX_ENTRIES,
  DEFAULT_READDIR_MAX_ENTRIES,
  type ListFilesOptions,
  readScriptMaxBytes,
  STAT_MANY_MAX_PATHS,
} from './scripts/fileScripts.js';

/** Enough for a megabyte over a slow line. */
export const FS_TIMEOUT_MS = 60_000;

const LONGEST_PATH_BYTES = 4096;
const STAT_BYTES = 4096;
const ENTRY_BYTES = 300;
/** Of a record that holds a whole path. */
export const PATH_RECORD_BYTES = 600;

export interface PrefetchResult {
  readonly entries: readonly ListedEntry[];
  readonly truncated: boolean;
  /** The root is a folder. */
  readonly exists: boolean;
}

/**
 * The files of a remote machine. Each call is a round trip, which is too much for hundreds of transcripts a minute: what
 * a prefetch has seen is answered from memory until `invalidate`.
 */
export class RemoteFs implements LinkedFsPort {
  readonly path = posix;
  readonly #executor: RemoteExecutor;
  readonly #home: () => string | undefined;
  /** Null for what is missing. */
  readonly #stats = new Map<string, FsStat | null>();
  /** Folders of which every entry is known, each by its name. */
  readonly #folders = new Map<string, Map<string, FsDirEntry>>();

  constructor(executor: RemoteExecutor, { home }: { readonly home: () => string | undefined }) {
    this.#executor = executor;
    this.#home = home;
  }

  async stat(path: string): Promise<FsStat | null> {
    const key = this.#keyOf(path);
    const known = this.#stats.get(key);
    if (known !== undefined) return known;
    // Most sessions have no subagents, and each would cost a request to find that out.
    if (this.#folders.get(posix.dirname(key))?.has(posix.basename(key)) === false && key !== '/') return null;
    return parseStat((await this.#run(buildStatScript(this.#expand(path)), STAT_BYTES)).stdout);
  }

  async read(path: string, offset: number, length: number): Promise<Buffer> {
    const file = this.#expand(path);
    const { stdout } = await this.#run(buildReadScript(file, offset, length), readScriptMaxBytes(length));
    return parseRead(stdout, file, length);
  }

  async readdir(path: string): Promise<readonly FsDirEntry[]> {
    const known = this.#folders.get(this.#keyOf(path));
    if (known !== undefined) return [...known.values()];
    const folder = this.#expand(path);
    const { stdout } = await this.#run(buildReaddirScript(folder), DEFAULT_READDIR_MAX_ENTRIES * ENTRY_BYTES);
    return parseReaddir(stdout, folder).entries;
  }

  async realpath(path: string): Promise<string> {
    return parseRealpath((await this.#run(buildRealpathScript(this.#expand(path)), LONGEST_PATH_BYTES + 64)).stdout);
  }

  async readTextStarts(paths: readonly string[], maxBytes: number): Promise<readonly string[]> {
    const texts: string[] = [];
    for (let at = 0; at < paths.length; at += STAT_MANY_MAX_PATHS) {
      const chunk = paths
        .slice(at, at + STAT_MANY_MAX_PATHS)
        .map((path) => (isPossiblePath(path) ? this.#expand(path) : ''));
      const script = buildReadStartsScript(chunk, maxBytes);
      texts.push(...parseReadStarts((await this.#run(script, chunk.length * readScriptMaxBytes(maxBytes))).stdout));
    }
    return texts;
  }

  /** Lists a whole tree in one request. Rejects with a `TooSlowError` for one that is too large for that. */
  async prefetch(root: string, options: ListFilesOptions): Promise<PrefetchResult> {
    const folder = this.#keyOf(root);
    const { maxEntries = DEFAULT_LIST_MAX_ENTRIES } = options;
    const script = buildListFilesScript(folder, options);
    const limits = { timeoutMs: FS_TIMEOUT_MS, maxBytes: maxEntries * ENTRY_BYTES };
    const { stdout, stderr } = await execWithDeadline(this.#executor, `listing ${inQuotes(folder)}`, script, limits);
    const { status, entries, truncated } = parseListFiles(stdout, folder, maxEntries);
    if (status !== 'OK') return { entries: [], truncated: false, exists: false };
    // A folder that may not be read, or a `find` that cannot list it, must not pass for an empty one.
    if (entries.length === 0 && stderr !== '') throw new Error(firstLine(stderr));
    await nextTurn();
    for (const entry of entries) {
      // The machine has to follow a link.
      if (entry.type === 'f' || entry.type === 'd') this.#stats.set(entry.path, statOf(entry));
    }
    const isFiltered = (options.namePatterns ?? []).length > 0 || options.modifiedAfterMs !== undefined;
    if (options.includeDirectories && !isFiltered && !truncated) this.#keepFolders(folder, entries, options);
    return { entries, truncated, exists: true };
  }

  /** Looks at many single paths in few requests; answers how many exist. */
  async prefetchStats(paths: readonly string[]): Promise<number> {
    // A damaged file can name any path. One that no command takes would cost all that are asked for with it.
    const keys = [...new Set(paths.map((path) => this.#keyOf(path)))].filter(isPossiblePath);
    let existing = 0;
    for (let at = 0; at < keys.length; at += STAT_MANY_MAX_PATHS) {
      const chunk = keys.slice(at, at + STAT_MANY_MAX_PATHS);
      const { stdout } = await this.#run(buildStatManyScript(chunk), chunk.length * PATH_RECORD_BYTES + 64);
      const stats = parseStatMany(stdout, chunk);
      for (const key of chunk) this.#stats.set(key, stats.get(key) ?? null);
      existing += stats.size;
    }
    return existing;
  }

  invalidate(): void {
    this.#stats.clear();
    this.#folders.clear();
  }

  /** `find` names a folder before what lies in it. Those at the depth limit and pruned ones were not entered. */
  #keepFolders(root: string, entries: readonly ListedEntry[], { maxDepth, prunes = [] }: ListFilesOptions): void {
    this.#folders.set(root, new Map());
    for (const { path, relativePath, type } of entries) {
      const slash = path.lastIndexOf('/');
      const name = path.slice(slash + 1);
      this.#folders.get(path.slice(0, slash) || '/')?.set(name, dirEntryOf(name, type));
      if (type === 'd' && relativePath.split('/').length < Math.floor(maxDepth) && !prunes.includes(name)) {
        this.#folders.set(path, new Map());
      }
    }
  }

  #expand(path: string): string {
    return expandHome(path, this.#home() ?? '');
  }

  #keyOf(path: string): string {
    return withoutEndSlashes(posix.normalize(this.#expand(path)));
  }

  #run(script: string, maxBytes: number): Promise<ShellResponse> {
    return this.#executor.exec(script, { timeoutMs: FS_TIMEOUT_MS, maxBytes });
  }
}

function isPossiblePath(path: string): boolean {
  return !path.includes('\0') && Buffer.byteLength(path) <= LONGEST_PATH_BYTES;
}
