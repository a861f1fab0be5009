import type { Absent } from './attrSignal.js';

/** A month of a busy machine asks for a few thousand paths again and again. */
export const NORMALIZED_PATH_CACHE_SIZE = 20_000;

const normalizedPaths = new Map<string, string>();

/** The last segment of a path; either separator counts, and trailing ones are ignored. */
export function lastPathSegment(path: string | Absent): string {
  const text = path ?? '';
  let end = text.length;
  while (end > 0 && isSeparator(text, end - 1)) end -= 1;
  let begin = end;
  while (begin > 0 && !isSeparator(text, begin - 1)) begin -= 1;
  return text.slice(begin, end);
}

/**
 * The comparable form of a path: `/` as the only separator, none at the end, lower case on every platform. It is a
 * key and never shown.
 */
export function normalizePath(path: string | Absent): string {
  if (typeof path !== 'string') return normalizePathUncached(path);
  const known = normalizedPaths.get(path);
  if (known !== undefined) return known;
  const normalized = normalizePathUncached(path);
  if (normalizedPaths.size >= NORMALIZED_PATH_CACHE_SIZE) normalizedPaths.clear();
  normalizedPaths.set(path, normalized);
  return normalized;
}

export function normalizePathUncached(path: string | Absent): string {
  return unifySeparators(path ?? '').toLowerCase();
}

/** The path trimmed, with `/` as the only separator and none at the end; letter case stays. */
export function unifySeparators(path: string): string {
  const unified = path.trim().replace(/[\\/]+/g, '/');
  return unified.endsWith('/') ? unified.slice(0, -1) : unified;
}

/** `isInsidePath` for inner loops in which both paths are normalised already. */
export function isInsideNormalizedPath(child: string, parent: string): boolean {
  if (child === '' || parent === '') return false;
  return child.startsWith(parent) && (child.length === parent.length || child[parent.length] === '/');
}

/** Whether the child is the parent itself or lies below it. Whole segments only. */
export function isInsidePath(child: string | Absent, parent: string | Absent): boolean {
  return isInsideNormalizedPath(normalizePath(child), normalizePath(parent));
}

function isSeparator(text: string, index: number): boolean {
  return text[index] === '/' || text[index] === '\\';
}
