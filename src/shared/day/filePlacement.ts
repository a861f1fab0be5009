import type { Absent } from '../attribution/attrSignal.js';
import { isInsideNormalizedPath, lastPathSegment, normalizePath } from '../attribution/paths.js';
import { t, tf } from '../i18n/texts.js';
import { compareText, compareUnits } from './compareText.js';
import { commonSegments, pathSegments } from './pathSegments.js';
import { assignLanes, type LanedItem } from './timeline.js';

/** The largest gap between rows of one folder or file that still joins them into one block. */
export const FOLDER_JOIN_MS = 600_000;
/** How many folders the legend lists unless the caller wants more. */
export const MAX_FOLDER_LEGEND_ENTRIES = 8;

/** Group of the paths outside every tracked folder of this machine; with a host id behind it, the rest of that host. */
export const OUTSIDE_GROUP_KEY = 'aussen:';
/** Groups of the tracked folders of remote hosts. */
export const REMOTE_TRACKED_PREFIX = 'ordner@';

/** Where one path belongs. Outside every tracked folder all segments of the path count. */
export interface PathPlacement {
  readonly groupKey: string;
  readonly groupLabel: string;
  /** The tracked folder as configured; empty outside. */
  readonly rootPath: string;
  /** The folder below the tracked one. */
  readonly folder: readonly string[];
  /** The file; empty for a folder path and for the tracked folder itself. */
  readonly name: string;
}

/** A block whose lane is to be found. Blocks of collective rows are `burst`. */
interface FolderLaneBlock {
  readonly key: string;
  readonly beginMs: number;
  readonly endMs: number;
  readonly burst: boolean;
}

export function outsideLabel(): string {
  return t({ de: 'außerhalb', en: 'outside' });
}

export function burstLabel(): string {
  return t({ de: 'viele Änderungen', en: 'many changes' });
}

export function burstLabelIn(where: string): string {
  return tf(
    { de: (place: string) => `viele Änderungen in ${place}`, en: (place: string) => `many changes in ${place}` },
    where,
  );
}

export function trackedGroupKey(folder: string): string {
  return `ordner:${normalizePath(folder)}`;
}

export function remoteTrackedGroupKey(hostId: string, folder: string): string {
  return `${REMOTE_TRACKED_PREFIX}${hostId}:${normalizePath(folder)}`;
}

export function remoteGroupKey(hostId: string): string {
  return `${OUTSIDE_GROUP_KEY}${hostId}:`;
}

export function isOutsideGroupKey(groupKey: string): boolean {
  return groupKey.startsWith(OUTSIDE_GROUP_KEY);
}

export function isRemoteGroupKey(groupKey: string): boolean {
  return (isOutsideGroupKey(groupKey) && groupKey !== OUTSIDE_GROUP_KEY) || groupKey.startsWith(REMOTE_TRACKED_PREFIX);
}

/** Segments as a key: two ways of writing one path give one key. */
export function pathKeyOf(segments: readonly string[]): string {
  return segments.join('/').toLowerCase();
}

export function folderKey(groupKey: string, folder: readonly string[]): string {
  return `${groupKey}|${pathKeyOf(folder)}`;
}

export function fileKey(groupKey: string, file: readonly string[]): string {
  return `datei:${folderKey(groupKey, file)}`;
}

export function burstKey(group: string): string {
  return `burst:${group}`;
}

export function readFilePath(data: object | Absent): string {
  const path = (data as { FilePath?: unknown } | Absent)?.FilePath;
  return typeof path === 'string' ? path.trim() : '';
}

/** How many changes a file row stands for: 1 unless it says otherwise. */
export function changeCount(data: object | Absent): number {
  const count = (data as { count?: unknown } | Absent)?.count;
  return typeof count === 'number' && Number.isFinite(count) ? Math.max(0, Math.floor(count)) : 1;
}

