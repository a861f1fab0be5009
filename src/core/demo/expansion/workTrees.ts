import { lastPathSegment, normalizePath } from '../../../shared/attribution/paths.js';
import { REPO_KEY_PREFIX } from '../../../shared/attribution/workContext.js';
import type { RepoInfo } from '../../../shared/model/repo.js';
import { isMainWorkTree, normalizeRemoteUrl } from '../../git/repoIdentity.js';
import type { DemoWorld } from '../data/format.js';

/** A work tree of the demo's world, as the git collector would have found it. */
export interface DemoWorkTree {
  readonly repositoryId: string;
  /** Null for a main checkout, here or on a host. */
  readonly worktreeId: string | null;
  /** Null for this machine, whose paths are those of Windows. */
  readonly host: string | null;
  readonly path: string;
  readonly folder: string;
  readonly gitDir: string;
  readonly commonDir: string;
  readonly key: string;
  readonly isMain: boolean;
  readonly defaultBranch: string;
}

export function demoWorkTrees(world: DemoWorld): DemoWorkTree[] {
  return world.repositories.flatMap(({ id, path, remote, defaultBranch, worktrees, remoteCheckouts }) => {
    const mainGitDir = `${path}\\.git`;
    const key = normalizeRemoteUrl(remote) || normalizePath(mainGitDir);
    return [
      { worktreeId: null, host: null, path, gitDir: mainGitDir, commonDir: mainGitDir },
      ...worktrees.map((worktree) => {
        const gitDir = `${mainGitDir}\\worktrees\\${lastPathSegment(worktree.path)}`;
        return { worktreeId: worktree.id, host: null, path: worktree.path, gitDir, commonDir: mainGitDir };
      }),
      ...remoteCheckouts.map((checkout) => {
        const gitDir = `${checkout.path}/.git`;
        return { worktreeId: null, ...checkout, gitDir, commonDir: gitDir };
      }),
    ].map((tree) => {
      const folder = lastPathSegment(tree.path);
      return { ...tree, repositoryId: id, folder, key, isMain: isMainWorkTree(tree), defaultBranch };
    });
  });
}

export function demoRepositories(world: DemoWorld): RepoInfo[] {
  return demoWorkTrees(world).map(({ path, key, isMain }) => ({ workTree: path, key, isMain }));
}

export function repositoryContextKey(world: DemoWorld, repositoryId: string): string | null {
  const tree = findWorkTree(world, repositoryId, null, null);
  return tree === undefined ? null : REPO_KEY_PREFIX + tree.key;
}

export function localWorkTree(
  world: DemoWorld,
  { repository, worktree }: { readonly repository: string; readonly worktree?: string | undefined },
): DemoWorkTree {
  const tree = findWorkTree(world, repository, worktree ?? null, null);
  if (tree === undefined) throw new Error(`demo: unknown repository ${repository}/${worktree ?? ''}`);
  return tree;
}

export function findWorkTree(
  world: DemoWorld,
  repositoryId: string,
  worktreeId: string | null,
  host: string | null,
): DemoWorkTree | undefined {
  return demoWorkTrees(world).find(
    (tree) => tree.repositoryId === repositoryId && tree.worktreeId === worktreeId && tree.host === host,
  );
}

/** Joins a path that is written with `/` to a folder of the tree's machine. */
export function pathOn({ host }: DemoWorkTree, folder: string, relative: string): string {
  return host === null ? `${folder}\\${relative.replaceAll('/', '\\')}` : `${folder}/${relative}`;
}
