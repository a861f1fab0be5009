import assert from 'node:assert/strict';
import { appendFileSync, mkdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { AgentCollector } from '../../../src/core/agents/agentCollector.js';
import { marksOfHour } from '../../../src/core/agents/lineMarks.js';
import { MAX_USAGE_HOURS } from '../../../src/core/agents/sessionAccumulator.js';
import { deleteSessionRange, readStoredStates } from '../../../src/core/agents/storedSessions.js';
import { CLAUDE_SOURCE } from '../../../src/core/claude/claudeSource.js';
import { LocalFs } from '../../../src/core/fs/localFs.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { HOUR_MS, MINUTE_MS } from '../../../src/shared/base/time.js';
import { tempFolder } from '../../support/tempFolder.js';

const at = (minute: number) => Date.parse('2026-09-15T08:00:00.000Z') + minute * MINUTE_MS;

function prompt(uuid: string, minute: number): object {
  return { type: 'user', uuid, timestamp: new Date(at(minute)), message: { content: uuid } };
}

function response(id: string, minute: number, output: number, more: object = {}): object {
  const message = { id, model: 'm', usage: { output_tokens: output } };
  return { type: 'assistant', uuid: `line of ${id}`, timestamp: new Date(at(minute)), message, ...more };
}

function turn(id: string, minute: number, output: number): object[] {
  return [prompt(id, minute), response(id, minute + 1, output)];
}

/** Long enough for most of it to be folded into the totals. */
const PAST = Array.from({ length: 100 }, (_, i) => turn(`past ${i}`, 2 * i, 1)).flat();
const SUBAGENT = [response('sub', 5, 1000, { sessionId: 'origin' })];
const TITLE = { type: 'custom-title', customTitle: 'secret' };

function setUp(t: TestContext) {
  const dir = tempFolder(t);
  const store = new MemoryStore();
  const pathOf = (name: string) => path.join(dir, 'demo', `${name}.jsonl`);
  const text = (lines: readonly object[]) => lines.map((line) => `${JSON.stringify(line)}\n`).join('');
  let writes = 0;
  const write = (name: string, ...lines: object[]) => {
    mkdirSync(path.dirname(pathOf(name)), { recursive: true });
    appendFileSync(pathOf(name), text(lines));
    writes += 1;
    utimesSync(pathOf(name), writes, writes);
  };
  /** A new one for every use, as after a restart. */
  const collector = (fs = new LocalFs()) => new AgentCollector({ store, dir, source: CLAUDE_SOURCE, fs });
  const scan = async (by = collector()) => {
    await by.scan();
    const sessions = by.getSessions(0, Number.MAX_SAFE_INTEGER);
    return sessions.map(({ id, prompts, tokens }) => `${id}: ${prompts.length} prompts, ${tokens['m']?.output} tokens`);
  };
  const deleteRange = (fromMs: number, untilMs: number) => {
    store.deleteRange(fromMs, untilMs);
    deleteSessionRange(store, { titles: 'summary', blockGapMinutes: 30 }, fromMs, untilMs, CLAUDE_SOURCE);
  };
  const states = () => readStoredStates(store, CLAUDE_SOURCE);
  return { store, pathOf, text, write, collector, scan, deleteRange, states };
}

test('a fork counts only what is its own, however much of its origin was read before', async (t) => {
  for (const readBefore of [0, 150, 200]) {
    const { store, write, scan } = setUp(t);
    if (readBefore > 0) write('origin', ...PAST.slice(0, readBefore));
    await scan();
    write('origin', ...PAST.slice(readBefore));
    write('origin/subagents/agent-a', ...SUBAGENT);
    write('fork', ...PAST, ...turn('fork', 300, 20));
    write('fork/subagents/agent-a', ...SUBAGENT);
    assert.deepEqual(await scan(), ['origin: 100 prompts, 1100 tokens', 'fork: 1 prompts, 20 tokens']);
    // In the very seconds of the fork's own turn.
    write('origin', ...turn('on', 300, 300));
    write('again', ...PAST, ...turn('fork', 300, 20), ...turn('again', 400, 7));
    assert.deepEqual(await scan(), [
      'origin: 101 prompts, 1400 tokens',
      'fork: 1 prompts, 20 tokens',
      'again: 1 prompts, 7 tokens',
    ]);
    const rows = store.queryRange({ fromMs: 0, toMs: at(300) });
    assert.deepEqual(
      rows.map(({ data }) => data['sessionId']),
      ['origin'],
    );
  }
});

test('the sums are right when the fork is read first, and when its origin is gone', async (t) => {
  const { write, scan, pathOf } = setUp(t);
  // Made after a compaction, which keeps the last response without its tokens, and in the middle of a response.
  write('fork', response('kept', 1, 0), ...turn('split', 2, 5), ...turn('fork', 300, 20));
  await scan();
  write('origin', ...turn('kept', 0, 100), ...turn('split', 2, 5), response('split', 4, 5, { uuid: 'second line' }));
  const sums = ['origin: 1 prompts, 100 tokens', 'fork: 2 prompts, 25 tokens'];
  assert.deepEqual(await scan(), sums);
  rmSync(pathOf('origin'));
  rmSync(pathOf('fork'));
  write('late', prompt('kept', 0), response('kept', 1, 0), ...turn('split', 2, 5));
  assert.deepEqual(await scan(), sums);
});

test('lines of a file that failed, or was replaced, are still counted once', async (t) => {
  const { write, scan, collector, pathOf, text } = setUp(t);
  write('origin', ...PAST, { type: 'attachment', text: 'x'.repeat(1_100_000) });
  write('fork', ...PAST.slice(0, 100));
  const failing = new (class extends LocalFs {
    override read(filePath: string, offset: number, length: number) {
      return offset > 0 ? Promise.reject(new Error('disk error')) : super.read(filePath, offset, length);
    }
  })();
  assert.deepEqual(await scan(collector(failing)), ['fork: 50 prompts, 50 tokens']);
  const sums = ['fork: 50 prompts, 50 tokens', 'origin: 50 prompts, 50 tokens'];
  assert.deepEqual(await scan(), sums);
  writeFileSync(pathOf('origin'), text([TITLE, ...PAST]));
  assert.deepEqual(await scan(), sums);
});

test('a session that was stored without marks is known in its forks by its times', async (t) => {
  const { store, write, scan, states, deleteRange } = setUp(t);
  write('origin', ...PAST);
  write('origin/subagents/agent-a', ...SUBAGENT);
  await scan();
  for (const { lineMarks: _marks, ...state } of states()) store.kvSet(`claude.session.${state.sessionId}`, state);
  deleteRange(at(60), at(120));
  write('fork', ...PAST, ...turn('fork', 300, 20));
  write('fork/subagents/agent-a', ...SUBAGENT);
  // No copy: it begins at the second of an answer, and meets a prompt later.
  write('beside', ...turn('beside', 1, 3), ...turn('beside 2', 4, 3));
  const others = ['beside: 2 prompts, 6 tokens', 'fork: 1 prompts, 20 tokens'];
  assert.deepEqual(await scan(), ['origin: 70 prompts, 1070 tokens', ...others]);
  write('origin', ...turn('on', 400, 300));
  await scan();
  write('again', ...PAST, ...turn('on', 400, 300));
  write('again/subagents/agent-a', ...SUBAGENT);
  assert.deepEqual(await scan(), ['origin: 71 prompts, 1370 tokens', ...others]);
});

test('a fork brings nothing of a deleted range back', async (t) => {
  const { write, scan, deleteRange, states } = setUp(t);
  write('origin', ...PAST);
  await scan();
  // It ends inside an hour, whose folded usage no later erasure could take out.
  deleteRange(at(0), at(30));
  const sums = await scan();
  assert.deepEqual(
    states().map((state) => marksOfHour(state, '2026-09-15T08').length),
    [30],
  );
  write('fork', ...PAST, ...Array.from({ length: 64 }, (_, i) => response(`fork ${i}`, 300, 1)));
  assert.deepEqual(await scan(), [...sums, 'fork: 0 prompts, 64 tokens']);
});

test('nothing stays of a fork that never went on, after a deletion or the retention', async (t) => {
  for (const way of ['deletion', 'retention']) {
    const { write, scan, deleteRange, collector, states } = setUp(t);
    write('origin', ...PAST);
    write('fork', ...PAST, TITLE);
    write('other/subagents/agent-b', response('alone', 5, 1));
    await scan();
    assert.equal(states().length, 3);
    if (way === 'deletion') deleteRange(at(0), at(300));
    else await collector().pruneBefore(at(300));
    assert.deepEqual(states(), [], way);
  }
});

test('a session that never ends keeps the marks of its latest hours only, and is still known in a fork', async (t) => {
  const { write, scan, states } = setUp(t);
  const hours = Array.from({ length: MAX_USAGE_HOURS + 5 }, (_, i) => prompt(`${i}`, (i * HOUR_MS) / MINUTE_MS));
  write('origin', ...hours);
  const sums = await scan();
  assert.equal(Object.keys(states()[0]?.lineMarks ?? {}).length, MAX_USAGE_HOURS);
  write('fork', ...hours);
  assert.deepEqual(await scan(), sums);
});
