import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Clock } from '../../shared/model/clock.js';
import type { StoredSignal } from '../../shared/model/signals.js';
import type { FsPort } from '../fs/fsPort.js';
import { gitCommitId } from '../model/signalIds.js';
import type { SignalStore } from '../store/contract.js';
import type { HeldTailReadResult, LineTailer } from '../tail/lineTailer.js';
import { type CommitReader, GIT_SHOW_CHUNK, type OwnCommitTest } from './commitReader.js';
import { commitRow } from './commitRow.js';
import { isDeleted, readDeletedGitRanges, startOfSecond } from './deletedRanges.js';
import type { ParsedCommit } from './gitShowOutput.js';
import { isGone, wasMoved, withoutMovedRows } from './movedRows.js';
import type { GitPollResult } from './pollResult.js';
import { parseReflogLine, type ReflogEntry, remoteReflogEvent, stashReflogEvent } from './reflogLine.js';
import { eventRow, headReflogRows, type PendingCommit } from './reflogRows.js';
import type { KnownRepo } from './repoIdentity.js';
import { type RepoState, RepoStates } from './repoStates.js';
import { GIT_TIMEOUT_MS, GitTimeoutError } from './runGit.js';
import type { SharedReflog } from './sharedReflogs.js';
import { ROWS_PER_TURN } from './storedCommits.js';

/** No further commits are asked for after this. Leaves room for one commit on which git runs out of time. */
const LONGEST_LOOK_MS = 3 * GIT_TIMEOUT_MS;

export interface RepoReaderOptions {
  readonly store: SignalStore;
  readonly clock: Clock;
  readonly fs: FsPort;
  /** Has the reflogs that git keeps in no file as well. */
  readonly reflogs: Pick<FsPort, 'stat' | 'read'>;
  readonly tailer: LineTailer;
  readonly commits: CommitReader;
  /** Lines older than this are ignored. */
  readonly backfillMs: number;
  /** And so are those from before this time. */
  readonly sinceMs: number;
  /** Nothing older than this is stored: the daily clean-up would only delete it again. */
  readonly retentionMs: number;
}

interface ReflogRead extends HeldTailReadResult {
  readonly entries: readonly ReflogEntry[];
  /** The lines begin with the first of the file, so some of them may have been read before. */
  readonly fromStart: boolean;
}

interface SharedReflogRead extends ReflogRead {
  readonly reflog: SharedReflog;
}

/** Turns what the reflogs of a repository gained into rows. */
export class RepoReader {
  readonly #options: RepoReaderOptions;
  readonly #states: RepoStates;

  constructor(options: RepoReaderOptions) {
    this.#options = options;
    this.#states = new RepoStates(options.store);
  }

