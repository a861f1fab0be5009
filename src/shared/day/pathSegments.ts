import { isInsidePath } from '../attribution/paths.js';

/** The parts of a path between separators of either kind, as recorded. */
export function pathSegments(path: string): string[] {
  return path.split(/[\\/]+/).filter((segment) => segment !== '');
}

/** The segments of a path below a base: none for the base itself, null for a path outside it or a blank base. */
export function relativeSegments(path: string, base: string): string[] | null {
  if (!isInsidePath(path, base)) return null;
  return pathSegments(path).slice(pathSegments(base).length);
}

/** The leading segments that all lists share, without regard to letter case, as the first list writes them. */
export function commonSegments(lists: readonly (readonly string[])[]): string[] {
  const [first, ...others] = lists;
  if (!first) return [];
  const differsAt = first.findIndex((segment, depth) =>
    others.some((list) => (list[depth] ?? '').toLowerCase() !== segment.toLowerCase()),
  );
  return first.slice(0, differsAt === -1 ? first.length : differsAt);
}
