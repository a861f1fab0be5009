import { normalizePath } from '../../shared/attribution/paths.js';
import { createSerialQueue } from '../../shared/base/serialQueue.js';
import { errorText } from '../../shared/base/text.js';
import { DAY_MS } from '../../shared/base/time.js';
import type { Clock } from '../../shared/model/clock.js';
import type { LinkedFsPort } from '../fs/fsPort.js';
import { localFs } from '../fs/localFs.js';
import type { SignalStore } from '../store/contract.js';
import { droppedKey, keptKey } from '../store/kvKeys.js';
import { LineTailer } from '../tail/lineTailer.js';
import { cleanUpCommits } from './cleanupPass.js';
import { CommitReader } from './commitReader.js';
import {
  DEFAULT_IGNORE_DIRS,
  DEFAULT_MAX_DEPTH,
  type DiscoveredRepo,
  type DiscoverOptions,
  discoverRepos,
  folderKey,
} from './discoverRepos.js';
import { enrichCommits } from './enrichmentPass.js';
import { findLinkedWorktrees } from './linkedWorktrees.js';
import { emptyPollResult, type GitPollResult } from './pollResult.js';
import { ReflogFiles } from './reflogFiles.js';
import { type KnownRepo, type RepoIdentity, resolveRepoIdentity } from './repoIdentity.js';
import { RepoReader } from './repoReader.js';
import { GitTimeoutError, GitUnavailableError, type RunGit } from './runGit.js';
import type { SharedReflog } from './sharedReflogs.js';

export const REFLOG_KV_PREFIX = droppedKey('git.reflog.');

/** How far back the history of a repository is imported when it is seen for the first time. */
export const DEFAULT_BACKFILL_DAYS = 90;

/** Git writes a commit's whole subject into its line, and lets lines expire long before a reflog is that large. */
const REFLOG_OPTIONS = { maxLineBytes: 4096, maxFileBytes: 128 * 1024 * 1024, mayLoseLines: true };

/** Git makes the folder of a new worktree first and fills it then, and some drives count in steps of two seconds. */
const WORKTREE_SETTLES_MS = 2000;

/** Present once the rows of older versions were repaired. A recovery keeps the rows: they need no second repair. */
const CLEANUP_KV_KEY = keptKey('git.dedupe.v1');
const ENRICHMENT_KV_KEY = keptKey('git.enrich.v1');

export interface GitCollectorOptions {
  /** Also holds the read positions; for a remote host its own view of the store. */
  readonly store: SignalStore;
  readonly clock: Clock;
  readonly runGit: RunGit;
  readonly roots: readonly string[];
  readonly maxDepth?: number;
  readonly ignoreDirs?: readonly string[];
  /** The user's addresses. Without any, each repository's own `user.email` counts. */
  readonly authorEmails?: readonly string[];
  readonly backfillDays?: number;
  /** How long rows are kept; without it for ever. */
  readonly retentionDays?: number;
  /** What git wrote before that is left out. */
  readonly sinceMs?: number | null;
  readonly fs?: LinkedFsPort;
  readonly discoverRepos?: (roots: readonly string[], options: DiscoverOptions) => Promise<DiscoveredRepo[]>;
}

/** What git told of the linked worktrees of a clone. */
interface ListedWorktrees {
  readonly clone: RepoIdentity;
  /** When the folder that lists them had last changed then: null without one, absent while it has to be listed again. */
  readonly changedMs?: number | null;
  readonly repos: readonly KnownRepo[];
}

/**
 * Records the commits, branch switches and other moves that the user made in the repositories below the roots. They
 * come from the reflogs; git itself runs only for new commits, and where it keeps no reflogs in files.
 *
 * Polls run one after the other. A search may go on beside them.
 */
export class GitCollector {
  readonly #options: GitCollectorOptions;
  readonly #fs: LinkedFsPort;
  readonly #backfillMs: number;
  readonly #reflogs: ReflogFiles;
  readonly #tailer: LineTailer;
  readonly #commits: CommitReader;
  readonly #reader: RepoReader;
  readonly #identities = new Map<string, RepoIdentity>();
  readonly #inTurn = createSerialQueue();
  /** The work trees whose last poll failed. */
  readonly #failing = new Set<string>();
  /** Why each of these work trees is left out until the next search: every poll would wait for it again. */
  readonly #tooSlow = new Map<string, string>();
  /** What the last search found. Null before the first. */
  #found: readonly KnownRepo[] | null = null;
  /** By the folder in which each clone lists its linked worktrees. */
  #worktrees = new Map<string, ListedWorktrees>();
  #isRepaired = false;
  /** Whether the last look at the worktrees also asked the clones without any. */
  #askedAll = false;

