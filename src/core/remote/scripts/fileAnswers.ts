import { posix } from 'node:path';
import { compareUnits } from '../../../shared/day/compareText.js';
import type { FsDirEntry, FsStat } from '../../fs/fsPort.js';
import { DEFAULT_FIND_REPOS_MAX, DEFAULT_LIST_MAX_ENTRIES, DEFAULT_READDIR_MAX_ENTRIES } from './fileScripts.js';
import { unlikeAnOption } from './quoting.js';

// Turns what the scripts of `fileScripts.ts` print into what a local file operation would answer or throw.

const ERROR_CODES = { MISSING: 'ENOENT', NOTDIR: 'ENOTDIR', ISDIR: 'EISDIR', EACCES: 'EACCES' } as const;

export type AnswerStatus = 'OK' | keyof typeof ERROR_CODES;

export interface ListedEntry {
  readonly path: string;
  readonly relativePath: string;
  /** The letter of `find`: `f` file, `d` folder, `l` link, others for devices, pipes and sockets. */
  readonly type: string;
  readonly size: number;
  readonly mtimeMs: number;
}

export interface FileListing {
  readonly status: AnswerStatus;
  readonly entries: readonly ListedEntry[];
  readonly truncated: boolean;
}

export interface FoundRepo {
  readonly workTree: string;
  /** The letter of its `.git`: a folder, or a file that points to one. */
  readonly gitType: string;
}

export interface RepoListing {
  readonly status: AnswerStatus;
  readonly repos: readonly FoundRepo[];
  readonly truncated: boolean;
}

export function fsError(code: string, message: string): Error {
  return Object.assign(new Error(`${code}: ${message}`), { code });
}

/** The first line, trimmed, and the bytes behind it. */
export function splitFirstLine(stdout: Buffer): { readonly line: string; readonly rest: Buffer } {
  const lineFeed = stdout.indexOf(0x0a);
  const end = lineFeed === -1 ? stdout.length : lineFeed;
  return { line: stdout.toString('latin1', 0, end).trim(), rest: stdout.subarray(end + 1) };
}

/** The start of a text from over there, for a message. */
export function quotedStart(text: string): string {
  return JSON.stringify(text.slice(0, 80));
}

export function splitStatus(stdout: Buffer): { readonly status: AnswerStatus; readonly payload: Buffer } {
  const { line, rest } = splitFirstLine(stdout);
  if (!isStatus(line)) throw new Error(`Unexpected answer from the remote machine: ${quotedStart(line)}`);
  return { status: line, payload: rest };
}

/** Null for a path that does not exist. */
export function parseStat(stdout: Buffer): FsStat | null {
  if (splitStatus(stdout).status === 'MISSING') return null;
  const [line = ''] = payloadOf(stdout, '').toString('utf8').split('\n', 1);
  // The file went between the test and the look at it.
  if (line === '') return null;
  const [size = '', time = '', type = ''] = line.split('\t');
  const mtimeMs = parseFindTime(time);
  if (!/^\d+$/.test(size) || type === '' || mtimeMs === undefined) {
    throw new Error(`Unexpected stat line from the remote machine: ${quotedStart(line)}`);
  }
  return statOf({ type, size: Number(size), mtimeMs });
}

export function parseRead(stdout: Buffer, path: string, length: number): Buffer {
  const bytes = decodeBase64(payloadOf(stdout, path).toString('latin1').trim());
  if (bytes.length > length) {
    throw new Error(`The remote machine returned ${bytes.length} bytes for a read of ${length}.`);
  }
  return bytes;
}

export function parseReadStarts(stdout: Buffer): string[] {
  const lines = payloadOf(stdout, '').toString('latin1').split('\n').slice(0, -1);
  return lines.map((line) => decodeBase64(line).toString('utf8'));
}

export function parseRealpath(stdout: Buffer): string {
  return payloadOf(stdout, '').toString('utf8').replace(/\n$/, '');
}

export function isBase64(text: string): boolean {
  return /^[A-Za-z0-9+/]*={0,2}$/.test(text);
}

export function parseReaddir(
  stdout: Buffer,
  path: string,
  maxEntries = DEFAULT_READDIR_MAX_ENTRIES,
): { readonly entries: readonly FsDirEntry[]; readonly truncated: boolean } {
  const entries = typedNames(payloadOf(stdout, path))
    .filter(({ name }) => name !== '.' && name !== '..')
    .map(({ name, type }) => dirEntryOf(name, type));
  return { entries: entries.slice(0, maxEntries), truncated: entries.length > maxEntries };
}

