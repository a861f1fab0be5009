import { errorText } from '../../shared/base/text.js';
import {
  type BoardProvider,
  type BoardSnapshot,
  type BoardSourceState,
  type BoardSources,
  type BoardTask,
  LOOKBACK_DAYS,
} from '../../shared/taskboard/board.js';
import { errorCode } from '../fs/fsPort.js';
import { formatFields } from '../log/logFields.js';
import { redactPaths } from '../log/redactPaths.js';
import type { AgentProcess } from './history/sessionHistory.js';

/** The message behind such a code adds nothing but the path. */
const SYSTEM_ERROR = /^E[A-Z]+$/;

export interface BoardEntry {
  readonly file: string;
  /** The file is named after its session; else its records only cite it. */
  readonly isNamed: boolean;
  /** Opens the session in its desktop app. */
  readonly url: string | null;
  /** The session that has taken this one over. */
  readonly successorId: string | null;
  readonly task: BoardTask;
  readonly living: AgentProcess | undefined;
}

/** What one read of both agents has found so far. */
export class BoardScan {
  readonly key: string;
  readonly failed = new Set<BoardProvider>();
  readonly unreadable = new Set<string>();
  /** Why something could not be read, as lines of the log. */
  readonly causes = new Set<string>();
  hasGaps = false;
  done = 0;
  total = 0;
  /** The settings have changed: nobody waits for the rest. */
  isAbandoned = false;
  readonly #known = new Map<string, BoardEntry>();

  constructor(readonly sources: BoardSources) {
    this.key = sourcesKey(sources);
  }

  /** Files are read newest first, so of two copies of a session the first stays. */
  add(entry: BoardEntry): void {
    const rival = this.#known.get(entry.task.id);
    if (!rival || (entry.isNamed && !rival.isNamed)) this.#known.set(entry.task.id, entry);
  }

  /** A file that cannot be read just now neither hides its session nor moves it to another group. */
  keepLast(entry: BoardEntry): void {
    this.add({ ...entry, task: { ...entry.task, lastKnown: true } });
    this.unreadable.add(entry.task.id);
  }

  noteCause(agent: BoardProvider, unreadable: 'all' | 'some', failure: unknown): void {
    const code = errorCode(failure) ?? '';
    const cause = SYSTEM_ERROR.test(code) ? code : redactPaths(errorText(failure));
    this.causes.add(formatFields({ agent, unreadable, cause }));
  }

  entry(id: string): BoardEntry | undefined {
    return this.entries().find(({ task }) => task.id === id);
  }

  entries(): BoardEntry[] {
    const replaced = this.#replacedIds();
    return [...this.#known.values()].filter(({ task }) => !this.failed.has(task.provider) && !replaced.has(task.id));
  }

  /**
   * A session and the one that has taken it over are one to the user. The new file holds no more than a title until
   * its first prompt, and only then repeats what was said before.
   */
  #replacedIds(): ReadonlySet<string> {
    const ids = new Set<string>();
    for (const { task, successorId } of this.#known.values()) {
      if (successorId === null) continue;
      const successor = this.#known.get(successorId)?.task;
      const isBlank = successor?.status === 'unknown' && successor.startedAt === 0;
      ids.add(isBlank ? successorId : task.id);
    }
    return ids;
  }

  snapshot(nowMs: number, isComplete: boolean): BoardSnapshot {
    const source = (provider: BoardProvider, folder: string | null): BoardSourceState => {
      if (folder === null) return { provider, state: 'disabled' };
      return { provider, state: this.failed.has(provider) ? 'unavailable' : 'ok' };
    };
    return {
      nowMs,
      tasks: this.entries()
        .map(({ task }) => task)
        .sort((a, b) => b.updatedAt - a.updatedAt),
      sources: [source('claude', this.sources.claudeProjectsDir), source('codex', this.sources.codexHome)],
      lookbackDays: LOOKBACK_DAYS,
      loading: isComplete ? null : { done: this.done, total: this.total },
      unreadable: [...this.unreadable],
      hasGaps: this.hasGaps,
    };
  }
}

export function sourcesKey({ claudeProjectsDir, codexHome }: BoardSources): string {
  return JSON.stringify({ claudeProjectsDir, codexHome });
}
