import type { FolderTree } from './fileForest.js';
import { displayPath } from './filePlacement.js';
import type { FileNode, FolderNode } from './folderNode.js';

export interface StartFolder {
  readonly tree: FolderTree;
  readonly node: FolderNode;
  readonly fullPath: string;
}

export interface StartFile {
  readonly tree: FolderTree;
  readonly node: FileNode;
  /** The segments of the folder that it lies in. */
  readonly folder: readonly string[];
}

/** The folders at the tree's start level, and the files that lie above it. */
export function startItems(tree: FolderTree): { folders: StartFolder[]; files: StartFile[] } {
  const files: StartFile[] = [];
  let nodes: readonly FolderNode[] = [tree.root];
  for (let level = 0; level < tree.startLevel && nodes.length > 0; level += 1) {
    for (const folder of nodes) {
      for (const node of folder.files) files.push({ tree, node, folder: folder.segments });
    }
    nodes = nodes.flatMap((folder) => folder.children);
  }
  const fullPathOf = (node: FolderNode) => (tree.rootPath === '' ? '' : displayPath(tree.rootPath, node.segments));
  return { folders: nodes.map((node) => ({ tree, node, fullPath: fullPathOf(node) })), files };
}
