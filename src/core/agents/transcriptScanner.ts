import type { SessionState } from '../../shared/agents/session.js';
import { errorText } from '../../shared/base/text.js';
import type { Clock } from '../../shared/model/clock.js';
import type { FsPort } from '../fs/fsPort.js';
import type { SignalStore } from '../store/contract.js';
import type { LineTailer } from '../tail/lineTailer.js';
import type { AgentOptions } from './agentOptions.js';
import { CopiedLines } from './copiedLines.js';
import { readDeletedRanges } from './deletedRanges.js';
import { deriveSession } from './deriveSession.js';
import { eraseSessionRange } from './eraseSessionRange.js';
import { inStretches } from './inStretches.js';
import type { ParsedLine } from './parsedLine.js';
import { SessionAccumulator } from './sessionAccumulator.js';
import { deleteSessionBlocks, storeSessionBlocks } from './sessionBlocks.js';
import { ensureSessionState, SESSION_STATE_VERSION, storedStateVersion, withoutTexts } from './sessionState.js';
import type { SessionStateCache } from './sessionStateCache.js';
import type { AgentTranscriptSource, TranscriptFile } from './transcriptSource.js';

/** A first import takes minutes: what was read until a quit or a crash must not be read again. */
const COMMIT_EVERY_MS = 5_000;

export interface TranscriptScannerOptions {
  readonly store: SignalStore;
  readonly source: AgentTranscriptSource;
  readonly fs: FsPort;
  readonly tailer: LineTailer;
  readonly states: SessionStateCache;
  readonly options: AgentOptions;
  readonly clock: Clock;
}

/** What a scan counts; `errors` holds `path: message` of every file that failed. */
export interface TranscriptScanCounts {
  /** Files that delivered at least one byte. */
  filesRead: number;
  bytesRead: number;
  linesParsed: number;
  /** Lines the parser did not use. */
  linesSkipped: number;
  readonly errors: string[];
}

/** What was read of one session and is not stored yet. */
interface SessionScan {
  /** Null while no line of the session was used. */
  accumulator: SessionAccumulator | null;
  /** Each stores the read position or the parser state of a file. */
  readonly commits: (() => void)[];
}

/** Reads what the transcripts gained into the states of their sessions. */
export class TranscriptScanner {
  readonly #deps: TranscriptScannerOptions;
  /** Sessions whose stored state is of the current version, or absent. Only what ran before this leaves others. */
  readonly #checkedSessions = new Set<string>();

  constructor(deps: TranscriptScannerOptions) {
    this.#deps = deps;
  }

  forgetChecks(): void {
    this.#checkedSessions.clear();
  }

