import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createCopilotFileState, readCopilotFileState } from '../../../src/core/copilot/copilotFileState.js';
import { parseCopilotEventLine } from '../../../src/core/copilot/eventLine.js';

const TIME = '2026-09-15T08:00:00.000Z';
const line = (type: string, data: unknown = {}, rest: object = {}) =>
  JSON.stringify({ type, data, id: 'event', timestamp: TIME, parentId: null, ...rest });
const parse = (text: string, state = createCopilotFileState()) => parseCopilotEventLine(text, state);

test('the agent’s work is activity, read from the end of a line', () => {
  const output = 'x'.repeat(50_000);
  const work = { type: 'assistant', timestampMs: Date.parse(TIME), isSidechain: false };
  // Broken in the middle: the line is not parsed whole.
  const unparsable = line('tool.done', { output }).replace(output, `${output}"`);
  const beforeId = line('tool.done').replace(',"id"', ',"agentId":"a","id"');
  for (const [text, expected] of [
    [unparsable, work],
    [beforeId, { ...work, isSidechain: true }],
    [line('assistant.message', {}, { agentId: 'a' }), { ...work, isSidechain: true }],
    [JSON.stringify({ timestamp: TIME, type: 'tool.done' }), work],
    [line('tool.done').slice(0, -1), undefined],
    ['', undefined],
    ...['hook.start', 'system.message', 'subagent.deselected', 'session.shutdown', 'model.model_call_success'].map(
      (type) => [line(type), undefined] as const,
    ),
  ] as const) {
    const parsed = parse(text);
    const { type, timestampMs, isSidechain } = parsed ?? {};
    assert.deepEqual(parsed && { type, timestampMs, isSidechain }, expected, text.slice(0, 60));
  }
});

test('only what the user typed is a prompt', () => {
  for (const [text, prompt] of [
    [line('user.message', { content: ' fix it ' }), 'fix it'],
    [line('user.message', { content: 'y'.repeat(500) }), 'y'.repeat(200)],
    [line('user.message', { content: '  ' }), undefined],
    [line('user.message', { content: 'x', source: null }), undefined],
    [line('user.message', { content: 'x' }, { agentId: 'a' }), undefined],
  ] as const) {
    assert.deepEqual([parse(text)?.text, parse(text)?.type], [prompt, prompt ? 'user' : 'assistant']);
  }
});

test('the working folder follows the session', () => {
  const state = { ...createCopilotFileState(), workspace: '1:2' };
  const start = parse(line('session.start', { sessionId: 's', context: { cwd: '/a' } }), state);
  assert.deepEqual([start?.cwd, start?.timestampMs, state.workspace], ['/a', undefined, undefined]);
  parse(line('session.context_changed', { cwd: '/b' }), state);
  assert.equal(parse(line('tool.done'), state)?.cwd, '/b');
});

test('a usage record counts each token and credit once', () => {
  const counts = (input: number, output: number, cacheRead: number, cacheCreation5m: number) => ({
    model: 'copilot/unknown',
    input,
    output,
    cacheRead,
    cacheCreation5m,
    cacheCreation1h: 0,
  });
  for (const [usage, expected] of [
    [{ inputTokens: 17268, cacheReadTokens: 17265, cacheWriteTokens: 3 }, counts(0, 0, 17265, 3)],
    [{ inputTokens: 10, cacheReadTokens: 20, cacheWriteTokens: 5, outputTokens: 1 }, counts(0, 1, 10, 0)],
    [{ copilotUsage: { totalNanoAiu: 5 } }, { ...counts(0, 0, 0, 0), nanoAiu: 5 }],
    [{ copilotUsage: { totalNanoAiu: 0 } }, undefined],
    [{ copilotUsage: { totalNanoAiu: -1 } }, undefined],
  ] as const) {
    const parsed = parse(line('session.usage_record', { usage }));
    assert.deepEqual(parsed?.usage, expected);
    if (parsed) assert.deepEqual([parsed.messageId, parsed.activity], ['usage:event', false]);
  }
});

test('a stored state of another version is not taken', () => {
  assert.equal(readCopilotFileState({ version: 2 }), undefined);
  assert.equal(readCopilotFileState({ version: '1' }), undefined);
  const { cwd, sessionId } = readCopilotFileState({ version: 1, cwd: 7, sessionId: 's' }) ?? {};
  assert.deepEqual([cwd, sessionId], [undefined, 's']);
});
