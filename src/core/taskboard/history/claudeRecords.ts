import { shorten } from '../../../shared/base/text.js';
import { isPlainObject } from '../../../shared/model/validation.js';
import type { ToolLabel } from '../../../shared/taskboard/board.js';
import { asArray, asRecord, asText, type JsonRecord } from '../../agents/parseHelpers.js';
import { TITLE_MAX } from './sessionHistory.js';

// What the single records of a Claude Code transcript mean.

const HIDDEN_BLOCKS: ReadonlySet<unknown> = new Set(['thinking', 'tool_use', 'tool_result']);

/** The first match wins. */
const TOOL_LABELS: readonly (readonly [RegExp, ToolLabel])[] = [
  [/request_user_input|question/i, 'ask'],
  [/^exitplanmode$/i, 'approval'],
  [/bash|shell|command|terminal/i, 'command'],
  [/write|edit|patch|replace|notebook/i, 'edit'],
  [/read|grep|glob|search|find/i, 'read'],
  [/browser|computer|playwright/i, 'app'],
  [/mcp/i, 'mcp'],
];

export interface PlanStep {
  readonly content: string;
  readonly status: string;
}

export function claudeToolLabel(name: string): ToolLabel {
  return TOOL_LABELS.find(([pattern]) => pattern.test(name))?.[1] ?? 'tool';
}

/** What the user sees of a content, trimmed: no thinking, no tool calls and no results of them. */
export function visibleText(content: unknown): string {
  if (typeof content === 'string') return content.trim();
  return asArray(content)
    .map((part) => {
      const block = asRecord(part);
      if (!block) return asText(part);
      return HIDDEN_BLOCKS.has(block['type']) ? '' : asText(block['text']);
    })
    .filter((text) => text !== '')
    .join('\n')
    .trim();
}

export function blocksOfType(content: unknown, type: string): JsonRecord[] {
  return asArray(content)
    .filter(isPlainObject)
    .filter((block) => block['type'] === type);
}

export function isStopRecord({ subtype, stopReason }: JsonRecord): boolean {
  return subtype !== 'stop_hook_summary' && /abort|interrupt|cancel/i.test(asText(stopReason) || asText(subtype));
}

export function isPlanTool(name: string): boolean {
  return name === 'update_plan' || name.endsWith('__update_plan');
}

/** The desktop app's task list after a call of its plan tool. Steps are counted from 1. */
export function updatedPlan(plan: readonly PlanStep[], { items, done, advance, start }: JsonRecord): PlanStep[] {
  if (asArray(items).length > 0) {
    return asArray(items)
      .filter(isPlainObject)
      .map(({ content, status }) => ({ content: shorten(asText(content).trim(), TITLE_MAX), status: asText(status) }));
  }
  const steps = [...plan];
  const mark = (number: unknown, status: string) => {
    if (typeof number !== 'number') return;
    const step = steps[number - 1];
    if (step) steps[number - 1] = { ...step, status };
  };
  const first = (status: string) => steps.findIndex((step) => step.status === status) + 1;
  for (const number of asArray(done)) mark(number, 'completed');
  if (advance === true) {
    mark(first('in_progress'), 'completed');
    mark(first('pending'), 'in_progress');
  }
  mark(start, 'in_progress');
  return steps;
}

/** Empty when every step is done. */
export function activeStep(plan: readonly PlanStep[]): string {
  const first = (status: string) => plan.find((step) => step.status === status);
  return (first('in_progress') ?? first('pending'))?.content ?? '';
}
