import { normalizePath } from '../../shared/attribution/paths.js';
import { trimEndOf } from '../../shared/base/text.js';
import { type FsPort, readTextStart } from '../fs/fsPort.js';
import { localFs } from '../fs/localFs.js';
import { type DiscoveredRepo, MAX_GIT_FILE_BYTES } from './discoverRepos.js';
import type { SharedReflog } from './sharedReflogs.js';

/** Tells which work trees are checkouts of the same repository. */
export interface RepoIdentity extends DiscoveredRepo {
  /** The git folder of the main checkout, which is its own one there. */
  readonly commonDir: string;
  /** The comparable URL of the remote; empty without one. */
  readonly remote: string;
  /** Shared by all worktrees and clones. Without a remote, by the worktrees of one clone. */
  readonly key: string;
}

/** A repository with everything that a poll needs to know of it. */
export interface KnownRepo extends DiscoveredRepo {
  readonly identity: RepoIdentity;
  readonly headReflog: string;
  /** Those that no other work tree of the clone reads. */
  readonly sharedReflogs: readonly SharedReflog[];
}

/** Reads two small files and never fails: what cannot be read only makes the key say less. */
export async function resolveRepoIdentity(repo: DiscoveredRepo, fs: FsPort = localFs): Promise<RepoIdentity> {
  const commonDir = await resolveCommonDir(repo.gitDir, fs);
  const config = await readTextStart(fs, fs.path.join(commonDir, 'config'), MAX_GIT_FILE_BYTES);
  const remote = normalizeRemoteUrl(parseRemoteUrl(config));
  const key = remote || normalizePath(commonDir) || normalizePath(repo.workTree);
  return { workTree: repo.workTree, gitDir: repo.gitDir, commonDir, remote, key };
}

/** The git folder that a linked worktree shares with its main checkout. */
export async function resolveCommonDir(gitDir: string, fs: FsPort = localFs): Promise<string> {
  const text = await readTextStart(fs, fs.path.join(gitDir, 'commondir'), MAX_GIT_FILE_BYTES);
  const [line = ''] = text.trim().split('\n', 1);
  return line.trim() === '' ? gitDir : fs.path.resolve(gitDir, line.trim());
}

export function isMainWorkTree({ gitDir, commonDir }: Pick<RepoIdentity, 'gitDir' | 'commonDir'>): boolean {
  const gitKey = normalizePath(gitDir);
  return gitKey !== '' && gitKey === normalizePath(commonDir);
}

/** The URL of the preferred remote in a git configuration, else of the first one; empty without any. */
export function parseRemoteUrl(configText: string | undefined, preferred = 'origin'): string {
  const urls = new Map<string, string>();
  let remote: string | null = null;
  for (const line of (configText ?? '').split('\n').map((each) => each.trim())) {
    if (line.startsWith('[')) {
      remote = /^\[\s*remote\s+"([^"]+)"\s*\]$/i.exec(line)?.[1] ?? null;
      continue;
    }
    const url = /^url\s*=\s*(.*)$/is.exec(line)?.[1];
    if (remote !== null && url !== undefined && !urls.has(remote)) urls.set(remote, url);
  }
  return urls.get(preferred) ?? urls.values().next().value ?? '';
}

/** The form in which every way to write the address of one repository is the same, without credentials. */
export function normalizeRemoteUrl(url: string | undefined): string {
  const text = (url ?? '').trim();
  const withoutScheme = text.replace(/^[a-z][a-z0-9+.-]*:\/\//i, '');
  const scpLike = withoutScheme === text ? /^(?:[^/]*@)?([^/:@]+):(?!\/)(.+)$/s.exec(text) : null;
  // A password may contain an @ of its own.
  const address = scpLike ? `${scpLike[1]}/${scpLike[2]}` : withoutScheme.replace(/^[^/]*@/, '');
  const withoutPort = address.replace(/:\d+\//, '/');
  return trimEndOf(withoutPort.replace(/\.git$/i, ''), '/')
    .replaceAll('\\', '/')
    .toLowerCase();
}
