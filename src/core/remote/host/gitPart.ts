import { HOUR_MS } from '../../../shared/base/time.js';
import { throwRepositoryErrors } from '../../errors/sourceFailures.js';
import { GitCollector, type GitCollectorOptions } from '../../git/gitCollector.js';
import type { GitPollResult } from '../../git/pollResult.js';
import type { RepoIdentity } from '../../git/repoIdentity.js';
import { discoverRemoteRepos } from '../remoteDiscovery.js';
import { expandHome } from '../remoteFolders.js';
import { createRemoteRunGit } from '../remoteGit.js';
import { firstStartMs, markStarted } from '../remoteState.js';
import type { HostAccess } from './hostAccess.js';

export const REMOTE_GIT_DISCOVER_MS = HOUR_MS;

export type GitPartOptions = Pick<GitCollectorOptions, 'maxDepth' | 'backfillDays' | 'retentionDays'>;

/** The repositories of a remote host. */
export class GitPart {
  #collector: GitCollector | null = null;
  /** Null before the first complete search. */
  #searchedMs: number | null = null;
  #isSearchIncomplete = false;
  /** The roots that the last search did not get through. Every tick tells them until the next one. */
  #searchErrors: GitPollResult['errors'] = [];

  constructor(
    private readonly host: HostAccess,
    private readonly options: GitPartOptions,
  ) {}

  get repoIdentities(): readonly RepoIdentity[] {
    return this.#collector?.repoIdentities ?? [];
  }

  get repoCount(): number | null {
    return this.#searchedMs === null ? null : this.repoIdentities.length;
  }

  async tick(): Promise<GitPollResult> {
    const { executor, fs } = this.host;
    this.#collector ??= await this.#createCollector();
    const collector = this.#collector;
    await this.#searchIfDue(collector);
    await fs.prefetchStats(collector.polledPaths);
    const result = await collector.poll();
    executor.throwIfFailed();
    throwRepositoryErrors([...this.#searchErrors, ...result.errors]);
    return result;
  }

  async #createCollector(): Promise<GitCollector> {
    const { clock, config, executor, fs, store } = this.host;
    const home = await this.host.home();
    markStarted(store, 'git', clock.now());
    return new GitCollector({
      ...this.options,
      store,
      clock,
      fs,
      sinceMs: config.importHistory ? null : firstStartMs(store, 'git'),
      roots: config.git.roots.map((root) => expandHome(root.trim(), home)),
      ignoreDirs: config.git.ignoreDirs,
      authorEmails: config.git.authorEmails,
      runGit: createRemoteRunGit(executor),
      discoverRepos: (roots, options) =>
        discoverRemoteRepos(executor, fs, roots, options, this.#searchErrors, this.#collector?.repos),
    });
  }

  async #searchIfDue(collector: GitCollector): Promise<void> {
    const { clock, executor } = this.host;
    const isFresh = this.#searchedMs !== null && Math.abs(clock.now() - this.#searchedMs) < REMOTE_GIT_DISCOVER_MS;
    if (isFresh && !this.#isSearchIncomplete) return;
    this.#isSearchIncomplete = true;
    this.#searchErrors = [];
    await collector.discover();
    executor.throwIfFailed();
    this.#isSearchIncomplete = false;
    this.#searchedMs = clock.now();
  }
}
