import type { GitCheckoutData, GitEventData, StoredSignal } from '../../shared/model/signals.js';
import { gitCheckoutId, gitEventId } from '../model/signalIds.js';
import { headBranch, headReflogEvent, type ReflogEntry, type ReflogEvent, rebaseStep } from './reflogLine.js';

/** A commit that a reflog names and git has not been asked about yet. */
export interface PendingCommit {
  readonly sha: string;
  /** What HEAD was on. */
  readonly branch?: string;
  /** When the line of the reflog was written. */
  readonly writtenMs: number;
}

export interface HeadReflogOptions {
  readonly workTree: string;
  readonly reflogPath: string;
  /** What HEAD was on at the end of the last look; empty when that is not known. */
  readonly knownBranch: string;
  /** The lines are the whole reflog, so some of them are older than the last look. */
  readonly fromStart: boolean;
  readonly isWanted: (writtenMs: number) => boolean;
}

export interface HeadReflogRows {
  readonly rows: StoredSignal[];
  readonly commits: readonly PendingCommit[];
  /** What HEAD is on after the last line; empty when no line ever told. */
  readonly branch: string;
}

/** What the lines of a HEAD reflog stand for. Lines that are not wanted still tell the branch of those after them. */
export function headReflogRows(
  entries: readonly ReflogEntry[],
  { workTree, reflogPath, knownBranch, fromStart, isWanted }: HeadReflogOptions,
): HeadReflogRows {
  const named = namedBranches(entries);
  // Git drops old lines, maybe the only one that named the branch. A reflog that begins at no commit is a new one.
  const isNew = /^0+$/.test(entries[0]?.oldSha ?? '');
  const tellsBranch = isNew || named.some((each) => each !== undefined);
  let branch = fromStart && tellsBranch ? '' : knownBranch;
  const rows: StoredSignal[] = [];
  const commits = new Map<string, PendingCommit>();
  for (const [index, entry] of entries.entries()) {
    const writtenMs = entry.unixSeconds * 1000;
    branch = named[index] ?? branch;
    if (!isWanted(writtenMs)) continue;
    if (entry.kind === 'checkout') {
      rows.push(checkoutRow(entry, workTree));
      continue;
    }
    if (entry.kind === 'commits') {
      commits.set(entry.newSha, { sha: entry.newSha, ...(branch !== '' && { branch }), writtenMs });
    }
    const event = headReflogEvent(entry);
    if (event) rows.push(eventRow(event, entry, reflogPath, workTree));
  }
  return { rows, commits: [...commits.values()], branch };
}

/** What each line tells of the branch from there on. A rebase names it only at its end, but works on it from its start. */
function namedBranches(entries: readonly ReflogEntry[]): readonly (string | undefined)[] {
  let rebased: string | undefined;
  const named = entries.toReversed().map((entry) => {
    const step = rebaseStep(entry.message);
    const branch = step === 'start' ? rebased : headBranch(entry);
    if (step === 'start') rebased = undefined;
    else if (branch !== undefined) rebased = step && branch;
    return branch;
  });
  return named.reverse();
}

export function eventRow(
  event: ReflogEvent,
  { unixSeconds }: ReflogEntry,
  reflogPath: string,
  workTree: string,
): StoredSignal {
  const data: GitEventData = { ...event, ArtifactUri: workTree };
  const id = gitEventId(reflogPath, unixSeconds, event.kind, event.ref);
  return { id, type: 'git.event', beginMs: unixSeconds * 1000, endMs: null, data };
}

function checkoutRow({ from = '', to = '', unixSeconds }: ReflogEntry, workTree: string): StoredSignal {
  const data: GitCheckoutData = { from, to, ArtifactUri: workTree };
  const id = gitCheckoutId(workTree, unixSeconds, to);
  return { id, type: 'git.checkout', beginMs: unixSeconds * 1000, endMs: null, data };
}
