import { setImmediate as nextTurn } from 'node:timers/promises';
import { LOCAL_SOURCE, type StoredSignal } from '../../shared/model/signals.js';
import { type FsPort, readTextStart } from '../fs/fsPort.js';
import type { SignalStore } from '../store/contract.js';
import { type DiscoveredRepo, MAX_GIT_FILE_BYTES } from './discoverRepos.js';
import { ROWS_PER_TURN, workTreeOf } from './storedCommits.js';

/** What tells apart the rows of one type and time: the hash of a commit, the target of a checkout or an event. */
const IDENTIFYING_FIELDS = ['Id', 'to', 'kind', 'ref'] as const;

/**
 * The rows without those that are stored already under a work tree that no longer exists. A folder that is renamed or
 * moved takes its reflogs along, and would tell its whole history a second time.
 */
export async function withoutMovedRows(
  rows: readonly StoredSignal[],
  store: Pick<SignalStore, 'queryRange'>,
  fs: FsPort,
): Promise<StoredSignal[]> {
  const gone = new Map<string, boolean>();
  const isAnyGone = async (workTrees: readonly string[]) => {
    for (const workTree of workTrees) {
      if (!gone.has(workTree)) gone.set(workTree, await isGone(workTree, fs));
      if (gone.get(workTree)) return true;
    }
    return false;
  };
  const kept: StoredSignal[] = [];
  for (const [index, row] of rows.entries()) {
    if (index > 0 && index % ROWS_PER_TURN === 0) await nextTurn();
    if (!(await isAnyGone(otherWorkTreesWith(row, store)))) kept.push(row);
  }
  return kept;
}

function otherWorkTreesWith(row: StoredSignal, store: Pick<SignalStore, 'queryRange'>): string[] {
  return store
    .queryRange({ fromMs: row.beginMs, toMs: row.beginMs + 1, types: [row.type], source: LOCAL_SOURCE })
    .filter(({ data }) => IDENTIFYING_FIELDS.every((field) => data[field] === row.data[field]))
    .map(workTreeOf)
    .filter((workTree) => workTree !== workTreeOf(row));
}

/** Whether the work tree is elsewhere by now. Of a linked one that was deleted, the clone names the old folder. */
export async function wasMoved({ workTree, gitDir }: DiscoveredRepo, fs: FsPort): Promise<boolean> {
  if (!(await isGone(workTree, fs))) return false;
  const dotGit = (await readTextStart(fs, fs.path.join(gitDir, 'gitdir'), MAX_GIT_FILE_BYTES)).trim();
  return dotGit === '' || !(await isGone(fs.path.dirname(fs.path.resolve(gitDir, dotGit)), fs));
}

/** Whether the folder is a work tree no more. */
export async function isGone(workTree: string, fs: FsPort): Promise<boolean> {
  try {
    return (await fs.stat(fs.path.join(workTree, '.git'))) === null;
  } catch {
    // A row too many is better than one that is missing.
    return false;
  }
}
