import assert from 'node:assert/strict';
import { appendFileSync, mkdirSync, renameSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { type TestContext, test } from 'node:test';
import { AgentCollector, type AgentCollectorOptions, seedAllAtEnd } from '../../../src/core/agents/agentCollector.js';
import { readDeletedRanges, rememberDeletedRange } from '../../../src/core/agents/deletedRanges.js';
import { createSessionState } from '../../../src/core/agents/sessionState.js';
import { SessionStateCache } from '../../../src/core/agents/sessionStateCache.js';
import { deleteSessionRange, readStoredSessions } from '../../../src/core/agents/storedSessions.js';
import { CLAUDE_SOURCE } from '../../../src/core/claude/claudeSource.js';
import { LocalFs } from '../../../src/core/fs/localFs.js';
import { createScopedStore } from '../../../src/core/remote/scopedStore.js';
import { applyTitleMode } from '../../../src/core/runtime/titleMode.js';
import type { SignalStore } from '../../../src/core/store/contract.js';
import { outlivesRecovery } from '../../../src/core/store/kvKeys.js';
import { SqliteStore } from '../../../src/core/store/sqliteStore.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import { tempFolder } from '../../support/tempFolder.js';

const EIGHT = Date.parse('2026-09-15T08:00:00.000Z');
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const OPTIONS = { titles: 'summary', blockGapMinutes: 30 } as const;

function prompt(atMs: number, text = 'do it'): string {
  return line({ type: 'user', timestamp: new Date(atMs), cwd: '/work/demo', message: { content: text } });
}

function response(id: string, atMs: number, output = 1): string {
  const message = { id, model: 'claude-opus-5', content: [], usage: { output_tokens: output } };
  return line({ type: 'assistant', timestamp: new Date(atMs), message });
}

function line(value: unknown): string {
  return `${JSON.stringify(value)}\n`;
}

function setUp(t: TestContext) {
  const projectsDir = tempFolder(t);
  const store = SqliteStore.open(':memory:');
  t.after(() => store.close());
  const write = (name: string, text: string) => {
    const file = path.join(projectsDir, 'demo', name);
    mkdirSync(path.dirname(file), { recursive: true });
    appendFileSync(file, text);
    return file;
  };
  const collector = (options: Partial<AgentCollectorOptions> = {}) =>
    new AgentCollector({ store, dir: projectsDir, source: CLAUDE_SOURCE, ...options });
  const outputTokens = () =>
    readStoredSessions(store, OPTIONS, 0, Number.MAX_SAFE_INTEGER, CLAUDE_SOURCE).map((session) => [
      session.id,
      session.tokens['claude-opus-5']?.output,
    ]);
  const blocks = () => store.queryRange({ fromMs: 0, toMs: Number.MAX_SAFE_INTEGER, types: ['agent.block'] });
  return { store, write, collector, outputTokens, blocks };
}

/** Fails the reads of one file after their first chunk. */
class BrokenFs extends LocalFs {
  constructor(private readonly brokenName: string) {
    super();
  }

  override async read(filePath: string, offset: number, length: number): Promise<Buffer> {
    if (filePath.endsWith(this.brokenName) && offset > 0) throw new Error('disk error');
    return super.read(filePath, offset, length);
  }
}

test('a session grows over scans and keeps the row of its block', async (t) => {
  const { write, collector, blocks, outputTokens } = setUp(t);
  const claude = collector();
  write('s.jsonl', line({ type: 'custom-title', customTitle: 'old' }) + prompt(EIGHT));
  assert.equal((await claude.scan()).linesParsed, 2);
  assert.deepEqual(blocks()[0]?.endMs, EIGHT + 1);
  assert.equal(claude.getSessions(EIGHT, EIGHT + 1).length, 1);
  assert.equal(claude.getSessions(EIGHT - HOUR, EIGHT).length, 0);

  write('s.jsonl', response('m', EIGHT + MINUTE, 5) + line({ type: 'custom-title', customTitle: 'new' }));
  write('s/subagents/a.jsonl', response('sub', EIGHT + 2 * HOUR, 7));
  await claude.scan();
  assert.equal(blocks().length, 1);
  const [row] = blocks();
  assert.equal(row?.endMs, EIGHT + MINUTE);
  assert.deepEqual(row?.data, {
    agent: 'claude-code',
    sessionId: 's',
    project: '/work/demo',
    promptCount: 1,
    title: 'new',
  });
  assert.deepEqual(outputTokens(), [['s', 12]]);
  assert.equal(claude.getUsage(EIGHT, EIGHT + HOUR).get('s')?.byModel['claude-opus-5']?.output, 5);
  assert.equal((await claude.scan()).bytesRead, 0);
});

test('a file that fails half-way leaves its session as the files before it made it', async (t) => {
  const { write, collector, outputTokens } = setUp(t);
  // More than one chunk, so that lines are handed out before the read fails.
  const filler = line({ type: 'attachment', text: 'x'.repeat(1_100_000) });
  write('s.jsonl', prompt(EIGHT) + response('m', EIGHT, 5));
  write('s/subagents/bad.jsonl', response('sub', EIGHT, 7) + filler);
  write('other.jsonl', prompt(EIGHT) + response('lost', EIGHT, 9) + filler);
  const { errors } = await collector({ fs: new BrokenFs('bad.jsonl') }).scan();
  assert.match(errors.join(), /bad\.jsonl: disk error$/);
  assert.deepEqual(outputTokens(), [
    ['other', 9],
    ['s', 5],
  ]);
  await collector().scan();
  assert.deepEqual(outputTokens(), [
    ['other', 9],
    ['s', 12],
  ]);
});

test('an import that breaks off loses and doubles nothing', async (t) => {
  const { store, write, collector, outputTokens } = setUp(t);
  for (let i = 0; i < 5; i += 1) write(`s${i}.jsonl`, prompt(EIGHT) + response('m', EIGHT, i + 1));
  write('s0/subagents/a.jsonl', response('sub', EIGHT, 10));
  // Every file takes long enough for a commit, and the third commit fails after all its writes.
  const clock = new FakeClock();
  const fs = new (class extends LocalFs {
    override stat(filePath: string) {
      clock.advance(10_000);
      return super.stat(filePath);
    }
  })();
  let commits = 0;
  const failing: SignalStore = new Proxy(store, {
    get(target, name) {
      if (name !== 'transaction') {
        const value = Reflect.get(target, name, target);
        return typeof value === 'function' ? value.bind(target) : value;
      }
      return <T>(run: () => T) =>
        store.transaction(() => {
          const result = run();
          commits += 1;
          if (commits === 5) throw new Error('disk full');
          return result;
        });
    },
  });
  const claude = collector({ store: failing, fs, clock });
  await assert.rejects(claude.scan(), /disk full/);
  const stored = outputTokens().length;
  assert.ok(stored > 0 && stored < 5, `${stored} sessions were stored`);
  await claude.scan();
  assert.deepEqual(
    outputTokens().map(([, output]) => output),
    [11, 2, 3, 4, 5],
  );
});

test('a session of an older version is read again from its transcripts, if they are still there', async (t) => {
  const { store, write, collector, outputTokens, blocks } = setUp(t);
  write('s.jsonl', prompt(EIGHT) + response('m', EIGHT, 5));
  await collector().scan();
  const [row] = blocks();
  const old = { version: 2, messageTimes: [EIGHT] };
  store.kvSet('claude.session.s', old);
  store.kvSet('claude.session.gone', old);
  const result = await collector().scan();
  assert.equal(result.statesMigrated, 1);
  assert.deepEqual(outputTokens(), [
    ['gone', undefined],
    ['s', 5],
  ]);
  assert.deepEqual(blocks(), [row]);
});

test('after a recovery sessions are read again from their transcripts, and stay as they were without', async (t) => {
  const { store, write, collector, outputTokens, blocks } = setUp(t);
  // So many that the first ones are folded into the totals, where nothing tells them apart any more.
  const responses = (id: string) => Array.from({ length: 64 }, (_, at) => response(id + at, EIGHT + at * 2 * MINUTE));
  write('s.jsonl', prompt(EIGHT) + responses('s').join(''));
  const gone = write('gone.jsonl', prompt(EIGHT) + responses('gone').join(''));
  await collector().scan();
  const before = [outputTokens(), blocks()];
  rmSync(gone);
  for (const key of store.kvKeys().filter((key) => !outlivesRecovery(key))) store.kvDelete(key);
  await collector().scan();
  assert.deepEqual([outputTokens(), blocks()], before);
});

test('a transcript that was replaced counts once, together with the other files of its session', async (t) => {
  const { write, collector, outputTokens } = setUp(t);
  const file = write('s.jsonl', prompt(EIGHT) + response('m', EIGHT, 5));
  write('s/subagents/a.jsonl', response('sub', EIGHT, 7));
  const claude = collector();
  await claude.scan();
  writeFileSync(file, prompt(EIGHT + 1000, 'edited') + response('m', EIGHT, 5) + response('n', EIGHT, 2));
  write('s/subagents/a.jsonl', response('sub2', EIGHT, 1));
  await claude.scan();
  assert.deepEqual(outputTokens(), [['s', 15]]);
  await claude.scan();
  assert.deepEqual(outputTokens(), [['s', 15]]);
});

test('what was deleted stays deleted, whatever is read later', async (t) => {
  const { store, write, collector, outputTokens, blocks } = setUp(t);
  const claude = collector();
  write('s.jsonl', prompt(EIGHT, 'secret') + response('a', EIGHT, 1) + prompt(EIGHT + 3 * HOUR, 'later'));
  write('t.jsonl', prompt(EIGHT));
  await claude.scan();

  store.deleteRange(EIGHT, EIGHT + HOUR);
  const result = deleteSessionRange(store, OPTIONS, EIGHT, EIGHT + HOUR, CLAUDE_SOURCE);
  claude.dropCaches();
  assert.deepEqual(result, { changed: 1, removed: 1 });
  assert.deepEqual(blocks().length, 1);

  // A new installation of the positions, as after a restored folder: everything is read again.
  for (const key of store.kvKeys('claude.tail.')) store.kvDelete(key);
  for (const key of store.kvKeys('claude.session.')) store.kvDelete(key);
  claude.dropCaches();
  await claude.scan();
  assert.deepEqual(outputTokens(), [['s', undefined]]);
  assert.equal(claude.getSessions(0, Number.MAX_SAFE_INTEGER)[0]?.firstPrompt, undefined);
});

test('deleted ranges merge, and only the latest are remembered', (t) => {
  const { store } = setUp(t);
  const remember = (fromMs: number, untilMs: number) => rememberDeletedRange(store, fromMs, untilMs, CLAUDE_SOURCE);
  for (const [from, until] of [
    [10, 12],
    [11, 13],
    [13, 14],
    [5, 5],
  ] as const)
    remember(from, until);
  assert.deepEqual(readDeletedRanges(store, CLAUDE_SOURCE), [{ fromMs: 10, untilMs: 14 }]);
  for (let i = 0; i < 64; i += 1) remember(100 + 2 * i, 101 + 2 * i);
  const ranges = readDeletedRanges(store, CLAUDE_SOURCE);
  assert.deepEqual([ranges.length, ranges[0]?.fromMs], [64, 100]);
});

test('retention drops ended sessions and the positions of files that are gone', async (t) => {
  const { store, write, collector, outputTokens } = setUp(t);
  const ended = write('ended.jsonl', prompt(EIGHT));
  utimesSync(ended, EIGHT / 1000, EIGHT / 1000);
  const gone = write('gone.jsonl', prompt(EIGHT));
  utimesSync(gone, EIGHT / 1000, EIGHT / 1000);
  write('running.jsonl', prompt(EIGHT + 2 * HOUR) + response('m', EIGHT + 2 * HOUR, 1));
  const claude = collector();
  await claude.scan();
  rmSync(gone);
  assert.deepEqual(await claude.pruneBefore(EIGHT + HOUR), { states: 2, tails: 1 });
  assert.deepEqual(outputTokens(), [['running', 1]]);
  assert.equal(store.kvKeys('claude.tail.').length, 2);
  write('ended.jsonl', response('m', EIGHT + 5 * HOUR, 3));
  await claude.scan();
  assert.deepEqual(outputTokens()[0], ['running', 1]);
  assert.deepEqual(outputTokens()[1], ['ended', 3]);
});

test('a session that changes while all are loaded or pruned stays as it is then', async (t) => {
  const { store } = setUp(t);
  const cache = () => new SessionStateCache(store, CLAUDE_SOURCE);
  const stateAt = (atMs: number) => ({ ...createSessionState('s', ''), messageTimes: [atMs] });
  for (const sessionId of ['deleted', 'ended', 'lasting']) cache().store(sessionId, stateAt(EIGHT));
  const states = cache();
  const loading = states.load();
  states.store('lasting', stateAt(EIGHT + HOUR));
  states.delete('deleted');
  await loading;
  const read = t.mock.method(store, 'kvGet');
  const lastMessages = states.all().map(({ lastMessageMs }) => lastMessageMs);
  assert.deepEqual([lastMessages, read.mock.callCount()], [[EIGHT, EIGHT + HOUR], 0]);

  const pruning = cache().pruneBefore(EIGHT + 2 * HOUR);
  states.store('lasting', stateAt(EIGHT + 3 * HOUR));
  assert.deepEqual([await pruning, store.kvKeys()], [1, ['claude.session.lasting']]);
});

test('a seeded collector reads only what comes afterwards', async (t) => {
  const { write, collector, outputTokens } = setUp(t);
  write('s.jsonl', response('m', EIGHT, 5));
  const broken = collector({
    fs: new (class extends LocalFs {
      override async stat(): Promise<never> {
        throw new Error('offline');
      }
    })(),
  });
  const claude = collector();
  assert.equal(await seedAllAtEnd([null, broken, claude]), false);
  assert.equal(await seedAllAtEnd([claude]), true);
  write('s.jsonl', prompt(EIGHT + HOUR) + response('n', EIGHT + HOUR, 2));
  await claude.scan();
  assert.deepEqual(outputTokens(), [['s', 2]]);
});

test('a deletion behind the collector’s back is seen after the next write', async (t) => {
  const { store, write, collector } = setUp(t);
  write('s.jsonl', prompt(EIGHT));
  const claude = collector();
  await claude.scan();
  const [state] = claude.getStates();
  assert.equal(claude.getStates()[0], state);
  assert.equal(Object.isFrozen(state?.messageTimes), true);
  store.kvDelete('claude.session.s');
  assert.deepEqual(claude.getStates(), []);
});

/** Hours apart, so that most are folded into the totals, where a second reading would add them again. */
const MANY_RESPONSES = Array.from({ length: 200 }, (_, i) => response(`m${i}`, EIGHT + i * 10 * MINUTE)).join('');

test('transcripts that were moved, and moved back, are not counted again', async (t) => {
  const { write, collector, outputTokens } = setUp(t);
  const folder = path.dirname(write('s.jsonl', prompt(EIGHT) + MANY_RESPONSES));
  write('s/subagents/a.jsonl', response('sub', EIGHT, 7));
  const claude = collector();
  await claude.scan();
  renameSync(folder, `${folder}-renamed`);
  appendFileSync(`${folder}-renamed/s.jsonl`, response('new', EIGHT + 40 * HOUR, 3));
  await claude.scan();
  assert.deepEqual(outputTokens(), [['s', 210]]);
  renameSync(`${folder}-renamed`, folder);
  assert.equal((await claude.scan()).bytesRead, 0);
});

test('a replaced transcript starts its session over, also when its first usable line comes later', async (t) => {
  for (const meanwhile of ['', line({ type: 'attachment' })]) {
    const { write, collector, outputTokens } = setUp(t);
    const file = write('s.jsonl', MANY_RESPONSES);
    await collector().scan();
    writeFileSync(file, meanwhile);
    await collector().scan();
    write('s.jsonl', MANY_RESPONSES);
    await collector().scan();
    assert.deepEqual(outputTokens(), [['s', 200]]);
  }
});

test('a session keeps no row of a block that it no longer has', async (t) => {
  const { write, collector, blocks } = setUp(t);
  const minutes = () => blocks().map(({ beginMs, data }) => `${data['sessionId']} ${(beginMs - EIGHT) / MINUTE}`);
  const file = write('s.jsonl', prompt(EIGHT) + prompt(EIGHT + 45 * MINUTE));
  write('other.jsonl', prompt(EIGHT + 10 * MINUTE));
  await collector().scan();
  write('s.jsonl', prompt(EIGHT + 90 * MINUTE));
  await collector({ options: { blockGapMinutes: 60 } }).scan();
  assert.deepEqual(minutes(), ['s 0', 'other 10']);
  writeFileSync(file, prompt(EIGHT + 5 * HOUR));
  await collector().scan();
  assert.deepEqual(minutes(), ['other 10', 's 300']);
});

test('"workspace only" stores no text again that a collector had read before it was taken out', async (t) => {
  const { store, write, collector } = setUp(t);
  write('s.jsonl', prompt(EIGHT, 'secret prompt'));
  await collector().scan();
  const late = collector({ options: { titles: 'workspaceOnly' } });
  assert.equal(late.getStates()[0]?.firstPrompt, 'secret prompt');
  applyTitleMode(store, 'workspaceOnly');
  write('s.jsonl', prompt(EIGHT + MINUTE));
  await late.scan();
  assert.doesNotMatch(JSON.stringify(store.kvKeys().map((key) => store.kvGet(key))), /secret/);
});

test('"workspace only" answers no text that was recorded before, and takes it out of the store', async (t) => {
  const { store, write, collector, blocks } = setUp(t);
  write('s.jsonl', line({ type: 'summary', summary: 'secret title' }) + prompt(EIGHT, 'secret prompt'));
  const everything = () => JSON.stringify([blocks(), store.kvKeys().map((key) => store.kvGet(key))]);
  for (const scope of [store, createScopedStore(store, 'nas')]) {
    applyTitleMode(store, 'summary');
    await collector({ store: scope }).scan();
    const [session] = collector({ store: scope, options: { titles: 'workspaceOnly' } }).getSessions(0, EIGHT + HOUR);
    assert.deepEqual([session?.title, session?.firstPrompt], ['demo', undefined]);
    assert.match(everything(), /secret/);
    applyTitleMode(store, 'workspaceOnly');
    assert.doesNotMatch(everything(), /secret/);
  }
  assert.deepEqual(
    blocks()
      .map(({ source }) => source)
      .sort(),
    ['nas', undefined],
  );
});
