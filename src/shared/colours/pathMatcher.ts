import type { Absent } from '../attribution/attrSignal.js';
import { isInsideNormalizedPath, normalizePath, unifySeparators } from '../attribution/paths.js';
import { compareUnits } from '../day/compareText.js';

/** A drive letter or a network share. */
const WINDOWS_PATH = /^(?:[a-z]:(?:[\\/]|$)|[\\/]{2}[^\\/])/i;

export interface PathOwner {
  /** What a match answers. */
  readonly key: string;
  readonly paths: readonly string[];
  /** The heavier owner wins ties; 0 when absent. */
  readonly weight?: number;
}

/**
 * Answers the key of the owner of a path: the owner of the deepest folder that is or holds it. With `containing`, a path
 * that no folder holds belongs to the nearest folder inside it.
 */
export type PathMatcher = (path: unknown, options?: { readonly containing?: boolean }) => string | null;

interface OwnedFolder {
  readonly key: string;
  readonly weight: number;
  readonly path: string;
  readonly depth: number;
}

/**
 * The form in which the folders of a day are compared: Windows paths without regard to letter case, POSIX paths with it.
 * Empty for a value that names no folder.
 */
export function colourPathKey(value: unknown): string {
  if (typeof value !== 'string') return '';
  return WINDOWS_PATH.test(value.trim()) ? normalizePath(value) : unifySeparators(value);
}

export function createPathMatcher(owners: readonly (PathOwner | Absent)[]): PathMatcher {
  const folders = owners.flatMap((owner) =>
    (owner?.paths ?? []).flatMap((value): OwnedFolder[] => {
      const path = colourPathKey(value);
      if (!owner || path === '') return [];
      return [{ key: owner.key, weight: owner.weight ?? 0, path, depth: path.split('/').filter(Boolean).length }];
    }),
  );
  return (value, { containing = false } = {}) => {
    const path = colourPathKey(value);
    const holding = folders.filter((folder) => isInsideNormalizedPath(path, folder.path));
    const [deepest] = holding.sort((a, b) => b.depth - a.depth || byWeightAndKey(a, b));
    if (deepest !== undefined || !containing) return deepest?.key ?? null;
    const inside = folders.filter((folder) => isInsideNormalizedPath(folder.path, path));
    const [nearest] = inside.sort((a, b) => a.depth - b.depth || byWeightAndKey(a, b));
    return nearest?.key ?? null;
  };
}

/** Down to the key, so that no answer depends on the order of the owners. */
function byWeightAndKey(a: OwnedFolder, b: OwnedFolder): number {
  return b.weight - a.weight || compareUnits(a.key, b.key);
}
