import { shorten } from '../../../shared/base/text.js';
import { SYNTHETIC_MODEL } from '../../../shared/pricing/modelPrices.js';
import type { BoardTurn } from '../../../shared/taskboard/board.js';
import { asArray, asRecord, asText, type JsonRecord } from '../../agents/parseHelpers.js';
import { untypedKind } from '../../claude/untypedKind.js';
import { BackgroundTasks, isNotification } from './backgroundTasks.js';
import {
  activeStep,
  blocksOfType,
  claudeToolLabel,
  isPlanTool,
  isStopRecord,
  type PlanStep,
  updatedPlan,
  visibleText,
} from './claudeRecords.js';
import {
  type AgentProcess,
  completionIdOf,
  type HistoryParser,
  isFresh,
  isWithin,
  isWorking,
  MESSAGE_MAX,
  NO_COMPLETION,
  OPEN_TOOL_MS,
  RESULT_MAX,
  RecordClock,
  type SessionHistory,
  TITLE_MAX,
} from './sessionHistory.js';
import { describeToolCall, extractClosingQuestion, extractQuestion } from './toolLines.js';
import { TurnLog } from './turnLog.js';

/** Written on reopening a session, as the result of the call that ran when the app quit. */
const CUT_OFF_RESULT = '[Tool call interrupted';
/** Claude Code's own answer on reopening a session that was cut off. */
const SYNTHETIC_NO_RESPONSE = 'No response requested.';
const TOOL_NAME = /^[A-Za-z_][\w.-]*$/;

/** The facts that begin anew with every turn. */
class Turn {
  end: BoardTurn['outcome'] = null;
  /** All that the agent has shown the user in it. */
  text = '';
  isTextCut = false;
  lastMessage = '';
  question = '';
  readonly askingCalls = new Set<string>();
  /** What its latest next-step box asks, and what that had asked when the turn completed. */
  closingAsk = '';
  endQuestion = '';
  /** It has called its next-step box, so no background job holds it open. */
  closedWithBox = false;
  plan: readonly PlanStep[] = [];
  /** The latest start among its jobs whose end is reported, and not yet picked up by the agent. */
  queuedWaitSince = 0;
  /** A command or notification that opens the next turn if the agent responds to it, and its request if it made one. */
  pendingTurnAt = 0;
  pendingAskAt = 0;
  continuedIn = '';

  constructor(
    readonly startedAt: number,
    /** No record of the agent has followed the user's message. */
    public unanswered: boolean,
  ) {}
}

/** Follows the turns of one Claude Code transcript. */
export class ClaudeHistoryParser implements HistoryParser {
  readonly #clock = new RecordClock();
  readonly #log = new TurnLog();
  readonly #background = new BackgroundTasks();
  #turn = new Turn(0, false);
  #completion = NO_COMPLETION;
  #sessionId = '';
  #cwd = '';
  #model = '';
  #title = '';
  #agentTitle = '';
  #firstUserMessage = '';

  record(record: JsonRecord, fallbackMs: number): void {
    const at = this.#clock.take(record, fallbackMs);
    // A subagent's line shows that the session lives. Its last answer must not end the parent's turn.
    if (record['isSidechain'] === true) return;
    const id = asText(record['uuid']) || `event-${this.#clock.ordinal}`;
    const message = asRecord(record['message']) ?? {};
    this.#sessionId ||= asText(record['sessionId']);
    this.#cwd ||= asText(record['cwd']);
    if (message['model'] !== SYNTHETIC_MODEL) this.#model ||= asText(message['model']);

    switch (record['type']) {
      case 'user':
        this.#queueNotification(asText(message['content']));
        this.#takeToolResults(record, message['content'], at, id);
        if (record['isMeta'] !== true) this.#takeUserMessage(record, message['content'], at, id);
        break;
      case 'assistant':
        this.#takeAnswer(record, message, at, id);
        break;
      case 'system':
        if (record['subtype'] === 'local_command') this.#turn.pendingAskAt = 0;
        else if (isStopRecord(record)) this.#interrupt(at, id);
        break;
      case 'queue-operation':
        this.#queueNotification(asText(record['content']));
        break;
      case 'continued-in':
        this.#turn.continuedIn = asText(record['continuedInSessionId']);
        break;
      case 'attachment':
        this.#takeAttachment(asRecord(record['attachment']) ?? {});
        break;
      case 'ai-title':
        this.#agentTitle = shorten(asText(record['aiTitle']).trim(), TITLE_MAX) || this.#agentTitle;
        break;
      case 'custom-title':
        this.#title = shorten(asText(record['customTitle']).trim(), TITLE_MAX) || this.#title;
        break;
    }
  }

