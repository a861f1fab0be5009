import type { Absent } from '../attribution/attrSignal.js';
import { readBurstFolders } from './burstFolders.js';
import { readChangeKinds } from './changeKinds.js';
import { compareText } from './compareText.js';
import { isRemoteSource, sourceIdOf } from './daySources.js';
import {
  burstKey,
  changeCount,
  createPathPlacer,
  fileKey,
  folderKey,
  outsideLabel,
  type PathPlacement,
  pathKeyOf,
  readFilePath,
  remoteGroupKey,
  remoteTrackedGroupKey,
  trackedGroupKey,
  usableFolders,
} from './filePlacement.js';
import {
  addRow,
  compareRows,
  type FolderNode,
  finishFolders,
  type GrowingFolder,
  growFolder,
  growSubfolder,
  type TreeRow,
} from './folderNode.js';

/** The most levels of folders in a tree; deeper files hang in the last. Every folder holds its whole path. */
export const MAX_TREE_DEPTH = 64;

/** A `file.changed` row of the day. */
export interface FileRow {
  readonly beginMs: number;
  readonly endMs: number | null;
  readonly data: object;
  /** Id of the remote host; absent for this machine. */
  readonly source?: string;
}

export interface TrackedFolder {
  readonly path: string;
  /** How many levels below the folder its columns begin. */
  readonly level: number;
}

/** The tracked folders of one remote host. */
export interface RemoteFolders {
  readonly source: string;
  readonly folders: readonly string[];
}

/** The folders of one tracked folder, of the rest of a remote host, or of everything outside. */
export interface FolderTree {
  readonly groupKey: string;
  readonly label: string;
  /** The tracked folder as configured; empty for a tree outside every tracked folder. */
  readonly rootPath: string;
  readonly startLevel: number;
  readonly root: FolderNode;
  readonly bursts: readonly BurstGroup[];
}

/** Collective rows of a tree. They name no file and are added to no folder, which they would outweigh. */
export interface BurstGroup {
  readonly key: string;
  readonly label: string;
  readonly rows: readonly TreeRow[];
}

export interface FileForest {
  readonly trees: readonly FolderTree[];
}

interface GrowingTree {
  readonly placement: PathPlacement;
  readonly root: GrowingFolder;
  readonly bursts: Map<string, { key: string; label: string; rows: TreeRow[] }>;
}

/**
 * Hangs the file rows of a day into one folder tree per tracked folder. What lies outside all of them goes to a tree of
 * its machine.
 *
 * @param sourceLabel the display name of a remote host
 */
export function buildFileForest(
  rows: readonly (FileRow | Absent)[],
  trackedFolders: readonly (string | TrackedFolder)[],
  sourceLabel: (hostId: string) => string = (hostId) => hostId,
  remoteFolders: readonly RemoteFolders[] = [],
): FileForest {
  const levelByGroup = readLevels(trackedFolders);
  const rankedGroups = [...levelByGroup.keys(), ...remoteFolders.flatMap(remoteGroups)];
  const rankByGroup = new Map([...new Set(rankedGroups)].map((groupKey, rank) => [groupKey, rank]));
  const place = createRowPlacer(trackedFolders, sourceLabel, remoteFolders);

  const trees = new Map<string, GrowingTree>();
  for (const row of rows) {
    if (!row || !Number.isFinite(row.beginMs)) continue;
    const path = readFilePath(row.data);
    const isBurst = (row.data as { burst?: unknown } | Absent)?.burst === true;
    if (path === '' && !isBurst) continue;
    const placement = place(row, path, isBurst);
    const tree = trees.get(placement.groupKey) ?? growTree(placement);
    trees.set(placement.groupKey, tree);
    if (isBurst) addBurst(tree, placement, toTreeRow(row, placement, path));
    else if (placement.name !== '') hangFile(tree, placement, toTreeRow(row, placement));
  }

  const rankOf = (tree: FolderTree) => rankByGroup.get(tree.groupKey) ?? rankByGroup.size;
  return {
    trees: [...trees.values()]
      .map((tree) => finishTree(tree, levelByGroup.get(tree.placement.groupKey) ?? 0))
      .sort((a, b) => rankOf(a) - rankOf(b) || compareText(a.groupKey, b.groupKey)),
  };
}

/** The folders from the root down to the one with the path key, or null when the tree has no such folder. */
export function findChain(root: FolderNode, pathKey: string): FolderNode[] | null {
  const chain = [root];
  let folder: FolderNode | undefined = root;
  for (const name of pathKey === '' ? [] : pathKey.split('/')) {
    folder = folder.children.find((child) => child.segments.at(-1)?.toLowerCase() === name);
    if (!folder) return null;
    chain.push(folder);
  }
  return chain;
}

