import { type BurstFolderSummary, summarizeBurstFolders } from './burstFolders.js';
import { hasRemoteSource, sourceIdsOf } from './daySources.js';
import type { BurstGroup, FolderTree } from './fileForest.js';
import { burstLabel, burstLabelIn, compareFiles, deepestCommonFolder, pathKeyOf } from './filePlacement.js';
import type { TreeRow } from './folderNode.js';
import { relativeSegments } from './pathSegments.js';
import type { StartFile, StartFolder } from './startItems.js';

/** A stretch of changes of one folder, of one file above the start level, or of the collective rows of a tree. */
export interface FolderBlock {
  readonly key: string;
  /** The legend entry it belongs to. A file bar has none and carries the key of its tree's root. */
  readonly legendKey: string;
  readonly kind: 'folder' | 'file' | 'burst';
  readonly label: string;
  readonly title: string;
  readonly rootLabel: string;
  readonly rootPath: string;
  readonly groupKey: string;
  /** The path below the tracked folder; empty for a collective block. */
  readonly folderPath: string;
  readonly pathKey: string;
  readonly beginMs: number;
  readonly endMs: number;
  readonly changes: number;
  readonly rows: number;
  readonly files: readonly BlockFile[];
  readonly burst: boolean;
  /** The deepest folder below the block's own that holds all its changes; empty when that is its own. */
  readonly commonFolder?: string;
  readonly burstFolders?: BurstFolderSummary;
  readonly colorIndex: number | null;
  /** Only when a row comes from a remote host. */
  readonly sources?: readonly string[];
}

export interface BlockFile {
  /** Below the tracked folder. */
  readonly path: string;
  readonly name: string;
  /** Below the block's own folder; empty when the file lies directly in it. */
  readonly folder: string;
  readonly changes: number;
  readonly firstMs: number;
  readonly lastMs: number;
}

export function folderBlocks({ tree, node }: StartFolder, joinMs: number, colorIndex: number): FolderBlock[] {
  const depth = node.segments.length;
  return joinRows(node.rows, joinMs).map((rows) => ({
    ...stretchOf(tree, rows),
    key: node.key,
    legendKey: node.key,
    kind: 'folder',
    label: node.name,
    title: node.name,
    rootLabel: tree.label,
    folderPath: node.segments.join('/'),
    pathKey: node.pathKey,
    files: blockFiles(rows, depth),
    burst: false,
    commonFolder: deepestCommonFolder(rows.map((row) => [row.folder.slice(depth)])).join('/'),
    colorIndex,
  }));
}

/** The bars of a file that lies above the start level. It has no colour. */
export function fileBlocks({ tree, node, folder }: StartFile, joinMs: number): FolderBlock[] {
  return joinRows(node.rows, joinMs).map((rows) => ({
    ...stretchOf(tree, rows),
    key: node.key,
    legendKey: tree.root.key,
    kind: 'file',
    label: node.name,
    title: node.name,
    rootLabel: tree.label,
    folderPath: node.segments.join('/'),
    pathKey: '',
    files: blockFiles(rows, folder.length),
    burst: false,
    colorIndex: null,
  }));
}

export function burstBlocks(tree: FolderTree, group: BurstGroup, joinMs: number): FolderBlock[] {
  return joinRows(group.rows, joinMs).map((rows) => {
    const burstFolders = summarizeBurstFolders(
      rows.map((row) => ({ root: row.burstRoot ?? '', folders: row.burstFolders ?? null, count: row.count })),
      tree.rootPath,
    );
    const place = burstLabelIn([group.label, ...burstFolders.commonFolder].join('/'));
    const foldersOf = (row: TreeRow) =>
      row.burstFolders?.map(({ path }) => relativeSegments(path, tree.rootPath || (row.burstRoot ?? ''))) ?? null;
    return {
      ...stretchOf(tree, rows),
      key: group.key,
      legendKey: group.key,
      kind: 'burst',
      label: burstFolders.commonFolder.length > 0 ? place : burstLabel(),
      title: place,
      rootLabel: group.label,
      folderPath: '',
      pathKey: '',
      files: [],
      burst: true,
      // What no recorded folder accounts for may lie anywhere.
      commonFolder: burstFolders.otherChanges > 0 ? '' : deepestCommonFolder(rows.map(foldersOf)).join('/'),
      burstFolders,
      colorIndex: null,
    };
  });
}

/** Cuts sorted rows wherever one begins more than the join distance after the end of those before it. */
export function joinRows<Row extends { readonly beginMs: number; readonly endMs: number }>(
  sorted: readonly Row[],
  joinMs: number,
): Row[][] {
  const stretches: Row[][] = [];
  let endMs = Number.NEGATIVE_INFINITY;
  for (const row of sorted) {
    const stretch = stretches.at(-1);
    if (stretch && row.beginMs - endMs <= joinMs) stretch.push(row);
    else stretches.push([row]);
    endMs = Math.max(endMs, row.endMs);
  }
  return stretches;
}

/** What the blocks of every kind say of their rows. */
function stretchOf({ rootPath, groupKey }: FolderTree, rows: readonly TreeRow[]) {
  const sources = sourceIdsOf(rows);
  return {
    rootPath,
    groupKey,
    beginMs: rows[0]?.beginMs ?? 0,
    endMs: rows.reduce((end, row) => Math.max(end, row.endMs), 0),
    changes: rows.reduce((sum, row) => sum + row.count, 0),
    rows: rows.length,
    ...(hasRemoteSource(sources) && { sources }),
  };
}

/** @param depth how deep the block's own folder lies below the tracked one */
function blockFiles(rows: readonly TreeRow[], depth: number): BlockFile[] {
  const files = new Map<
    string,
    { path: string; name: string; folder: string; changes: number; firstMs: number; lastMs: number }
  >();
  for (const row of rows) {
    const segments = [...row.folder, row.name];
    const key = pathKeyOf(segments);
    const file = files.get(key);
    if (file) {
      file.changes += row.count;
      file.lastMs = Math.max(file.lastMs, row.endMs);
      continue;
    }
    files.set(key, {
      path: segments.join('/'),
      name: row.name,
      folder: row.folder.slice(depth).join('/'),
      changes: row.count,
      firstMs: row.beginMs,
      lastMs: row.endMs,
    });
  }
  return [...files.values()].sort(compareFiles);
}
