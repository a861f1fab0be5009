import { compareText } from './compareText.js';
import type { FileForest } from './fileForest.js';
import {
  FOLDER_JOIN_MS,
  isOutsideGroupKey,
  isRemoteGroupKey,
  MAX_FOLDER_LEGEND_ENTRIES,
  placeFolderLanes,
} from './filePlacement.js';
import { burstBlocks, type FolderBlock, fileBlocks, folderBlocks } from './folderBlocks.js';
import { assignDistinctColorIndexes } from './legend.js';
import { pathSegments } from './pathSegments.js';
import { type StartFolder, startItems } from './startItems.js';
import { colorIndexForKey, type LanedItem } from './timeline.js';

/** Everything that the file track draws. */
export interface FirstColumn {
  /** In drawing order. */
  readonly blocks: readonly LanedItem<FolderBlock>[];
  readonly legend: FolderLegend;
  /** The colour of every folder of the column, those beyond the legend's cap included. */
  readonly colorIndexByKey: ReadonlyMap<string, number>;
  /** The tracked folders, and the trees outside them, that have changed files. */
  readonly folders: readonly {
    readonly groupKey: string;
    readonly label: string;
    readonly fullPath: string;
    readonly level: number;
    readonly changes: number;
  }[];
}

export interface FolderLegend {
  readonly entries: readonly FolderLegendEntry[];
  /** The folders beyond the cap, most changes first. */
  readonly rest: readonly { readonly label: string; readonly changes: number }[];
  /** The changes of the files that lie above the start level of their tree. */
  readonly aboveLevelChanges: number;
}

export interface FolderLegendEntry {
  readonly key: string;
  readonly label: string;
  /** The name that the legend shows; longer than `label` where two folders have the same name. */
  readonly legendLabel: string;
  /** Empty outside every tracked folder. */
  readonly fullPath: string;
  readonly changes: number;
  readonly colorIndex: number;
  readonly remote?: true;
}

export interface FirstColumnOptions {
  /** The largest gap between rows that still joins them into one block. */
  readonly joinMs?: number;
  /** The time that the smallest block covers on screen. */
  readonly laneMinMs?: number;
  readonly maxLegendEntries?: number;
}

export function buildFirstColumn(forest: FileForest, options: FirstColumnOptions = {}): FirstColumn {
  const joinMs = readOption(options.joinMs, FOLDER_JOIN_MS);
  const trees = forest.trees.filter((tree) => tree.root.rows.length > 0);
  const items = trees.map(startItems);
  const folders = items.flatMap((item) => item.folders);
  const ranked = folders.toSorted(
    (a, b) =>
      b.node.changes - a.node.changes || compareText(a.node.name, b.node.name) || compareText(a.node.key, b.node.key),
  );
  const cap = Math.floor(readOption(options.maxLegendEntries, MAX_FOLDER_LEGEND_ENTRIES));
  const listed = ranked.slice(0, cap);
  const rest = ranked.slice(cap);

  const colorIndexByKey = assignDistinctColorIndexes(
    listed.map(({ node }) => node.key),
    colorIndexForKey,
  );
  for (const { node } of rest) colorIndexByKey.set(node.key, colorIndexForKey(node.key));
  const colorOf = (key: string) => colorIndexByKey.get(key) ?? colorIndexForKey(key);

  const blocks = [
    ...items.flatMap((item) => [
      ...item.folders.flatMap((folder) => folderBlocks(folder, joinMs, colorOf(folder.node.key))),
      ...item.files.flatMap((file) => fileBlocks(file, joinMs)),
    ]),
    ...forest.trees.flatMap((tree) => tree.bursts.flatMap((group) => burstBlocks(tree, group, joinMs))),
  ];
  return {
    blocks: placeFolderLanes(blocks, readOption(options.laneMinMs, 0)),
    legend: {
      entries: legendEntries(listed, colorOf),
      rest: rest.map(({ node }) => ({ label: node.name, changes: node.changes })),
      aboveLevelChanges: Math.max(
        0,
        sumChanges(trees.map(({ root }) => root)) - sumChanges(folders.map(({ node }) => node)),
      ),
    },
    colorIndexByKey,
    folders: trees.map(({ groupKey, label, rootPath, startLevel, root }) => ({
      groupKey,
      label,
      fullPath: rootPath,
      level: startLevel,
      changes: root.changes,
    })),
  };
}

/**
 * The listed folders by name, with the trees outside every tracked folder last. Sorted by name and not by changes, an
 * entry keeps its place while the day fills up.
 */
function legendEntries(listed: readonly StartFolder[], colorOf: (key: string) => number): FolderLegendEntry[] {
  const countByName = new Map<string, number>();
  for (const { node } of listed) {
    const name = node.name.toLowerCase();
    countByName.set(name, (countByName.get(name) ?? 0) + 1);
  }
  const legendLabelOf = ({ node, fullPath }: StartFolder) => {
    const isAmbiguous = (countByName.get(node.name.toLowerCase()) ?? 0) > 1 && fullPath !== '';
    return isAmbiguous ? pathSegments(fullPath).slice(-2).join('/') || fullPath : node.name;
  };
  return listed
    .map((folder) => ({ folder, legendLabel: legendLabelOf(folder), outside: isOutsideGroupKey(folder.tree.groupKey) }))
    .sort(
      (a, b) =>
        Number(a.outside) - Number(b.outside) ||
        compareText(a.legendLabel, b.legendLabel) ||
        compareText(a.folder.node.key, b.folder.node.key),
    )
    .map(({ folder: { tree, node, fullPath }, legendLabel }) => ({
      key: node.key,
      label: node.name,
      legendLabel,
      fullPath,
      changes: node.changes,
      colorIndex: colorOf(node.key),
      ...(isRemoteGroupKey(tree.groupKey) && { remote: true as const }),
    }));
}

function sumChanges(nodes: readonly { readonly changes: number }[]): number {
  return nodes.reduce((sum, { changes }) => sum + changes, 0);
}

function readOption(value: number | undefined, fallback: number): number {
  return value !== undefined && Number.isFinite(value) ? Math.max(0, value) : fallback;
}