  /**
   * Drops the states of an older version and rewinds their transcripts: what a version added can only be read from the
   * lines. So it does with those whose positions a damaged database has lost, as all their lines come again. Answers the
   * number of these sessions. A transcript that is gone keeps its session as it is.
   */
  async rewindOutdatedSessions(files: readonly TranscriptFile[]): Promise<number> {
    const unchecked = files.filter(({ sessionId }) => !this.#checkedSessions.has(sessionId));
    let outdated = 0;
    await inStretches(this.#deps.store, [...bySession(unchecked)], ([sessionId, sessionFiles]) => {
      const stored = this.#deps.states.stored(sessionId);
      const isUnread = sessionFiles.every(({ filePath }) => this.#deps.tailer.state(filePath) === null);
      if (stored !== undefined && (isUnread || storedStateVersion(stored) !== SESSION_STATE_VERSION)) {
        this.#rewind(sessionId, sessionFiles);
        outdated += 1;
      }
      this.#checkedSessions.add(sessionId);
    });
    return outdated;
  }

  /** Reads the files session by session. What was read is stored at the end, and every few seconds until then. */
  async readFiles(files: readonly TranscriptFile[], counts: TranscriptScanCounts): Promise<void> {
    const { clock, source, states, store } = this.#deps;
    const sessions = new Map<string, SessionScan>();
    const copies = new CopiedLines({
      storedStates: () => states.all().map(({ state }) => state),
      openStates: () => [...sessions.values()].flatMap(({ accumulator }) => accumulator?.state ?? []),
      deletedRanges: () => readDeletedRanges(store, source),
    });
    const ordered = await this.#originsFirst(files);
    let storedMs = clock.now();
    for (const file of ordered) {
      const wasReplaced = await this.#readFile(file, sessions, copies, counts);
      if (wasReplaced && states.stored(file.sessionId) !== undefined) {
        // Lines that were counted before came again, and a state cannot tell them from the rest.
        sessions.delete(file.sessionId);
        const sessionFiles = files.filter(({ sessionId }) => sessionId === file.sessionId);
        store.transaction(() => this.#rewind(file.sessionId, sessionFiles));
        copies.forget();
        for (const each of sessionFiles) await this.#readFile(each, sessions, copies, counts);
      } else if (Math.abs(clock.now() - storedMs) < COMMIT_EVERY_MS) {
        continue;
      }
      // After a rewind at once: the files of the session that are still to come must be found at their new positions.
      await this.#storeSessions(sessions);
      copies.forget();
      storedMs = clock.now();
    }
    await this.#storeSessions(sessions);
  }

  /**
   * What a fork shares with its origin goes to the one that is read first, and that had better be the origin: sessions
   * that were read before come first, then the others in the order in which they were last written.
   */
  async #originsFirst(files: readonly TranscriptFile[]): Promise<TranscriptFile[]> {
    const { fs, tailer } = this.#deps;
    const sessions: { readonly files: readonly TranscriptFile[]; readonly rank: number }[] = [];
    for (const sessionFiles of bySession(files).values()) {
      const isKnown = sessionFiles.some(({ filePath }) => tailer.state(filePath) !== null);
      const own = isKnown ? undefined : sessionFiles.find(({ sidechain }) => !sidechain);
      // The read reports a file that fails.
      const stat = own && (await fs.stat(own.filePath).catch(() => null));
      sessions.push({ files: sessionFiles, rank: stat?.mtimeMs ?? 0 });
    }
    return sessions.sort((a, b) => a.rank - b.rank).flatMap((session) => session.files);
  }

  /**
   * Adds what a file gained to its session. A file that fails leaves no trace there, because its lines come again with
   * the next scan. Answers whether the file was replaced by another one and read from its start.
   */
  async #readFile(
    file: TranscriptFile,
    sessions: Map<string, SessionScan>,
    copies: CopiedLines,
    counts: TranscriptScanCounts,
  ): Promise<boolean> {
    const { fs, options, source, states, store, tailer } = this.#deps;
    const session = sessions.get(file.sessionId) ?? { accumulator: null, commits: [] };
    const former = session.accumulator;
    let formerState: SessionState | null = null;
    const sieve = copies.sieveFor(file, tailer.state(file.filePath) === null);
    let linesParsed = 0;
    let linesSkipped = 0;
    const addLine = (line: ParsedLine): void => {
      if (linesParsed === 0) {
        if (former !== null) formerState = ownState(former.state, file);
        session.accumulator ??= new SessionAccumulator(ownState(states.stored(file.sessionId), file), options);
      }
      linesParsed += 1;
      session.accumulator?.addLine(sieve(line, session.accumulator.state), file);
    };
    try {
      const reader = source.openFile({ file, store, fs });
      const read = await tailer.readNewLines(
        file.filePath,
        (text) => {
          const line = reader.parse(text);
          if (line === undefined) linesSkipped += 1;
          else addLine(line);
        },
        { hold: true, beforeLines: source.hasLineIds ? () => states.load() : undefined },
      );
      const wasReplaced = read.reset && linesParsed > 0;
      for (const line of (await reader.finish?.()) ?? []) addLine(line);
      session.commits.push(
        // Until its replacement says something, the session stays what the former file made of it.
        () => (read.reset && !wasReplaced ? read.commitAsReset() : read.commit()),
        () => reader.commit(),
      );
      sessions.set(file.sessionId, session);
      counts.linesParsed += linesParsed;
      counts.linesSkipped += linesSkipped;
      counts.bytesRead += read.bytesRead;
      if (read.bytesRead > 0) counts.filesRead += 1;
      return wasReplaced;
    } catch (error) {
      session.accumulator = formerState === null ? former : new SessionAccumulator(formerState, options);
      copies.forget();
      counts.errors.push(`${file.filePath}: ${errorText(error)}`);
      return false;
    }
  }

  /** Stores sessions together with the positions up to which their files were read. */
  async #storeSessions(sessions: Map<string, SessionScan>): Promise<void> {
    await inStretches(this.#deps.store, [...sessions], ([sessionId, { accumulator, commits }]) => {
      for (const commit of commits) commit();
      if (accumulator !== null) this.#storeState(sessionId, accumulator.state);
    });
    sessions.clear();
  }

  #storeState(sessionId: string, state: SessionState): void {
    const { options, source, states, store } = this.#deps;
    // Read anew every time: a range may have been deleted while the transcripts were read.
    const results = readDeletedRanges(store, source).map(({ fromMs, untilMs }) =>
      eraseSessionRange(state, fromMs, untilMs, { hourBuckets: 'covered' }),
    );
    if (results.includes('empty')) {
      states.delete(sessionId);
      return;
    }
    // One that was loaded before the texts were taken out still has them.
    states.store(sessionId, options.titles === 'workspaceOnly' ? withoutTexts(state) : state);
    storeSessionBlocks(store, deriveSession(state, options, source.agent), options);
  }

  /** Makes a session start over from the first line of its files. */
  #rewind(sessionId: string, files: readonly TranscriptFile[]): void {
    const { options, source, states, store, tailer } = this.#deps;
    const former = ensureSessionState(states.stored(sessionId), sessionId, '');
    deleteSessionBlocks(store, deriveSession(former, options, source.agent));
    states.delete(sessionId);
    for (const { filePath } of files) tailer.forget(filePath);
  }
}

/** A state that the caller may change, whatever it was made of. */
function ownState(stored: unknown, file: TranscriptFile): SessionState {
  return ensureSessionState(stored, file.sessionId, file.projectSlug);
}

function bySession(files: readonly TranscriptFile[]): Map<string, TranscriptFile[]> {
  const sessions = new Map<string, TranscriptFile[]>();
  for (const file of files) {
    const others = sessions.get(file.sessionId);
    if (others === undefined) sessions.set(file.sessionId, [file]);
    else others.push(file);
  }
  return sessions;
}
