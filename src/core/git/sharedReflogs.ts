import { compareUnits } from '../../shared/day/compareText.js';
import type { FsPort } from '../fs/fsPort.js';

/** How many folder levels below `logs/refs/remotes` are listed. */
export const REMOTE_REFLOG_MAX_DEPTH = 6;
/** The most reflogs of remote branches that are read of one clone. */
export const REMOTE_REFLOG_MAX_FILES = 500;

/** A reflog that all worktrees of a clone have in common: of the stash, or of a branch of a remote. */
export interface SharedReflog {
  readonly path: string;
  /** Such as `origin/main`; absent for the stash. */
  readonly remoteBranch?: string;
}

/** The shared reflogs of a common git folder. That of the stash is listed before there is one. */
export async function listSharedReflogs(commonDir: string, fs: FsPort): Promise<SharedReflog[]> {
  const refs = fs.path.join(commonDir, 'logs', 'refs');
  const reflogs: SharedReflog[] = [];
  await addRemoteReflogs(fs.path.join(refs, 'remotes'), [], fs, reflogs);
  return [{ path: fs.path.join(refs, 'stash') }, ...reflogs];
}

async function addRemoteReflogs(
  folder: string,
  names: readonly string[],
  fs: FsPort,
  reflogs: SharedReflog[],
): Promise<void> {
  if (names.length > REMOTE_REFLOG_MAX_DEPTH) return;
  for (const { name, isDirectory, isFile } of await sortedEntries(folder, fs)) {
    if (reflogs.length >= REMOTE_REFLOG_MAX_FILES) return;
    const path = fs.path.join(folder, name);
    if (isDirectory) await addRemoteReflogs(path, [...names, name], fs, reflogs);
    // The first folder is the remote: a file beside it belongs to no branch.
    else if (isFile && names.length > 0) reflogs.push({ path, remoteBranch: [...names, name].join('/') });
  }
}

async function sortedEntries(folder: string, fs: FsPort) {
  try {
    return [...(await fs.readdir(folder))].sort((a, b) => compareUnits(a.name, b.name));
  } catch {
    // Nothing was fetched or pushed yet.
    return [];
  }
}
