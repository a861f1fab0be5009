import type { ChangeKinds } from '../../shared/day/changeKinds.js';
import type { FileForest, FileRow, FolderTree } from '../../shared/day/fileForest.js';
import { displayPath, FOLDER_JOIN_MS, OUTSIDE_GROUP_KEY } from '../../shared/day/filePlacement.js';
import type { FileNode, FolderNode } from '../../shared/day/folderNode.js';
import { intersectsRanges, type TimeRange } from '../../shared/day/rangeSelection.js';
import { formatCount } from '../../shared/i18n/formatters.js';
import { type BilingualText, t } from '../../shared/i18n/texts.js';
import type { FolderEntry } from './folderRows.js';

// What the box of changed files says about a day or a selection. `folderRows` lays its trees out.

/** The rows that the tree of files, and that of the collective changes, fill before the user touches them. */
export const FILES_BOX_ROWS = 14;
export const BURSTS_BOX_ROWS = 8;
export const FILES_ROOT_KEY = 'dateien:alle';

/** In the order in which bars stack them. */
export const FILE_CHANGE_KINDS: readonly {
  readonly kind: keyof ChangeKinds;
  readonly label: BilingualText;
  readonly title: BilingualText;
}[] = [
  {
    kind: 'create',
    label: { de: 'neu', en: 'new' },
    title: { de: 'Angelegte Dateien (Ereignisse des Dateisystems)', en: 'Created files (file system events)' },
  },
  {
    kind: 'update',
    label: { de: 'geändert', en: 'changed' },
    title: {
      de: 'Geänderte Dateien (Ereignisse des Dateisystems); ein Remote-Rechner meldet neue Dateien als geändert',
      en: 'Changed files (file system events); a remote computer reports new files as changed',
    },
  },
  {
    kind: 'delete',
    label: { de: 'gelöscht', en: 'deleted' },
    title: {
      de: 'Gelöschte Dateien (Ereignisse des Dateisystems); ein Remote-Rechner sieht keine Löschungen',
      en: 'Deleted files (file system events); a remote computer sees no deletions',
    },
  },
  {
    kind: 'unknown',
    label: { de: 'ohne Art', en: 'no kind' },
    title: {
      de: 'Änderungen von Zeilen aus der Zeit vor der Unterscheidung der Arten',
      en: 'Changes of rows from before the kinds were told apart',
    },
  },
];

/** All trees of a forest under one root. */
export interface FilesTree {
  readonly root: FolderNode;
  /** By the key of a folder or file, the tree that it lies in. */
  readonly treeOf: ReadonlyMap<string, FolderTree>;
}

/** Saves of one file that follow each other closely. */
export interface FileStretch extends TimeRange {
  readonly changes: number;
  readonly rows: number;
}

/** Without ranges, all of them. */
export function rowsInSelection<Row extends Pick<FileRow, 'beginMs' | 'endMs'>>(
  rows: readonly Row[],
  ranges: readonly TimeRange[],
): Row[] {
  return rows.filter(({ beginMs, endMs }) =>
    intersectsRanges({ beginMs, endMs: Math.max(beginMs, endMs ?? beginMs) }, ranges),
  );
}

/** @param outsideTitle the name of what lies outside every tracked folder of this machine */
export function buildFilesTree(forest: FileForest, outsideTitle: string): FilesTree {
  const trees = forest.trees.filter(({ root }) => root.rows.length > 0);
  const treeOf = new Map<string, FolderTree>();
  for (const tree of trees) {
    for (const { key, files } of foldersFrom(tree.root)) {
      treeOf.set(key, tree);
      for (const file of files) treeOf.set(file.key, tree);
    }
  }
  const children = trees.map((tree) => ({ ...tree.root, name: treeName(tree, outsideTitle) }));
  const rows = children.flatMap((child) => child.rows).sort((a, b) => a.beginMs - b.beginMs || a.endMs - b.endMs);
  const root: FolderNode = {
    key: FILES_ROOT_KEY,
    pathKey: '',
    segments: [],
    name: t({ de: 'Dateien', en: 'Files' }),
    changes: children.reduce((sum, { changes }) => sum + changes, 0),
    rows,
    children,
    files: [],
    firstMs: rows[0]?.beginMs ?? 0,
    lastMs: Math.max(0, ...children.map(({ lastMs }) => lastMs)),
  };
  return { root, treeOf };
}

/** The files at any depth below a folder. */
export function countFiles(folder: FolderNode): number {
  return foldersFrom(folder).reduce((sum, { files }) => sum + files.length, 0);
}

/** The path of a row on the machine where it was changed. */
export function entryFullPath(entry: FolderEntry, treeOf: FilesTree['treeOf'], outsideTitle: string): string {
  const tree = treeOf.get(entry.key);
  if (!tree) return entry.label;
  const { segments } = entry.kind === 'file' ? entry.file : entry.node;
  return displayPath(tree.rootPath, segments) || treeName(tree, outsideTitle);
}

export function changeKindsText(kinds: ChangeKinds): string {
  const counts = FILE_CHANGE_KINDS.filter(({ kind }) => kind !== 'unknown').map(
    ({ kind, label }) => `${formatCount(kinds[kind])} ${t(label)}`,
  );
  if (kinds.unknown > 0) {
    const label = t({
      de: 'ohne Art (Zeilen von vor der Unterscheidung)',
      en: 'of no kind (rows from before the distinction)',
    });
    counts.push(`${formatCount(kinds.unknown)} ${label}`);
  }
  return counts.join(', ');
}

/** In time order. Saves exactly `joinMs` apart are still one stretch. */
export function fileStretches(file: FileNode, joinMs = FOLDER_JOIN_MS): FileStretch[] {
  const stretches: { beginMs: number; endMs: number; changes: number; rows: number }[] = [];
  for (const { beginMs, endMs, count } of file.rows) {
    const last = stretches.at(-1);
    if (last && beginMs - last.endMs <= joinMs) {
      last.endMs = Math.max(last.endMs, endMs);
      last.changes += count;
      last.rows += 1;
    } else {
      stretches.push({ beginMs, endMs, changes: count, rows: 1 });
    }
  }
  return stretches;
}

function treeName({ groupKey, label }: FolderTree, outsideTitle: string): string {
  return groupKey === OUTSIDE_GROUP_KEY ? outsideTitle : label;
}

/** A folder and all below it. */
function foldersFrom(root: FolderNode): FolderNode[] {
  const folders = [root];
  for (const { children } of folders) {
    for (const child of children) folders.push(child);
  }
  return folders;
}
