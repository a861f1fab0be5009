import { setImmediate as nextTurn } from 'node:timers/promises';
import { remembered } from '../../shared/attribution/remembered.js';
import { LOCAL_SOURCE, type StoredSignal } from '../../shared/model/signals.js';
import { type FsPort, readTextStart } from '../fs/fsPort.js';
import type { SignalStore } from '../store/contract.js';
import { type DiscoveredRepo, MAX_GIT_FILE_BYTES, readGitDirPointer } from './discoverRepos.js';
import { parseReflogLine } from './reflogLine.js';
import { ROWS_PER_TURN, workTreeOf } from './storedCommits.js';

/** What tells apart the rows of one type and time: the hash of a commit, the target of a checkout or an event. */
const IDENTIFYING_FIELDS = ['Id', 'to', 'kind', 'ref'] as const;

/** Holds the first line of a reflog up to its message. */
const LINE_START_BYTES = 4096;

/**
 * The rows without those that are stored already under a work tree that no longer exists. A folder that is renamed or
 * moved takes its reflogs along, and would tell its whole history a second time. Another clone may have its old place.
 *
 * `reflogs`: reads them also where git keeps them in no file.
 */
export async function withoutMovedRows(
  rows: readonly StoredSignal[],
  store: Pick<SignalStore, 'queryRange'>,
  fs: FsPort,
  reflogs: Pick<FsPort, 'stat' | 'read'>,
): Promise<StoredSignal[]> {
  const beginAt = remembered((workTree: string) => beginOf(workTree, fs, reflogs));
  const hasMoved = async (row: StoredSignal) => {
    for (const same of storedAlike(row, store)) {
      const workTree = workTreeOf(same);
      // The id of an event names its reflog, which for a linked worktree lies in the clone and moves with that.
      const isMoved = workTree === workTreeOf(row) ? same.id !== row.id : (await beginAt(workTree)) > row.beginMs;
      if (isMoved) return true;
    }
    return false;
  };
  const kept: StoredSignal[] = [];
  for (const [index, row] of rows.entries()) {
    if (index > 0 && index % ROWS_PER_TURN === 0) await nextTurn();
    if (!(await hasMoved(row))) kept.push(row);
  }
  return kept;
}

function storedAlike(row: StoredSignal, store: Pick<SignalStore, 'queryRange'>): StoredSignal[] {
  return store
    .queryRange({ fromMs: row.beginMs, toMs: row.beginMs + 1, types: [row.type], source: LOCAL_SOURCE })
    .filter(({ data }) => IDENTIFYING_FIELDS.every((field) => data[field] === row.data[field]));
}

/** Since when the work tree that is there now can have told rows: never where there is none. */
async function beginOf(workTree: string, fs: FsPort, reflogs: Pick<FsPort, 'stat' | 'read'>): Promise<number> {
  const dotGit = fs.path.join(workTree, '.git');
  const gitDir = (await readGitDirPointer(workTree, dotGit, fs)) ?? dotGit;
  if (await isMissing(gitDir, fs)) return Number.POSITIVE_INFINITY;
  const start = await readTextStart(reflogs, fs.path.join(gitDir, 'logs', 'HEAD'), LINE_START_BYTES);
  const first = parseReflogLine(start.split('\n', 1)[0] ?? '');
  return first ? first.unixSeconds * 1000 : Number.NEGATIVE_INFINITY;
}

/** Whether the work tree is elsewhere by now. Of a linked one that was deleted, the clone names the old folder. */
export async function wasMoved({ workTree, gitDir }: DiscoveredRepo, fs: FsPort): Promise<boolean> {
  if (!(await isGone(workTree, fs))) return false;
  const dotGit = (await readTextStart(fs, fs.path.join(gitDir, 'gitdir'), MAX_GIT_FILE_BYTES)).trim();
  return dotGit === '' || !(await isGone(fs.path.dirname(fs.path.resolve(gitDir, dotGit)), fs));
}

/** Whether the folder is a work tree no more. */
export function isGone(workTree: string, fs: FsPort): Promise<boolean> {
  return isMissing(fs.path.join(workTree, '.git'), fs);
}

async function isMissing(path: string, fs: FsPort): Promise<boolean> {
  try {
    return (await fs.stat(path)) === null;
  } catch {
    // A row too many is better than one that is missing.
    return false;
  }
}
