import { normalizePath } from '../../shared/attribution/paths.js';
import { errorText } from '../../shared/base/text.js';
import { DAY_MS } from '../../shared/base/time.js';
import type { Clock } from '../../shared/model/clock.js';
import type { FsPort } from '../fs/fsPort.js';
import { localFs } from '../fs/localFs.js';
import type { SignalStore } from '../store/contract.js';
import { droppedKey } from '../store/kvKeys.js';
import { LineTailer } from '../tail/lineTailer.js';
import { cleanUpCommits } from './cleanupPass.js';
import { CommitReader } from './commitReader.js';
import {
  DEFAULT_IGNORE_DIRS,
  DEFAULT_MAX_DEPTH,
  type DiscoveredRepo,
  type DiscoverOptions,
  discoverRepos,
} from './discoverRepos.js';
import { enrichCommits } from './enrichmentPass.js';
import { emptyPollResult, type GitPollResult } from './pollResult.js';
import { type KnownRepo, type RepoIdentity, resolveRepoIdentity } from './repoIdentity.js';
import { RepoReader } from './repoReader.js';
import { GitTimeoutError, GitUnavailableError, type RunGit } from './runGit.js';
import { listSharedReflogs } from './sharedReflogs.js';

export const REFLOG_KV_PREFIX = droppedKey('git.reflog.');

/** How far back the history of a repository is imported when it is seen for the first time. */
export const DEFAULT_BACKFILL_DAYS = 90;

/** Git writes a commit's whole subject into its line, and lets lines expire long before a reflog is that large. */
const REFLOG_LIMITS = { maxLineBytes: 4096, maxFileBytes: 128 * 1024 * 1024 };

/** Present once the rows of older versions were repaired. */
const CLEANUP_KV_KEY = droppedKey('git.dedupe.v1');
const ENRICHMENT_KV_KEY = droppedKey('git.enrich.v1');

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
  readonly skipBackfill?: boolean;
  readonly fs?: FsPort;
  readonly discoverRepos?: (roots: readonly string[], options: DiscoverOptions) => Promise<DiscoveredRepo[]>;
}

/**
 * Records the commits, branch switches and other moves that the user made in the repositories below the roots. They
 * come from the reflogs; git itself runs only for new commits.
 *
 * The polls and seedings of one collector must not overlap. A search may go on beside them.
 */
export class GitCollector {
  /** While true, a repository seen for the first time starts at the end of its reflogs. */
  skipBackfill: boolean;
  readonly #options: GitCollectorOptions;
  readonly #fs: FsPort;
  readonly #backfillMs: number;
  readonly #tailer: LineTailer;
  readonly #commits: CommitReader;
  readonly #reader: RepoReader;
  readonly #identities = new Map<string, RepoIdentity>();
  /** Why each of these work trees is left out until the next search: every poll would wait for it again. */
  readonly #tooSlow = new Map<string, string>();
  /** Null before the first search. */
  #repos: readonly KnownRepo[] | null = null;
  #isRepaired = false;

  constructor(options: GitCollectorOptions) {
    const { store, clock, runGit, authorEmails = [], backfillDays = DEFAULT_BACKFILL_DAYS, fs = localFs } = options;
    this.#options = options;
    this.#fs = fs;
    this.skipBackfill = options.skipBackfill ?? false;
    this.#backfillMs = Math.max(1, Math.floor(backfillDays)) * DAY_MS;
    this.#tailer = new LineTailer({ store, kvPrefix: REFLOG_KV_PREFIX, fs, ...REFLOG_LIMITS });
    this.#commits = new CommitReader(runGit, authorEmails);
    this.#reader = new RepoReader({
      store,
      clock,
      fs,
      tailer: this.#tailer,
      commits: this.#commits,
      backfillMs: this.#backfillMs,
      retentionMs: (options.retentionDays ?? Number.POSITIVE_INFINITY) * DAY_MS,
    });
  }

  /** The repositories of the last search. */
  get repos(): readonly DiscoveredRepo[] {
    return this.#repos ?? [];
  }

  get repoIdentities(): readonly RepoIdentity[] {
    return (this.#repos ?? []).map(({ identity }) => identity);
  }

  /** Every file that the next poll reads. */
  get reflogPaths(): readonly string[] {
    const repos = this.#repos ?? [];
    return [
      ...repos.map(({ headReflog }) => headReflog),
      ...repos.flatMap(({ sharedReflogs }) => sharedReflogs.map(({ path }) => path)),
    ];
  }

  /** Searches the roots again. A poll that is under way stays with the repositories it began with. */
  async discover(): Promise<readonly DiscoveredRepo[]> {
    const {
      discoverRepos: search = discoverRepos,
      ignoreDirs = DEFAULT_IGNORE_DIRS,
      maxDepth = DEFAULT_MAX_DEPTH,
      roots,
    } = this.#options;
    const commonDirs = new Set<string>();
    const repos: KnownRepo[] = [];
    for (const repo of await search(roots, { maxDepth, ignoreDirs, fs: this.#fs })) {
      const identity = await this.#identityOf(repo);
      // The worktrees of a clone share these reflogs: one of them reads them for all.
      const commonKey = normalizePath(identity.commonDir);
      const sharedReflogs = commonDirs.has(commonKey) ? [] : await listSharedReflogs(identity.commonDir, this.#fs);
      commonDirs.add(commonKey);
      repos.push({ ...repo, identity, sharedReflogs, headReflog: this.#fs.path.join(repo.gitDir, 'logs', 'HEAD') });
    }
    this.#repos = repos;
    this.#tooSlow.clear();
    return repos;
  }

  /**
   * Records what the reflogs gained. A repository that fails is listed in the answer and does not hold up the others.
   * Rejects with a `GitUnavailableError` when commits wait for a git that is not there.
   */
  async poll(): Promise<GitPollResult> {
    if (this.#repos === null) await this.discover();
    const repos = this.#repos ?? [];
    const result = emptyPollResult();
    await this.#repairOnce(repos, result);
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
        await this.#reader.poll(repo, this.skipBackfill, result);
      } catch (error) {
        if (error instanceof GitUnavailableError) unavailable = error;
        else result.errors.push({ workTree, message: errorText(error) });
        if (error instanceof GitTimeoutError) this.#tooSlow.set(workTree, error.message);
      }
    }
    if (unavailable !== null) throw unavailable;
    return result;
  }

  /** Marks every known reflog as read to its end. Answers the number of repositories with a reflog of HEAD. */
  async seedAtEnd(): Promise<number> {
    if (this.#repos === null) await this.discover();
    let seeded = 0;
    for (const { headReflog, sharedReflogs } of this.#repos ?? []) {
      try {
        if (await this.#tailer.seedAtEnd(headReflog)) seeded += 1;
        for (const { path } of sharedReflogs) await this.#tailer.seedAtEnd(path);
      } catch {
        // The remembered deleted ranges keep away what is read again.
      }
    }
    return seeded;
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

  async #identityOf(repo: DiscoveredRepo): Promise<RepoIdentity> {
    const known = this.#identities.get(repo.workTree);
    if (known?.gitDir === repo.gitDir) return known;
    const identity = await resolveRepoIdentity(repo, this.#fs);
    // Without a remote its configuration may not have been within reach, so it is looked at again.
    if (identity.remote !== '') this.#identities.set(repo.workTree, identity);
    return identity;
  }
}
