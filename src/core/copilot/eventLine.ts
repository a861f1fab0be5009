import { parseTime } from '../../shared/base/time.js';
import { COPILOT_MODEL_PREFIX } from '../../shared/pricing/modelPrices.js';
import { keptText, type ParsedLine, type ParsedUsage } from '../agents/parsedLine.js';
import { asCount, asRecord, asString, type JsonRecord, parseJsonRecord } from '../agents/parseHelpers.js';
import type { CopilotFileState } from './copilotFileState.js';

/** The only lines that are parsed whole. */
const DATA_TYPES: ReadonlySet<string> = new Set([
  'session.start',
  'session.resume',
  'session.context_changed',
  'user.message',
  'session.usage_record',
]);

/**
 * The agent at work. Hooks, system messages and other bookkeeping come around a prompt or after a pause and would
 * stretch a turn over the user's own time.
 */
const ACTIVITY_PREFIXES: readonly string[] = ['assistant.', 'tool.', 'permission.', 'external_tool.'];

const LINE_HEAD = /^\{"type":"([a-z_.]{1,64})","data":/;
const AGENT_BEFORE_ID = /,"agentId":"([^"\\]{1,128})"$/;

interface LineOrigin {
  readonly timestampMs: number | undefined;
  /** The subagent that wrote the line. */
  readonly agentId: string | undefined;
}

/** What a line of an event log says, or nothing for a line that is not used. Updates the log's state; never throws. */
export function parseCopilotEventLine(line: string, state: CopilotFileState): ParsedLine | undefined {
  const parsed = readEvent(line, state);
  if (parsed?.timestampMs === undefined || state.startedMs === undefined) return parsed;
  // The log of a fork begins with the lines of its origin. Behind them, an earlier time is a clock that was set back.
  if (parsed.timestampMs < state.startedMs) return { ...parsed, isCopy: true };
  state.startedMs = undefined;
  return parsed;
}

function readEvent(line: string, state: CopilotFileState): ParsedLine | undefined {
  const headType = LINE_HEAD.exec(line)?.[1];
  if (headType !== undefined) {
    if (isActivity(headType)) {
      const origin = readTail(line);
      if (origin !== undefined) return baseLine(state, origin);
    } else if (!DATA_TYPES.has(headType)) {
      return undefined;
    }
  }
  const record = parseJsonRecord(line);
  const type = asString(record?.['type']);
  if (record === undefined || type === undefined) return undefined;
  const data = asRecord(record['data']) ?? {};
  const origin = { timestampMs: parseTime(record['timestamp']), agentId: asString(record['agentId']) };
  switch (type) {
    case 'session.start':
      // The log is read from its first line, so what its workspace file said has to be read again as well.
      state.workspace = undefined;
      state.startedMs ??= origin.timestampMs;
      state.sessionId = asString(data['sessionId']) ?? state.sessionId;
      return folderLine(state, origin, asRecord(data['context'])?.['cwd']);
    case 'session.resume':
      return folderLine(state, origin, asRecord(data['context'])?.['cwd']);
    case 'session.context_changed':
      return folderLine(state, origin, data['cwd']);
    case 'user.message': {
      const text = origin.agentId === undefined && !('source' in data) ? keptText(data['content']) : undefined;
      const base = baseLine(state, origin);
      return text === undefined ? base : { ...base, type: 'user', text };
    }
    case 'session.usage_record': {
      const usage = readUsage(asRecord(data['usage']));
      if (usage === undefined) return undefined;
      const messageId = `usage:${asString(record['id']) ?? record['timestamp']}`;
      return { ...baseLine(state, origin), activity: false, messageId, model: usage.model, usage };
    }
    default:
      return isActivity(type) ? baseLine(state, origin) : undefined;
  }
}

function isActivity(type: string): boolean {
  return ACTIVITY_PREFIXES.some((prefix) => type.startsWith(prefix));
}

/** Reads time and agent from the last members of a line, which may follow on tens of kilobytes of tool output. */
function readTail(line: string): LineOrigin | undefined {
  const at = line.lastIndexOf(',"id":"');
  if (at === -1 || !line.endsWith('}')) return undefined;
  const tail = parseJsonRecord(`{${line.slice(at + 1)}`);
  const timestamp = asString(tail?.['timestamp']);
  if (timestamp === undefined) return undefined;
  const agentId = asString(tail?.['agentId']) ?? AGENT_BEFORE_ID.exec(line.slice(Math.max(0, at - 160), at))?.[1];
  return { timestampMs: parseTime(timestamp), agentId };
}

/** A line that names the working folder. It has no time: it opens the log, not a block. */
function folderLine(state: CopilotFileState, { agentId }: LineOrigin, cwd: unknown): ParsedLine {
  state.cwd = asString(cwd) ?? state.cwd;
  return baseLine(state, { agentId, timestampMs: undefined });
}

function baseLine(state: CopilotFileState, { timestampMs, agentId }: LineOrigin): ParsedLine {
  return {
    type: 'assistant',
    isSidechain: agentId !== undefined,
    isMeta: false,
    hasToolResult: false,
    timestampMs,
    cwd: state.cwd,
  };
}

/** The input of a record contains both cache counters. */
function readUsage(usage: JsonRecord | undefined): ParsedUsage | undefined {
  const inputTotal = asCount(usage?.['inputTokens']);
  const output = asCount(usage?.['outputTokens']);
  const cacheRead = Math.min(asCount(usage?.['cacheReadTokens']), inputTotal);
  const cacheWrite = Math.min(asCount(usage?.['cacheWriteTokens']), inputTotal - cacheRead);
  const nanoAiu = asRecord(usage?.['copilotUsage'])?.['totalNanoAiu'];
  const hasCredits = typeof nanoAiu === 'number' && Number.isFinite(nanoAiu) && nanoAiu >= 0;
  if (inputTotal === 0 && output === 0 && !(hasCredits && nanoAiu > 0)) return undefined;
  return {
    model: COPILOT_MODEL_PREFIX + (asString(usage?.['model']) ?? 'unknown'),
    input: inputTotal - cacheRead - cacheWrite,
    output,
    cacheRead,
    cacheCreation5m: cacheWrite,
    cacheCreation1h: 0,
    ...(hasCredits ? { nanoAiu } : {}),
  };
}
