import { compareUnits } from '../day/compareText.js';
import type { RepoInfo } from '../model/repo.js';
import { type Absent, type AttrSignal, textField } from './attrSignal.js';
import { lastPathSegment, normalizePath } from './paths.js';
import { RootOwners } from './rootOwners.js';

/** One repository with all its worktrees and clones. */
export interface Repository {
  readonly foldKey: string;
  readonly name: string;
  /** Shortest first. */
  readonly workTrees: readonly string[];
  /** Whether a commit, checkout or other git event of the range lies in it. */
  readonly touched: boolean;
}

interface FoundRepository {
  /** As recorded, by their normalised form. */
  readonly workTrees: Map<string, string>;
  touched: boolean;
}

/** The repositories that the collectors know and those that only the git rows name. */
export function findRepositories(
  signals: readonly (AttrSignal | Absent)[],
  repos: readonly (RepoInfo | Absent)[],
): Repository[] {
  const foldKeys = new RootOwners<string>();
  /** The root of the file system owns no path, but a repository there has a key like any other. */
  let rootKey = '';
  const mainCheckouts = new Set<string>();
  const known = repos.map((repo) => ({ ...repo, workTree: repo?.workTree.trim() ?? '' }));
  for (const { workTree, key, isMain } of known) {
    const foldKey = key?.trim().toLowerCase() || normalizePath(workTree);
    foldKeys.add(workTree, foldKey);
    if (workTree === '/') rootKey ||= foldKey;
    if (isMain) mainCheckouts.add(normalizePath(workTree));
  }

  const found = new Map<string, FoundRepository>();
  const remember = (workTree: string, touched: boolean) => {
    if (workTree === '') return;
    const normalized = normalizePath(workTree);
    const foldKey = foldKeys.ownerOf(workTree) ?? (normalized || rootKey);
    const repository = found.get(foldKey) ?? { workTrees: new Map<string, string>(), touched };
    found.set(foldKey, repository);
    repository.touched ||= touched;
    if (!repository.workTrees.has(normalized)) repository.workTrees.set(normalized, workTree);
  };
  for (const { workTree } of known) remember(workTree, false);
  for (const signal of signals) {
    if (signal != null && isGitRow(signal)) remember(textField(signal, 'ArtifactUri'), true);
  }

  return [...found].map(([foldKey, { workTrees, touched }]) => {
    const sorted = [...workTrees.values()].sort((a, b) => a.length - b.length || compareUnits(a, b));
    // A worktree may have a shorter path than its main checkout, whose name people know.
    const named = sorted.find((workTree) => mainCheckouts.has(normalizePath(workTree))) ?? sorted[0] ?? '';
    return { foldKey, name: lastPathSegment(named) || named, workTrees: sorted, touched };
  });
}

/** Whether the row names the work tree of a repository in `ArtifactUri`. */
export function isGitRow({ type }: AttrSignal): boolean {
  return type === 'git.commit' || type === 'git.checkout' || type === 'git.event';
}
