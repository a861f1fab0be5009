import { compareUnits } from '../../shared/day/compareText.js';
import type { FsPort } from '../fs/fsPort.js';
import {
  DEFAULT_IGNORE_DIRS,
  DEFAULT_MAX_DEPTH,
  type DiscoveredRepo,
  type DiscoverOptions,
  readGitDirPointer,
} from '../git/discoverRepos.js';
import type { RemoteExecutor } from './connection.js';
import { PATH_RECORD_BYTES } from './remoteFs.js';
import { type FoundRepo, outermostWorkTrees, parseFindRepos } from './scripts/fileAnswers.js';
import { buildFindReposScript, isFileName } from './scripts/fileScripts.js';

/** Of one root. */
export const REMOTE_DISCOVERY_MAX_REPOS = 2_000;
const DISCOVERY_TIMEOUT_MS = 60_000;

/** Finds what `discoverRepos` would find over there, with one request per root. A root must be an absolute path. */
export async function discoverRemoteRepos(
  executor: RemoteExecutor,
  fs: FsPort,
  roots: readonly string[],
  { maxDepth = DEFAULT_MAX_DEPTH, ignoreDirs = DEFAULT_IGNORE_DIRS }: Omit<DiscoverOptions, 'fs'> = {},
): Promise<DiscoveredRepo[]> {
  const search = {
    maxDepth: Math.max(0, Math.floor(maxDepth)) + 1,
    maxEntries: REMOTE_DISCOVERY_MAX_REPOS,
    // The user types these. One that no folder can be named like ignores nothing, as on this machine.
    ignoreDirs: ignoreDirs.filter(isFileName),
  };
  const limits = { timeoutMs: DISCOVERY_TIMEOUT_MS, maxBytes: REMOTE_DISCOVERY_MAX_REPOS * PATH_RECORD_BYTES };
  const repos = new Map<string, DiscoveredRepo>();
  for (const root of roots.filter((each) => fs.path.isAbsolute(each))) {
    const { stdout } = await executor.exec(buildFindReposScript(fs.path.normalize(root), search), limits);
    for (const found of outermostWorkTrees(parseFindRepos(stdout, search.maxEntries).repos)) {
      const workTree = fs.path.normalize(found.workTree);
      const gitDir = repos.has(workTree) ? null : await gitDirOf({ ...found, workTree }, fs);
      if (gitDir !== null) repos.set(workTree, { workTree, gitDir });
    }
  }
  return [...repos.values()].sort((a, b) => compareUnits(a.workTree, b.workTree));
}

async function gitDirOf({ workTree, gitType }: FoundRepo, fs: FsPort): Promise<string | null> {
  const dotGit = fs.path.join(workTree, '.git');
  if (gitType === 'd') return dotGit;
  return gitType === 'f' ? readGitDirPointer(workTree, dotGit, fs) : null;
}
