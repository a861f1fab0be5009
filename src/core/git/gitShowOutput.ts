import { MAX_TITLE_LENGTH, shorten } from '../../shared/base/text.js';
import { parseTime } from '../../shared/base/time.js';

/** One record per commit: its fields between control characters, then the counts of `--numstat`. */
export const GIT_SHOW_FORMAT = '%x1e%H%x1f%aI%x1f%cI%x1f%ae%x1f%an%x1f%s';

/** A hash, of a repository of any format. */
export const COMMIT_SHA_PATTERN = /^[0-9a-f]{7,64}$/;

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
  if (tail.length === 0 || !COMMIT_SHA_PATTERN.test(sha.trim()) || authorDateMs === undefined) return null;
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
    authorEmail: shorten(email.trim(), MAX_TITLE_LENGTH),
    authorName: shorten(name.trim(), MAX_TITLE_LENGTH),
    subject: shorten(subject, MAX_TITLE_LENGTH),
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

const ARROW = ' => ';

/** The name, quoted if it was, that a file has after the commit. No patterns: anybody can name a file. */
export function renamedPath(path: string): string {
  // Git quotes each side of a rename by itself, and only where it has to.
  if (path.startsWith('"')) {
    const end = endOfQuoted(path);
    return path.startsWith(ARROW, end) ? path.slice(end + ARROW.length) : path;
  }
  const beforeQuoted = path.indexOf(`${ARROW}"`);
  if (beforeQuoted !== -1 && path.endsWith('"')) return path.slice(beforeQuoted + ARROW.length);
  const close = path.lastIndexOf('}');
  const inner = close === -1 ? -1 : path.lastIndexOf(ARROW, close);
  const open = inner === -1 ? -1 : path.lastIndexOf('{', inner);
  if (open !== -1) {
    const renamed = path.slice(0, open) + path.slice(inner + ARROW.length, close) + path.slice(close + 1);
    // Without a folder on one side, the two slashes around it meet.
    return renamed.replace(/\/{2,}/g, '/');
  }
  const arrow = path.indexOf(ARROW);
  return arrow === -1 ? path : path.slice(arrow + ARROW.length);
}

/** Just after the quote that closes the one at the start. */
function endOfQuoted(text: string): number {
  let at = 1;
  while (at < text.length && text[at] !== '"') at += text[at] === '\\' ? 2 : 1;
  return at + 1;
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
