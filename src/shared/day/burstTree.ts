import { t } from '../i18n/texts.js';
import { burstFoldersUnknownLabel } from './burstFolders.js';
import { type ChangeKinds, remainingChangeKinds, unknownChangeKinds } from './changeKinds.js';
import { type FileForest, type FolderTree, MAX_TREE_DEPTH } from './fileForest.js';
import { displayPath, folderKey, OUTSIDE_GROUP_KEY } from './filePlacement.js';
import {
  addRow,
  type FolderNode,
  finishFolders,
  type GrowingFolder,
  growChild,
  growFolder,
  growSubfolder,
  type TreeRow,
} from './folderNode.js';
import { relativeSegments } from './pathSegments.js';

/** Key of the tree's root. Every key of the tree begins with `sammel:`, which no key of the file tree does. */
export const BURST_ROOT_KEY = 'sammel:alle';

/** Names of nodes that are no folder. No folder can be called so, since a segment holds no separator. */
const OTHER_CHANGES = '//other';
const UNKNOWN_FOLDERS = '//unknown';

/** The collective rows of a day as a tree of the folders in which their changes happened. */
export interface BurstTree {
  readonly root: FolderNode;
  /** The path to show for a node, by its key. */
  readonly paths: ReadonlyMap<string, string>;
}

export interface BurstTreeLabels {
  /** The name of what lies outside every tracked folder of this machine. */
  readonly outside: string;
  readonly other?: string;
  readonly unknown?: string;
}

export function burstRootLabel(): string {
  return t({ de: 'Sammeländerungen', en: 'Collective changes' });
}

export function burstOtherLabel(): string {
  return t({ de: 'übrige Änderungen', en: 'other changes' });
}

export function burstUnknownLabel(): string {
  return burstFoldersUnknownLabel();
}

/** Builds the tree, or answers null when no collective row of the forest has changes. */
export function buildBurstTree(forest: FileForest, labels: BurstTreeLabels): BurstTree | null {
  const root = growFolder({ key: BURST_ROOT_KEY, pathKey: '', segments: [], name: burstRootLabel() });
  const paths = new Map<string, string>();
  for (const tree of forest.trees) {
    for (const row of tree.bursts.flatMap((group) => group.rows)) {
      if (row.count > 0) hangRow(root, tree, row, labels, paths);
    }
  }
  return root.node.changes === 0 ? null : { root: finishFolders(root), paths };
}

/** Adds one row. What it adds below its watched root is exactly its own count, however much its folders claim. */
function hangRow(
  root: GrowingFolder,
  tree: FolderTree,
  row: TreeRow,
  labels: BurstTreeLabels,
  paths: Map<string, string>,
): void {
  const walkDown = (from: GrowingFolder, path: readonly string[], count: number, kinds: ChangeKinds) => {
    let folder = from;
    for (const segment of path.slice(from.node.segments.length, MAX_TREE_DEPTH)) {
      folder = growSubfolder(folder, segment, path);
      paths.set(folder.node.key, paths.get(folder.node.key) ?? displayPath(tree.rootPath, folder.node.segments));
      addShare(folder, row, count, kinds);
    }
    return folder;
  };

  addShare(root, row, row.count, row.kinds);
  const group = growGroup(root, tree, labels.outside);
  if (tree.rootPath !== '') paths.set(group.node.key, tree.rootPath);
  addShare(group, row, row.count, row.kinds);
  const watched = walkDown(group, row.folder, row.count, row.kinds);

  if (!row.burstFolders) {
    const unknown = growNote(watched, UNKNOWN_FOLDERS, labels.unknown ?? burstUnknownLabel());
    addShare(unknown, row, row.count, row.kinds);
    return;
  }
  let left = row.count;
  const parts: ChangeKinds[] = [];
  for (const folder of row.burstFolders) {
    const segments = relativeSegments(folder.path, row.burstRoot ?? '') ?? [];
    const count = Math.min(folder.count, left);
    if (segments.length === 0 || count <= 0) continue;
    const kinds = folder.kinds && count === folder.count ? folder.kinds : unknownChangeKinds(count);
    left -= count;
    parts.push(kinds);
    walkDown(watched, [...row.folder, ...segments], count, kinds);
  }
  if (left > 0) {
    const other = growNote(watched, OTHER_CHANGES, labels.other ?? burstOtherLabel());
    addShare(other, row, left, remainingChangeKinds(row.kinds, parts, left));
  }
}

function growGroup(root: GrowingFolder, { groupKey, label }: FolderTree, outside: string): GrowingFolder {
  return growChild(root, groupKey, () =>
    growFolder({
      key: `sammel:${folderKey(groupKey, [])}`,
      pathKey: '',
      segments: [],
      name: groupKey === OUTSIDE_GROUP_KEY ? outside : label,
    }),
  );
}

/** A node below a watched root for changes whose folder is not known. */
function growNote(watched: GrowingFolder, kind: string, name: string): GrowingFolder {
  const { key, pathKey, segments } = watched.node;
  return growChild(watched, kind, () => growFolder({ key: `${key}${kind}`, pathKey, segments, name }));
}

function addShare({ node }: GrowingFolder, row: TreeRow, count: number, kinds: ChangeKinds): void {
  addRow(node, { beginMs: row.beginMs, endMs: row.endMs, count, folder: node.segments, name: '', kinds });
}
