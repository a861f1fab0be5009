import { normalizePath } from '../../shared/attribution/paths.js';
import type { StoredSignal } from '../../shared/model/signals.js';
import type { SignalStore } from '../store/contract.js';
import { type CommitReader, GIT_SHOW_CHUNK } from './commitReader.js';
import { commitMeasures } from './commitRow.js';
import type { DiscoveredRepo } from './discoverRepos.js';
import { COMMIT_SHA_PATTERN } from './gitShowOutput.js';
import { GitUnavailableError } from './runGit.js';
import { commitSha, groupRows, storedCommits, workTreeKey } from './storedCommits.js';

/** Completes the commits since `fromMs` that an older version stored without line counts; answers how many. */
export async function enrichCommits(
  store: SignalStore,
  commits: CommitReader,
  repos: readonly DiscoveredRepo[],
  fromMs: number,
): Promise<number> {
  const workTrees = new Map(repos.map(({ workTree }) => [normalizePath(workTree), workTree]));
  let enriched = 0;
  for (const [key, rows] of groupRows(storedCommits(store, fromMs).filter(lacksLineCounts), workTreeKey)) {
    const workTree = workTrees.get(key);
    if (workTree === undefined) continue;
    try {
      for (let at = 0; at < rows.length; at += GIT_SHOW_CHUNK) {
        const completed = await completeRows(rows.slice(at, at + GIT_SHOW_CHUNK), workTree, commits);
        store.upsertMany(completed);
        enriched += completed.length;
      }
    } catch (error) {
      if (error instanceof GitUnavailableError) throw error;
      // These rows stay as they are: they lack a detail, and their repository may be beyond repair.
    }
  }
  return enriched;
}

/** The rows of the commits that git still has. */
async function completeRows(
  rows: readonly StoredSignal[],
  workTree: string,
  commits: CommitReader,
): Promise<StoredSignal[]> {
  const listed = await commits.log(workTree, rows.map(commitSha));
  const bySha = new Map(listed.map((commit) => [commit.sha, commit]));
  return rows.flatMap((row) => {
    const commit = bySha.get(commitSha(row));
    return commit ? [{ ...row, data: { ...row.data, ...commitMeasures(commit) } }] : [];
  });
}

/** Git listed no files for a commit whose `Changes` is null: it is complete. */
function lacksLineCounts(row: StoredSignal): boolean {
  const { Changes, insertions } = row.data;
  return COMMIT_SHA_PATTERN.test(commitSha(row)) && Changes !== null && typeof insertions !== 'number';
}
