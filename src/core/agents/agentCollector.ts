import type { AgentSession, SessionRangeUsage, SessionState } from '../../shared/agents/session.js';
import { errorText } from '../../shared/base/text.js';
import { type Clock, systemClock } from '../../shared/model/clock.js';
import type { AgentKind } from '../../shared/model/signals.js';
import type { FsPort } from '../fs/fsPort.js';
import { localFs } from '../fs/localFs.js';
import type { SignalStore } from '../store/contract.js';
import { LineTailer } from '../tail/lineTailer.js';
import { type AgentOptions, DEFAULT_AGENT_OPTIONS } from './agentOptions.js';
import { followMovedTranscripts } from './movedTranscripts.js';
import { SessionStateCache } from './sessionStateCache.js';
import { sessionsInRange, usageInRange } from './storedSessions.js';
import { TranscriptScanner } from './transcriptScanner.js';
import type { AgentTranscriptSource, TranscriptListingCache } from './transcriptSource.js';

export interface AgentCollectorOptions {
  /** Also holds the session states and read positions; for a remote host its own view of the store. */
  readonly store: SignalStore;
  readonly dir: string;
  readonly source: AgentTranscriptSource;
  readonly options?: Partial<AgentOptions>;
  readonly fs?: FsPort;
  readonly tailer?: LineTailer;
  /** The cache of this store and source, where others read through it too. */
  readonly states?: SessionStateCache;
  readonly clock?: Clock;
}

export interface AgentScanResult {
  filesSeen: number;
  /** Files that delivered at least one byte. */
  filesRead: number;
  bytesRead: number;
  linesParsed: number;
  /** Lines the parser did not use. */
  linesSkipped: number;
  /** Sessions of an older version that were read again from their transcripts. */
  statesMigrated: number;
  /** `path: message` of every folder and file that failed. */
  readonly errors: string[];
}

export interface AgentSeedResult {
  filesSeen: number;
  filesSeeded: number;
  readonly errors: string[];
}

/**
 * Records the sessions of one coding agent: reads what its transcripts gained, folds the lines into one small state per
 * session and writes a row per block of activity.
 *
 * The scans, prunings and seedings of one collector must not overlap.
 */
export class AgentCollector {
  readonly options: AgentOptions;
  readonly dir: string;
  readonly #store: SignalStore;
  readonly #source: AgentTranscriptSource;
  readonly #fs: FsPort;
  readonly #tailer: LineTailer;
  readonly #states: SessionStateCache;
  readonly #scanner: TranscriptScanner;
  readonly #listingCache: TranscriptListingCache = {};

  constructor({
    store,
    dir,
    source,
    options,
    fs = localFs,
    tailer,
    states,
    clock = systemClock,
  }: AgentCollectorOptions) {
    this.options = { ...DEFAULT_AGENT_OPTIONS, ...options };
    this.dir = dir;
    this.#store = store;
    this.#source = source;
    this.#fs = fs;
    this.#tailer = tailer ?? new LineTailer({ store, kvPrefix: source.tailKvPrefix, fs });
    this.#states = states ?? new SessionStateCache(store, source);
    this.#scanner = new TranscriptScanner({
      store,
      source,
      fs,
      tailer: this.#tailer,
      states: this.#states,
      options: this.options,
      clock,
    });
  }

  get agent(): AgentKind {
    return this.#source.agent;
  }

  /** Reads everything appended since the last scan. Rejects only when the store fails; nothing is lost then. */
  async scan(): Promise<AgentScanResult> {
    const result: AgentScanResult = {
      filesSeen: 0,
      filesRead: 0,
      bytesRead: 0,
      linesParsed: 0,
      linesSkipped: 0,
      statesMigrated: 0,
      errors: [],
    };
    const listed = await this.#source.listFiles(this.#fs, this.dir, result.errors, this.#listingCache);
    result.filesSeen = listed.length;
    await this.#orDropCaches(async () => {
      const kept = { store: this.#store, source: this.#source, tailer: this.#tailer };
      const files = await followMovedTranscripts(listed, result.errors, kept);
      result.statesMigrated = await this.#scanner.rewindOutdatedSessions(files);
      await this.#scanner.readFiles(files, result);
    });
    return result;
  }

  /** Spares the first of the following questions a long stall. */
  loadStates(): Promise<void> {
    return this.#states.load();
  }

  /** Every stored session with a block in the range, in the order of `compareSessions`. */
  getSessions(fromMs: number, toMs: number): AgentSession[] {
    return sessionsInRange(this.#states.reaching(fromMs, toMs), this.options, fromMs, toMs, this.#source);
  }

  /** The usage of every session that has any in the range, by session id. */
  getUsage(fromMs: number, toMs: number): Map<string, SessionRangeUsage> {
    return usageInRange(this.getStates(), fromMs, toMs);
  }

  /** Every stored session, whatever its time. The states are shared and frozen. */
  getStates(): Readonly<SessionState>[] {
    return this.#states.all().map(({ state }) => state);
  }

  /** Forgets what is kept of the store in memory, after somebody else changed it. Not while a scan runs. */
  dropCaches(): void {
    this.#states.clear();
    this.#scanner.forgetChecks();
    this.#tailer.clearCache();
  }

  /** Deletes sessions without activity since the cutoff, and the positions of files that are long gone. */
  async pruneBefore(cutoffMs: number): Promise<{ readonly states: number; readonly tails: number }> {
    return this.#orDropCaches(async () => {
      const states = await this.#states.pruneBefore(cutoffMs);
      const gone = await this.#tailer.pruneMissing(cutoffMs);
      const { fileKvPrefix } = this.#source;
      if (fileKvPrefix !== undefined) {
        this.#store.transaction(() => {
          for (const filePath of gone) this.#store.kvDelete(fileKvPrefix + filePath);
        });
      }
      return { states, tails: gone.length };
    });
  }

  /** Marks every transcript that exists now as read to its end, without parsing it. */
  async seedAtEnd(): Promise<AgentSeedResult> {
    const result: AgentSeedResult = { filesSeen: 0, filesSeeded: 0, errors: [] };
    const files = await this.#source.listFiles(this.#fs, this.dir, result.errors, this.#listingCache);
    result.filesSeen = files.length;
    for (const file of files) {
      try {
        if (!(await this.#tailer.seedAtEnd(file.filePath))) continue;
        result.filesSeeded += 1;
        await this.#source.seedFile?.({ file, store: this.#store, fs: this.#fs });
      } catch (error) {
        result.errors.push(`${file.filePath}: ${errorText(error)}`);
      }
    }
    return result;
  }

  /** States in memory may be ahead of a transaction that was rolled back. */
  async #orDropCaches<T>(work: () => Promise<T>): Promise<T> {
    try {
      return await work();
    } catch (error) {
      this.dropCaches();
      throw error;
    }
  }
}

/** Seeds every collector, also after one failed. Answers whether each of them seeded every file. */
export async function seedAllAtEnd(collectors: readonly (AgentCollector | null | undefined)[]): Promise<boolean> {
  let complete = true;
  for (const collector of collectors) {
    try {
      const seeded = await collector?.seedAtEnd();
      if (seeded !== undefined && seeded.errors.length > 0) complete = false;
    } catch {
      // The caller tells the user that history may come back; which collector it was changes nothing for them.
      complete = false;
    }
  }
  return complete;
}
