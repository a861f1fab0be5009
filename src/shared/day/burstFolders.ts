import type { Absent } from '../attribution/attrSignal.js';
import { normalizePath } from '../attribution/paths.js';
import { formatPercent } from '../i18n/formatters.js';
import { t } from '../i18n/texts.js';
import { type ChangeKinds, readChangeKinds, readCount } from './changeKinds.js';
import { compareText } from './compareText.js';
import { commonSegments, relativeSegments } from './pathSegments.js';

/** How many folders the tooltip of a collective block shows. */
export const MAX_BURST_TOOLTIP_FOLDERS = 5;

/** A folder in which changes of a collective row happened. */
export interface BurstFolder {
  readonly path: string;
  /** The changes at any depth below it. */
  readonly count: number;
  readonly kinds?: ChangeKinds;
}

/** What the summary takes of one collective row. */
export interface BurstSource {
  /** The watched root, empty when it is not known. */
  readonly root: string;
  /** Null for a row from before folders were recorded. */
  readonly folders: readonly BurstFolder[] | null;
  readonly count: number;
}

/** Where the changes of the collective rows of one block lie. */
export interface BurstFolderSummary {
  /** Most changes first. */
  readonly folders: readonly {
    readonly path: string;
    /** The path below the base; the whole path when it does not lie below it. */
    readonly relative: string;
    readonly changes: number;
    /** Share of `total`, from 0 to 1. */
    readonly share: number;
  }[];
  readonly hiddenFolders: number;
  readonly hiddenChanges: number;
  readonly total: number;
  /** Rows from before folders were recorded, and their changes. */
  readonly unknownRows: number;
  readonly unknownChanges: number;
  /** The changes that no recorded folder of their row holds. */
  readonly otherChanges: number;
  /** The segments below the base that all changes share; empty when a row cannot say. */
  readonly commonFolder: readonly string[];
}

export function burstFoldersUnknownLabel(): string {
  return t({ de: 'Ordner unbekannt (ältere Sammelzeile)', en: 'Folder unknown (older collective row)' });
}

export function formatShare(share: number): string {
  return formatPercent(share);
}

/** The folders that a collective row recorded, or null for a row from before it recorded any. */
export function readBurstFolders(data: object | Absent): BurstFolder[] | null {
  const folders = (data as { folders?: unknown } | Absent)?.folders;
  if (!Array.isArray(folders)) return null;
  return folders.flatMap((entry: { path?: unknown; count?: unknown; kinds?: unknown } | Absent) => {
    const path = typeof entry?.path === 'string' ? entry.path.trim() : '';
    if (!entry || path === '') return [];
    const count = readCount(entry.count);
    return [entry.kinds === undefined ? { path, count } : { path, count, kinds: readChangeKinds(entry.kinds, count) }];
  });
}

/**
 * Adds up the folders of the collective rows of one block.
 *
 * @param trackedRoot the tracked folder of the block; empty outside every one, where each row's own root is the base
 */
export function summarizeBurstFolders(
  sources: readonly BurstSource[] | Absent,
  trackedRoot: string,
  maxEntries: number = MAX_BURST_TOOLTIP_FOLDERS,
): BurstFolderSummary {
  const rows = sources ?? [];
  const folderByKey = new Map<string, { path: string; segments: string[] | null; relative: string; changes: number }>();
  let total = 0;
  let unknownRows = 0;
  let unknownChanges = 0;
  let otherChanges = 0;
  for (const { root, folders, count } of rows) {
    const changes = readCount(count);
    total += changes;
    if (!folders) {
      unknownRows += 1;
      unknownChanges += changes;
      continue;
    }
    let named = 0;
    for (const folder of folders) {
      named += folder.count;
      const key = normalizePath(folder.path);
      const known = folderByKey.get(key);
      if (known) {
        known.changes += folder.count;
        continue;
      }
      const segments = relativeSegments(folder.path, trackedRoot.trim() === '' ? root : trackedRoot);
      const relative = segments?.join('/') || folder.path;
      folderByKey.set(key, { path: folder.path, segments, relative, changes: folder.count });
    }
    otherChanges += Math.max(0, changes - named);
  }

  const sorted = [...folderByKey.values()].sort((a, b) => b.changes - a.changes || compareText(a.relative, b.relative));
  const cap = Math.max(0, Math.floor(maxEntries));
  const hidden = sorted.slice(cap);
  const everyRowNamesFolders = rows.every(({ folders }) => (folders?.length ?? 0) > 0);
  return {
    folders: sorted.slice(0, cap).map(({ path, relative, changes }) => ({
      path,
      relative,
      changes,
      share: total === 0 ? 0 : changes / total,
    })),
    hiddenFolders: hidden.length,
    hiddenChanges: hidden.reduce((sum, { changes }) => sum + changes, 0),
    total,
    unknownRows,
    unknownChanges,
    otherChanges,
    commonFolder: everyRowNamesFolders ? sharedFolder(sorted.map(({ segments }) => segments)) : [],
  };
}

function sharedFolder(folders: readonly (readonly string[] | null)[]): string[] {
  const placed = folders.filter((segments) => segments !== null);
  return placed.length === folders.length ? commonSegments(placed) : [];
}
