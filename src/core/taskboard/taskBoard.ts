import path from 'node:path';
import { endsWithin } from '../../shared/base/deadline.js';
import { createSerialQueue } from '../../shared/base/serialQueue.js';
import { DAY_MS } from '../../shared/base/time.js';
import {
  type BoardProvider,
  type BoardSnapshot,
  type BoardSources,
  type BoardTaskDetail,
  LOOKBACK_DAYS,
  summaryOf,
} from '../../shared/taskboard/board.js';
import { type FsPort, isMissing } from '../fs/fsPort.js';
import { localFs } from '../fs/localFs.js';
import { type BoardEntry, BoardScan, sourcesKey } from './boardScan.js';
import { ClaudeDesktopIndex } from './claudeDesktopIndex.js';
import { ClaudeHistoryParser } from './history/claudeHistoryParser.js';
import { CodexHistoryParser } from './history/codexHistoryParser.js';
import { HistoryReader } from './history/historyReader.js';
import { listClaude } from './listClaude.js';
import { listCodex } from './listCodex.js';
import { type Lister, ProcessLister } from './lister.js';
import { type ListedSession, type Listing, toTask } from './listing.js';

/** How long a complete list answers from memory. */
const SNAPSHOT_TTL_MS = 2000;
/** A first read may parse gigabytes; after this time a question gets what is read so far. */
const FIRST_ANSWER_MS = 250;

export interface TaskBoardOptions {
  readonly now?: () => number;
  readonly firstAnswerMs?: number;
  /** Where Claude's desktop app keeps its index, in place of this machine's folders. */
  readonly desktopIndexRoots?: readonly string[];
  readonly fs?: FsPort;
  readonly lister?: Lister;
  /** Hears why something cannot be read, once for as long as the cause stays. */
  readonly warn?: (message: string) => void;
}

interface RunningScan {
  readonly scan: BoardScan;
  readonly finished: Promise<void>;
}

/**
 * The Claude Code and Codex sessions of this machine, read live from the agents' own files. It reads only when it is
 * asked, and keeps nothing beyond memory.
 */
export class TaskBoard {
  readonly #now: () => number;
  readonly #firstAnswerMs: number;
  readonly #fs: FsPort;
  readonly #lister: Lister;
  readonly #warn: (message: string) => void;
  readonly #desktopIndex: ClaudeDesktopIndex;
  readonly #readers: Readonly<Record<BoardProvider, HistoryReader>>;
  /** Every job that touches a session file: two reads of one file would feed its parser twice. */
  readonly #inTurn = createSerialQueue();
  #last: { readonly scan: BoardScan; readonly list: BoardSnapshot } | null = null;
  #running: RunningScan | null = null;

