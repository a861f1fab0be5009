import nodePath from 'node:path';
import { MAX_FOLDER_LEVEL } from '../../shared/config/schema.js';
import type { TrackedFolder } from '../../shared/day/fileForest.js';

/** A folder as the main process uses it; two ways of writing one folder share the key. */
export interface NormalizedFolder {
  readonly path: string;
  readonly key: string;
}

/** A Windows path keeps its own rules on every system: the demo shows such folders on a Mac as well. */
const WINDOWS_PATH = /^([a-z]:[\\/]|[\\/]{2}[^\\/])/i;

/** The tracked folders in configured order, each once, with the level that the day view starts at. */
export function normalizeTrackedFolders(
  folders: readonly string[],
  levels: Readonly<Record<string, number>> = {},
): TrackedFolder[] {
  const levelByKey = new Map<string, number>();
  for (const [text, level] of Object.entries(levels)) {
    const folder = normalizeTrackedFolder(text);
    if (folder !== null && !levelByKey.has(folder.key)) {
      levelByKey.set(folder.key, Math.min(Math.max(Math.trunc(level), 0), MAX_FOLDER_LEVEL));
    }
  }
  const tracked = new Map<string, TrackedFolder>();
  for (const text of folders) {
    const folder = normalizeTrackedFolder(text);
    if (folder !== null && !tracked.has(folder.key)) {
      tracked.set(folder.key, { path: folder.path, level: levelByKey.get(folder.key) ?? 0 });
    }
  }
  return [...tracked.values()];
}

/** Null for a blank text. */
export function normalizeTrackedFolder(text: string): NormalizedFolder | null {
  const folder = text.trim();
  if (folder === '') {
    return null;
  }
  const isWindowsPath = WINDOWS_PATH.test(folder);
  const rules = isWindowsPath ? nodePath.win32 : nodePath;
  const resolved = isWindowsPath ? rules.normalize(folder) : rules.resolve(folder);
  const { root } = rules.parse(resolved);
  const path = root + resolved.slice(root.length).replace(/[\\/]+$/, '');
  return { path, key: WINDOWS_PATH.test(path) ? path.toLowerCase() : path };
}

/** The tracked folder of a demo, which configures none: the deepest one that holds all its repositories. */
export function demoTrackedFolders(workTrees: readonly string[]): TrackedFolder[] {
  const windowsTrees = workTrees.filter((tree) => WINDOWS_PATH.test(tree));
  // A tree of the other kind beside them lies on a remote host.
  const [rules, trees] = windowsTrees.length > 0 ? [nodePath.win32, windowsTrees] : [nodePath, workTrees];
  const folders = trees.map(normalizeTrackedFolder).filter((folder) => folder !== null);
  let path = rules.dirname(folders[0]?.path ?? '/');
  while (path !== rules.dirname(path)) {
    const start = `${normalizeTrackedFolder(path)?.key}${rules.sep}`;
    if (folders.every(({ key }) => `${key}${rules.sep}`.startsWith(start))) {
      return [{ path, level: 1 }];
    }
    path = rules.dirname(path);
  }
  return [];
}
