import type { TokenTotals } from '../../shared/agents/session.js';
import { shorten } from '../../shared/base/text.js';
import { asRecord } from './parseHelpers.js';

/** Longest start of any text that a parser keeps, in UTF-16 units. */
export const PARSE_TEXT_LIMIT = 200;

/** One transcript line as the parser of every agent answers it. */
export interface ParsedLine {
  /** `summary` and `custom-title` are title lines: metadata without time, prompt or usage. */
  readonly type: 'user' | 'assistant' | 'summary' | 'custom-title';
  /** The line belongs to a subagent's conversation. */
  readonly isSidechain: boolean;
  readonly isMeta: boolean;
  readonly hasToolResult: boolean;
  readonly timestampMs?: number | undefined;
  /** Stays the same in every copy of the line. */
  readonly lineId?: string | undefined;
  /** A fork repeats the line of its origin, where it counts. */
  readonly isCopy?: true | undefined;
  /** The session it was written for. The file decides where it counts, never its lines. */
  readonly sessionId?: string | undefined;
  readonly cwd?: string | undefined;
  /** The start of the line's first text; on a user line what the user typed. */
  readonly text?: string | undefined;
  readonly messageId?: string | undefined;
  readonly model?: string | undefined;
  readonly usage?: ParsedUsage | undefined;
  readonly summary?: string | undefined;
  readonly customTitle?: string | undefined;
  /** On a title line: the client the session runs in. */
  readonly client?: string | undefined;
  /** The title line states the whole metadata: a title or client it leaves out was removed. */
  readonly snapshot?: true | undefined;
  /** A dated line that is no activity. Its usage still belongs to the hour of its time. */
  readonly activity?: false | undefined;
}

/** The token usage of one model response. */
export interface ParsedUsage extends Readonly<TokenTotals> {
  readonly model: string;
}

/** The start of a text as a parser keeps it; nothing for a blank text or another value. */
export function keptText(value: unknown): string | undefined {
  const text = typeof value === 'string' ? value.trim() : '';
  return text === '' ? undefined : shorten(text, PARSE_TEXT_LIMIT);
}

/** The first text of a message, whose content is a text or a list of blocks. */
export function messageText(content: unknown, textBlocks: readonly unknown[]): string | undefined {
  if (!Array.isArray(content)) return keptText(content);
  for (const block of content.map(asRecord)) {
    const text = textBlocks.includes(block?.['type']) ? keptText(block?.['text']) : undefined;
    if (text !== undefined) return text;
  }
  return undefined;
}
