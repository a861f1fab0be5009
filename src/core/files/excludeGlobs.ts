import picomatch from 'picomatch';
import { escapeRegExp } from '../../shared/base/text.js';

/** Only stars, question marks, classes and braces mean something. A name may begin with a dot and hold a line end. */
const GLOB_OPTIONS = { dot: true, nonegate: true, noextglob: true, posix: true, debug: true, flags: 's' } as const;

/** Matches a whole path relative to a tracked folder. Throws for a glob that makes no pattern. */
export function excludeGlobToRegExp(glob: string): RegExp {
  const hasOpenBrace = glob.split('{').length > glob.split('}').length;
  if (hasOpenBrace) return new RegExp(`^${escapeRegExp(glob)}$`);
  return picomatch.makeRe(glob.replace(/[()|+\\"]/g, '\\$&'), GLOB_OPTIONS);
}

/** The test whether a relative path is excluded. */
export function compileExcludeGlobs(globs: readonly string[]): (relativePath: string) => boolean {
  const patterns = globs.flatMap((glob) => {
    try {
      return excludeGlobToRegExp(glob);
    } catch {
      // It excludes nothing, as in the watcher of this machine.
      return [];
    }
  });
  return (relativePath) => patterns.some((pattern) => pattern.test(relativePath));
}

/** The names of the folders that are excluded as a whole, so that a listing need not enter them. */
export function pruneDirNames(globs: readonly string[]): string[] {
  const names = globs.flatMap((glob) => /^\*\*\/([^/*?[\]{}!]+)\/\*\*$/.exec(glob.trim())?.[1] ?? []);
  return [...new Set(names)].filter((name) => name !== '.' && name !== '..').sort();
}
