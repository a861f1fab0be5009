import { startOfLocalDay } from '../attribution/localDays.js';
import { clipLine } from '../base/text.js';
import { DAY_MS } from '../base/time.js';
import { dayKeyOf } from '../i18n/formatters.js';
import { collator } from '../i18n/texts.js';
import type { BoardTask } from './board.js';

// Whose turn each session is, and where it stands on the board.

const ANSWER_LINE_MAX = 240;
const WEEK_DAYS = 7;

/** What the user did with the sessions, by session id. */
export interface BoardMarks {
  /** The ending that was ticked off. It counts only while it is the session's `readKey`. */
  readonly read: ReadonlyMap<string, string>;
  /** When the session was parked. */
  readonly dismissed: ReadonlyMap<string, number>;
  /** Endings before this moment never wait for the user. */
  readonly unreadSince: number;
}

export type BoardState = 'needs' | 'running' | 'ready';
export type Ending = 'result' | 'interrupted' | 'cutOff' | 'quiet';
export type Turn = 'you' | 'agent' | 'rest';
export type RowKind = 'asks' | 'working' | Ending;
export type RestingGroup = 'today' | 'week' | 'older' | 'dismissed';
export type BoardGroup = 'you' | 'agent' | RestingGroup;
export type BoardCounts = Readonly<Record<Turn | 'asks', number>>;

export interface BoardDays {
  /** The sessions of the days without a column. */
  readonly older: readonly BoardTask[];
  /** Oldest first. */
  readonly days: readonly { readonly key: string; readonly tasks: readonly BoardTask[] }[];
}

export function boardState({ status }: BoardTask): BoardState {
  if (status === 'attention') return 'needs';
  return status === 'running' ? 'running' : 'ready';
}

export function endingOf({ outcome, status }: BoardTask): Ending {
  if (outcome === 'cutOff') return 'cutOff';
  if (status === 'unknown') return 'quiet';
  return outcome === 'interrupted' ? 'interrupted' : 'result';
}

/** The last moment at which anything happened. */
export function lastActivity({ lastActivityAt, updatedAt, lastUserAt }: BoardTask): number {
  return Math.max(lastActivityAt, updatedAt, lastUserAt);
}

/** The moment that places a session on a day. Merely opening it in its app does not move it. */
export function sessionAt(task: BoardTask): number {
  return Math.max(task.lastActivityAt, task.lastUserAt) || lastActivity(task);
}

/** The day of a session. One that a wrong clock has put ahead stands under today. */
export function sessionDay(task: BoardTask, nowMs: number): string {
  return dayKeyOf(Math.min(sessionAt(task), nowMs));
}

export function turnStart(task: BoardTask): number {
  return task.waiting?.since || task.startedAt || task.lastUserAt || lastActivity(task);
}

export function endedAt(task: BoardTask): number {
  if (endingOf(task) === 'result' && task.completedAt > 0) return task.completedAt;
  if (task.now.label === 'unanswered' && task.lastUserAt > 0) return task.lastUserAt;
  return task.lastActivityAt || lastActivity(task);
}

/** Names the question or ending that a tick refers to. The next one has another key, and is the user's again. */
export function readKey(task: BoardTask): string {
  if (boardState(task) === 'needs') return `q:${task.lastActivityAt || task.lastUserAt || task.startedAt}`;
  // An interrupted turn still holds the id of the result before it.
  return task.outcome === 'completed' && task.completionId ? `c:${task.completionId}` : `t:${endedAt(task)}`;
}

export function isRead(task: BoardTask, marks: BoardMarks): boolean {
  return boardState(task) !== 'running' && marks.read.get(task.id) === readKey(task);
}

/** A session that runs or asks ignores the mark, and is parked again afterwards. */
export function isDismissed(task: BoardTask, marks: BoardMarks): boolean {
  return boardState(task) === 'ready' && marks.dismissed.has(task.id);
}

/** An ending that the user has not looked at. */
export function needsLook(task: BoardTask, marks: BoardMarks): boolean {
  if (boardState(task) !== 'ready' || isDismissed(task, marks) || isRead(task, marks)) return false;
  if (endingOf(task) === 'result' && (task.outcome !== 'completed' || task.completionId === null)) return false;
  return endedAt(task) >= marks.unreadSince;
}

export function isAsking(task: BoardTask, marks: BoardMarks): boolean {
  if (boardState(task) === 'needs') return !isRead(task, marks);
  return task.question !== '' && task.outcome === 'completed' && needsLook(task, marks);
}

export function turnOf(task: BoardTask, marks: BoardMarks): Turn {
  if (boardState(task) === 'running') return 'agent';
  return isAsking(task, marks) || needsLook(task, marks) ? 'you' : 'rest';
}

export function rowKind(task: BoardTask, marks: BoardMarks): RowKind {
  if (boardState(task) === 'needs' || isAsking(task, marks)) return 'asks';
  return boardState(task) === 'running' ? 'working' : endingOf(task);
}

export function canMarkSeen(task: BoardTask, marks: BoardMarks): boolean {
  return turnOf(task, marks) === 'you';
}

/** Taking the tick off would make the session the user's again. */
export function canMarkUnseen(task: BoardTask, marks: BoardMarks): boolean {
  return isRead(task, marks) && canMarkSeen(task, { ...marks, read: new Map() });
}