  /**
   * Adds what it did to the result. Whatever was not stored when this rejects comes again with the next poll. Answers
   * false for a work tree that was moved: what it gained is read where it is found next.
   */
  async poll(repo: KnownRepo, result: GitPollResult): Promise<boolean> {
    const { workTree, gitDir, headReflog, identity, sharedReflogs } = repo;
    const deadlineMs = this.#options.clock.now() + LONGEST_LOOK_MS;
    const known = this.#states.get(workTree);
    let state = known ?? { workTree, gitDir, backfilledMs: this.#options.clock.now() };
    if (known === null) result.backfilled += 1;

    const head = await this.#read(headReflog);
    // The reflog of a linked worktree stays where it is when git moves the folder.
    if (head.moved && (await wasMoved(repo, this.#options.fs))) return false;
    const { reads: shared, failure } = await this.#readShared(sharedReflogs);
    if (known === null || head.moved || shared.length > 0) {
      state = await this.#storeReads(repo, state, head, shared, result);
    }
    try {
      await this.#storePending(state, workTree, deadlineMs, result);
    } catch (error) {
      if (!(await isGone(workTree, this.#options.fs))) throw error;
      // The commits of a worktree outlive it in its clone.
      await this.#storePending(this.#states.get(workTree) ?? state, identity.commonDir, deadlineMs, result);
    }
    if (failure !== null) throw failure;
    return true;
  }

  async #read(path: string): Promise<ReflogRead> {
    const { tailer } = this.#options;
    const entries: ReflogEntry[] = [];
    const addLine = (line: string) => {
      const entry = parseReflogLine(line);
      if (entry !== null) entries.push(entry);
    };
    const read = await tailer.readNewLines(path, addLine, { hold: true });
    return { ...read, entries, fromStart: read.moved && (read.reset || tailer.state(path) === null) };
  }

  /** The reads of those that changed. */
  async #readShared(
    reflogs: readonly SharedReflog[],
  ): Promise<{ readonly reads: readonly SharedReflogRead[]; readonly failure: unknown }> {
    const reads: SharedReflogRead[] = [];
    let failure: unknown = null;
    for (const reflog of reflogs) {
      try {
        const read = await this.#read(reflog.path);
        if (read.moved) reads.push({ ...read, reflog });
      } catch (error) {
        // One broken file must not cost the commits.
        failure ??= error;
      }
    }
    return { reads, failure };
  }

  /** Stores the rows of checkouts and events, the commits to ask git about, and then how far the reflogs are read. */
  async #storeReads(
    { workTree, gitDir, headReflog }: KnownRepo,
    known: RepoState,
    head: ReflogRead,
    shared: readonly SharedReflogRead[],
    result: GitPollResult,
  ): Promise<RepoState> {
    const { backfillMs, clock, fs, reflogs, retentionMs, sinceMs, store } = this.#options;
    const deleted = readDeletedGitRanges(store);
    const cutoffMs = Math.max(clock.now() - Math.min(backfillMs, retentionMs), startOfSecond(sinceMs));
    const isWanted = (writtenMs: number) => writtenMs >= cutoffMs && !isDeleted(deleted, writtenMs, writtenMs);

    const {
      rows: found,
      commits,
      branch,
    } = headReflogRows(head.entries, {
      workTree,
      reflogPath: headReflog,
      knownBranch: known.branch ?? '',
      fromStart: head.fromStart,
      isWanted,
    });
    for (const read of shared) {
      const { path, remoteBranch } = read.reflog;
      for (const entry of read.entries) {
        if (!isWanted(entry.unixSeconds * 1000)) continue;
        const event = remoteBranch === undefined ? stashReflogEvent(entry) : remoteReflogEvent(entry, remoteBranch);
        if (event) found.push(eventRow(event, entry, path, workTree));
      }
    }
    const rows = await withoutMovedRows(found, store, fs, reflogs);
    const pending = joinPending(known.pending, await this.#unstored(workTree, commits));
    const state: RepoState = {
      workTree,
      gitDir,
      backfilledMs: known.backfilledMs,
      ...(branch !== '' && { branch }),
      ...(pending.length > 0 && { pending }),
    };
    for (const read of [head, ...shared]) result.reflogLines += read.entries.length;
    const checkouts = rows.filter(({ type }) => type === 'git.checkout').length;
    result.checkouts += checkouts;
    result.events += rows.length - checkouts;

    // The ids come from the lines: rows that are written again change nothing.
    while (rows.length > ROWS_PER_TURN) {
      store.upsertMany(rows.splice(0, ROWS_PER_TURN));
      await nextTurn();
    }
    this.#states.save(state, () => {
      store.upsertMany(rows);
      for (const read of [head, ...shared]) read.commit();
    });
    return state;
  }

  async #unstored(workTree: string, commits: readonly PendingCommit[]): Promise<PendingCommit[]> {
    const unstored: PendingCommit[] = [];
    for (const [index, commit] of commits.entries()) {
      if (index > 0 && index % ROWS_PER_TURN === 0) await nextTurn();
      if (this.#options.store.get(gitCommitId(workTree, commit.sha)) === null) unstored.push(commit);
    }
    return unstored;
  }

  /** Asks git in that folder about the pending commits and stores those of the user. */
  async #storePending(
    { pending = [], ...state }: RepoState,
    folder: string,
    deadlineMs: number,
    result: GitPollResult,
  ): Promise<void> {
    const { clock, commits, store } = this.#options;
    const problems: string[] = [];
    let isOwn: OwnCommitTest | null = null;
    let rest = pending;
    while (rest.length > 0) {
      const shas = rest.slice(0, GIT_SHOW_CHUNK).map(({ sha }) => sha);
      for await (const read of commits.show(folder, shas)) {
        isOwn ??= await commits.ownCommitTest(folder);
        const own = read.commits.filter(isOwn);
        const rows = await this.#commitRows(state.workTree, rest.slice(0, read.answered), own);
        rest = rest.slice(read.answered);
        this.#states.save({ ...state, ...(rest.length > 0 && { pending: rest }) }, () => store.upsertMany(rows));
        result.commits += rows.length;
        if (read.problem !== undefined) problems.push(read.problem);
        if (rest.length > 0 && clock.now() > deadlineMs) {
          throw new GitTimeoutError(`git is too slow here, ${rest.length} commit(s) wait for the next search`);
        }
      }
    }
    if (problems.length > 0) throw new Error(problems.join('; '));
  }

  async #commitRows(
    workTree: string,
    asked: readonly PendingCommit[],
    own: readonly ParsedCommit[],
  ): Promise<StoredSignal[]> {
    const { clock, fs, reflogs, retentionMs, store } = this.#options;
    const deleted = readDeletedGitRanges(store);
    const bySha = new Map(own.map((commit) => [commit.sha, commit]));
    const rows = asked.flatMap(({ sha, branch, writtenMs }) => {
      const commit = bySha.get(sha);
      if (!commit || commit.authorDateMs < clock.now() - retentionMs) return [];
      const wasDeleted = [commit.authorDateMs, writtenMs].some((atMs) => isDeleted(deleted, atMs, writtenMs));
      return wasDeleted ? [] : [commitRow(commit, workTree, branch)];
    });
    return withoutMovedRows(rows, store, fs, reflogs);
  }
}

/** Each commit once, with what the latest line says of it. */
function joinPending(known: readonly PendingCommit[] = [], found: readonly PendingCommit[]): PendingCommit[] {
  return [...new Map([...known, ...found].map((commit) => [commit.sha, commit])).values()];
}
