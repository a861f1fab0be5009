import type { LinkedFsPort } from '../fs/fsPort.js';
import {
  type DiscoveredRepo,
  type DiscoverOptions,
  folderKey,
  gitDirNamedBy,
  ignoredNames,
  isSearchable,
  namesBelow,
} from './discoverRepos.js';

/** Of a file that names a folder. */
const MAX_POINTER_BYTES = 8192;

export interface WorktreeSearch extends Required<DiscoverOptions> {
  readonly fs: LinkedFsPort;
  readonly roots: readonly string[];
  /** What the search of the roots found. */
  readonly found: readonly DiscoveredRepo[];
}

/**
 * Finds the linked worktrees that a clone lists in its `worktrees` folder, of those that the user chose: the ones inside
 * a work tree that was found, which a search does not enter, and the ones that the next search would find.
 */
export async function findLinkedWorktrees(folder: string, search: WorktreeSearch): Promise<DiscoveredRepo[]> {
  const { found, fs, maxDepth } = search;
  const isIgnored = ignoredNames(search.ignoreDirs);
  const placesOf = await placesInRoots(search);
  const isChosen = ({ path, names }: Place) =>
    found.some(({ workTree }) => namesBelow(workTree, path, fs) !== null) ||
    (names.length <= maxDepth && !names.some(isIgnored));

  const gitDirs = (await fs.readdir(folder)).map(({ name }) => fs.path.join(folder, name));
  const listed = await readPointers(gitDirs, 'gitdir', fs);
  const worktrees = gitDirs.flatMap((gitDir, at) => {
    const dotGit = listed[at]?.trim();
    const place = dotGit && placesOf(fs.path.dirname(fs.path.resolve(gitDir, dotGit))).find(isChosen);
    return place ? [{ workTree: place.path, gitDir }] : [];
  });
  // One may be gone. And a copy of a clone lists the worktrees of the original: only they know whose they are.
  const pointers = await readPointers(
    worktrees.map(({ workTree }) => workTree),
    '.git',
    fs,
  );
  return worktrees.filter(({ workTree, gitDir }, at) => {
    const named = gitDirNamedBy(pointers[at] ?? '', workTree, fs);
    const names = named === null ? [] : [named, ...placesOf(named).map(({ path }) => path)];
    return names.some((name) => folderKey(name, fs) === folderKey(gitDir, fs));
  });
}

interface Place {
  readonly path: string;
  /** Those of the folders on the way from the root, and its own. */
  readonly names: readonly string[];
}

/**
 * Git mostly names a folder by its real path, but a root may be a link. Answers how a search would name the folder: once
 * for each root that holds it.
 */
async function placesInRoots({ roots, fs }: WorktreeSearch): Promise<(folder: string) => Place[]> {
  const bases: { readonly root: string; readonly base: string }[] = [];
  for (const root of roots.filter((each) => isSearchable(each, fs)).map((each) => fs.path.resolve(each))) {
    bases.push({ root, base: root }, { root, base: await fs.realpath(root) });
  }
  return (folder) =>
    bases.flatMap(({ root, base }) => {
      const names = namesBelow(base, folder, fs);
      return names === null ? [] : [{ path: fs.path.join(root, ...names), names }];
    });
}

function readPointers(folders: readonly string[], name: string, fs: LinkedFsPort): Promise<readonly string[]> {
  return fs.readTextStarts(
    folders.map((folder) => fs.path.join(folder, name)),
    MAX_POINTER_BYTES,
  );
}