/** The start level of every tracked folder of this machine by its group key, in configured order. */
function readLevels(trackedFolders: readonly (string | TrackedFolder)[]): Map<string, number> {
  const levelByGroup = new Map<string, number>();
  for (const entry of trackedFolders) {
    const { path, level } = typeof entry === 'string' ? { path: entry, level: 0 } : entry;
    for (const folder of usableFolders([path])) {
      const groupKey = trackedGroupKey(folder);
      if (levelByGroup.has(groupKey)) continue;
      levelByGroup.set(groupKey, Number.isFinite(level) ? Math.max(0, Math.floor(level)) : 0);
    }
  }
  return levelByGroup;
}

function remoteGroups({ source, folders }: RemoteFolders): string[] {
  return usableFolders(folders).map((folder) => remoteTrackedGroupKey(source, folder));
}

/** Places rows among the tracked folders of the machine that they come from. */
function createRowPlacer(
  trackedFolders: readonly (string | TrackedFolder)[],
  sourceLabel: (hostId: string) => string,
  remoteFolders: readonly RemoteFolders[],
): (row: FileRow, path: string, namesFolder: boolean) => PathPlacement {
  const placeLocal = createPathPlacer(trackedFolders.map((entry) => (typeof entry === 'string' ? entry : entry.path)));
  const placeOutside = createPathPlacer([]);
  const placeByHost = new Map(remoteFolders.map(({ source, folders }) => [source, createPathPlacer(folders)]));
  return (row, path, namesFolder) => {
    const source = sourceIdOf(row);
    if (!isRemoteSource(source)) return placeLocal(path, namesFolder);
    const placement = (placeByHost.get(source) ?? placeOutside)(path, namesFolder);
    return placement.rootPath === ''
      ? { ...placement, groupKey: remoteGroupKey(source), groupLabel: sourceLabel(source) }
      : { ...placement, groupKey: remoteTrackedGroupKey(source, placement.rootPath) };
  };
}

function toTreeRow(row: FileRow, placement: PathPlacement, burstRoot?: string): TreeRow {
  const count = changeCount(row.data);
  const source = sourceIdOf(row);
  return {
    beginMs: row.beginMs,
    endMs: row.endMs !== null && Number.isFinite(row.endMs) ? Math.max(row.beginMs, row.endMs) : row.beginMs,
    count,
    folder: placement.folder,
    name: placement.name,
    kinds: readChangeKinds((row.data as { kinds?: unknown } | Absent)?.kinds, count),
    ...(burstRoot !== undefined && { burstRoot, burstFolders: readBurstFolders(row.data) }),
    ...(isRemoteSource(source) && { source }),
  };
}

function growTree(placement: PathPlacement): GrowingTree {
  const { groupKey, groupLabel } = placement;
  return {
    placement,
    root: growFolder({ key: folderKey(groupKey, []), pathKey: '', segments: [], name: groupLabel }),
    bursts: new Map(),
  };
}

/** Adds a collective row: to the one group of its tracked folder, or outside to the group of its watched root. */
function addBurst(tree: GrowingTree, { groupKey, groupLabel, rootPath, folder }: PathPlacement, row: TreeRow): void {
  const outside = rootPath === '';
  const key = burstKey(outside ? folderKey(groupKey, folder) : groupKey);
  const group = tree.bursts.get(key);
  if (group) group.rows.push(row);
  else tree.bursts.set(key, { key, label: outside ? (folder.at(-1) ?? outsideLabel()) : groupLabel, rows: [row] });
}

/** Adds a row to every folder on the way down to its file, and to the file. */
function hangFile(tree: GrowingTree, { groupKey, folder, name }: PathPlacement, row: TreeRow): void {
  let parent = tree.root;
  addRow(parent.node, row);
  for (const segment of folder.slice(0, MAX_TREE_DEPTH)) {
    parent = growSubfolder(parent, segment, folder);
    addRow(parent.node, row);
  }
  const below = [...folder.slice(MAX_TREE_DEPTH), name];
  const lowered = pathKeyOf(below);
  let file = parent.files.get(lowered);
  if (!file) {
    const segments = [...parent.node.segments, ...below];
    file = { key: fileKey(groupKey, segments), name, segments, changes: 0, rows: [], firstMs: 0, lastMs: 0 };
    parent.files.set(lowered, file);
    parent.node.files.push(file);
  }
  addRow(file, row);
}

function finishTree(tree: GrowingTree, startLevel: number): FolderTree {
  const { groupKey, groupLabel, rootPath } = tree.placement;
  return {
    groupKey,
    label: groupLabel,
    rootPath,
    startLevel,
    root: finishFolders(tree.root),
    bursts: [...tree.bursts.values()]
      .map((group) => ({ ...group, rows: group.rows.sort(compareRows) }))
      .sort((a, b) => compareText(a.key, b.key)),
  };
}