  constructor(options: GitCollectorOptions) {
    const { store, clock, runGit, authorEmails = [], backfillDays = DEFAULT_BACKFILL_DAYS, fs = localFs } = options;
    this.#options = options;
    this.#fs = fs;
    this.#backfillMs = Math.max(1, Math.floor(backfillDays)) * DAY_MS;
    this.#reflogs = new ReflogFiles(fs, runGit);
    this.#tailer = new LineTailer({ store, kvPrefix: REFLOG_KV_PREFIX, fs: this.#reflogs, ...REFLOG_OPTIONS });
    this.#commits = new CommitReader(runGit, authorEmails);
    this.#reader = new RepoReader({
      store,
      clock,
      fs,
      reflogs: this.#reflogs,
      tailer: this.#tailer,
      commits: this.#commits,
      backfillMs: this.#backfillMs,
      sinceMs: options.sinceMs ?? Number.NEGATIVE_INFINITY,
      retentionMs: (options.retentionDays ?? Number.POSITIVE_INFINITY) * DAY_MS,
    });
  }

  /** The repositories of the last search, and the linked worktrees that the polls since then added. */
  get repos(): readonly KnownRepo[] {
    const repos = new Map<string, KnownRepo>();
    const linked = [...this.#worktrees.values()].flatMap((listed) => listed.repos);
    for (const repo of [...(this.#found ?? []), ...linked]) {
      const key = folderKey(repo.workTree, this.#fs);
      if (!repos.has(key)) repos.set(key, repo);
    }
    return [...repos.values()];
  }

  get repoIdentities(): readonly RepoIdentity[] {
    return this.repos.map(({ identity }) => identity);
  }

  /** Every file and folder that the next poll looks at. */
  get polledPaths(): readonly string[] {
    const { repos } = this;
    return [
      ...this.#worktrees.keys(),
      ...repos.map(({ headReflog }) => headReflog),
      ...repos.flatMap(({ sharedReflogs }) => sharedReflogs.map(({ path }) => path)),
    ].map((path) => this.#reflogs.fileOf(path));
  }

  /** Searches the roots again. A poll that is under way stays with the repositories it began with. */
  async discover(): Promise<readonly DiscoveredRepo[]> {
    const { discoverRepos: search = discoverRepos, roots } = this.#options;
    const commonDirs = new Set<string>();
    const worktrees = new Map<string, ListedWorktrees>();
    const found: KnownRepo[] = [];
    for (const repo of await search(roots, this.#searchOptions)) {
      const identity = await this.#identityOf(repo);
      const { commonDir } = identity;
      const commonKey = normalizePath(commonDir);
      const isFirst = !commonDirs.has(commonKey);
      commonDirs.add(commonKey);
      // The worktrees of a clone share these reflogs: one of them reads them for all.
      found.push(this.#knownRepo(identity, isFirst ? await this.#reflogs.listShared(identity) : []));
      const folder = this.#fs.path.join(commonDir, 'worktrees');
      // The next poll lists them again: one that was moved changes no folder.
      if (isFirst) worktrees.set(folder, { clone: identity, repos: this.#worktrees.get(folder)?.repos ?? [] });
    }
    this.#found = found;
    this.#worktrees = worktrees;
    this.#tooSlow.clear();
    this.#failing.clear();
    return this.repos;
  }

  /**
   * Records what the reflogs gained. A repository that fails is listed in the answer and does not hold up the others.
   * Rejects with a `GitUnavailableError` when commits wait for a git that is not there.
   */
  poll(): Promise<GitPollResult> {
    return this.#inTurn(async () => {
      if (this.#found === null) await this.discover();
      const result = emptyPollResult();
      await this.#followWorktrees(result.errors);
      const { repos } = this;
      await this.#repairOnce(repos, result);
      await this.#pollEach(repos, result);
      return result;
    });
  }

  /**
   * Records what the linked worktrees gained: coding agents remove theirs right after the last commit, and the reflog
   * goes with it. For between the polls, which try again what fails here, and report it.
   */
  pollWorktrees(): Promise<void> {
    return this.#inTurn(async () => {
      // Most clones have no worktree, and asking all of them costs more than the rest: every other time will do.
      this.#askedAll = !this.#askedAll;
      await this.#followWorktrees([], this.#askedAll);
      const worktrees = [...this.#worktrees.values()].flatMap(({ repos }) => repos);
      const sound = worktrees.filter(({ workTree }) => !this.#failing.has(workTree));
      await this.#pollEach(sound, emptyPollResult());
    });
  }

  async #pollEach(repos: readonly KnownRepo[], result: GitPollResult): Promise<void> {
    let unavailable: GitUnavailableError | null = null;
    for (const repo of repos) {
      result.repos += 1;
      const { workTree } = repo;
      const slowness = this.#tooSlow.get(workTree);
      if (slowness !== undefined) {
        result.errors.push({ workTree, message: slowness });
        continue;
      }
      try {
        if (!(await this.#reader.poll(repo, result))) this.#listAgain(repo.identity);
        this.#failing.delete(workTree);
      } catch (error) {
        this.#failing.add(workTree);
        if (error instanceof GitUnavailableError) unavailable = error;
        else result.errors.push({ workTree, message: errorText(error) });
        if (error instanceof GitTimeoutError) this.#tooSlow.set(workTree, error.message);
      }
    }
    if (unavailable !== null) throw unavailable;
  }

  get #searchOptions() {
    const { ignoreDirs = DEFAULT_IGNORE_DIRS, maxDepth = DEFAULT_MAX_DEPTH } = this.#options;
    return { ignoreDirs, maxDepth, fs: this.#fs };
  }

  /** Lists the linked worktrees of each clone in which one came or went: coding agents make many that live for minutes. */
  async #followWorktrees(errors: GitPollResult['errors'], asksAll = true): Promise<void> {
    // A search may replace it meanwhile, and knows better then.
    const worktrees = this.#worktrees;
    const search = { ...this.#searchOptions, roots: this.#options.roots, found: this.#found ?? [] };
    for (const [folder, { clone, changedMs }] of worktrees) {
      if (changedMs === null && !asksAll) continue;
      const current = await this.#fs.stat(folder).catch(() => undefined);
      const currentMs = current?.mtimeMs ?? null;
      // The reflogs of the clone lie beside it, and their poll tells why it cannot be looked at.
      if (current === undefined || currentMs === changedMs) continue;
      try {
        const linked = currentMs === null ? [] : await findLinkedWorktrees(folder, search);
        const repos = linked.map((repo) => this.#knownRepo({ ...clone, ...repo }));
        const isSettled = Math.abs(this.#options.clock.now() - (currentMs ?? 0)) > WORKTREE_SETTLES_MS;
        worktrees.set(folder, { clone, ...(isSettled && { changedMs: currentMs }), repos });
      } catch (error) {
        errors.push({ workTree: clone.workTree, message: errorText(error) });
      }
    }
  }

  /** Lets the next poll list the worktrees of a clone: the folder that lists them does not change when one is moved. */
  #listAgain({ commonDir }: RepoIdentity): void {
    const folder = this.#fs.path.join(commonDir, 'worktrees');
    const listed = this.#worktrees.get(folder);
    if (listed) this.#worktrees.set(folder, { clone: listed.clone, repos: listed.repos });
  }

  /** Repairs what older versions stored, once per store. The second step waits until there is a git. */
  async #repairOnce(repos: readonly KnownRepo[], result: GitPollResult): Promise<void> {
    if (this.#isRepaired) return;
    const { clock, store } = this.#options;
    if (store.kvGet(CLEANUP_KV_KEY) === undefined) {
      const { deleted, moved } = await cleanUpCommits(store, this.#fs, repos);
      store.kvSet(CLEANUP_KV_KEY, { doneMs: clock.now(), deleted, moved });
      result.deduplicated = deleted;
      result.reattributed = moved;
    }
    if (store.kvGet(ENRICHMENT_KV_KEY) === undefined) {
      const enriched = await enrichCommits(store, this.#commits, repos, clock.now() - this.#backfillMs);
      store.kvSet(ENRICHMENT_KV_KEY, { doneMs: clock.now(), enriched });
      result.enriched = enriched;
    }
    this.#isRepaired = true;
  }

  #knownRepo(identity: RepoIdentity, sharedReflogs: readonly SharedReflog[] = []): KnownRepo {
    const { workTree, gitDir } = identity;
    return { workTree, gitDir, identity, sharedReflogs, headReflog: this.#reflogs.headOf(identity) };
  }

  async #identityOf(repo: DiscoveredRepo): Promise<RepoIdentity> {
    const known = this.#identities.get(repo.workTree);
    if (known?.gitDir === repo.gitDir) return known;
    const identity = await resolveRepoIdentity(repo, this.#fs);
    // Without a remote its configuration may not have been within reach, so it is looked at again.
    if (identity.remote !== '') this.#identities.set(repo.workTree, identity);
    return identity;
  }
}
