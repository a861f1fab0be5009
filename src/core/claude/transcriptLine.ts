import { parseTime } from '../../shared/base/time.js';
import { SYNTHETIC_MODEL } from '../../shared/pricing/modelPrices.js';
import { keptText, messageText, type ParsedLine, type ParsedUsage } from '../agents/parsedLine.js';
import { asCount, asRecord, asString, type JsonRecord, parseJsonRecord } from '../agents/parseHelpers.js';
import { untypedKind } from './untypedKind.js';

/** Most bytes of a transcript are attachments and file histories: a text search drops them unparsed. */
const RELEVANT_LINE = /"type"\s*:\s*"(?:user|assistant|summary|ai-title|custom-title|queued_command)"/;

const NO_FLAGS = { isSidechain: false, isMeta: false, hasToolResult: false };

/** What a line of a Claude Code transcript says, or nothing for a line that is not used. Never throws. */
export function parseTranscriptLine(line: string): ParsedLine | undefined {
  const record = RELEVANT_LINE.test(line) ? parseJsonRecord(line) : undefined;
  const type = record?.['type'];
  if (type === 'summary' || type === 'ai-title') {
    const summary = readTitle(record?.[type === 'summary' ? 'summary' : 'aiTitle']);
    return summary === undefined ? undefined : { type: 'summary', ...NO_FLAGS, summary };
  }
  if (type === 'custom-title') {
    const customTitle = readTitle(record?.['customTitle']);
    return customTitle === undefined ? undefined : { type, ...NO_FLAGS, customTitle };
  }
  if (record === undefined) return undefined;
  if (type === 'attachment') return readQueuedPrompt(record);
  const message = asRecord(record['message']);
  if (message === undefined || (type !== 'user' && type !== 'assistant')) return undefined;
  return {
    ...readContent(record, type, message['content']),
    ...(type === 'assistant' ? readResponse(message) : {}),
  };
}

/** What the user typed while the agent worked. It has no `user` line once the running turn has taken it up. */
function readQueuedPrompt(record: JsonRecord): ParsedLine | undefined {
  const attachment = asRecord(record['attachment']);
  const isTyped = attachment?.['type'] === 'queued_command' && asRecord(attachment['origin'])?.['kind'] === 'human';
  return isTyped ? readContent(record, 'user', attachment['prompt']) : undefined;
}

function readContent(record: JsonRecord, type: 'user' | 'assistant', content: unknown): ParsedLine {
  const text = messageText(content, ['text']);
  return {
    type,
    isSidechain: record['isSidechain'] === true,
    isMeta: record['isMeta'] === true || (type === 'user' && untypedKind(record, text ?? '') !== undefined),
    hasToolResult: Array.isArray(content) && content.some((block) => asRecord(block)?.['type'] === 'tool_result'),
    timestampMs: parseTime(record['timestamp']),
    lineId: asString(record['uuid']) || undefined,
    sessionId: asString(record['sessionId']) || undefined,
    cwd: asString(record['cwd']) || undefined,
    text,
  };
}

/** The first line of a title. An empty one must not replace a good one. */
function readTitle(value: unknown): string | undefined {
  return keptText(asString(value)?.split(/\r?\n/, 1)[0]);
}

/** Usage is stored by message id, so a line without one has none. */
function readResponse(message: JsonRecord): Pick<ParsedLine, 'messageId' | 'model' | 'usage'> {
  const messageId = asString(message['id']) || undefined;
  return {
    messageId,
    model: asString(message['model']) || undefined,
    usage: messageId === undefined ? undefined : readUsage(message),
  };
}

function readUsage(message: JsonRecord): ParsedUsage | undefined {
  const usage = asRecord(message['usage']);
  const model = asString(message['model']) ?? 'unknown';
  if (usage === undefined || model === SYNTHETIC_MODEL) return undefined;
  const tiers = asRecord(usage['cache_creation']);
  return {
    model,
    input: asCount(usage['input_tokens']),
    output: asCount(usage['output_tokens']),
    cacheRead: asCount(usage['cache_read_input_tokens']),
    // Older transcripts know one tier, which is the five-minute one.
    cacheCreation5m: asCount(tiers ? tiers['ephemeral_5m_input_tokens'] : usage['cache_creation_input_tokens']),
    cacheCreation1h: asCount(tiers?.['ephemeral_1h_input_tokens']),
  };
}