/**
 * Prepares the tracked folders once and answers where a path belongs: in the innermost tracked folder that contains it.
 * The root of a collective row names a folder, every other path a file.
 */
export function createPathPlacer(
  trackedFolders: readonly unknown[] | Absent,
): (path: string, namesFolder?: boolean) => PathPlacement {
  const folders = new Map<string, { path: string; normalized: string; depth: number; label: string }>();
  for (const path of usableFolders(trackedFolders)) {
    const groupKey = trackedGroupKey(path);
    if (folders.has(groupKey)) continue;
    folders.set(groupKey, {
      path,
      normalized: normalizePath(path),
      depth: pathSegments(path).length,
      label: lastPathSegment(path) || path,
    });
  }
  const deepestFirst = [...folders].sort((a, b) => b[1].depth - a[1].depth);

  return (path, namesFolder = false) => {
    const normalized = normalizePath(path);
    const [groupKey, folder] =
      deepestFirst.find(([, candidate]) => isInsideNormalizedPath(normalized, candidate.normalized)) ?? [];
    const below = pathSegments(path).slice(folder?.depth ?? 0);
    const name = namesFolder ? '' : (below.pop() ?? '');
    return {
      groupKey: groupKey ?? OUTSIDE_GROUP_KEY,
      groupLabel: folder?.label ?? outsideLabel(),
      rootPath: folder?.path ?? '',
      folder: below,
      name,
    };
  };
}

/** The trimmed folders among configured entries; whatever is no text or blank is left out. */
export function usableFolders(folders: readonly unknown[] | Absent): string[] {
  return (folders ?? [])
    .filter((folder) => typeof folder === 'string')
    .map((folder) => folder.trim())
    .filter((folder) => folder !== '');
}

/** The path for the eye, in the separators of its root or, outside every tracked folder, of its drive. */
export function displayPath(rootPath: string, segments: readonly string[]): string {
  if (rootPath === '') return segments.join(/^[a-z]:$/i.test(segments[0] ?? '') ? '\\' : '/');
  if (segments.length === 0) return rootPath;
  const separator = rootPath.includes('\\') || !rootPath.includes('/') ? '\\' : '/';
  return [rootPath.replace(/(?<![\\/])[\\/]+$/, ''), ...segments].join(separator);
}

/**
 * The deepest folder below a block's own that holds all its changes, as the first list writes it.
 *
 * @param sources per row of the block the folders of its changes; null where the row cannot say
 */
export function deepestCommonFolder(sources: readonly (readonly (readonly string[] | null)[] | null)[]): string[] {
  const folders: (readonly string[])[] = [];
  for (const source of sources) {
    if (!source || source.length === 0) return [];
    for (const folder of source) {
      if (!folder) return [];
      folders.push(folder);
    }
  }
  return commonSegments(folders);
}

export function compareFiles(
  a: { readonly changes: number; readonly firstMs: number; readonly path: string },
  b: { readonly changes: number; readonly firstMs: number; readonly path: string },
): number {
  return b.changes - a.changes || a.firstMs - b.firstMs || compareUnits(a.path.toLowerCase(), b.path.toLowerCase());
}

/**
 * Lays the blocks out in lanes and drawing order. A collective block spans the whole width over the others: a short
 * build must not narrow every folder beside it.
 *
 * @param laneMinMs the time that the smallest block covers on screen
 */
export function placeFolderLanes<Block extends FolderLaneBlock>(
  blocks: readonly Block[],
  laneMinMs = 0,
): LanedItem<Block>[] {
  const folders = assignLanes(
    blocks.filter((block) => !block.burst),
    laneMinMs,
  );
  const bursts = blocks.filter((block) => block.burst).map((block) => ({ ...block, lane: 0, laneCount: 1 }));
  return [...folders, ...bursts].sort(
    (a, b) =>
      a.beginMs - b.beginMs || Number(a.burst) - Number(b.burst) || a.lane - b.lane || compareText(a.key, b.key),
  );
}
