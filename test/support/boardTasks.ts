import type { BoardSnapshot, BoardTask } from '../../src/shared/taskboard/board.js';
import { demoBoardSnapshot } from '../../src/shared/taskboard/demoBoard.js';

/** A session of Claude Code that answered at that moment. */
export function answeredTask(id: string, at: number, different: Partial<BoardTask> = {}): BoardTask {
  return {
    id,
    provider: 'claude',
    title: `Session ${id}`,
    project: 'billing',
    cwd: '/home/mara/work/billing',
    model: 'claude-opus-5',
    status: 'idle',
    lastMessage: 'The invoices are rounded.',
    now: { label: 'finished', text: '' },
    updatedAt: at,
    lastActivityAt: at,
    lastUserAt: at - 60_000,
    startedAt: at - 60_000,
    completionId: `${id}:result`,
    completedAt: at,
    completionPreview: 'The invoices are rounded.',
    outcome: 'completed',
    waiting: null,
    question: '',
    toolCalls: [],
    background: [],
    canOpen: true,
    lastKnown: false,
    ...different,
  };
}

export function boardOf(
  nowMs: number,
  tasks: readonly BoardTask[],
  different: Partial<BoardSnapshot> = {},
): BoardSnapshot {
  return { ...demoBoardSnapshot(nowMs), tasks, ...different };
}
