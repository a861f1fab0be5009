import { shorten } from '../../shared/base/text.js';
import type { GitEventKind } from '../../shared/model/signals.js';

export const REFLOG_EVENT_DETAIL_MAX = 200;

/** The last second that a date can hold. */
const LAST_SECOND = 8.64e12;

/** One move of a ref. */
export interface ReflogEntry {
  readonly oldSha: string;
  readonly newSha: string;
  readonly name: string;
  readonly email: string;
  readonly unixSeconds: number;
  readonly tz: string;
  readonly message: string;
  /** `commits`: the move wrote the commit it ended at. */
  readonly kind: 'checkout' | 'commits' | 'other';
  /** The sides of a checkout: branches, or hashes where HEAD was detached. */
  readonly from?: string;
  readonly to?: string;
}

/** What a move means to the user beyond its commit. */
export interface ReflogEvent {
  readonly kind: GitEventKind;
  /** The branch, remote or target; may be empty. */
  readonly ref: string;
  readonly detail: string;
}

const LINE =
  /^(?<oldSha>[0-9a-f]{7,64}) (?<newSha>[0-9a-f]{7,64}) (?<name>.*?) <(?<email>[^<>]*)> (?<seconds>\d{1,15}) (?<tz>[+-]\d{4})(?:[ \t]+(?<message>.*))?$/s;

/** Null for a line that git would not write. */
export function parseReflogLine(line: string): ReflogEntry | null {
  const { oldSha, newSha, name, email, seconds, tz, message = '' } = LINE.exec(line.replace(/\r$/, ''))?.groups ?? {};
  if (!oldSha || !newSha || name === undefined || email === undefined || !tz) return null;
  const unixSeconds = Number(seconds);
  if (unixSeconds > LAST_SECOND) return null;
  const text = message.trim();
  const entry = { oldSha, newSha, name: name.trim(), email, unixSeconds, tz, message: text };
  const [, from, to] = /^checkout: moving from (.+) to (.+)$/s.exec(text) ?? [];
  if (from !== undefined && to !== undefined) return { ...entry, kind: 'checkout', from: from.trim(), to: to.trim() };
  const wroteCommit = newSha !== oldSha && /[^0]/.test(newSha) && isCommitMessage(text);
  return { ...entry, kind: wroteCommit ? 'commits' : 'other' };
}

const COMMIT_WORD = /^(?:commit|merge|pull|cherry-pick|revert|am)\b/;
const REBASE_STEP = /^rebase(?: -[a-z]+)? \(([a-z]+)\)/;
/** A pull that rebases writes the lines of a rebase under its own name. */
const PULL_STEP = /^pull\b(?:(?!: ).)* \(([a-z]+)\): /s;
const COMMIT_STEPS = ['pick', 'reword', 'edit', 'squash', 'fixup', 'continue'];
/** Moves on to commits that were made elsewhere. */
const FAST_FORWARD = /^(?:merge|pull)\b.*: fast[- ]forward/is;

/** Such as `start`, `pick` or `finish`; undefined for a line of anything but a rebase. */
export function rebaseStep(message: string): string | undefined {
  return (REBASE_STEP.exec(message) ?? PULL_STEP.exec(message))?.[1];
}

function isCommitMessage(message: string): boolean {
  const step = rebaseStep(message);
  if (step !== undefined) return COMMIT_STEPS.includes(step);
  return COMMIT_WORD.test(message) && !FAST_FORWARD.test(message);
}

/** The lines, besides checkouts, that name the branch which HEAD is on from then on. */
const BRANCH_LINES = [
  /^Branch: renamed refs\/heads\/\S+ to refs\/heads\/(\S+)$/,
  /^(?:rebase|pull)\b(?:(?!: ).)* (?:\((?:finish|abort)\)|finished): returning to refs\/heads\/(\S+)$/s,
  /^rebase: checkout (\S+)$/,
];

/** After a switch to a branch without commits, which leaves no line, and after an older git gave up a rebase. */
const OTHER_BRANCH = /^(?:commit \(initial\): |rebase: updating HEAD$)/;

/** What HEAD is on from a line on: undefined where it stays, empty where it may be on another branch that is not named. */
export function headBranch({ kind, to, message }: ReflogEntry): string | undefined {
  if (kind === 'checkout') return to;
  if (OTHER_BRANCH.test(message)) return '';
  return BRANCH_LINES.map((pattern) => pattern.exec(message)?.[1]).find((branch) => branch !== undefined);
}

/** The event of a line in the reflog of HEAD. A rebase is one event, at its end. */
export function headReflogEvent({ message }: Pick<ReflogEntry, 'message'>): ReflogEvent | null {
  const merge = /^merge (.+?): (.*)$/s.exec(message);
  if (merge) return event('merge', merge[1], merge[2]);
  const resolvedMerge = /^commit \(merge\): (.*)$/s.exec(message);
  if (resolvedMerge) return event('merge', '', resolvedMerge[1]);
  const pullStep = PULL_STEP.exec(message)?.[1];
  if (pullStep !== undefined && pullStep !== 'finish') return null;
  const pull = /^pull(?: ([^:]*))?: (.*)$/s.exec(message);
  if (pull) return event('pull', pullRef(pull[1] ?? ''), pull[2]);
  const rebase = /^rebase(?: -[a-z]+)? \(finish\): (?:returning to )?(\S+)(?: onto (\S+))?/.exec(message);
  if (rebase) return event('rebase', rebase[1], rebase[2] && `onto ${rebase[2].slice(0, 10)}`);
  const target = /^reset: moving to (.+)$/s.exec(message)?.[1]?.trim();
  // Every stash leaves a reset to HEAD behind.
  if (target !== undefined) return target === 'HEAD' ? null : event('reset', target);
  const cherryPick = /^cherry-pick(?: \([a-z]+\))?: (.*)$/s.exec(message);
  return cherryPick && event('cherry-pick', '', cherryPick[1]);
}

export function stashReflogEvent({ message }: Pick<ReflogEntry, 'message'>): ReflogEvent | null {
  const stash = /^(?:WIP on|On) (.+?): (.*)$/s.exec(message);
  return stash && event('stash', stash[1], stash[2]);
}

/** Fetches move remote branches too, but to other people's work. */
export function remoteReflogEvent({ message }: Pick<ReflogEntry, 'message'>, remoteBranch: string): ReflogEvent | null {
  return message.startsWith('update by push') ? event('push', remoteBranch) : null;
}

/** The remote and the branch, without options and without the step of a rebase. */
function pullRef(words: string): string {
  return words
    .split(/\s+/)
    .filter((word) => !word.startsWith('-') && word !== '(finish)')
    .join(' ');
}

function event(kind: GitEventKind, ref = '', detail = ''): ReflogEvent {
  return {
    kind,
    ref: ref.trim().replace(/^refs\/heads\//, ''),
    detail: shorten(detail.trim(), REFLOG_EVENT_DETAIL_MAX),
  };
}
