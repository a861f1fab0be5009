import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ParsedLine } from '../../../src/core/agents/parsedLine.js';
import { createCodexFileState, readCodexFileState } from '../../../src/core/codex/codexFileState.js';
import { parseRolloutLine } from '../../../src/core/codex/rolloutLine.js';

const line = (type: string, payload: object, seconds = 0) =>
  JSON.stringify({ timestamp: new Date(seconds * 1000), type, payload });
const event = (type: string, fields: object = {}) => line('event_msg', { type, ...fields });
const message = (role: string) => line('response_item', { type: 'message', role });
const userItem = (content: unknown) => event('item_completed', { item: { type: 'UserMessage', content } });

/** What each line does: a prompt's text, `work`, `quiet`, an output count or nothing. */
function read(lines: readonly string[], state = createCodexFileState()): (string | number | undefined)[] {
  return lines.map((text) => effect(parseRolloutLine(text, state)));
}

function effect(parsed: ParsedLine | undefined): string | number | undefined {
  if (parsed?.usage) return parsed.usage.output;
  return parsed && (parsed.text ?? (parsed.activity === false ? 'quiet' : 'work'));
}

test('the context before a prompt is no activity', () => {
  for (const [lines, effects] of [
    [
      [event('task_started'), message('developer'), message('user'), userItem('hi'), message('user')],
      ['quiet', 'quiet', 'quiet', 'hi', 'work'],
    ],
    [
      [event('task_started'), line('response_item', { type: 'reasoning' }), message('user')],
      ['quiet', 'work', 'work'],
    ],
    [
      [event('task_started'), event('turn_aborted'), message('user')],
      ['quiet', 'work', 'work'],
    ],
  ] as const) {
    assert.deepEqual(read(lines), effects);
  }
});

test('a prompt counts once, in whichever form the file writes it', () => {
  const old = event('user_message', { message: 'old form' });
  assert.deepEqual(
    read([
      old,
      userItem([
        { type: 'input_text', text: ' ' },
        { type: 'text', text: 'words' },
      ]),
      old,
    ]),
    ['old form', 'words', 'work'],
  );
});

test('token counts add up by how much the total grew', () => {
  const count = (total: number, input: number, cached: number, output: number, last = 0) =>
    event('token_count', {
      info: {
        total_token_usage: {
          total_tokens: total,
          input_tokens: input,
          cached_input_tokens: cached,
          output_tokens: output,
        },
        last_token_usage: { output_tokens: last },
      },
    });
  const record = line('token_usage_record', {
    usage: { input_tokens: 100, cached_input_tokens: 150, output_tokens: 20 },
  });
  const lines = [
    count(1000, 900, 500, 100, 7),
    count(1000, 900, 500, 100, 7),
    event('token_count', { info: null }),
    count(1600, 1400, 600, 200, 8),
    count(1500, 1400, 600, 250, 9),
    count(1900, 1700, 100, 300, 11),
    record,
    count(2500, 2000, 900, 400, 12),
  ];
  const state = createCodexFileState();
  assert.deepEqual(read(lines, state), [7, undefined, undefined, 100, 9, 11, 20, undefined]);
  // The file says how it counts only once, and the next scan begins after it.
  const restarted = readCodexFileState(JSON.parse(JSON.stringify(state)));
  assert.deepEqual(read([count(3000, 2500, 900, 500)], restarted), [undefined]);
});

test('usage belongs to the model of its turn and never counts cached tokens twice', () => {
  const state = createCodexFileState();
  const record = (usage: object) => parseRolloutLine(line('token_usage_record', { usage, response_id: 'r' }), state);
  assert.equal(record({ input_tokens: 1 })?.usage?.model, 'unknown');
  parseRolloutLine(line('turn_context', { model: 'gpt-6-sol', cwd: '/first' }), state);
  parseRolloutLine(line('turn_context', { cwd: '/second' }), state);
  const parsed = record({ input_tokens: 100, cached_input_tokens: 150, output_tokens: 20 });
  assert.deepEqual(
    [parsed?.cwd, parsed?.messageId, parsed?.usage],
    [
      '/first',
      'r',
      { model: 'gpt-6-sol', input: 0, output: 20, cacheRead: 100, cacheCreation5m: 0, cacheCreation1h: 0 },
    ],
  );
  assert.equal(record({ cached_input_tokens: 5 }), undefined);
});

test('the first line of a file replaces everything that was remembered', () => {
  const state = createCodexFileState();
  read([line('turn_context', { model: 'old', cwd: '/old' }), userItem('hi'), event('task_started')], state);
  const parsed = parseRolloutLine(line('session_meta', { id: 's', cwd: '/new' }), state);
  assert.deepEqual([parsed?.cwd, parsed?.timestampMs], ['/new', undefined]);
  assert.deepEqual(JSON.parse(JSON.stringify(state)), { ...createCodexFileState(), sessionId: 's', cwd: '/new' });
});

test('a cut line gives nothing, and the order of the keys does not matter', () => {
  const item = message('assistant');
  const reordered = JSON.stringify({ type: 'response_item', payload: {}, timestamp: new Date(0) });
  assert.deepEqual(read(['', item.slice(0, -2), item, reordered, line('world_state', {}), '{"timestamp":7}']), [
    undefined,
    undefined,
    'work',
    'work',
    undefined,
    undefined,
  ]);
});
