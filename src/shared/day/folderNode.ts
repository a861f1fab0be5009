import type { BurstFolder } from './burstFolders.js';
import type { ChangeKinds } from './changeKinds.js';
import { compareText } from './compareText.js';

/** One `file.changed` row as the folder trees hold it. */
export interface TreeRow {
  readonly beginMs: number;
  /** Equal to `beginMs` for a point. */
  readonly endMs: number;
  readonly count: number;
  /** The folder below the tracked one; outside every tracked folder, from the first segment. */
  readonly folder: readonly string[];
  /** The file; empty for a collective row. */
  readonly name: string;
  readonly kinds: ChangeKinds;
  /** The watched root of a collective row, as recorded; empty when it names none. */
  readonly burstRoot?: string;
  /** Null for a collective row from before folders were recorded. */
  readonly burstFolders?: readonly BurstFolder[] | null;
  /** Id of the remote host; absent for this machine. */
  readonly source?: string;
}

export interface FileNode {
  readonly key: string;
  readonly name: string;
  /** Its folders and its name, as the first row that reached it wrote them. */
  readonly segments: readonly string[];
  readonly changes: number;
  readonly rows: readonly TreeRow[];
  readonly firstMs: number;
  readonly lastMs: number;
}

export interface FolderNode {
  readonly key: string;
  readonly pathKey: string;
  /** The path below the tree's root, as the first row that reached it wrote it. */
  readonly segments: readonly string[];
  readonly name: string;
  /** The changes at any depth below it. */
  readonly changes: number;
  readonly rows: readonly TreeRow[];
  readonly children: readonly FolderNode[];
  readonly files: readonly FileNode[];
  /** Earliest begin and latest end of its rows; both 0 without rows. */
  readonly firstMs: number;
  readonly lastMs: number;
}

/** A folder while rows are hung into its tree. Names find their node without regard to letter case. */
export interface GrowingFolder {
  readonly node: GrowingFolderNode;
  readonly folders: Map<string, GrowingFolder>;
  readonly files: Map<string, GrowingFileNode>;
}

interface GrowingFileNode extends FileNode {
  changes: number;
  readonly rows: TreeRow[];
  firstMs: number;
  lastMs: number;
}

interface GrowingFolderNode extends FolderNode {
  changes: number;
  readonly rows: TreeRow[];
  readonly children: FolderNode[];
  readonly files: FileNode[];
  firstMs: number;
  lastMs: number;
}

export function growFolder(identity: Pick<FolderNode, 'key' | 'pathKey' | 'segments' | 'name'>): GrowingFolder {
  return {
    node: { ...identity, changes: 0, rows: [], children: [], files: [], firstMs: 0, lastMs: 0 },
    folders: new Map(),
    files: new Map(),
  };
}

/** The child known by `name`, made on first use. */
export function growChild(parent: GrowingFolder, name: string, make: () => GrowingFolder): GrowingFolder {
  const known = parent.folders.get(name);
  if (known) return known;
  const child = make();
  parent.folders.set(name, child);
  parent.node.children.push(child.node);
  return child;
}

/** The next folder on the way down a path. */
export function growSubfolder(parent: GrowingFolder, segment: string, path: readonly string[]): GrowingFolder {
  const lowered = segment.toLowerCase();
  return growChild(parent, lowered, () => {
    const { key, pathKey, segments } = parent.node;
    const separator = segments.length === 0 ? '' : '/';
    return growFolder({
      key: `${key}${separator}${lowered}`,
      pathKey: `${pathKey}${separator}${lowered}`,
      segments: path.slice(0, segments.length + 1),
      name: segment,
    });
  });
}

export function addRow(node: GrowingFolderNode | GrowingFileNode, row: TreeRow): void {
  node.rows.push(row);
  node.changes += row.count;
}

/** Brings every node below the root into its final order. */
export function finishFolders(root: GrowingFolder): FolderNode {
  const open = [root];
  for (const { node, folders, files } of open) {
    finishRows(node);
    for (const file of files.values()) finishRows(file);
    node.children.sort((a, b) => b.changes - a.changes || compareText(a.name, b.name));
    node.files.sort((a, b) => b.changes - a.changes || a.firstMs - b.firstMs || compareText(a.name, b.name));
    for (const folder of folders.values()) open.push(folder);
  }
  return root.node;
}

/** The order of rows: by begin, then by end, then more changes first. */
export function compareRows(a: TreeRow, b: TreeRow): number {
  return a.beginMs - b.beginMs || a.endMs - b.endMs || b.count - a.count;
}

function finishRows(node: GrowingFolderNode | GrowingFileNode): void {
  node.rows.sort(compareRows);
  node.firstMs = node.rows[0]?.beginMs ?? 0;
  node.lastMs = node.rows.reduce((last, row) => Math.max(last, row.endMs), node.firstMs);
}
