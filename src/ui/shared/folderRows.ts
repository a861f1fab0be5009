import { firstIndexWhere } from '../../shared/attribution/bisect.js';
import { type ChangeKinds, sumChangeKinds } from '../../shared/day/changeKinds.js';
import { compareText } from '../../shared/day/compareText.js';
import { MAX_TREE_DEPTH } from '../../shared/day/fileForest.js';
import type { FileNode, FolderNode } from '../../shared/day/folderNode.js';

// A tree of folders as the rows of a tree view: their order, what is open, its levels and its keys.

/** The keys of the open rows. Those of files may be among them and count for nothing here. */
export type Expansion = ReadonlySet<string>;

interface EntryFigures {
  readonly key: string;
  readonly label: string;
  readonly changes: number;
  /** How many recorded rows lie behind it. */
  readonly rows: number;
  readonly firstMs: number;
  readonly lastMs: number;
  readonly kinds: ChangeKinds;
}

interface ChainEntry extends EntryFigures {
  readonly kind: 'folder';
  /** The last folder of the chain, whose content the row opens. */
  readonly node: FolderNode;
}

interface FileEntry extends EntryFigures {
  readonly kind: 'file';
  readonly file: FileNode;
}

/** What one row stands for: a file, or a chain of folders such as `a/b/c`. */
export type FolderEntry = ChainEntry | FileEntry;

export interface FolderRow {
  readonly entry: FolderEntry;
  readonly key: string;
  /** 1 directly below the root. */
  readonly depth: number;
  readonly expandable: boolean;
  readonly expanded: boolean;
  /** The index of the row that it lies in; -1 directly below the root. */
  readonly parent: number;
}

export interface TreeKeyAction {
  readonly kind: 'focus' | 'expand' | 'collapse' | 'activate';
  readonly index: number;
}

/** A folder and those below it that hold nothing but the next. One that holds nothing at all stays a row of its own. */
export function compressChain(folder: FolderNode): FolderNode[] {
  const chain = [folder];
  let last = folder;
  while (last.children.length === 1 && last.files.length === 0 && chain.length < MAX_TREE_DEPTH) {
    const [only] = last.children;
    if (!only || !hasContent(only)) break;
    chain.push(only);
    last = only;
  }
  return chain;
}

/** The rows directly below a folder, the busiest first. */
export function childEntries({ children, files }: FolderNode): FolderEntry[] {
  return [...children.map(folderEntry), ...files.map(fileEntry)].sort(compareEntries);
}

/** The visible rows, in drawing order. */
export function buildFolderRows(root: FolderNode, open: Expansion): FolderRow[] {
  const rows: FolderRow[] = [];
  const addRowsOf = (folder: FolderNode, depth: number, parent: number) => {
    for (const entry of childEntries(folder)) {
      const expandable = canExpand(entry);
      const expanded = expandable && open.has(entry.key) && depth < MAX_TREE_DEPTH;
      rows.push({ entry, key: entry.key, depth, expandable, expanded, parent });
      if (expanded) addRowsOf(entry.node, depth + 1, rows.length - 1);
    }
  };
  addRowsOf(root, 1, -1);
  return rows;
}

/** Opens the busiest folders of any depth while their rows fit. One that does not fit stops no smaller one. */
export function defaultExpansion(root: FolderNode, budgetRows: number): Expansion {
  const open = new Set<string>();
  const top = childEntries(root);
  // The busiest last, where taking one costs nothing.
  const candidates = top.filter(canExpand).reverse();
  let visible = top.length;
  for (let next = candidates.pop(); next && visible < budgetRows; next = candidates.pop()) {
    const entries = childEntries(next.node);
    if (visible + entries.length > budgetRows) continue;
    open.add(next.key);
    visible += entries.length;
    for (const entry of entries.filter(canExpand)) {
      const place = firstIndexWhere(
        candidates.length,
        (index) => compareEntries(candidates[index] ?? entry, entry) < 0,
      );
      candidates.splice(place, 0, entry);
    }
  }
  return open;
}

export function toggleExpansion(expansion: Expansion, key: string, open: boolean): Expansion {
  const next = new Set(expansion);
  if (open) next.add(key);
  else next.delete(key);
  return next;
}

