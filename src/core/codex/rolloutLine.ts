import { parseTime } from '../../shared/base/time.js';
import { keptText, messageText, type ParsedLine, type ParsedUsage } from '../agents/parsedLine.js';
import { asCount, asRecord, asString, type JsonRecord, parseJsonRecord } from '../agents/parseHelpers.js';
import { type CodexFileState, type CodexTokenTotal, createCodexFileState } from './codexFileState.js';

const RELEVANT_TYPES: ReadonlySet<string> = new Set([
  'session_meta',
  'turn_context',
  'response_item',
  'event_msg',
  'token_usage_record',
]);
const ACTIVITY_EVENTS: ReadonlySet<unknown> = new Set(['item_completed', 'task_complete', 'turn_aborted']);

/** The roles of the context that is injected when a turn opens. */
const CONTEXT_ROLES: ReadonlySet<unknown> = new Set(['user', 'developer', 'system']);

/** The begin of a line as Codex writes it: its time and type can be read without parsing the megabytes after them. */
const LINE_HEAD = /^\{"timestamp":"([^"\\]{1,64})",(?:"ordinal":\d+,)?"type":"([a-z_]{1,40})"/;

/** What a line of a rollout says, or nothing for a line that is not used. Updates the file's state; never throws. */
export function parseRolloutLine(line: string, state: CodexFileState): ParsedLine | undefined {
  const head = LINE_HEAD.exec(line);
  if (head !== null) {
    const [, timestamp, type = ''] = head;
    if (!RELEVANT_TYPES.has(type)) return undefined;
    // Tool output is most of a rollout. Outside an opening it is activity whatever it says, unless the line was cut.
    if (type === 'response_item' && !state.turnOpening) {
      return line.endsWith('}') ? activityLine(state, parseTime(timestamp)) : undefined;
    }
  }
  const record = parseJsonRecord(line);
  const payload = asRecord(record?.['payload']) ?? {};
  const timestampMs = parseTime(record?.['timestamp']);
  switch (record?.['type']) {
    case 'session_meta':
      return readSessionMeta(payload, state);
    case 'turn_context':
      state.model = asString(payload['model']) ?? state.model;
      state.cwd ??= asString(payload['cwd']);
      return undefined;
    case 'response_item':
      if (state.turnOpening && payload['type'] === 'message' && CONTEXT_ROLES.has(payload['role'])) {
        return quietLine(state, timestampMs);
      }
      state.turnOpening = false;
      return activityLine(state, timestampMs);
    case 'token_usage_record': {
      state.usageRecords = true;
      const messageId = asString(payload['response_id']) ?? `record:${record['timestamp']}`;
      return usageLine(state, timestampMs, messageId, payload['usage']);
    }
    case 'event_msg':
      return readEvent(payload, state, timestampMs);
    default:
      return undefined;
  }
}

/** The first line of a file: whatever the state remembered belongs to a file that was replaced. */
function readSessionMeta(payload: JsonRecord, state: CodexFileState): ParsedLine {
  const provenance = asRecord(asRecord(payload['base_instructions'])?.['provenance']);
  Object.assign(state, createCodexFileState(), {
    sessionId: asString(payload['id']),
    cwd: asString(payload['cwd']),
    model: asString(provenance?.['model']),
    lastTotal: undefined,
  });
  // Without a time: it opens the file, not a block.
  return activityLine(state, undefined);
}

function readEvent(
  payload: JsonRecord,
  state: CodexFileState,
  timestampMs: number | undefined,
): ParsedLine | undefined {
  const type = payload['type'];
  if (type === 'token_count') return readTokenCount(asRecord(payload['info']), state, timestampMs);
  if (type === 'task_started') {
    // The injected context comes up to a second before the prompt. As activity it would stretch the turn before over
    // the time in which the user read and wrote.
    state.turnOpening = true;
    return quietLine(state, timestampMs);
  }
  if (type !== 'user_message' && !ACTIVITY_EVENTS.has(type)) return undefined;
  state.turnOpening = false;
  const item = type === 'item_completed' ? asRecord(payload['item']) : undefined;
  if (item?.['type'] === 'UserMessage') {
    state.userItems = true;
    return promptLine(state, timestampMs, messageText(item['content'], ['text', 'input_text']));
  }
  const isPrompt = type === 'user_message' && !state.userItems;
  return promptLine(state, timestampMs, isPrompt ? keptText(payload['message']) : undefined);
}

/**
 * Counts by how much the session's total grew. The event's own last usage can miss a response in between, so it only
 * serves where there is nothing to compare with.
 */
function readTokenCount(
  info: JsonRecord | undefined,
  state: CodexFileState,
  timestampMs: number | undefined,
): ParsedLine | undefined {
  const totals = asRecord(info?.['total_token_usage']);
  const total = totals?.['total_tokens'];
  if (state.usageRecords || totals === undefined || typeof total !== 'number' || !Number.isFinite(total)) {
    return undefined;
  }
  const previous = state.lastTotal;
  // The event repeats itself.
  if (total === previous?.total) return undefined;
  const current: CodexTokenTotal = {
    input: asCount(totals['input_tokens']),
    cached: asCount(totals['cached_input_tokens']),
    output: asCount(totals['output_tokens']),
    total,
  };
  state.lastTotal = current;
  const usage = (previous && growth(previous, current)) ?? info?.['last_token_usage'];
  return usageLine(state, timestampMs, `token_count:${total}`, usage);
}

function growth(previous: CodexTokenTotal, current: CodexTokenTotal): JsonRecord | undefined {
  const grew =
    current.total > previous.total &&
    current.input >= previous.input &&
    current.cached >= previous.cached &&
    current.output >= previous.output;
  if (!grew) return undefined;
  return {
    input_tokens: current.input - previous.input,
    cached_input_tokens: current.cached - previous.cached,
    output_tokens: current.output - previous.output,
  };
}

function activityLine(state: CodexFileState, timestampMs: number | undefined): ParsedLine {
  return {
    type: 'assistant',
    isSidechain: false,
    isMeta: false,
    hasToolResult: false,
    timestampMs,
    cwd: state.cwd,
  };
}

function quietLine(state: CodexFileState, timestampMs: number | undefined): ParsedLine {
  return { ...activityLine(state, timestampMs), activity: false };
}

function promptLine(state: CodexFileState, timestampMs: number | undefined, text: string | undefined): ParsedLine {
  const line = activityLine(state, timestampMs);
  return text === undefined ? line : { ...line, type: 'user', text };
}

function usageLine(
  state: CodexFileState,
  timestampMs: number | undefined,
  messageId: string,
  value: unknown,
): ParsedLine | undefined {
  const usage = readUsage(value, state.model ?? 'unknown');
  return usage && { ...quietLine(state, timestampMs), messageId, model: usage.model, usage };
}

/** The input contains the cached tokens and the output the reasoning, so nothing is counted twice. */
function readUsage(value: unknown, model: string): ParsedUsage | undefined {
  const usage = asRecord(value);
  const inputTotal = asCount(usage?.['input_tokens']);
  const output = asCount(usage?.['output_tokens']);
  if (inputTotal === 0 && output === 0) return undefined;
  const cacheRead = Math.min(asCount(usage?.['cached_input_tokens']), inputTotal);
  return { model, input: inputTotal - cacheRead, output, cacheRead, cacheCreation5m: 0, cacheCreation1h: 0 };
}
