import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isRealUserPrompt } from '../../../src/core/agents/sessionAccumulator.js';
import { parseTranscriptLine } from '../../../src/core/claude/transcriptLine.js';

/** The fields that say something, as a test would write them. */
function parse(value: unknown): unknown {
  const parsed = parseTranscriptLine(typeof value === 'string' ? value : JSON.stringify(value));
  return parsed && JSON.parse(JSON.stringify(parsed, (_, field) => (field === false ? undefined : field)));
}

const assistant = (message: object) => parse({ type: 'assistant', message });

test('a line becomes what it says of the session', () => {
  const text = (content: unknown) => parse({ type: 'user', message: { content } });
  const usage = { input: 1, output: 2, cacheRead: 3, cacheCreation5m: 0, cacheCreation1h: 30 };
  const counts = { input_tokens: 1, output_tokens: 2, cache_read_input_tokens: 3 };
  const tiers = { ephemeral_5m_input_tokens: 0, ephemeral_1h_input_tokens: 30 };
  for (const [actual, expected] of [
    [parse(''), undefined],
    [parse('{ "type":"user" this line is not json at all'), undefined],
    [parse({ type: 'attachment', text: 'x' }), undefined],
    [parse({ type: 'system', nested: { type: 'user' } }), undefined],
    [parse({ type: 'user' }), undefined],
    [parse({ type: 'custom-title', customTitle: '  ' }), undefined],
    [parse({ type: 'custom-title', customTitle: 'one\r\ntwo' }), { type: 'custom-title', customTitle: 'one' }],
    [parse({ type: 'summary', summary: 'about widgets' }), { type: 'summary', summary: 'about widgets' }],
    [parse({ type: 'ai-title', aiTitle: 'about widgets' }), { type: 'summary', summary: 'about widgets' }],
    [
      parse({
        type: 'user',
        isSidechain: 'true',
        isMeta: true,
        cwd: '/w',
        sessionId: '',
        message: { content: ' hi ' },
      }),
      { type: 'user', isMeta: true, cwd: '/w', text: 'hi' },
    ],
    [text('x'.repeat(250)), { type: 'user', text: 'x'.repeat(200) }],
    [text(`${'x'.repeat(199)}😀`), { type: 'user', text: 'x'.repeat(199) }],
    [
      text([{ type: 'text', text: ' ' }, { type: 'text', text: 'words' }, { type: 'tool_result' }]),
      { type: 'user', text: 'words', hasToolResult: true },
    ],
    [
      assistant({
        id: 'm',
        model: 'claude-opus-5',
        usage: { ...counts, cache_creation: tiers, cache_creation_input_tokens: 30 },
      }),
      { type: 'assistant', messageId: 'm', model: 'claude-opus-5', usage: { model: 'claude-opus-5', ...usage } },
    ],
    [
      assistant({ id: 'm', usage: { cache_creation_input_tokens: 15 } }),
      {
        type: 'assistant',
        messageId: 'm',
        usage: { model: 'unknown', input: 0, output: 0, cacheRead: 0, cacheCreation5m: 15, cacheCreation1h: 0 },
      },
    ],
    [assistant({ usage: counts }), { type: 'assistant' }],
    [
      assistant({ id: 'm', model: '<synthetic>', usage: counts }),
      { type: 'assistant', messageId: 'm', model: '<synthetic>' },
    ],
  ]) {
    assert.deepEqual(actual, expected);
  }
});

test('a line that nobody typed for the agent is activity, and no prompt', () => {
  for (const [content, isPrompt, more] of [
    ['<div> is not centred', true],
    ['All is well.', false, { isCompactSummary: true }],
    ['This session is being continued from a previous conversation that ran out', false],
    [[{ type: 'text', text: '[Request interrupted by user]' }], false],
    ['[Request interrupted by user for tool use]', false],
    ['<bash-input>ls</bash-input>', false],
    ['<bash-stdout>a.txt</bash-stdout>', false],
  ] as const) {
    const line = parseTranscriptLine(
      JSON.stringify({ type: 'user', timestamp: new Date(1000), message: { content }, ...more }),
    );
    assert.deepEqual([line?.timestampMs, line && isRealUserPrompt(line)], [1000, isPrompt], JSON.stringify(content));
  }
});

test('what the user typed while the agent worked is a prompt', () => {
  const queued = (prompt: unknown, kind = 'human') => {
    const attachment = { type: 'queued_command', prompt, commandMode: 'prompt', origin: { kind } };
    const line = { type: 'attachment', uuid: 'u', timestamp: new Date(1000), isSidechain: false, attachment };
    return parseTranscriptLine(JSON.stringify(line));
  };
  for (const prompt of ['Mind the tests', [{ type: 'image' }, { type: 'text', text: 'Mind the tests' }]]) {
    const line = queued(prompt);
    assert.deepEqual(
      [line?.text, line?.lineId, line?.timestampMs, line && isRealUserPrompt(line)],
      ['Mind the tests', 'u', 1000, true],
    );
  }
  const report = '<task-notification><task-id>b1</task-id></task-notification>';
  assert.deepEqual(
    [queued(report), queued('Go on', 'task')].map((line) => line !== undefined && isRealUserPrompt(line)),
    [false, false],
  );
});