/** The greatest depth that a row reaches with every folder open. */
export function treeLevels(root: FolderNode): number {
  let levels = 0;
  let folders = [root].filter(hasContent);
  while (folders.length > 0 && levels < MAX_TREE_DEPTH) {
    levels += 1;
    folders = folders.flatMap(({ children }) => children.flatMap((child) => compressChain(child).slice(-1)));
    folders = folders.filter(hasContent);
  }
  return levels;
}

export function shownLevels(rows: readonly FolderRow[]): number {
  return rows.reduce((deepest, { depth }) => Math.max(deepest, depth), 0);
}

export function canOpenLevel(rows: readonly FolderRow[]): boolean {
  return rows.some(isClosedFolder);
}

export function canCloseLevel(rows: readonly FolderRow[]): boolean {
  return rows.some(({ expanded }) => expanded);
}

/** Fills the shallowest level that is not wholly open; null when every folder is. */
export function expandOneLevel(root: FolderNode, open: Expansion): Expansion | null {
  const closed = buildFolderRows(root, open).filter(isClosedFolder);
  if (closed.length === 0) return null;
  const level = closed.reduce((shallowest, { depth }) => Math.min(shallowest, depth), MAX_TREE_DEPTH);
  return new Set([...open, ...closed.filter(({ depth }) => depth === level).map(({ key }) => key)]);
}

/** Closes the deepest open level; null when nothing is open. What was open inside comes back with its folder. */
export function collapseOneLevel(root: FolderNode, open: Expansion): Expansion | null {
  const expanded = buildFolderRows(root, open).filter((row) => row.expanded);
  if (expanded.length === 0) return null;
  const level = shownLevels(expanded);
  const next = new Set(open);
  for (const { key, depth } of expanded) {
    if (depth === level) next.delete(key);
  }
  return next;
}

/**
 * What a key does; null for one without effect.
 *
 * @param focused the index of the row with the focus, -1 for none
 */
export function treeKeyAction(rows: readonly FolderRow[], focused: number, key: string): TreeKeyAction | null {
  const last = rows.length - 1;
  const index = Math.min(Math.max(focused, 0), last);
  const row = rows[index];
  if (!row) return null;
  const focus = (target: number): TreeKeyAction | null =>
    target === focused || target < 0 ? null : { kind: 'focus', index: target };
  switch (key) {
    case 'ArrowDown':
      return focus(focused < 0 ? 0 : Math.min(index + 1, last));
    case 'ArrowUp':
      return focus(Math.max(index - 1, 0));
    case 'Home':
      return focus(0);
    case 'End':
      return focus(last);
    case 'ArrowRight':
      if (!row.expanded) return row.expandable ? { kind: 'expand', index } : null;
      return rows[index + 1]?.parent === index ? focus(index + 1) : null;
    case 'ArrowLeft':
      return row.expanded ? { kind: 'collapse', index } : focus(row.parent);
    case 'Enter':
      if (!row.expandable) return { kind: 'activate', index };
      return { kind: row.expanded ? 'collapse' : 'expand', index };
    case ' ':
      return { kind: 'activate', index };
    default:
      return null;
  }
}

function folderEntry(folder: FolderNode): FolderEntry {
  const chain = compressChain(folder);
  const node = chain.at(-1) ?? folder;
  return { kind: 'folder', key: node.key, label: chain.map(({ name }) => name).join('/'), node, ...figuresOf(folder) };
}

function fileEntry(file: FileNode): FolderEntry {
  return { kind: 'file', key: file.key, label: file.name, file, ...figuresOf(file) };
}

function figuresOf({ changes, rows, firstMs, lastMs }: FolderNode | FileNode): Omit<EntryFigures, 'key' | 'label'> {
  return { changes, rows: rows.length, firstMs, lastMs, kinds: sumChangeKinds(rows) };
}

function compareEntries(a: FolderEntry, b: FolderEntry): number {
  return (
    b.changes - a.changes ||
    Number(a.kind === 'file') - Number(b.kind === 'file') ||
    compareText(a.label, b.label) ||
    compareText(a.key, b.key)
  );
}

function hasContent({ children, files }: FolderNode): boolean {
  return children.length > 0 || files.length > 0;
}

function canExpand(entry: FolderEntry): entry is ChainEntry {
  return entry.kind === 'folder' && hasContent(entry.node);
}

function isClosedFolder({ expandable, expanded, depth }: FolderRow): boolean {
  return expandable && !expanded && depth < MAX_TREE_DEPTH;
}
