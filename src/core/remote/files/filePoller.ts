import { inQuotes } from '../../../shared/base/text.js';
import { MINUTE_MS } from '../../../shared/base/time.js';
import type { Clock } from '../../../shared/model/clock.js';
import { isDeletedAt } from '../../agents/deletedRanges.js';
import { compileExcludeGlobs, pruneDirNames } from '../../files/excludeGlobs.js';
import type { FileChangeEvent } from '../../providers/ports.js';
import type { SignalStore } from '../../store/contract.js';
import { droppedKey } from '../../store/kvKeys.js';
import type { RemoteExecutor } from '../connection.js';
import { execWithDeadline, SlowListings, TooSlowError } from '../deadline.js';
import { readHostDeletions } from '../remoteState.js';
import { type FileListing, parseListFiles, parseStat, quotedStart, splitFirstLine } from '../scripts/fileAnswers.js';
import { buildListFilesScript, buildStatScript } from '../scripts/fileScripts.js';
import { parseRemoteTimeMs, REMOTE_TIME_COMMAND } from '../scripts/remoteClock.js';
import {
  emptyRemoteFilesState,
  pruneRemoteFilesState,
  REMOTE_FILES_OVERLAP_MS,
  type RemoteFilesState,
  readRemoteFilesState,
  storedRemoteFilesState,
  takeRemoteChanges,
  wasSetBack,
} from './filesState.js';

export const REMOTE_FILES_STATE_KEY = droppedKey('files.state');
/** Of one folder in one poll. */
export const REMOTE_FILES_MAX_ENTRIES = 5_000;
export const REMOTE_FILES_MAX_DEPTH = 32;

const LIST_TIMEOUT_MS = 60_000;
const REMOTE_NOW_LINE = `echo "NOW=$(${REMOTE_TIME_COMMAND})"`;

/** Every write is flushed to disk, and an older watermark only makes the first listing after a restart longer. */
const QUIET_SAVE_EVERY_MS = 10 * MINUTE_MS;

export interface RemoteFilePollerOptions {
  readonly executor: RemoteExecutor;
  /** The host's own view of the store. */
  readonly store: SignalStore;
  readonly clock: Clock;
  /** Absolute folders. */
  readonly roots: readonly string[];
  readonly excludeGlobs: readonly string[];
  readonly maxEntries?: number;
}

export interface RemoteFilesPollResult {
  roots: number;
  changes: number;
  /** Folders that do not exist, or are none. */
  readonly missing: string[];
  /** Folders with more changes than one listing holds. The rest is skipped for good. */
  readonly truncated: string[];
  /** The failure of each folder whose listing the machine ended. Its changes come with the first one that gets through. */
  readonly tooSlow: string[];
  /** Folders that were looked at for the first time. They have no history. */
  readonly seeded: string[];
}

/** Writes the changes of one folder. Runs in the transaction that notes them as reported. */
export type FileChangeSink = (events: readonly FileChangeEvent[]) => void;

/** Finds the files that changed on a machine without a watcher. It cannot tell new ones apart and sees no deletion. */
export class RemoteFilePoller {
  readonly roots: readonly string[];
  readonly #options: RemoteFilePollerOptions;
  readonly #isExcluded: (relativePath: string) => boolean;
  readonly #prunes: readonly string[];
  readonly #slowListings: SlowListings;
  /** Its watermarks may be ahead of the stored ones. Null when the store has to be asked. */
  #state: RemoteFilesState | null = null;
  #savedMs = Number.NEGATIVE_INFINITY;

  constructor(options: RemoteFilePollerOptions) {
    this.roots = [...new Set(options.roots)];
    this.#options = options;
    this.#isExcluded = compileExcludeGlobs(options.excludeGlobs);
    this.#prunes = pruneDirNames(options.excludeGlobs);
    this.#slowListings = new SlowListings(options.clock);
  }

  /** Every folder starts at the present again. */
  reseed(): void {
    this.#state = null;
    this.#save(emptyRemoteFilesState());
  }

