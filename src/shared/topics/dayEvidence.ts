import { type Absent, type AttrSession, type AttrSignal, isRedacted, textField } from '../attribution/attrSignal.js';
import { meetingSpansForDay } from '../attribution/meetings.js';
import { userActiveWindows } from '../attribution/userActiveWindows.js';
import { MINUTE_MS } from '../base/time.js';
import type { ContextFolding } from './contextFolding.js';
import type { MinuteGrid } from './minuteRow.js';
import { addTo } from './tally.js';
import { cleanWindowTitle, windowAppName } from './topicWords.js';

/** How long before a commit it speaks for the work. */
export const COMMIT_REACH_MINUTES = 10;

export interface DayEvidenceInput {
  readonly signals: readonly (AttrSignal | Absent)[];
  readonly sessions: readonly AttrSession[];
  readonly folding: ContextFolding;
  /** Ends a call that is still running. */
  readonly nowMs?: number;
}

/** What the minutes refer to. */
export interface DayEvidence {
  /** The windows by their key. */
  readonly windows: ReadonlyMap<string, { readonly app: string; readonly title: string }>;
  /** The commits that count, by the id in the minutes. */
  readonly commits: ReadonlyMap<string, DayCommit>;
  /** The sessions with a title, by topic id. */
  readonly sessions: ReadonlyMap<string, AttrSession>;
  /** The labels of the meetings by topic id. */
  readonly meetings: ReadonlyMap<string, string>;
}

export interface DayCommit {
  /** Folded key of the context of its work tree. */
  readonly context: string;
  readonly subject: string;
  readonly atMs: number;
}

/** Marks in every minute of the grid what the signals and sessions say about it. */
export function markEvidence(grid: MinuteGrid, input: DayEvidenceInput): DayEvidence {
  const windows = new Map<string, { app: string; title: string }>();
  const commits = new Map<string, DayCommit>();
  for (const signal of input.signals) {
    if (!signal) continue;
    const endMs = signal.endMs ?? signal.beginMs + MINUTE_MS;
    if (endMs <= grid.beginMs || signal.beginMs >= grid.endMs) continue;
    switch (signal.type) {
      case 'user.active':
        for (const row of grid.touched(signal.beginMs, endMs)) row.present = true;
        break;
      case 'window.active':
        if (!isRedacted(signal)) markWindow(grid, signal, endMs, windows);
        break;
      case 'file.changed':
        markFile(grid, signal, input.folding);
        break;
      case 'git.commit':
        findCommit(signal, input.folding, commits);
        break;
    }
  }
  const sessions = markSessions(grid, input.sessions);
  return {
    windows,
    commits: markCommits(grid, commits, [...sessions.values()], input.folding),
    sessions,
    meetings: markMeetings(grid, input),
  };
}

function markWindow(
  grid: MinuteGrid,
  signal: AttrSignal,
  endMs: number,
  windows: Map<string, { app: string; title: string }>,
): void {
  const processName = textField(signal, 'ProcessName');
  const app = windowAppName(processName);
  const title = cleanWindowTitle(textField(signal, 'WindowTitle'), processName);
  const key = `${app}\0${title}`;
  if (!windows.has(key)) windows.set(key, { app, title });
  for (const { beginMs, foreground } of grid.touched(signal.beginMs, endMs)) {
    const overlapMs = Math.min(endMs, beginMs + MINUTE_MS) - Math.max(signal.beginMs, beginMs);
    addTo(foreground, key, overlapMs);
  }
}

function markFile(grid: MinuteGrid, signal: AttrSignal, folding: ContextFolding): void {
  const row = grid.at(signal.beginMs);
  const context = folding.keyForPath(textField(signal, 'FilePath'));
  if (row && context !== '') addTo(row.files, context);
}

/** One commit seen through two work trees of a repository is one. */
function findCommit(signal: AttrSignal, folding: ContextFolding, commits: Map<string, DayCommit>): void {
  const context = folding.keyForPath(textField(signal, 'ArtifactUri'));
  const id = `${context}\0${textField(signal, 'Id') || signal.beginMs}`;
  if (context === '' || commits.has(id)) return;
  commits.set(id, { context, subject: textField(signal, 'ChangeSetComment'), atMs: signal.beginMs });
}

function markSessions(grid: MinuteGrid, sessions: readonly AttrSession[]): Map<string, AttrSession> {
  const kept = new Map<string, AttrSession>();
  for (const session of sessions) {
    const id = `s:${session.id}`;
    if (!session.title || !session.id || kept.has(id)) continue;
    kept.set(id, session);
    for (const { beginMs, endMs } of userActiveWindows(session)) {
      for (const row of grid.touched(beginMs, endMs)) row.prompts.add(id);
    }
    for (const { beginMs, endMs } of session.blocks) {
      for (const row of grid.touched(beginMs, endMs)) row.agents.add(id);
    }
  }
  return kept;
}

/** A commit speaks for the minutes before it, unless an agent made it on its own: that says nothing about the user. */
function markCommits(
  grid: MinuteGrid,
  found: ReadonlyMap<string, DayCommit>,
  sessions: readonly AttrSession[],
  folding: ContextFolding,
): Map<string, DayCommit> {
  const counting = new Map<string, DayCommit>();
  for (const [id, commit] of found) {
    const { context, atMs } = commit;
    const reachFromMs = atMs - COMMIT_REACH_MINUTES * MINUTE_MS;
    const own = sessions.filter(({ project }) => folding.keyForPath(project) === context);
    const inTurn = own.some(({ prompts, turnEnds }) =>
      prompts.some((prompt, turn) => prompt <= atMs && atMs <= (turnEnds[turn] ?? prompt)),
    );
    const prompted = own.some(({ prompts }) => prompts.some((prompt) => prompt >= reachFromMs && prompt <= atMs));
    if (inTurn && !prompted) continue;
    counting.set(id, commit);
    for (const { commits } of grid.touched(reachFromMs, atMs + 1)) {
      commits.set(context, (commits.get(context) ?? new Set()).add(id));
    }
  }
  return counting;
}

function markMeetings(grid: MinuteGrid, { signals, nowMs }: DayEvidenceInput): Map<string, string> {
  const idByLabel = new Map<string, string>();
  const range = { fromMs: grid.beginMs, toMs: grid.endMs, ...(nowMs !== undefined && { nowMs }) };
  for (const { beginMs, endMs, fullLabel, label } of meetingSpansForDay({ signals, ...range })) {
    const name = fullLabel || label || 'Besprechung';
    const id = idByLabel.get(name) ?? `m:${idByLabel.size + 1}`;
    idByLabel.set(name, id);
    for (const row of grid.touched(beginMs, endMs)) {
      row.present = true;
      row.meeting = id;
    }
  }
  return new Map([...idByLabel].map(([name, id]) => [id, name]));
}
