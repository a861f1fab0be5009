import { parseTime } from '../../shared/base/time.js';

/** One record per commit: its fields between control characters, then the counts of `--numstat`. */
export const GIT_SHOW_FORMAT = '%x1e%H%x1f%aI%x1f%cI%x1f%ae%x1f%an%x1f%s';

const RECORD = '\u001e';
const FIELD = '\u001f';

export interface ParsedCommit {
  readonly sha: string;
  readonly authorDateMs: number;
  readonly commitDateMs: number;
  readonly authorEmail: string;
  readonly authorName: string;
  readonly subject: string;
  /** The number of changed files; null when git listed none, which the other two counts follow. */
  readonly changes: number | null;
  readonly insertions: number | null;
  readonly deletions: number | null;
  /** Relative to the work tree, with `/`. */
  readonly paths: readonly string[];
}

/**
 * The commits in the output of `git show` or `git log`. A subject may hold the control characters and so look like
 * another record: only a hash that was asked for is to be trusted.
 */
export function parseGitShowOutput(output: string): ParsedCommit[] {
  return output.split(RECORD).flatMap((record) => parseRecord(record) ?? []);
}

function parseRecord(record: string): ParsedCommit | null {
  const [sha = '', authorDate, commitDate, email = '', name = '', ...tail] = record.split(FIELD);
  const authorDateMs = parseTime(authorDate?.trim());
  if (tail.length === 0 || !/^[0-9a-f]{7,64}$/.test(sha.trim()) || authorDateMs === undefined) return null;
  const [subject = '', ...lines] = tail.join(FIELD).split(/\r?\n/);
  const files = lines.flatMap((line) => {
    const [, added = '', deleted = '', path = ''] = /^(\d+|-)\t(\d+|-)\t(.+)$/s.exec(line) ?? [];
    return path === '' ? [] : [{ added: lineCount(added), deleted: lineCount(deleted), path }];
  });
  const hasFiles = files.length > 0;
  return {
    sha: sha.trim(),
    authorDateMs,
    commitDateMs: parseTime(commitDate?.trim()) ?? authorDateMs,
    authorEmail: email.trim(),
    authorName: name.trim(),
    subject,
    changes: hasFiles ? files.length : null,
    insertions: hasFiles ? files.reduce((sum, { added }) => sum + added, 0) : null,
    deletions: hasFiles ? files.reduce((sum, { deleted }) => sum + deleted, 0) : null,
    paths: files.map(({ path }) => unquoteGitPath(renamedPath(path)).replaceAll('\\', '/')),
  };
}

/** Binary files have no lines. */
function lineCount(digits: string): number {
  return digits === '-' ? 0 : Number(digits);
}

const QUOTED = String.raw`"(?:[^"\\]|\\.)*"`;
/** Git quotes each side of a rename by itself, and only where it has to. */
const QUOTED_RENAME = new RegExp(`^(?:${QUOTED} => (.+)|.+ => (${QUOTED}))$`, 's');

/** The name, quoted if it was, that a file has after the commit. */
export function renamedPath(path: string): string {
  const quoted = QUOTED_RENAME.exec(path);
  if (quoted) return quoted[1] ?? quoted[2] ?? path;
  if (isQuoted(path)) return path;
  const [, head, name, tail] = /^(.*)\{.* => (.*)\}(.*)$/s.exec(path) ?? [];
  // Without a folder on one side, the two slashes around it meet.
  if (head !== undefined) return `${head}${name}${tail}`.replace(/\/{2,}/g, '/');
  const arrow = path.indexOf(' => ');
  return arrow === -1 ? path : path.slice(arrow + 4);
}

const ESCAPES: ReadonlyMap<string, number> = new Map([
  ['n', 10],
  ['t', 9],
  ['r', 13],
  ['a', 7],
  ['b', 8],
  ['f', 12],
  ['v', 11],
]);

/** Git puts a path with unusual characters into quotes, its bytes as C escapes. */
export function unquoteGitPath(path: string): string {
  if (!isQuoted(path)) return path;
  const parts = path.slice(1, -1).match(/\\[0-7]{3}|\\.|[^\\]+/gs) ?? [];
  return Buffer.concat(parts.map(unescapePart)).toString('utf8');
}

function unescapePart(part: string): Buffer {
  if (!part.startsWith('\\')) return Buffer.from(part);
  const escaped = part.slice(1);
  const byte = escaped.length === 3 ? Number.parseInt(escaped, 8) : (ESCAPES.get(escaped) ?? escaped.charCodeAt(0));
  return Buffer.from([byte]);
}

function isQuoted(path: string): boolean {
  return path.length >= 2 && path.startsWith('"') && path.endsWith('"');
}
