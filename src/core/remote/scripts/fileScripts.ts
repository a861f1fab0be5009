import { quotePath, remotePathWord, shJoin, shQuote } from './quoting.js';

// Each script prints a status line and then its payload; `fileAnswers.ts` reads them. A listing asks for one record more
// than it may have, which tells that it was cut. Records end with NUL, since a name may hold anything else.

export const DEFAULT_READDIR_MAX_ENTRIES = 20_000;
export const DEFAULT_LIST_MAX_ENTRIES = 50_000;
export const DEFAULT_FIND_REPOS_MAX = 500;
/** Keeps a command line at a few dozen kilobytes. */
export const STAT_MANY_MAX_PATHS = 200;

export interface ListFilesOptions {
  readonly maxDepth: number;
  readonly maxEntries?: number;
  /** Names of folders that are listed but not entered. */
  readonly prunes?: readonly string[];
  /** A file's name must match one of these globs. */
  readonly namePatterns?: readonly string[];
  readonly modifiedAfterMs?: number;
  /** Also lists everything that is not a regular file. */
  readonly includeDirectories?: boolean;
}

export interface FindReposOptions {
  /** Of the `.git`, which lies one level below its work tree. */
  readonly maxDepth: number;
  readonly maxEntries?: number;
  /** Names of folders that are never entered, in any letter case. */
  readonly ignoreDirs?: readonly string[];
}

/** A test on the path in `$p`, and the status that ends the script when it holds. */
type Refusal = readonly [test: string, status: string];

const MISSING: Refusal = ['[ ! -e "$p" ]', 'MISSING'];
const NO_FOLDER: Refusal = ['[ ! -d "$p" ]', 'NOTDIR'];

export function buildStatScript(path: string): string {
  return script(quotePath(path), [MISSING], String.raw`find -L "$p" -maxdepth 0 -printf '%s\t%T@\t%y\n'`);
}

export function buildReadScript(path: string, offset: number, length: number): string {
  // Reading a named pipe would wait for its writer.
  const refusals: Refusal[] = [MISSING, ['[ -d "$p" ]', 'ISDIR'], ['[ ! -r "$p" ] || [ ! -f "$p" ]', 'EACCES']];
  const read = `tail -c +${whole('offset', offset) + 1} -- "$p" | head -c ${whole('length', length)}`;
  return script(quotePath(path), refusals, `${read} | base64 -w0; echo`);
}

/** The most that a read of this length prints. */
export function readScriptMaxBytes(length: number): number {
  return Math.ceil(length / 3) * 4 + 64;
}

/** Prints a line for each path. It is empty for whatever is not a regular file. */
export function buildReadStartsScript(paths: readonly string[], length: number): string {
  const read = `head -c ${whole('length', length)} -- "$p" | base64 -w0`;
  return `echo OK; for p in ${shJoin(paths)}; do [ -f "$p" ] && ${read}; echo; done`;
}

/** Prints what is missing as it stands. */
export function buildRealpathScript(path: string): string {
  return `echo OK; readlink -m -- ${quotePath(path)}`;
}

export function buildReaddirScript(path: string, maxEntries = DEFAULT_READDIR_MAX_ENTRIES): string {
  const refusals: Refusal[] = [MISSING, NO_FOLDER, ['[ ! -r "$p" ] || [ ! -x "$p" ]', 'EACCES']];
  return script(quotePath(path), refusals, find(1, String.raw`-printf '%y\t%f\0'`, maxEntries));
}

/** Links are listed and never followed. */
export function buildListFilesScript(root: string, options: ListFilesOptions): string {
  const { maxDepth, maxEntries = DEFAULT_LIST_MAX_ENTRIES, prunes = [], namePatterns = [] } = options;
  const { modifiedAfterMs, includeDirectories = false } = options;
  const print = String.raw`-printf '%y\t%s\t%T@\t%P\0'`;
  const file = ['-type f'];
  if (namePatterns.length > 0) file.push(anyName('-name', namePatterns));
  if (modifiedAfterMs !== undefined) {
    file.push(`-newermt @${(whole('modifiedAfterMs', modifiedAfterMs) / 1000).toFixed(3)}`);
  }
  const branches = [`${file.join(' ')} ${print}`];
  if (prunes.length > 0)
    branches.unshift(`-type d ${anyName('-name', prunes)} ${includeDirectories ? print : ''} -prune`);
  if (includeDirectories) branches.push(`! -type f ${print}`);
  return script(quotePath(root), [MISSING, NO_FOLDER], find(maxDepth, anyOf(branches), maxEntries));
}

/** A path that is missing has no record. */
export function buildStatManyScript(paths: readonly string[]): string {
  if (paths.length < 1 || paths.length > STAT_MANY_MAX_PATHS) {
    throw new RangeError(`buildStatManyScript takes 1 to ${STAT_MANY_MAX_PATHS} paths, got ${paths.length}`);
  }
  const starts = paths.map(quotePath).join(' ');
  return String.raw`echo OK; find -L ${starts} -maxdepth 0 -printf '%y\t%s\t%T@\t%p\0' 2>/dev/null; true`;
}

export function buildFindReposScript(root: string, options: FindReposOptions): string {
  const { maxDepth, maxEntries = DEFAULT_FIND_REPOS_MAX, ignoreDirs = [] } = options;
  const ignored = ignoreDirs.filter((name) => name.toLowerCase() !== '.git');
  const branches = [String.raw`-name .git -printf '%y\t%h\0' -prune`];
  if (ignored.length > 0) branches.unshift(`-type d ${anyName('-iname', ignored)} -prune`);
  const search = find(maxDepth, `${anyOf(branches)} 2>/dev/null`, maxEntries);
  return script(remotePathWord(root), [MISSING, NO_FOLDER], search);
}

/** Whether `find` can compare the names of files with it. */
export function isFileName(name: string): boolean {
  return name !== '' && !name.includes('/');
}

function script(pathWord: string, refusals: readonly Refusal[], payload: string): string {
  const tests = refusals.map(([test, status]) => `${test}; then echo ${status}`).join('; elif ');
  return `p=${pathWord}\nif ${tests}; else echo OK; ${payload}; fi`;
}

/** Follows the folder itself when it is a link, but nothing inside it. */
function find(maxDepth: number, expression: string, maxEntries: number): string {
  const depth = Math.max(1, whole('maxDepth', maxDepth));
  return `find -H "$p" -mindepth 1 -maxdepth ${depth} ${expression} | head -z -n ${whole('maxEntries', maxEntries) + 1}`;
}

function anyOf(branches: readonly string[]): string {
  return branches.map((branch) => `\\( ${branch} \\)`).join(' -o ');
}

function anyName(test: '-name' | '-iname', names: readonly string[]): string {
  const invalid = names.find((name) => !isFileName(name));
  if (invalid !== undefined) throw new Error(`Invalid file name pattern: ${JSON.stringify(invalid)}`);
  return `\\( ${names.map((name) => `${test} ${shQuote(name)}`).join(' -o ')} \\)`;
}

function whole(name: string, value: number): number {
  if (!Number.isFinite(value) || value < 0) throw new RangeError(`${name} must be a non-negative number, got ${value}`);
  return Math.floor(value);
}
