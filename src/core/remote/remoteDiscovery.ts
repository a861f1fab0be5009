import { compareUnits } from '../../shared/day/compareText.js';
import type { FsPort } from '../fs/fsPort.js';
import {
  DEFAULT_IGNORE_DIRS,
  DEFAULT_MAX_DEPTH,
  type DiscoveredRepo,
  type DiscoverOptions,
  namesBelow,
  readGitDirPointer,
} from '../git/discoverRepos.js';
import type { GitPollResult } from '../git/pollResult.js';
import type { RemoteExecutor } from './connection.js';
import { execWithDeadline, TooSlowError } from './deadline.js';
import { PATH_RECORD_BYTES } from './remoteFs.js';
import { type FoundRepo, outermostWorkTrees, parseFindRepos } from './scripts/fileAnswers.js';
import { buildFindReposScript, type FindReposOptions, isFileName } from './scripts/fileScripts.js';

/** Of one root. */
export const REMOTE_DISCOVERY_MAX_REPOS = 2_000;
const DISCOVERY_TIMEOUT_MS = 60_000;

/**
 * Finds what `discoverRepos` would find over there, with one request per root. A root must be an absolute path. One
 * that could not be searched in full is added to `errors`; one whose search took too long keeps what was known there.
 */
export async function discoverRemoteRepos(
  executor: RemoteExecutor,
  fs: FsPort,
  roots: readonly string[],
  { maxDepth = DEFAULT_MAX_DEPTH, ignoreDirs = DEFAULT_IGNORE_DIRS }: Omit<DiscoverOptions, 'fs'> = {},
  errors: GitPollResult['errors'] = [],
  known: readonly DiscoveredRepo[] = [],
): Promise<DiscoveredRepo[]> {
  const search = {
    maxDepth: Math.max(0, Math.floor(maxDepth)) + 1,
    maxEntries: REMOTE_DISCOVERY_MAX_REPOS,
    // The user types these. One that no folder can be named like ignores nothing, as on this machine.
    ignoreDirs: ignoreDirs.filter(isFileName),
  };
  const repos = new Map<string, DiscoveredRepo>();
  for (const root of roots.filter((each) => fs.path.isAbsolute(each))) {
    const { repos: below, problem } = await searchRoot(executor, fs.path.normalize(root), search);
    if (problem !== undefined) errors.push({ workTree: root, message: problem });
    if (below === null) {
      for (const repo of known) if (namesBelow(root, repo.workTree, fs) !== null) repos.set(repo.workTree, repo);
      continue;
    }
    for (const found of outermostWorkTrees(below)) {
      const workTree = fs.path.normalize(found.workTree);
      const gitDir = repos.has(workTree) ? null : await gitDirOf({ ...found, workTree }, fs);
      if (gitDir !== null) repos.set(workTree, { workTree, gitDir });
    }
  }
  return [...repos.values()].sort((a, b) => compareUnits(a.workTree, b.workTree));
}

/** Without repositories when it took too long. */
async function searchRoot(
  executor: RemoteExecutor,
  root: string,
  search: Required<FindReposOptions>,
): Promise<{ readonly repos: readonly FoundRepo[] | null; readonly problem?: string }> {
  const limits = { timeoutMs: DISCOVERY_TIMEOUT_MS, maxBytes: search.maxEntries * PATH_RECORD_BYTES };
  try {
    const { stdout } = await execWithDeadline(executor, 'the search', buildFindReposScript(root, search), limits);
    const { repos, truncated } = parseFindRepos(stdout, search.maxEntries);
    return { repos, ...(truncated && { problem: `the search was cut at ${search.maxEntries} repositories` }) };
  } catch (error) {
    if (!(error instanceof TooSlowError)) throw error;
    return { repos: null, problem: error.message };
  }
}

async function gitDirOf({ workTree, gitType }: FoundRepo, fs: FsPort): Promise<string | null> {
  const dotGit = fs.path.join(workTree, '.git');
  if (gitType === 'd') return dotGit;
  return gitType === 'f' ? readGitDirPointer(workTree, dotGit, fs) : null;
}
