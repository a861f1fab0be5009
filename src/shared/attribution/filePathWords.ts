import { normalizePath } from './paths.js';
import { RootOwners } from './rootOwners.js';

/** Roots prepared for many paths. */
export type RootIndex = RootOwners<string>;

export function indexRoots(roots: readonly string[]): RootIndex {
  const index = new RootOwners<string>();
  for (const root of roots) index.add(root, normalizePath(root));
  return index;
}

/**
 * The folders of a path below its deepest root, then the file name without its extension. What lies above a root is the
 * same for every file of it and says nothing about the work.
 */
export function filePathSegments(path: string, roots: readonly string[] | RootIndex): string[] {
  const normalized = normalizePath(path);
  const index = roots instanceof RootOwners ? roots : indexRoots(roots);
  const root = index.ownerOf(path) ?? '';
  const segments = normalized
    .slice(root.length)
    .split('/')
    .filter((segment) => segment !== '' && !/^[a-z]:$/.test(segment));
  const fileName = segments.pop() ?? '';
  const stem = fileName.includes('.') ? fileName.slice(0, fileName.lastIndexOf('.')) : fileName;
  return stem === '' ? segments : [...segments, stem];
}

export function filePathWords(path: string, roots: readonly string[] | RootIndex): string {
  return filePathSegments(path, roots).join(' ');
}
