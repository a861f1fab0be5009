import { shorten } from '../../../shared/base/text.js';
import type {
  ActivityLabel,
  BoardActivityEntry,
  BoardToolCall,
  BoardTurn,
  ToolLabel,
  ToolLine,
} from '../../../shared/taskboard/board.js';

const TOOL_FEED_MAX = 8;
const ACTIVITY_MAX = 30;
const ACTIVITY_TEXT_MAX = 6000;

/** What both agents' parsers keep alike: the current step, the tool calls of the turn and the session's timeline. */
export class TurnLog {
  now: BoardTurn['now'] = { label: null, text: '' };
  /** The calls without a result, in the order in which they were made. */
  readonly openTools = new Map<string, ToolLabel>();
  // Both lists are replaced, never changed: an answer may keep them.
  #toolCalls: readonly BoardToolCall[] = [];
  #activity: readonly BoardActivityEntry[] = [];

  get toolCalls(): readonly BoardToolCall[] {
    return this.#toolCalls;
  }

  get activity(): readonly BoardActivityEntry[] {
    return this.#activity;
  }

  get lastAt(): number {
    return this.#activity.at(-1)?.at ?? 0;
  }

  step(label: ActivityLabel): void {
    this.now = { label, text: '' };
  }

  startTurn(label: ActivityLabel): void {
    this.openTools.clear();
    this.#toolCalls = [];
    this.step(label);
  }

  openCall(id: string, label: ToolLabel, line: ToolLine, at: number): void {
    this.openTools.set(id, label);
    this.#toolCalls = [...this.#toolCalls, { ...line, id, at, done: false }].slice(-TOOL_FEED_MAX);
    this.step(label);
    this.add('tool', label, '', at, id);
  }

  /** True when the call was open. */
  closeCall(id: string): boolean {
    this.#toolCalls = this.#toolCalls.map((call) => (call.id === id ? { ...call, done: true } : call));
    return this.openTools.delete(id);
  }

  /** After calls were closed: the step is the latest call that is still open. */
  toolDone(at: number, entryId: string): void {
    this.step([...this.openTools.values()].at(-1) ?? 'toolDone');
    this.add('tool', 'toolDone', '', at, entryId);
  }

  closeAllCalls(): void {
    this.openTools.clear();
    this.#toolCalls = this.#toolCalls.map((call) => ({ ...call, done: true }));
  }

  addResult(text: string, at: number, id: string): void {
    this.add('result', text === '' ? 'finished' : null, text, at, id);
  }

  /** Adds to the timeline, unless the entry says nothing or repeats the one before it. */
  add(kind: BoardActivityEntry['kind'], label: ActivityLabel | null, wholeText: string, at: number, id: string): void {
    if (label === null && wholeText === '') return;
    const text = shorten(wholeText, ACTIVITY_TEXT_MAX);
    const last = this.#activity.at(-1);
    if (last?.kind === kind && last.label === label && last.text === text) return;
    this.#activity = [...this.#activity, { id, kind, label, text, at }].slice(-ACTIVITY_MAX);
  }
}
