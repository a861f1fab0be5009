import { compareUnits } from '../../shared/day/compareText.js';
import { type FsDirEntry, type FsPort, readTextStart } from '../fs/fsPort.js';
import { localFs } from '../fs/localFs.js';

/** How many folder levels below a root are searched. */
export const DEFAULT_MAX_DEPTH = 4;

export const DEFAULT_IGNORE_DIRS: readonly string[] = [
  'node_modules',
  '.git',
  '.vs',
  '.vscode',
  '.idea',
  '.angular',
  'bin',
  'obj',
  'dist',
  'out',
  'target',
  'packages',
  '$RECYCLE.BIN',
  'AppData',
];

/** The most that is read of a `.git`, `commondir` or `config` file. A repository may come from anybody. */
export const MAX_GIT_FILE_BYTES = 256 * 1024;

const POINTER = 'gitdir:';

export interface DiscoveredRepo {
  readonly workTree: string;
  /** For a linked worktree or a submodule a folder inside another repository's git folder. */
  readonly gitDir: string;
}

export interface DiscoverOptions {
  readonly maxDepth?: number;
  /** Names of folders that are never entered, in any letter case. */
  readonly ignoreDirs?: readonly string[];
  readonly fs?: FsPort;
}

/**
 * Finds the repositories below the roots, sorted by work tree. A work tree is not searched for further ones, links are
 * not followed, and a folder that cannot be listed has none.
 */
export async function discoverRepos(
  roots: readonly string[],
  { maxDepth = DEFAULT_MAX_DEPTH, ignoreDirs = DEFAULT_IGNORE_DIRS, fs = localFs }: DiscoverOptions = {},
): Promise<DiscoveredRepo[]> {
  const isIgnored = ignoredNames(ignoreDirs);
  const levels = Math.max(0, Math.floor(maxDepth));
  const visited = new Set<string>();
  const repos: DiscoveredRepo[] = [];
  let level = roots.filter((root) => isSearchable(root, fs)).map((root) => fs.path.resolve(root));
  for (let depth = 0; level.length > 0; depth += 1) {
    const next: string[] = [];
    for (const folder of level) {
      const key = folderKey(folder, fs);
      if (visited.has(key)) continue;
      visited.add(key);
      const entries = await entriesOf(folder, fs);
      const dotGit = entries.find(({ name, isFile, isDirectory }) => name === '.git' && (isFile || isDirectory));
      if (dotGit !== undefined) {
        const entryPath = fs.path.join(folder, '.git');
        const gitDir = dotGit.isDirectory ? entryPath : await readGitDirPointer(folder, entryPath, fs);
        if (gitDir !== null) repos.push({ workTree: folder, gitDir });
      } else if (depth < levels) {
        const folders = entries.filter(
          ({ name, isDirectory, isSymbolicLink }) => isDirectory && !isSymbolicLink && !isIgnored(name),
        );
        for (const { name } of folders) next.push(fs.path.join(folder, name));
      }
    }
    level = next;
  }
  return repos.sort((a, b) => compareUnits(a.workTree, b.workTree));
}

/** The git folder that a `.git` file names, or null. */
export async function readGitDirPointer(
  workTree: string,
  filePath: string,
  fs: FsPort = localFs,
): Promise<string | null> {
  return gitDirNamedBy(await readTextStart(fs, filePath, MAX_GIT_FILE_BYTES), workTree, fs);
}

/** The same for the text of the file. */
export function gitDirNamedBy(text: string, workTree: string, fs: FsPort): string | null {
  const lines = text.split('\n').map((line) => line.trim());
  const target = lines
    .find((line) => line.startsWith(POINTER))
    ?.slice(POINTER.length)
    .trim();
  return target ? fs.path.resolve(workTree, target) : null;
}

/** The names on the way from a folder to a path in it, the last one included; null for a path elsewhere. */
export function namesBelow(folder: string, path: string, fs: FsPort): string[] | null {
  const below = fs.path.relative(folder, path);
  const names = below.split(fs.path.sep);
  return names[0] === '..' || fs.path.isAbsolute(below) ? null : names;
}

/** The test for names of folders that are never entered. */
export function ignoredNames(ignoreDirs: readonly string[]): (name: string) => boolean {
  const ignored = new Set(ignoreDirs.map((name) => name.toLowerCase()));
  return (name) => ignored.has(name.toLowerCase());
}

/** Two folders are the same one when their keys are equal. */
export function folderKey(folder: string, fs: FsPort): string {
  return fs.path.sep === '\\' ? folder.toLowerCase() : folder;
}

/** A relative root means the working folder of this process, which says nothing about another machine. */
export function isSearchable(root: string, fs: FsPort): boolean {
  return root.trim() !== '' && (fs === localFs || fs.path.isAbsolute(root));
}

async function entriesOf(folder: string, fs: FsPort): Promise<readonly FsDirEntry[]> {
  try {
    return await fs.readdir(folder);
  } catch {
    return [];
  }
}
