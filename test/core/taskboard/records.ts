import Database from 'better-sqlite3';
import type { JsonRecord } from '../../../src/core/agents/parseHelpers.js';
import type { HistoryParser, SessionHistory } from '../../../src/core/taskboard/history/sessionHistory.js';
import type { BoardTurn } from '../../../src/shared/taskboard/board.js';

export const START_MS = Date.UTC(2026, 8, 16, 9);

export const uuid = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;

/** Records of a Claude Code transcript. */
export const claude = {
  user: (content: unknown, more = {}) => ({ type: 'user', message: { content }, ...more }),
  says: (text: string, stop: string | null = null, model = 'claude-opus-5') => ({
    type: 'assistant',
    message: { model, content: [{ type: 'text', text }], stop_reason: stop },
  }),
  calls: (id: string, name: string, input = {}) => ({
    type: 'assistant',
    message: { content: [{ type: 'tool_use', id, name, input }] },
  }),
  result: (id: string, content = 'ok', toolUseResult = {}) =>
    claude.user([{ type: 'tool_result', tool_use_id: id, content }], { toolUseResult }),
};

/** Records of a Codex rollout. */
export const codex = {
  event: (type: string, more = {}) => ({ type: 'event_msg', payload: { type, ...more } }),
  item: (type: string, more = {}) => ({ type: 'response_item', payload: { type, ...more } }),
  calls: (id: string, name: string, args = {}) =>
    codex.item('function_call', { call_id: id, name, arguments: JSON.stringify(args) }),
  script: (id: string, input: string) => codex.item('custom_tool_call', { call_id: id, name: 'exec', input }),
  output: (id: string, output = 'ok') => codex.item('function_call_output', { call_id: id, output }),
  says: (text: string, phase: string) => codex.item('message', { role: 'assistant', phase, content: [{ text }] }),
};

/** A state database of Codex without a thread. */
export function createCodexState(file: string): Database.Database {
  return new Database(file).exec(
    'CREATE TABLE threads (id, name, title, cwd, updated_at, rollout_path, model, project_id, archived, source)',
  );
}

/** Feeds records a second apart; answers what the parser says some time after the last. */
export function parse(parser: HistoryParser, records: readonly JsonRecord[]): (afterMs?: number) => SessionHistory {
  for (const [index, record] of records.entries()) {
    parser.record({ timestamp: new Date(START_MS + index * 1000).toISOString(), ...record }, 0);
  }
  return (afterMs = 0) => parser.result(START_MS + (records.length - 1) * 1000 + afterMs, 0);
}

/** Status, outcome, step and question in one line. */
export function stateOf({ status, outcome, now, question }: BoardTurn): string {
  return [status, outcome, now.label, question].filter(Boolean).join(' ');
}

export function jsonLines(records: readonly JsonRecord[], atMs = START_MS): string {
  return records
    .map((record) => `${JSON.stringify({ timestamp: new Date(atMs).toISOString(), ...record })}\n`)
    .join('');
}