  constructor({
    now = Date.now,
    firstAnswerMs = FIRST_ANSWER_MS,
    desktopIndexRoots,
    fs = localFs,
    lister = new ProcessLister(),
    warn = () => {},
  }: TaskBoardOptions = {}) {
    this.#now = now;
    this.#firstAnswerMs = firstAnswerMs;
    this.#fs = fs;
    this.#lister = lister;
    this.#warn = warn;
    this.#desktopIndex = new ClaudeDesktopIndex(fs, lister, desktopIndexRoots);
    this.#readers = {
      claude: new HistoryReader(() => new ClaudeHistoryParser(), fs),
      codex: new HistoryReader(() => new CodexHistoryParser(), fs),
    };
  }

  /** Never fails: what cannot be read is named in the answer. */
  async snapshot(sources: BoardSources): Promise<BoardSnapshot> {
    const key = sourcesKey(sources);
    const last = this.#listOf(key);
    if (last && Math.abs(this.#now() - last.nowMs) < SNAPSHOT_TTL_MS) return last;
    while (this.#running && (this.#running.scan.key !== key || this.#running.scan.isAbandoned)) {
      this.#running.scan.isAbandoned = true;
      await this.#running.finished;
    }
    this.#running ??= this.#start(new BoardScan(sources));
    const { scan, finished } = this.#running;
    // A later read takes only what was appended, and is worth waiting for.
    await (this.#listOf(key) ? finished : endsWithin(finished, this.#firstAnswerMs));
    return this.#listOf(key) ?? scan.snapshot(this.#now(), false);
  }

  /** Null for a session that is not on the board any more. */
  detail(id: string): Promise<BoardTaskDetail | null> {
    return this.#inTurn(async () => {
      const entry = this.#entry(id);
      if (!entry) return null;
      const { task, file, living } = entry;
      // On a drive that does not answer, the read would keep a thread from the collectors.
      const history = task.lastKnown
        ? null
        : await this.#readers[task.provider].read(file, this.#now(), undefined, living);
      if (history === 'gone') return null;
      if (history && !(history instanceof Error)) return toTask(history, task);
      const completionMessage = task.completionPreview;
      return {
        ...task,
        lastKnown: true,
        completionMessage,
        completionTruncated: completionMessage !== '',
        activity: [],
      };
    });
  }

  /** The address that opens a session in its desktop app, or null. */
  openUrl(id: string): string | null {
    return this.#entry(id)?.url ?? null;
  }

  /** Lets a read that is under way end with the file in hand. */
  stop(): void {
    if (this.#running) this.#running.scan.isAbandoned = true;
    this.#lister.stop();
  }

  #listOf(key: string): BoardSnapshot | null {
    return this.#last?.scan.key === key ? this.#last.list : null;
  }

  #entry(id: string): BoardEntry | undefined {
    return this.#last?.scan.entry(id) ?? this.#running?.scan.entry(id);
  }

  #start(scan: BoardScan): RunningScan {
    const finished = this.#run(scan).finally(() => {
      this.#running = null;
    });
    return { scan, finished };
  }

  async #run(scan: BoardScan): Promise<void> {
    const lastByFile = new Map(this.#last?.scan.entries().map((entry) => [entry.file, entry]));
    const { sessions, unseen } = await this.#inTurn(() => this.#list(scan, lastByFile));
    scan.total = sessions.length;
    for (const listed of sessions.sort((a, b) => b.atMs - a.atMs)) {
      if (scan.isAbandoned) return;
      if (!scan.failed.has(listed.provider)) {
        // What makes no sense in one session is most likely a new format, and so holds for all of that agent.
        await this.#inTurn(() => this.#read(scan, listed, lastByFile.get(listed.file))).catch((error) => {
          scan.failed.add(listed.provider);
          scan.noteCause(listed.provider, 'all', error);
        });
      }
      scan.done += 1;
    }
    for (const entry of unseen) scan.keepLast(entry);
    for (const cause of scan.isAbandoned ? [] : scan.causes) {
      if (!this.#last?.scan.causes.has(cause)) this.#warn(cause);
    }
    this.#last = { scan, list: scan.snapshot(this.#now(), true) };
  }

  /** The session files of both agents, and the known sessions that lie where nobody can look just now. */
  async #list(scan: BoardScan, lastByFile: ReadonlyMap<string, BoardEntry>) {
    const { claudeProjectsDir, codexHome } = scan.sources;
    const nowMs = this.#now();
    const cutoffMs = nowMs - LOOKBACK_DAYS * DAY_MS;
    let sessions: ListedSession[] = [];
    let unseen: BoardEntry[] = [];
    const take = async (provider: BoardProvider, listing: Promise<Listing>) => {
      try {
        const { sessions: listed, gaps } = await listing;
        const hidden = [...lastByFile.values()].filter(({ file }) => gaps.has(file) || gaps.has(path.dirname(file)));
        this.#readers[provider].retain(new Set([...listed, ...hidden].map(({ file }) => file)));
        sessions = sessions.concat(listed);
        unseen = unseen.concat(hidden);
        scan.hasGaps ||= gaps.size > 0;
        for (const failure of gaps.values()) scan.noteCause(provider, 'some', failure);
      } catch (error) {
        scan.failed.add(provider);
        // That an agent is not installed is nothing to warn of.
        if (!isMissing(error)) scan.noteCause(provider, 'all', error);
      }
    };
    if (claudeProjectsDir !== null) {
      await take(
        'claude',
        listClaude(this.#fs, this.#lister, claudeProjectsDir, cutoffMs, await this.#desktopIndex.sessions(nowMs)),
      );
    }
    if (codexHome !== null) await take('codex', listCodex(this.#lister, codexHome, cutoffMs));
    return { sessions, unseen };
  }

  async #read(scan: BoardScan, listed: ListedSession, last: BoardEntry | undefined): Promise<void> {
    const { provider, id, file, version, living } = listed;
    const history = await this.#readers[provider].read(file, this.#now(), version, living);
    if (history === 'gone') return;
    if (history instanceof Error) {
      scan.noteCause(provider, 'some', history);
      if (last) scan.keepLast(last);
      else if (id !== null) scan.unreadable.add(id);
      else scan.hasGaps = true;
      return;
    }
    const session = listed.describe(history);
    if (session)
      scan.add({
        file,
        living,
        isNamed: id !== null,
        url: session.url,
        successorId: session.successorId,
        task: summaryOf(toTask(history, session.facts)),
      });
  }
}
