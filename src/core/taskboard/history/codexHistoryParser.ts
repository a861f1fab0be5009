import { shorten } from '../../../shared/base/text.js';
import type { BoardTurn, ToolLabel } from '../../../shared/taskboard/board.js';
import { asArray, asRecord, asText, type JsonRecord } from '../../agents/parseHelpers.js';
import { CodexApproval } from './codexApproval.js';
import {
  completionIdOf,
  type HistoryParser,
  isWorking,
  MESSAGE_MAX,
  NO_COMPLETION,
  RESULT_MAX,
  RecordClock,
  type SessionHistory,
} from './sessionHistory.js';
import { argumentsOf, describeToolCall, extractQuestion } from './toolLines.js';
import { TurnLog } from './turnLog.js';

/** A command that the user has allowed for good gets its output at once, and must not flicker onto the board. */
const APPROVAL_GRACE_MS = 3000;

const FINAL_PHASES = ['final', 'final_answer'];
const VISIBLE_PHASES = ['', 'commentary', ...FINAL_PHASES];

/** What the client puts ahead of a conversation in the user's name. */
const INJECTED_CONTEXT =
  /<(?:environment_context|recommended_plugins|skills_instructions|app-context|permissions instructions)>|^[ \t]*(?:#\s*)?AGENTS\.md\b/im;
const ATTACHED_FILES = /^#\s*Files mentioned by the user\s*:/im;
const OWN_REQUEST = /^##\s*My request\s*:\s*\S/im;
const RUNNING_CELL = /Script running with cell ID (\S+)/;

/** Over `namespace.name`; the first match wins. */
const TOOL_LABELS: readonly (readonly [RegExp, ToolLabel])[] = [
  [/request_user_input/i, 'ask'],
  [/spawn_agent|followup_task/i, 'delegate'],
  [/\.wait$|wait_agent|wait_threads|sleep/i, 'wait'],
  [/apply_patch/i, 'edit'],
  [/web|search/i, 'research'],
  [/imagegen/i, 'image'],
  [/exec|write_stdin/i, 'command'],
  [/read|list|get/i, 'read'],
];

/** Follows the turns of one Codex rollout, which marks their begins and ends itself. */
export class CodexHistoryParser implements HistoryParser {
  readonly #clock = new RecordClock();
  readonly #log = new TurnLog();
  /** Of every turn that was started or ended; null while it has no end. */
  readonly #ends = new Map<string, BoardTurn['outcome']>();
  /** Of the turns without an end: their result, should the end bring none. */
  readonly #finalMessages = new Map<string, string>();
  /** By call without an output: the turn in which it asked. */
  readonly #pendingInputs = new Map<string, string | null>();
  readonly #pendingApprovals = new Map<string, CodexApproval>();
  /** What runs in each cell whose script has handed control back. */
  readonly #cellTargets = new Map<string, string>();
  #turnId: string | null = null;
  #completion = NO_COMPLETION;
  #approvalsToUser = true;
  /** Older rollouts have no such events, only the items. */
  #sawEventUserMessage = false;
  #lastMessage = '';
  /** The same uncut, while its turn has no end. */
  #wholeLastMessage = '';
  #question = '';
  #lastUserAt = 0;
  #startedAt = 0;

  record(record: JsonRecord, fallbackMs: number): void {
    const at = this.#clock.take(record, fallbackMs);
    const payload = asRecord(record['payload']);
    if (payload && record['type'] === 'event_msg') this.#takeEvent(record, payload, at);
    if (payload && record['type'] === 'response_item') this.#takeItem(payload, at);
  }

  result(nowMs: number, fileMtimeMs: number): SessionHistory {
    const turnId = this.#turnId;
    const latestMs = this.#clock.latestMs(nowMs) ?? fileMtimeMs;
    const outcome = (turnId !== null && this.#ends.get(turnId)) || null;
    const asks = [...this.#pendingInputs.values()].includes(turnId);
    const approval = [...this.#pendingApprovals.values()].findLast(
      (pending) => pending.turnId === turnId && nowMs - pending.at >= APPROVAL_GRACE_MS,
    );
    let shown: Pick<BoardTurn, 'status'> & Partial<BoardTurn>;
    if (outcome) shown = { status: 'idle' };
    else if (asks) shown = { status: 'attention', question: this.#question };
    else if (approval)
      shown = { status: 'attention', question: approval.openReason, now: { label: 'approval', text: '' } };
    else
      shown = {
        status: turnId !== null && isWorking(nowMs, latestMs, this.#log.openTools.size) ? 'running' : 'unknown',
      };
    return {
      ...this.#completion,
      now: this.#log.now,
      question: '',
      ...shown,
      outcome,
      waiting: null,
      lastMessage: this.#lastMessage,
      updatedAt: latestMs,
      lastActivityAt: this.#log.lastAt,
      lastUserAt: this.#lastUserAt,
      startedAt: this.#startedAt,
      toolCalls: this.#log.toolCalls,
      background: [],
      activity: this.#log.activity,
      sessionId: '',
      cwd: '',
      model: '',
      title: '',
      continuedIn: '',
    };
  }

  get #eventId(): string {
    return `event-${this.#clock.ordinal}`;
  }

  #takeEvent(record: JsonRecord, event: JsonRecord, at: number): void {
    const { type, role, message, content, text } = event;
    if ((type === 'user_message' || role === 'user') && isTypedByUser(message ?? content ?? text)) {
      this.#lastUserAt = at;
      this.#sawEventUserMessage = true;
    }
    switch (type) {
      case 'thread_settings_applied':
        this.#approvalsToUser = goesToUser(asRecord(event['thread_settings']) ?? {});
        break;
      case 'task_started':
        this.#startTurn(asText(event['turn_id']) || `turn-${this.#clock.ordinal}`, at);
        break;
      case 'task_complete':
        if (asRecord(event['error'])) this.#interrupt(event, at);
        else this.#complete(record, event, at);
        break;
      case 'turn_aborted':
        this.#interrupt(event, at);
        break;
      case 'item_completed':
        this.#takeCommandRun(asRecord(event['item']) ?? {});
        break;
    }
  }

  #startTurn(turnId: string, at: number): void {
    this.#turnId = turnId;
    if (!this.#ends.has(turnId)) this.#ends.set(turnId, null);
    this.#pendingInputs.clear();
    this.#pendingApprovals.clear();
    this.#cellTargets.clear();
    this.#question = '';
    this.#lastMessage = '';
    this.#wholeLastMessage = '';
    this.#startedAt = at;
    this.#log.startTurn('started');
    this.#log.add('started', 'started', '', at, this.#eventId);
  }

  #endTurn(event: JsonRecord, end: 'completed' | 'interrupted') {
    const latest = this.#turnId ?? `turn-${this.#clock.ordinal}`;
    const named = asText(event['turn_id']) || latest;
    // A review starts under one id and ends under another, and nothing marks its findings as final.
    const turnId = !this.#ends.has(named) && this.#ends.get(latest) === null ? latest : named;
    const finalMessage = this.#finalMessages.get(turnId) ?? (turnId === named ? '' : this.#wholeLastMessage);
    this.#turnId ??= turnId;
    this.#ends.set(turnId, end);
    this.#finalMessages.delete(turnId);
    const isLatest = turnId === this.#turnId;
    if (isLatest) {
      this.#pendingApprovals.clear();
      this.#wholeLastMessage = '';
    }
    return { turnId, finalMessage, isLatest };
  }

  #complete(record: JsonRecord, event: JsonRecord, at: number): void {
    const { turnId, finalMessage, isLatest } = this.#endTurn(event, 'completed');
    const message = contentText(event['last_agent_message']) || finalMessage;
    const completionId = completionIdOf(turnId, record, message);
    this.#completion = {
      completionId,
      completedAt: at,
      completionMessage: shorten(message, RESULT_MAX),
      completionTruncated: message.length > RESULT_MAX,
    };
    if (isLatest) {
      this.#lastMessage = shorten(message.trim(), MESSAGE_MAX) || this.#lastMessage;
      this.#question = '';
      this.#log.closeAllCalls();
      this.#log.step('finished');
    }
    this.#log.addResult(message, at, completionId);
  }

  /** The user stopped the turn, or the provider refused it and says why. */
  #interrupt(event: JsonRecord, at: number): void {
    const error = asText(asRecord(event['error'])?.['message']).trim();
    if (this.#endTurn(event, 'interrupted').isLatest) {
      this.#lastMessage = shorten(error, MESSAGE_MAX) || this.#lastMessage;
      this.#log.step('interrupted');
    }
    this.#log.add('progress', null, error, at, `${this.#eventId}-error`);
    this.#log.add('interrupted', 'interrupted', '', at, this.#eventId);
  }

  #takeCommandRun({ type, command }: JsonRecord): void {
    if (type !== 'CommandExecution') return;
    const ran = asText(asArray(command).at(-1)).trim() || asText(command).trim();
    for (const approval of this.#pendingApprovals.values()) {
      if (approval.markRun(ran)) return;
    }
  }

  #takeItem(item: JsonRecord, at: number): void {
    switch (item['type']) {
      case 'function_call':
      case 'custom_tool_call':
        this.#takeCall(item, at);
        break;
      case 'function_call_output':
      case 'custom_tool_call_output':
        this.#takeOutput(asText(item['call_id']), item['output'], at);
        break;
      case 'message':
        if (item['role'] === 'assistant') this.#takeWords(item, at);
        if (item['role'] === 'user' && !this.#sawEventUserMessage && isTypedByUser(item['content']))
          this.#lastUserAt = at;
        break;
    }
  }

  #takeCall(call: JsonRecord, at: number): void {
    const id = asText(call['call_id']) || asText(call['id']) || `tool-${this.#clock.ordinal}`;
    if (asText(call['name']).includes('request_user_input')) {
      this.#pendingInputs.set(id, this.#turnId);
      this.#question = extractQuestion(call) || this.#question;
    }
    const approval = this.#approvalsToUser && CodexApproval.of(call, this.#turnId, at);
    if (approval) this.#pendingApprovals.set(id, approval);
    const line = describeToolCall(call);
    this.#log.openCall(id, codexToolLabel(call), { ...line, target: this.#cellTarget(call) ?? line.target }, at);
  }

  /** A call that waits for a cell is shown as what runs in it. */
  #cellTarget(call: JsonRecord): string | undefined {
    const cell = this.#cellTargets.size > 0 ? argumentsOf(call)['cell_id'] : undefined;
    return typeof cell === 'string' || typeof cell === 'number' ? this.#cellTargets.get(String(cell)) : undefined;
  }

  #takeOutput(id: string, output: unknown, at: number): void {
    this.#pendingApprovals.delete(id);
    if (this.#pendingInputs.delete(id)) this.#question = '';
    const cell = RUNNING_CELL.exec(contentText(output))?.[1];
    const call = this.#log.toolCalls.find((listed) => listed.id === id);
    if (cell !== undefined && call) this.#cellTargets.set(cell, call.target);
    if (this.#log.closeCall(id)) this.#log.toolDone(at, `${id}-done`);
  }

  #takeWords(message: JsonRecord, at: number): void {
    const [phase, channel] = [asText(message['phase']), asText(message['channel'])];
    if (!VISIBLE_PHASES.includes(phase) || !VISIBLE_PHASES.includes(channel)) return;
    const text = contentText(message['content']).trim();
    const isFinal = FINAL_PHASES.includes(phase || channel);
    this.#lastMessage = shorten(text, MESSAGE_MAX) || this.#lastMessage;
    this.#wholeLastMessage = text || this.#wholeLastMessage;
    if (isFinal && this.#turnId !== null) this.#finalMessages.set(this.#turnId, text);
    this.#log.now = isFinal ? { label: 'finishing', text: '' } : { label: null, text: this.#lastMessage };
    this.#log.add(isFinal ? 'result' : 'progress', null, text, at, asText(message['id']) || this.#eventId);
  }
}

function codexToolLabel({ namespace, name }: JsonRecord): ToolLabel {
  const fullName = `${asText(namespace)}.${asText(name)}`;
  return TOOL_LABELS.find(([pattern]) => pattern.test(fullName))?.[1] ?? 'tool';
}

/** Else Codex itself or another reviewer decides about commands outside the sandbox. */
function goesToUser(settings: JsonRecord): boolean {
  return settings['approval_policy'] !== 'never' && ['', 'user'].includes(asText(settings['approvals_reviewer']));
}

function isTypedByUser(content: unknown): boolean {
  const text = contentText(content).trim().slice(0, MESSAGE_MAX);
  if (text === '' || INJECTED_CONTEXT.test(text)) return false;
  return !ATTACHED_FILES.test(text) || OWN_REQUEST.test(text);
}

function contentText(content: unknown): string {
  if (typeof content === 'string') return content;
  return asArray(content)
    .map((part) => asText(part) || asText(asRecord(part)?.['text']) || asText(asRecord(part)?.['value']))
    .filter((text) => text !== '')
    .join(' ');
}
