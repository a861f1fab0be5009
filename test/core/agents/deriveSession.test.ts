import assert from 'node:assert/strict';
import { test } from 'node:test';
import { deriveSession, sessionTitle } from '../../../src/core/agents/deriveSession.js';
import { eraseSessionRange } from '../../../src/core/agents/eraseSessionRange.js';
import { ensureSessionState } from '../../../src/core/agents/sessionState.js';
import { sessionUsageIndex } from '../../../src/core/agents/sessionUsage.js';
import type { SessionState } from '../../../src/shared/agents/session.js';

const at = (time: string) => Date.parse(`2026-09-15T${time}${time.length === 5 ? ':00' : ''}.000Z`);
const tokens = (output: number) => ({ input: 0, output, cacheRead: 0, cacheCreation5m: 0, cacheCreation1h: 0 });
const state = (fields: Partial<SessionState>) => ensureSessionState({ version: 3, ...fields }, 'id', '');

test('blocks and turns follow from the messages and prompts', () => {
  const prompts = [at('08:00:00'), at('08:05:00'), at('09:00:00')];
  const others = ['08:00:05', '08:00:40', '08:05:20', '08:05:10', '09:00:30'].map(at);
  const session = deriveSession(state({ messageTimes: [...others, ...prompts], promptTimes: prompts }), {
    blockGapMinutes: 30,
  });
  assert.deepEqual(session.blocks, [
    { beginMs: at('08:00:00'), endMs: at('08:05:20'), promptCount: 2 },
    { beginMs: at('09:00:00'), endMs: at('09:00:30'), promptCount: 1 },
  ]);
  assert.deepEqual(session.turnEnds, ['08:00:40', '08:05:20', '09:00:30'].map(at));
});

test('a gap joins two messages up to its full length', () => {
  const blocks = (times: string[], blockGapMinutes: number) =>
    deriveSession(state({ messageTimes: times.map(at) }), { blockGapMinutes }).blocks.length;
  assert.equal(blocks(['08:00:00', '08:30:00'], 30), 1);
  assert.equal(blocks(['08:00:00', '08:30:01'], 30), 2);
  assert.equal(blocks(['08:00:00', '08:00:01'], -5), 2);
  const lonely = deriveSession(state({ promptTimes: [at('08:00')] }), { blockGapMinutes: 30 });
  assert.deepEqual([lonely.blocks, lonely.turnEnds], [[], [at('08:00')]]);
});

test('a session is named by the best text it has', () => {
  for (const [fields, title] of [
    [{ customTitle: 'title', summary: 'summary', firstPrompt: 'prompt' }, 'title'],
    [{ summary: 'summary', firstPrompt: 'prompt' }, 'summary'],
    [{ firstPrompt: 'p'.repeat(200), project: '/work/demo' }, 'p'.repeat(80)],
    [{ project: 'C:\\work\\demo\\' }, 'demo'],
    [{ project: 'C:\\', projectSlug: 'C--' }, 'C--'],
    [{ project: '' }, 'id'],
  ] as const) {
    assert.equal(sessionTitle(state(fields)), title);
  }
});

test('usage belongs to the range in which its UTC hour starts, whether folded or not', () => {
  const used = state({
    usageByHour: {
      '2026-09-15T08': { main: { a: tokens(1) }, subagent: { a: tokens(2) } },
      broken: { main: {}, subagent: {} },
    },
    usageByMessageId: { m: { model: 'a', ...tokens(4), atMs: at('08:59:00'), sidechain: true } },
  });
  const usageIn = sessionUsageIndex(used);
  for (const [from, to, all, subagents] of [
    ['08:00', '09:00', 7, 6],
    ['08:00', '08:30', 7, 6],
    ['08:30', '10:00', undefined, undefined],
    ['09:00', '08:00', undefined, undefined],
  ] as const) {
    const usage = usageIn(at(from), at(to));
    assert.equal(usage.byModel['a']?.output, all, `${from}-${to}`);
    assert.equal(usage.subagentByModel['a']?.output, subagents);
  }
});

test('an erased range leaves the totals and the rest of the session', () => {
  const full = () =>
    state({
      messageTimes: [at('08:10'), at('09:10'), at('11:00')],
      promptTimes: [at('09:10'), at('08:10')],
      firstPrompt: 'typed at ten past eight',
      tokensByModel: { a: tokens(3), b: tokens(1) },
      usageByHour: {
        '2026-09-15T08': { main: { a: tokens(1) }, subagent: {} },
        '2026-09-15T09': { main: { a: tokens(1), b: tokens(5) }, subagent: {} },
      },
    });
  const erase = (from: string, until: string, hourBuckets: 'starting' | 'covered') => {
    const session = full();
    const result = eraseSessionRange(session, at(from), at(until), { hourBuckets });
    return { result, session };
  };
  const covered = erase('08:30', '10:00', 'covered');
  assert.deepEqual(Object.keys(covered.session.usageByHour), ['2026-09-15T08']);
  assert.deepEqual([covered.session.tokensByModel['a']?.output, covered.session.tokensByModel['b']], [2, undefined]);
  assert.equal(covered.session.firstPrompt, 'typed at ten past eight');

  assert.equal(Object.keys(erase('08:30', '09:30', 'covered').session.usageByHour).length, 2);
  assert.deepEqual(Object.keys(erase('08:30', '09:30', 'starting').session.usageByHour), ['2026-09-15T08']);
  assert.equal(erase('08:00', '08:30', 'covered').session.firstPrompt, undefined);
  assert.equal(erase('08:00', '12:00', 'covered').result, 'empty');
  assert.equal(erase('08:10', '08:10', 'starting').result, 'unchanged');
});
