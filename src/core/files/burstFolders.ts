import { compareUnits } from '../../shared/day/compareText.js';
import type { BurstFolder, FileChangeKinds } from '../../shared/model/signals.js';

// The folders of a commit are chosen by the same bounds and shares.

/** The deepest folder level below the root that is counted. */
export const MAX_BURST_FOLDER_DEPTH = 8;

/** The most folders counted in one tree. */
export const MAX_BURST_FOLDER_NODES = 2000;

/** A child with this share of its parent's changes stands for its parent. */
export const BURST_FOLDER_DESCEND_SHARE = 0.8;

/** The least share of all changes with which a folder is named. */
export const BURST_FOLDER_MIN_SHARE = 0.2;

export const MAX_BURST_FOLDERS = 3;

/** How often each kind of change happened. */
export type KindCounts = { -readonly [Kind in keyof FileChangeKinds]: number };

export interface FolderNode {
  readonly path: string;
  /** The changes at any depth below. */
  readonly count: number;
  readonly kinds: FileChangeKinds;
  readonly children: ReadonlyMap<string, FolderNode>;
}

interface CountingNode extends FolderNode {
  count: number;
  readonly kinds: KindCounts;
  readonly children: Map<string, CountingNode>;
}

export function noChanges(): KindCounts {
  return { create: 0, update: 0, delete: 0 };
}

export function addKinds(to: KindCounts, kinds: FileChangeKinds): void {
  to.create += kinds.create;
  to.update += kinds.update;
  to.delete += kinds.delete;
}

export function sumOf(kinds: FileChangeKinds): number {
  return kinds.create + kinds.update + kinds.delete;
}

/** What the key of every path below a folder begins with; empty for the empty key, which no path lies below. */
export function folderPrefix(folderKey: string): string {
  return folderKey === '' || folderKey.endsWith('/') ? folderKey : `${folderKey}/`;
}

/** Counts changes into the folders between a watched root and the changed files; its memory is bounded. */
export class FolderTree {
  readonly #prefix: string;
  readonly #children = new Map<string, CountingNode>();
  #nodes = 0;

  constructor(rootKey: string) {
    this.#prefix = folderPrefix(rootKey);
  }

  /** The folders directly below the root. */
  get children(): ReadonlyMap<string, FolderNode> {
    return this.#children;
  }

  /** Counts the changes of one file, given as it was reported and by its key. */
  add(path: string, pathKey: string, kinds: FileChangeKinds): void {
    if (this.#prefix === '' || !pathKey.startsWith(this.#prefix)) return;
    // Lower-casing changes the length of a few letters; then only the key can be cut at the right places.
    const trimmed = path.trim();
    const spelled = trimmed.length === pathKey.length ? trimmed : pathKey;
    let siblings = this.#children;
    let from = this.#prefix.length;
    for (let depth = 0; depth < MAX_BURST_FOLDER_DEPTH; ) {
      const slash = pathKey.indexOf('/', from);
      if (slash < 0) return;
      if (slash > from) {
        const folder = this.#folderIn(siblings, pathKey.slice(0, slash), spelled.slice(0, slash));
        if (!folder) return;
        folder.count += sumOf(kinds);
        addKinds(folder.kinds, kinds);
        siblings = folder.children;
        depth += 1;
      }
      from = slash + 1;
    }
  }

  #folderIn(siblings: Map<string, CountingNode>, key: string, path: string): CountingNode | null {
    const known = siblings.get(key);
    if (known) return known;
    if (this.#nodes >= MAX_BURST_FOLDER_NODES) return null;
    this.#nodes += 1;
    const folder: CountingNode = { path, count: 0, kinds: noChanges(), children: new Map() };
    siblings.set(key, folder);
    return folder;
  }
}

/** The few folders that tell best where the changes below a root happened; none lies inside another. */
export function pickBurstFolders(root: FolderNode): BurstFolder[] {
  if (root.count <= 0) return [];
  const stop = descend(root);
  const picked = outstandingFolders(stop, root.count);
  if (picked.length === 0 && stop === root) return [];
  const folders = picked.length > 0 ? picked.map(descend) : [stop];
  return folders.map(({ path, count, kinds }) => ({ path, count, kinds: { ...kinds } }));
}

/** The children worth naming beside each other, measured by the changes of the whole tree. */
export function outstandingFolders(node: FolderNode, total: number): FolderNode[] {
  return byCount(node)
    .filter((child) => child.count >= BURST_FOLDER_MIN_SHARE * total)
    .slice(0, MAX_BURST_FOLDERS);
}

/** Follows the child that holds nearly everything, as long as there is one. */
export function descend(from: FolderNode): FolderNode {
  let node = from;
  for (;;) {
    const [largest] = byCount(node);
    if (!largest || largest.count < BURST_FOLDER_DESCEND_SHARE * node.count) return node;
    node = largest;
  }
}

function byCount(node: FolderNode): FolderNode[] {
  return [...node.children.values()]
    .filter((child) => child.count > 0)
    .sort((a, b) => b.count - a.count || compareUnits(a.path, b.path));
}