  /** When it rejects, the folders that were done stay done and the changes of the others come again. */
  async poll(sink: FileChangeSink): Promise<RemoteFilesPollResult> {
    const { clock, store } = this.#options;
    const result: RemoteFilesPollResult = { roots: 0, changes: 0, missing: [], truncated: [], tooSlow: [], seeded: [] };
    const state = this.#state ?? readRemoteFilesState(store.kvGet(REMOTE_FILES_STATE_KEY));
    // A poll that fails may have noted changes that were not written.
    this.#state = null;
    pruneRemoteFilesState(state, this.roots);
    for (const root of this.roots) {
      const watermarkMs = state.watermarks.get(root);
      try {
        if (watermarkMs === undefined) await this.#seed(root, state, result);
        else await this.#takeChanges(root, watermarkMs, state, sink, result);
      } catch (error) {
        if (!(error instanceof TooSlowError)) throw error;
        result.tooSlow.push(error.message);
      }
      result.roots += 1;
    }
    if (Math.abs(clock.now() - this.#savedMs) >= QUIET_SAVE_EVERY_MS) this.#save(state);
    this.#state = state;
    return result;
  }

  async #seed(root: string, state: RemoteFilesState, result: RemoteFilesPollResult): Promise<void> {
    const { nowMs, answer } = await this.#runTimed(root, buildStatScript(root));
    if (!parseStat(answer)?.isDirectory) {
      result.missing.push(root);
      return;
    }
    state.watermarks.set(root, nowMs);
    this.#save(state);
    result.seeded.push(root);
  }

  async #takeChanges(
    root: string,
    watermarkMs: number,
    state: RemoteFilesState,
    sink: FileChangeSink,
    result: RemoteFilesPollResult,
  ): Promise<void> {
    const { status, entries, truncated, nowMs } = await this.#list(root, watermarkMs);
    if (status !== 'OK') {
      result.missing.push(root);
      return;
    }
    const isSetBack = wasSetBack(watermarkMs, nowMs);
    // Before the state changes: the poll goes on when this listing is too slow.
    const datedAhead = isSetBack ? await this.#listDatedAhead(root, nowMs) : [];
    if (truncated) result.truncated.push(root);
    const changes = takeRemoteChanges(state, root, entries, nowMs, this.#isExcluded);
    for (const { path, mtimeMs } of datedAhead) state.seen.set(path, mtimeMs);
    if (changes.length === 0 && !isSetBack) return;
    this.#options.store.transaction(() => {
      if (changes.length > 0) sink(changes.map((change) => ({ ...change, kind: 'update' })));
      this.#save(state);
    });
    result.changes += changes.length;
  }

  /** What was saved while the clock ran ahead has been reported, and lies behind the new watermark once more. */
  async #listDatedAhead(root: string, watermarkMs: number): Promise<FileListing['entries']> {
    const { entries, nowMs } = await this.#list(root, watermarkMs);
    return entries.filter(({ mtimeMs }) => mtimeMs > nowMs);
  }

  async #list(root: string, watermarkMs: number): Promise<FileListing & { readonly nowMs: number }> {
    const { maxEntries = REMOTE_FILES_MAX_ENTRIES } = this.#options;
    const script = buildListFilesScript(root, {
      maxDepth: REMOTE_FILES_MAX_DEPTH,
      maxEntries,
      prunes: this.#prunes,
      modifiedAfterMs: Math.max(0, watermarkMs - REMOTE_FILES_OVERLAP_MS),
    });
    const { nowMs, answer } = await this.#runTimed(root, script);
    return { ...parseListFiles(answer, root, maxEntries), nowMs };
  }

  /** Runs a script right after a look at the clock over there. */
  async #runTimed(root: string, script: string): Promise<{ readonly nowMs: number; readonly answer: Buffer }> {
    const limits = { timeoutMs: LIST_TIMEOUT_MS };
    const { stdout } = await this.#slowListings.list(root, () =>
      execWithDeadline(this.#options.executor, `listing ${inQuotes(root)}`, `${REMOTE_NOW_LINE}\n${script}`, limits),
    );
    const { line, rest } = splitFirstLine(stdout);
    const nowMs = line.startsWith('NOW=') ? parseRemoteTimeMs(line.slice('NOW='.length)) : undefined;
    if (nowMs === undefined) throw new Error(`unexpected answer while listing ${inQuotes(root)}: ${quotedStart(line)}`);
    return { nowMs, answer: rest };
  }

  #save(state: RemoteFilesState): void {
    const { clock, store } = this.#options;
    writeState(store, state);
    this.#savedMs = clock.now();
  }
}

/** For a deletion, once its range is remembered: the host may never be polled again. */
export function forgetDeletedFiles(store: SignalStore): void {
  const stored = store.kvGet(REMOTE_FILES_STATE_KEY);
  if (stored !== undefined) writeState(store, readRemoteFilesState(stored));
}

/** Without the files that changed in a deleted range. Should one be listed again, the range keeps its row away. */
function writeState(store: SignalStore, { watermarks, seen }: RemoteFilesState): void {
  const deleted = readHostDeletions(store);
  const kept = [...seen].filter(([, atMs]) => !isDeletedAt(deleted, atMs));
  store.kvSet(REMOTE_FILES_STATE_KEY, storedRemoteFilesState({ watermarks, seen: new Map(kept) }));
}
