import { oneLine, shorten } from '../../../shared/base/text.js';
import type { BoardBackgroundTask } from '../../../shared/taskboard/board.js';
import { asRecord, asText, type JsonRecord } from '../../agents/parseHelpers.js';
import { TITLE_MAX } from './sessionHistory.js';

const BACKGROUND_MAX = 20;
const TOOL_DESCRIPTIONS_MAX = 200;
const TASK_ID = /^[\w-]{1,64}$/;

/** A text that merely cites a notification further down is none. */
export function isNotification(text: string): boolean {
  return text.trimStart().startsWith('<task-notification>');
}

/**
 * The commands, subagents and workflows that a Claude Code session left running. One that died with the app stays
 * listed.
 */
export class BackgroundTasks {
  readonly #open = new Map<string, BoardBackgroundTask>();
  /** By tool call: that it started a task is told only by its result. */
  readonly #descriptions = new Map<string, string>();

  call(toolId: string, name: string, input: JsonRecord): void {
    setBounded(this.#descriptions, toolId, descriptionOf(input['description']), TOOL_DESCRIPTIONS_MAX);
    if (name === 'TaskStop' || name === 'KillShell') {
      this.#open.delete(asText(input['task_id']) || asText(input['shell_id']));
    }
  }

  result(toolId: string, toolUseResult: unknown, at: number): void {
    const result = asRecord(toolUseResult);
    if (!result) return;
    const commandId = asText(result['backgroundTaskId']);
    const isWorkflow = result['taskType'] === 'local_workflow';
    const agentId = isWorkflow ? result['taskId'] : result['isAsync'] === true && result['agentId'];
    const id = commandId || asText(agentId);
    if (!TASK_ID.test(id)) return;
    const ownDescription = descriptionOf(result[isWorkflow ? 'summary' : 'description']);
    const description = ownDescription || (this.#descriptions.get(toolId) ?? '');
    setBounded(
      this.#open,
      id,
      { id, kind: commandId ? 'command' : 'agent', description, startedAt: at },
      BACKGROUND_MAX,
    );
  }

  /** Ends the tasks that a notification names, and answers them. */
  notification(text: string): BoardBackgroundTask[] {
    if (!isNotification(text)) return [];
    const ended = [...text.matchAll(/<task-id>([^<]{1,64})<\/task-id>/g)].flatMap(
      ([, id = '']) => this.#open.get(id) ?? [],
    );
    for (const { id } of ended) this.#open.delete(id);
    return ended;
  }

  /** Oldest first. */
  list(): BoardBackgroundTask[] {
    return [...this.#open.values()];
  }
}

function descriptionOf(value: unknown): string {
  return shorten(oneLine(asText(value)), TITLE_MAX);
}

function setBounded<Value>(map: Map<string, Value>, key: string, value: Value, max: number): void {
  map.set(key, value);
  const [oldest = key] = map.keys();
  if (map.size > max) map.delete(oldest);
}