export function recencyGroup(task: BoardTask, nowMs: number): 'today' | 'week' | 'older' {
  const at = sessionAt(task);
  if (at <= 0) return 'older';
  // Rounded, as a day may have 23 or 25 hours.
  const age = Math.round((startOfLocalDay(nowMs) - startOfLocalDay(at)) / DAY_MS);
  if (age <= 0) return 'today';
  return age < WEEK_DAYS ? 'week' : 'older';
}

export function groupOf(task: BoardTask, marks: BoardMarks, nowMs: number): BoardGroup {
  const turn = turnOf(task, marks);
  if (turn !== 'rest') return turn;
  return isDismissed(task, marks) ? 'dismissed' : recencyGroup(task, nowMs);
}

/** Questions, unseen endings, running sessions, the rest; the newest first in each. */
export function sortTasks(tasks: readonly BoardTask[], marks: BoardMarks): BoardTask[] {
  const rank = (task: BoardTask) => (isAsking(task, marks) ? 0 : { you: 1, agent: 2, rest: 3 }[turnOf(task, marks)]);
  return tasks.toSorted(
    (a, b) => rank(a) - rank(b) || sessionAt(b) - sessionAt(a) || collator().compare(a.title, b.title),
  );
}

export function groupTasks(
  tasks: readonly BoardTask[],
  marks: BoardMarks,
  nowMs: number,
): Record<BoardGroup, BoardTask[]> {
  const groups: Record<BoardGroup, BoardTask[]> = { you: [], agent: [], today: [], week: [], older: [], dismissed: [] };
  for (const task of sortTasks(tasks, marks)) groups[groupOf(task, marks, nowMs)].push(task);
  return groups;
}

/** Dismissed sessions are not counted. */
export function countTasks(tasks: readonly BoardTask[], marks: BoardMarks): BoardCounts {
  const counts = { you: 0, agent: 0, rest: 0, asks: 0 };
  for (const task of tasks) {
    if (!isDismissed(task, marks)) counts[turnOf(task, marks)] += 1;
    if (isAsking(task, marks)) counts.asks += 1;
  }
  return counts;
}

/** The newest days get a column each; where they do not all fit, one column gathers the others. */
export function boardDays(tasks: readonly BoardTask[], nowMs: number, columns: number, keepAtLeast = 1): BoardDays {
  const days = [...Map.groupBy(tasks, (task) => sessionDay(task, nowMs))]
    .map(([key, ofDay]) => ({ key, tasks: ofDay }))
    .sort((a, b) => (a.key < b.key ? 1 : -1));
  const kept = days.length > columns ? Math.max(keepAtLeast, columns - 1) : days.length;
  return { older: days.slice(kept).flatMap((day) => day.tasks), days: days.slice(0, kept).reverse() };
}

/** How many cards stand side by side in each day: every free slot goes to the day with the longest column. */
export function cardColumns(counts: readonly number[], slots: number): number[] {
  const days = counts.map((cards) => ({ cards, columns: 1 }));
  const load = ({ cards, columns }: (typeof days)[number]) => cards / columns;
  for (let free = slots - days.length; free > 0; free--) {
    const [fullest] = days.toSorted((a, b) => load(b) - load(a));
    if (!fullest || load(fullest) <= 1) break;
    fullest.columns += 1;
  }
  return days.map(({ columns }) => columns);
}

/** The start of the answer in one line. For a turn that did not complete, an earlier result is no answer. */
export function lastAnswer({ completionPreview, lastMessage }: BoardTask, ofTurnOnly = false): string {
  return clipLine(ofTurnOnly ? lastMessage : completionPreview || lastMessage, ANSWER_LINE_MAX);
}

/** `HH:MM:SS`; the hours do not wrap. */
export function formatElapsed(startedAt: number, nowMs: number): string {
  const seconds = Math.max(0, Math.floor((nowMs - startedAt) / 1000));
  return [seconds / 3600, (seconds / 60) % 60, seconds % 60]
    .map((part) => String(Math.floor(part)).padStart(2, '0'))
    .join(':');
}

export function toggleDismissed(marks: BoardMarks, id: string, nowMs: number): BoardMarks {
  const dismissed = new Map(marks.dismissed);
  if (!dismissed.delete(id)) dismissed.set(id, nowMs);
  return { ...marks, dismissed };
}

export function setRead(marks: BoardMarks, tasks: readonly BoardTask[], value: boolean): BoardMarks {
  const read = new Map(marks.read);
  for (const task of tasks) {
    if (value) read.set(task.id, readKey(task));
    else read.delete(task.id);
  }
  return { ...marks, read };
}

/** Takes back the ticks that `setRead` gave these sessions, except where one was ticked anew since. */
export function undoRead(marks: BoardMarks, tasks: readonly BoardTask[], before: BoardMarks): BoardMarks {
  const read = new Map(marks.read);
  for (const { id } of tasks.filter((task) => read.get(task.id) === readKey(task))) {
    const former = before.read.get(id);
    if (former === undefined) read.delete(id);
    else read.set(id, former);
  }
  return { ...marks, read };
}

/** Without the marks of sessions that are neither listed nor just missing. */
export function pruneMarks(marks: BoardMarks, tasks: readonly BoardTask[], missing: readonly string[]): BoardMarks {
  const ids = new Set([...tasks.map(({ id }) => id), ...missing]);
  const kept = <Mark>(all: ReadonlyMap<string, Mark>) => new Map([...all].filter(([id]) => ids.has(id)));
  return { ...marks, read: kept(marks.read), dismissed: kept(marks.dismissed) };
}
