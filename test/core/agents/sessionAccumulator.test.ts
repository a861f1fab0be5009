import assert from 'node:assert/strict';
import { test } from 'node:test';
import { deriveSession } from '../../../src/core/agents/deriveSession.js';
import type { ParsedLine } from '../../../src/core/agents/parsedLine.js';
import { MAX_USAGE_HOURS, SessionAccumulator, type TitleMode } from '../../../src/core/agents/sessionAccumulator.js';
import { createSessionState, ensureSessionState } from '../../../src/core/agents/sessionState.js';
import { usageHourKey, usageHourKeyToMs } from '../../../src/core/agents/usageHours.js';
import { HOUR_MS } from '../../../src/shared/base/time.js';

const EIGHT = Date.parse('2026-09-15T08:00:00.000Z');

function line(fields: Partial<ParsedLine>): ParsedLine {
  return { type: 'assistant', isSidechain: false, isMeta: false, hasToolResult: false, ...fields };
}

function response(messageId: string, output: number, timestampMs = EIGHT, model = 'claude-opus-5'): ParsedLine {
  const usage = { model, input: 1, output, cacheRead: 0, cacheCreation5m: 0, cacheCreation1h: 0 };
  return line({ messageId, usage, timestampMs });
}

function session(titles: TitleMode = 'summary') {
  const accumulator = new SessionAccumulator(createSessionState('s', 'slug'), { titles, recordPromptText: false });
  return { accumulator, state: accumulator.state };
}

test('only what the user typed is a prompt', () => {
  const notTyped: Partial<ParsedLine>[] = [
    { text: '<system-reminder> be brief' },
    { text: 'hi', isMeta: true },
    { text: 'hi', hasToolResult: true },
    { text: 'hi', activity: false },
    { text: 'hi', isSidechain: true },
    { text: '' },
  ];
  for (const fields of notTyped) {
    const { accumulator, state } = session();
    accumulator.addLine(line({ type: 'user', timestampMs: EIGHT, ...fields }));
    assert.deepEqual(state.promptTimes, [], JSON.stringify(fields));
    assert.equal(state.firstPrompt, undefined);
    const isActivity = fields.activity !== false && !fields.isSidechain;
    assert.equal(state.messageTimes.length, isActivity ? 1 : 0, JSON.stringify(fields));
  }
  const { accumulator, state } = session();
  accumulator.addLine(line({ type: 'user', timestampMs: EIGHT + 200, text: 'fix\n\n the   build' }));
  accumulator.addLine(line({ type: 'user', timestampMs: EIGHT + 900, text: 'again' }));
  accumulator.addLine(line({ timestampMs: EIGHT - 1000 }));
  assert.equal(state.firstPrompt, 'fix the build');
  assert.deepEqual(state.promptTimes, [EIGHT]);
  assert.deepEqual(state.messageTimes, [EIGHT, EIGHT - 1000]);
});

test('the newest title wins, a snapshot without one removes it, and a subagent never renames the session', () => {
  const { accumulator, state } = session();
  accumulator.addLine(line({ type: 'custom-title', customTitle: 'first' }));
  accumulator.addLine(line({ type: 'custom-title', customTitle: 'second', client: 'cli' }));
  accumulator.addLine(line({ type: 'custom-title', customTitle: 'inner', client: 'inner' }), { sidechain: true });
  assert.equal(state.customTitle, 'second');
  assert.equal(state.client, 'cli');
  accumulator.addLine(line({ type: 'custom-title', snapshot: true }));
  assert.equal('customTitle' in state || 'client' in state, false);
});

test('the title mode decides which text is stored', () => {
  for (const [mode, stored] of [
    ['summary', { customTitle: 'title', firstPrompt: 'prompt' }],
    ['firstPrompt', { firstPrompt: 'prompt' }],
    ['workspaceOnly', {}],
  ] as const) {
    const { accumulator, state } = session(mode);
    accumulator.addLine(line({ type: 'custom-title', customTitle: 'title', client: 'cli' }));
    accumulator.addLine(line({ type: 'user', text: 'prompt', timestampMs: EIGHT }));
    const { customTitle, firstPrompt, client } = state;
    assert.deepEqual(JSON.parse(JSON.stringify({ customTitle, firstPrompt })), stored);
    assert.equal(client, 'cli');
  }
});

test('a response that is split over several lines counts once, with its largest output', () => {
  const { accumulator, state } = session();
  for (const output of [10, 40, 40, 20]) accumulator.addLine(response('m', output));
  assert.equal(state.usageByMessageId['m']?.output, 40);
});

test('every 64th response folds the finished ones into the totals and their hours', () => {
  const { accumulator, state } = session();
  accumulator.addLine(response('old', 5));
  accumulator.addLine({ ...response('subagent', 7), isSidechain: true });
  for (let i = 0; i < 61; i += 1) accumulator.addLine(response(`new-${i}`, 1, EIGHT + 2 * HOUR_MS));
  assert.deepEqual(Object.keys(state.usageByHour), []);
  accumulator.addLine(response('last', 1, EIGHT + 2 * HOUR_MS));
  assert.equal(state.tokensByModel['claude-opus-5']?.output, 5);
  assert.equal(state.subagentTokensByModel['claude-opus-5']?.output, 7);
  assert.equal(state.usageByHour['2026-09-15T08']?.subagent['claude-opus-5']?.output, 7);
  assert.equal(Object.keys(state.usageByMessageId).length, 62);
});

test('the hours of a session are bounded, its lifetime totals are not', () => {
  const { accumulator, state } = session();
  for (let hour = 0; hour < MAX_USAGE_HOURS + 130; hour += 1) {
    accumulator.addLine(response(`m${hour}`, 1, EIGHT + hour * HOUR_MS));
  }
  assert.equal(Object.keys(state.usageByHour).length, MAX_USAGE_HOURS);
  assert.equal(state.usageByHour[usageHourKey(EIGHT)], undefined);
  const pending = Object.keys(state.usageByMessageId).length;
  assert.equal(state.tokensByModel['claude-opus-5']?.output, MAX_USAGE_HOURS + 130 - pending);
});

test('names out of a transcript reach no prototype, also after a restart', () => {
  const name = '__proto__';
  const { accumulator, state } = session();
  for (let i = 0; i < 64; i += 1) accumulator.addLine(response(i === 0 ? name : `m${i}`, 1, EIGHT + i * HOUR_MS, name));
  const stored = ensureSessionState(JSON.parse(JSON.stringify(state)), 's', '');
  new SessionAccumulator(stored).addLine(response('next', 1, EIGHT + 90 * HOUR_MS, name));
  assert.equal(deriveSession(stored, { blockGapMinutes: 30 }).tokens[name]?.output, 65);
  assert.equal('output' in {}, false);
});

test('a stored state of any shape can be read', () => {
  for (const raw of [
    undefined,
    null,
    7,
    [],
    { version: '3' },
    { messageTimes: [1, 'x', 2], usageByHour: { x: null } },
  ]) {
    const state = ensureSessionState(raw, 'id', 'slug');
    assert.equal(state.sessionId, 'id');
    assert.equal(state.messageTimes.every(Number.isFinite), true);
  }
  assert.equal(ensureSessionState({ version: '3' }, 'id', '').version, 0);
});

test('an hour key names one UTC hour', () => {
  assert.equal(usageHourKeyToMs('2026-09-15T08'), EIGHT);
  for (const key of ['2026-09-15T8', '2026-09-15T08:00', '2026-13-15T08']) assert.equal(usageHourKeyToMs(key), null);
});