  result(nowMs: number, fileMtimeMs: number, living?: AgentProcess): SessionHistory {
    const history = this.#recorded(nowMs, fileMtimeMs, living !== undefined);
    // Like an open call: a session that went to the background records nothing before its first answer.
    if (living?.isBusy && history.status === 'unknown' && isWithin(nowMs, history.updatedAt, OPEN_TOOL_MS)) {
      return { ...history, status: 'running' };
    }
    if (!living?.asks || history.status === 'attention') return history;
    // In a terminal a question is recorded only with its answer, and the words before it must not pass for it.
    return {
      ...history,
      status: 'attention',
      now: { label: 'ask', text: '' },
      waiting: null,
      question: '',
      lastMessage: '',
      lastActivityAt: Math.max(history.lastActivityAt, living.sinceMs),
    };
  }

  #recorded(nowMs: number, fileMtimeMs: number, isAlive: boolean): SessionHistory {
    const turn = this.#turn;
    const latestMs = this.#clock.latestMs(nowMs) ?? fileMtimeMs;
    const fresh = isFresh(nowMs, latestMs);
    // The app quit before the agent began: no record says so, only the silence.
    const unanswered = !fresh && !isAlive && ((turn.end === null && turn.unanswered) || turn.pendingAskAt > 0);
    const waiting = unanswered ? null : this.#waiting(nowMs, fresh);
    const outcome = unanswered ? 'cutOff' : turn.end;
    let status = outcome === null ? this.#openStatus(nowMs, latestMs) : 'idle';
    let now = unanswered ? ({ label: 'unanswered', text: '' } as const) : this.#log.now;
    if (waiting) {
      status = 'running';
      now = { label: 'waiting', text: waiting.step };
    }
    const endQuestion = outcome === 'completed' ? turn.endQuestion : '';
    return {
      ...this.#completion,
      status,
      now,
      outcome,
      waiting,
      question: status === 'attention' ? turn.question : endQuestion,
      lastMessage: turn.lastMessage,
      updatedAt: latestMs,
      lastActivityAt: this.#log.lastAt,
      lastUserAt: (unanswered && turn.pendingAskAt) || turn.startedAt,
      startedAt: turn.startedAt,
      toolCalls: this.#log.toolCalls,
      background: this.#background.list(),
      activity: this.#log.activity,
      continuedIn: turn.continuedIn,
      sessionId: this.#sessionId,
      cwd: this.#cwd,
      model: this.#model,
      title: this.#title || this.#agentTitle || this.#firstUserMessage,
    };
  }

  /** Of a turn without an end. A question has no time limit. */
  #openStatus(nowMs: number, latestMs: number): BoardTurn['status'] {
    const open = [...this.#log.openTools.values()];
    if (open.includes('ask') || open.includes('approval')) return 'attention';
    const hasBegun = this.#turn.startedAt > 0 || this.#turn.lastMessage !== '' || open.length > 0;
    return hasBegun && isWorking(nowMs, latestMs, open.length) ? 'running' : 'unknown';
  }

  /** A completed turn is held open by a job that it started, as long as its task list has an open step. */
  #waiting(nowMs: number, fresh: boolean): BoardTurn['waiting'] {
    const turn = this.#turn;
    const step = activeStep(turn.plan);
    if (turn.end !== 'completed' || turn.closedWithBox || step === '') return null;
    const starts = this.#background.list().map(({ startedAt }) => startedAt);
    const since = Math.max(fresh ? turn.queuedWaitSince : 0, ...starts.filter((at) => at >= turn.startedAt));
    return since > 0 && isWithin(nowMs, since, OPEN_TOOL_MS) ? { step, since } : null;
  }

  #queueNotification(text: string): void {
    const turn = this.#turn;
    for (const { startedAt } of this.#background.notification(text)) {
      if (startedAt >= turn.startedAt) turn.queuedWaitSince = Math.max(turn.queuedWaitSince, startedAt);
    }
  }

  #takeAttachment({ type, prompt }: JsonRecord): void {
    this.#background.notification(asText(prompt));
    // The running turn has taken the notification up.
    if (type === 'queued_command' && isNotification(asText(prompt))) this.#turn.queuedWaitSince = 0;
  }

  #takeToolResults(record: JsonRecord, content: unknown, at: number, id: string): void {
    const turn = this.#turn;
    let hasClosed = false;
    for (const block of blocksOfType(content, 'tool_result')) {
      const toolId = asText(block['tool_use_id']);
      if (toolId === '') continue;
      this.#background.result(toolId, record['toolUseResult'], at);
      if (turn.end === null && visibleText(block['content']).startsWith(CUT_OFF_RESULT)) this.#cutOff(at, `${id}-cut`);
      if (turn.askingCalls.delete(toolId)) turn.question = '';
      hasClosed = this.#log.closeCall(toolId) || hasClosed;
    }
    if (hasClosed && turn.end !== 'cutOff') this.#log.toolDone(at, `${id}-done`);
  }

  #takeUserMessage(record: JsonRecord, content: unknown, at: number, id: string): void {
    const turn = this.#turn;
    const text = visibleText(content);
    const untyped = untypedKind(record, text);
    if (untyped === 'interrupt') {
      this.#interrupt(at, `${id}-stop`);
      return;
    }
    const notifies = isNotification(asText(content));
    // Only the user takes up a turn that was cut off.
    if (text === '' || (notifies && turn.end === 'cutOff')) return;
    this.#firstUserMessage ||= shorten(text, TITLE_MAX);
    if (untyped === 'digest') return;

    const kind = notifies ? 'none' : untyped;
    if (kind === undefined) {
      this.#startTurn(at, true);
      return;
    }
    turn.pendingTurnAt = at;
    if (kind !== 'none') turn.pendingAskAt = kind === 'asks' ? at : 0;
  }

  #takeAnswer(record: JsonRecord, message: JsonRecord, at: number, id: string): void {
    const text = visibleText(asArray(message['content']));
    const { end, startedAt, pendingAskAt, pendingTurnAt } = this.#turn;
    const isRefusal = record['isApiErrorMessage'] === true;
    if (isRefusal || message['model'] !== SYNTHETIC_MODEL) {
      if (pendingTurnAt > 0) this.#startTurn(pendingAskAt || pendingTurnAt, false);
    } else if (text === SYNTHETIC_NO_RESPONSE || end === 'cutOff') {
      if (end === null && (startedAt > 0 || this.#log.toolCalls.length > 0)) this.#cutOff(at, id);
      return;
    }

    this.#turn.unanswered = false;
    this.#turn.continuedIn = '';
    if (this.#turn.end === 'cutOff') this.#turn.end = null;
    if (text !== '') this.#takeWords(text, at, id);
    for (const block of blocksOfType(message['content'], 'tool_use')) this.#takeToolCall(block, at, id);
    const isAborted = record['isAbortedMidStream'] === true || message['stop_reason'] === 'aborted';
    if (isAborted || isRefusal) this.#interrupt(at, id);
    else if (message['stop_reason'] === 'end_turn') this.#complete(record, at);
  }

  #takeWords(text: string, at: number, id: string): void {
    const turn = this.#turn;
    if (!turn.isTextCut) {
      const joined = turn.text === '' ? text : `${turn.text}\n${text}`;
      turn.text = shorten(joined, RESULT_MAX);
      turn.isTextCut = joined.length > RESULT_MAX;
    }
    turn.lastMessage = shorten(text, MESSAGE_MAX);
    this.#log.now = { label: null, text: turn.lastMessage };
    this.#log.add('progress', null, text, at, id);
  }

  #takeToolCall(block: JsonRecord, at: number, recordId: string): void {
    const name = asText(block['name']);
    if (!TOOL_NAME.test(name)) return;
    const turn = this.#turn;
    const id = asText(block['id']) || `${recordId}-tool-${this.#clock.ordinal}`;
    const input = asRecord(block['input']) ?? {};
    this.#background.call(id, name, input);
    const question = extractQuestion(block);
    if (question !== '') {
      turn.question = question;
      turn.askingCalls.add(id);
    }
    const closingAsk = extractClosingQuestion(block);
    if (closingAsk !== null) {
      turn.closingAsk = closingAsk;
      turn.closedWithBox = true;
    }
    if (isPlanTool(name)) turn.plan = updatedPlan(turn.plan, input);
    turn.end = null;
    this.#log.openCall(id, claudeToolLabel(name), describeToolCall(block), at);
  }

  #startTurn(at: number, unanswered: boolean): void {
    this.#turn = new Turn(at, unanswered);
    this.#log.startTurn('request');
  }

  #complete(record: JsonRecord, at: number): void {
    const turn = this.#turn;
    const completionId = completionIdOf(asText(record['uuid']) || String(at), record, turn.text);
    this.#completion = {
      completionId,
      completedAt: at,
      completionMessage: turn.text,
      completionTruncated: turn.isTextCut,
    };
    // The blocks of one answer are written as a record each, and every one of them may carry the end.
    if (turn.end !== 'completed') turn.endQuestion = turn.closingAsk;
    turn.end = 'completed';
    turn.question = '';
    turn.closingAsk = '';
    this.#log.closeAllCalls();
    this.#log.step('finished');
    this.#log.addResult(turn.text, at, completionId);
  }

  #interrupt(at: number, id: string): void {
    // A command that was stopped is an interrupted turn, not a message that nobody answered.
    if (this.#turn.pendingAskAt > 0) this.#startTurn(this.#turn.pendingAskAt, false);
    this.#turn.pendingTurnAt = 0;
    this.#turn.end = 'interrupted';
    this.#log.openTools.clear();
    this.#log.step('interrupted');
    this.#log.add('interrupted', 'interrupted', '', at, id);
  }

  #cutOff(at: number, id: string): void {
    this.#turn.end = 'cutOff';
    this.#turn.question = '';
    this.#log.closeAllCalls();
    this.#log.step('cutOff');
    this.#log.add('interrupted', 'cutOff', '', at, id);
  }
}
