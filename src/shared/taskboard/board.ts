// The board of the coding agents' sessions as it crosses to the window. Times are epoch milliseconds, 0 for unknown.

/** A session without a change in these many days is not on the board. */
export const LOOKBACK_DAYS = 30;

export type BoardProvider = 'claude' | 'codex';

/** What to read; null for an agent that is switched off. */
export interface BoardSources {
  readonly claudeProjectsDir: string | null;
  readonly codexHome: string | null;
}

export interface BoardSnapshot {
  /** The main process's clock when the list was read. An answer from memory repeats it. */
  readonly nowMs: number;
  /** The latest change first. */
  readonly tasks: readonly BoardTask[];
  readonly sources: readonly BoardSourceState[];
  readonly lookbackDays: number;
  /** Session files handled and listed while the first read runs; null in a complete list. */
  readonly loading: { readonly done: number; readonly total: number } | null;
  /** The ids of sessions whose file cannot be read just now. */
  readonly unreadable: readonly string[];
  /** Something could not be read that may hold sessions which neither `tasks` nor `unreadable` names. */
  readonly hasGaps: boolean;
}

export interface BoardSourceState {
  readonly provider: BoardProvider;
  readonly state: 'ok' | 'disabled' | 'unavailable';
}

export type ToolLabel =
  | 'ask'
  | 'approval'
  | 'command'
  | 'edit'
  | 'read'
  | 'app'
  | 'mcp'
  | 'delegate'
  | 'wait'
  | 'research'
  | 'image'
  | 'tool';

export type ActivityLabel =
  | ToolLabel
  | 'request'
  | 'started'
  | 'toolDone'
  | 'finishing'
  | 'finished'
  | 'interrupted'
  | 'cutOff'
  | 'waiting'
  | 'unanswered';

/** What the records of a session say about its latest turn. */
export interface BoardTurn {
  /** `attention`: the agent waits for the user. `unknown`: no end, and no sign of life. */
  readonly status: 'running' | 'idle' | 'attention' | 'unknown';
  /** The agent's last visible words in this turn. */
  readonly lastMessage: string;
  /** The current step, or without a label the agent's words. */
  readonly now: { readonly label: ActivityLabel | null; readonly text: string };
  /** Also moves when the session is merely opened in its app. */
  readonly updatedAt: number;
  /** Of the newest entry of the timeline. */
  readonly lastActivityAt: number;
  readonly lastUserAt: number;
  readonly startedAt: number;
  /** Names the last result; the same however often the file is read. */
  readonly completionId: string | null;
  readonly completedAt: number;
  /** `cutOff`: the agent's app was closed during the turn, or before it began. */
  readonly outcome: 'completed' | 'interrupted' | 'cutOff' | null;
  /** The finished turn waits for a background task of its own. */
  readonly waiting: { readonly step: string; readonly since: number } | null;
  /** The open question, or the one that a finished turn closed with. */
  readonly question: string;
  /** The latest calls of the turn, oldest first. */
  readonly toolCalls: readonly BoardToolCall[];
  readonly background: readonly BoardBackgroundTask[];
}

/** The parts of a session that are too long for a list that is polled. */
export interface BoardLongParts {
  readonly completionMessage: string;
  readonly completionTruncated: boolean;
  /** Oldest first. */
  readonly activity: readonly BoardActivityEntry[];
}

export interface BoardTask extends BoardTurn {
  /** `claude:` and the session id, a Codex thread id, or `demo:` and a number. */
  readonly id: string;
  readonly provider: BoardProvider;
  readonly title: string;
  readonly project: string;
  readonly cwd: string;
  readonly model: string;
  /** The start of the last result. */
  readonly completionPreview: string;
  /** The agent's desktop app can show it. */
  readonly canOpen: boolean;
  /** The file cannot be read just now: all of this is from the last complete list. */
  readonly lastKnown: boolean;
}

export interface BoardTaskDetail extends BoardTask, BoardLongParts {}

export type ToolVerb = 'run' | 'edit' | 'write' | 'search' | 'read';

/** A tool call in a few words. */
export interface ToolLine {
  readonly verb: ToolVerb;
  readonly target: string;
  /** In lines. */
  readonly diff?: { readonly added: number; readonly removed: number };
}

export interface BoardToolCall extends ToolLine {
  readonly id: string;
  readonly at: number;
  /** It has its result, or its turn ended. */
  readonly done: boolean;
}

export interface BoardActivityEntry {
  readonly id: string;
  readonly kind: 'started' | 'progress' | 'tool' | 'result' | 'interrupted';
  /** Null for the agent's words. */
  readonly label: ActivityLabel | null;
  readonly text: string;
  readonly at: number;
}

export interface BoardBackgroundTask {
  readonly id: string;
  readonly kind: 'command' | 'agent';
  readonly description: string;
  readonly startedAt: number;
}

/** A session as the list carries it. */
export function summaryOf({ completionMessage, completionTruncated, activity, ...task }: BoardTaskDetail): BoardTask {
  return task;
}