/** A root that is missing is no error: a fresh machine has no transcripts yet. */
export function parseListFiles(stdout: Buffer, root: string, maxEntries = DEFAULT_LIST_MAX_ENTRIES): FileListing {
  const { status, payload } = splitStatus(stdout);
  const prefix = posix.join(root, '/');
  const records = status === 'OK' ? statRecords(payload) : [];
  const entries = records
    .slice(0, maxEntries)
    .map(({ name, type, size, mtimeMs }) => ({ path: prefix + name, relativePath: name, type, size, mtimeMs }));
  return { status, entries, truncated: records.length > maxEntries };
}

/** By each path as it was asked for. One that is missing or cannot be reached has no entry. */
export function parseStatMany(stdout: Buffer, paths: readonly string[]): Map<string, FsStat> {
  // Links were followed, so what is still one leads nowhere.
  const existing = statRecords(payloadOf(stdout, '')).filter(({ type }) => type !== 'l');
  const found = new Map(existing.map((record) => [record.name, statOf(record)]));
  const stats = new Map<string, FsStat>();
  for (const path of paths) {
    const stat = found.get(unlikeAnOption(path));
    if (stat !== undefined) stats.set(path, stat);
  }
  return stats;
}

/** Sorted by work tree. */
export function parseFindRepos(stdout: Buffer, maxEntries = DEFAULT_FIND_REPOS_MAX): RepoListing {
  const { status, payload } = splitStatus(stdout);
  const found = new Map<string, FoundRepo>();
  for (const { name, type } of status === 'OK' ? typedNames(payload) : []) {
    if (!found.has(name)) found.set(name, { workTree: name, gitType: type });
  }
  return {
    status,
    repos: [...found.values()].sort(byWorkTree).slice(0, maxEntries),
    truncated: found.size > maxEntries,
  };
}

/** The search on this machine never enters a work tree, so it sees no submodules and stray clones. `find` does. */
export function outermostWorkTrees(repos: readonly FoundRepo[]): FoundRepo[] {
  const prefixes = repos.map(({ workTree }) => (workTree.endsWith('/') ? workTree : `${workTree}/`));
  return repos
    .filter(({ workTree }) => !prefixes.some((prefix) => workTree !== prefix && workTree.startsWith(prefix)))
    .sort(byWorkTree);
}

/** Seconds and their fraction are read apart: one number has no room for the nanoseconds. */
export function parseFindTime(text: string): number | undefined {
  const match = /^(-?)(\d+)(?:\.(\d+))?$/.exec(text.trim());
  if (match === null) return undefined;
  const [, sign, seconds, fraction = ''] = match;
  const ms = Number(seconds) * 1000 + Number(fraction.slice(0, 9).padEnd(9, '0')) / 1e6;
  return sign === '-' ? -ms : ms;
}

export function statOf({ type, size, mtimeMs }: Pick<ListedEntry, 'type' | 'size' | 'mtimeMs'>): FsStat {
  return { size, mtimeMs, isFile: type === 'f', isDirectory: type === 'd' };
}

export function dirEntryOf(name: string, type: string): FsDirEntry {
  return { name, isFile: type === 'f', isDirectory: type === 'd', isSymbolicLink: type === 'l' };
}

function decodeBase64(text: string): Buffer {
  // The decoder would skip a stray character and shift every byte behind it.
  if (text.length % 4 !== 0 || !isBase64(text)) throw new Error('The remote machine returned invalid base64.');
  return Buffer.from(text, 'base64');
}

function isStatus(line: string): line is AnswerStatus {
  return line === 'OK' || Object.hasOwn(ERROR_CODES, line);
}

function payloadOf(stdout: Buffer, path: string): Buffer {
  const { status, payload } = splitStatus(stdout);
  if (status !== 'OK') throw fsError(ERROR_CODES[status], path);
  return payload;
}

/** A last piece without its NUL was cut off. */
function records(payload: Buffer): string[] {
  return payload.toString('utf8').split('\0').slice(0, -1);
}

/** Records of a type and a name. One of another shape is skipped, here and below. */
function typedNames(payload: Buffer): { readonly type: string; readonly name: string }[] {
  return records(payload).flatMap((record) => {
    const tab = record.indexOf('\t');
    return tab > 0 && tab < record.length - 1 ? { type: record.slice(0, tab), name: record.slice(tab + 1) } : [];
  });
}

interface StatRecord extends Pick<ListedEntry, 'type' | 'size' | 'mtimeMs'> {
  readonly name: string;
}

function statRecords(payload: Buffer): StatRecord[] {
  const parsed: StatRecord[] = [];
  for (const record of records(payload)) {
    const [, type = '', size, time = '', name = ''] = /^([^\t]+)\t(\d+)\t([^\t]+)\t(.+)$/s.exec(record) ?? [];
    const mtimeMs = parseFindTime(time);
    if (mtimeMs !== undefined) parsed.push({ type, size: Number(size), mtimeMs, name });
  }
  return parsed;
}

function byWorkTree(a: FoundRepo, b: FoundRepo): number {
  return compareUnits(a.workTree, b.workTree);
}
