import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AttrSession } from '../../../src/shared/attribution/attrSignal.js';
import type { DayMaterial } from '../../../src/shared/topics/dayMaterial.js';
import {
  buildTopicBlocks,
  outlineTopicBlocks,
  type TopicBlocksInput,
  type TopicNote,
} from '../../../src/shared/topics/topicBlocks.js';
import { at, span } from '../../support/at.js';
import { signal } from '../../support/signals.js';

const REPOS = ['billing', 'shop'].map((name) => ({ workTree: `C:\\work\\${name}`, key: `git/${name}`, isMain: true }));

/** Enough other titles before the day that a word of two titles counts as rare. */
const HISTORY: DayMaterial[] = [
  { dayStartMs: -at('24:00'), windowTexts: Array.from({ length: 600 }, (_, i) => `#${i}`), files: [], git: [] },
];

function active(times: string) {
  return signal({ type: 'user.active', ...span(times) });
}

function window(WindowTitle: string, times: string) {
  return signal({ ...span(times), data: { ProcessName: 'viewer', WindowTitle } });
}

function commit(time: string, repo: string, Id = time) {
  const data = { Id, ArtifactUri: `C:\\work\\${repo}`, ChangeSetComment: `Fix ${Id}` };
  return signal({ type: 'git.commit', beginMs: at(time), data });
}

function session(id: string, title: string, project: string, turns: string[]): AttrSession {
  const spans = turns.map(span);
  return {
    id,
    agent: 'codex',
    project,
    title,
    blocks: spans.map((turn) => ({ ...turn, promptCount: 1 })),
    prompts: spans.map(({ beginMs }) => beginMs),
    turnEnds: spans.map(({ endMs }) => endMs),
  };
}

function note(id: string, times: string, fields: Partial<TopicNote> = {}): TopicNote {
  return { id, ...span(times), text: id, workspace: null, running: false, ...fields };
}

function build(input: Partial<TopicBlocksInput>) {
  const day = { dayStartMs: 0, nextDayMs: at('24:00'), fromMs: 0, toMs: at('24:00') };
  return buildTopicBlocks({
    signals: [],
    sessions: [],
    repos: REPOS,
    history: HISTORY,
    identity: [],
    ...day,
    ...input,
  });
}

/** Blocks such as `r:repo:git/shop 09:00-09:30`. */
function blocksOf(input: Partial<TopicBlocksInput>): string[] {
  const clock = (atMs: number) => new Date(atMs).toISOString().slice(11, atMs % 60_000 === 0 ? 16 : 19);
  return build(input).blocks.map(({ topic, beginMs, endMs }) => `${topic} ${clock(beginMs)}-${clock(endMs)}`);
}

test('a window finds its topic by title, by repository, by time or among its like', () => {
  const sessions = [
    session('zebra', 'Zebra enclosure', '', ['09:00-09:01']),
    session('totals', 'Fix totals', 'C:\\work\\billing', ['10:00-10:01']),
    session('refunds', 'Add refunds', 'C:\\work\\billing', ['11:00-11:01']),
  ];
  const signals = [
    active('08:30-12:30'),
    window('Pictures of a zebra', '08:40-08:41'),
    window('billing overview', '10:55-11:00'),
    window('shop overview', '08:30-08:31'),
    window('feeding plan', '08:56-09:00'),
    window('giraffe house', '12:00-12:10'),
    window('giraffe weight chart', '12:10-12:15'),
    window('2026', '12:20-12:21'),
  ];
  const { blocks } = build({ signals, sessions });
  const windows = blocks.flatMap(({ reasons }) => reasons.windows);
  assert.deepEqual(
    windows.map(({ title, how, topic }) => [title, how, topic]),
    [
      ['shop overview', 'repo', 'r:repo:git/shop'],
      ['Pictures of a zebra', 'title', 's:zebra'],
      ['feeding plan', 'time', 's:zebra'],
      ['billing overview', 'repo-time', 's:refunds'],
      ['giraffe house', 'open', 'o:1'],
      ['giraffe weight chart', 'open', 'o:1'],
      ['2026', 'none', null],
    ],
  );
});

test('a glance at something else does not cut a block, work on it does', () => {
  const visiting = (glance: string) => {
    const [begin = '', end = ''] = glance.split('-');
    return [
      active('09:00-10:00'),
      window('shop overview', `09:00-${begin}`),
      window('billing overview', glance),
      window('shop overview', `${end}-10:00`),
    ];
  };
  assert.deepEqual(blocksOf({ signals: visiting('09:30-09:32') }), ['r:repo:git/shop 09:00-10:00']);
  assert.deepEqual(blocksOf({ signals: visiting('09:30-09:33') }), [
    'r:repo:git/shop 09:00-09:30',
    'r:repo:git/billing 09:30-09:33',
    'r:repo:git/shop 09:33-10:00',
  ]);
});

test('a short absence stays inside a block, a break ends it', () => {
  const returning = (time: string) => [
    active('09:00-09:10'),
    active(`${time}-09:30`),
    window('shop overview', '09:00-09:30'),
  ];
  assert.deepEqual(blocksOf({ signals: returning('09:24') }), ['r:repo:git/shop 09:00-09:30']);
  assert.deepEqual(blocksOf({ signals: returning('09:25') }), [
    'r:repo:git/shop 09:00-09:10',
    'r:repo:git/shop 09:25-09:30',
  ]);
});

test('blocks end where the requested range ends, also inside a minute', () => {
  const signals = [active('09:00-10:00'), window('shop overview', '09:00-10:00')];
  const range = { fromMs: at('09:10:20'), toMs: at('09:20:40') };
  assert.deepEqual(blocksOf({ signals, ...range }), ['r:repo:git/shop 09:10:20-09:20:40']);
  assert.deepEqual(blocksOf({ signals, fromMs: at('30:00'), toMs: at('40:00') }), []);
});

test('a note takes its minutes, and of two notes the later one does', () => {
  const signals = [active('09:00-10:00'), window('shop overview', '09:00-10:00')];
  const notes = [
    note('b', '09:20-09:40'),
    note('a', '09:10-09:30', { text: ' \n Call with the test team\nmore', workspace: 'repo:git/billing' }),
    note('c', '13:00-13:05', { running: true }),
  ];
  assert.deepEqual(blocksOf({ signals, notes }), [
    'r:repo:git/shop 09:00-09:10',
    'n:a 09:10-09:20',
    'n:b 09:20-09:40',
    'r:repo:git/shop 09:40-10:00',
    'n:c 13:00-13:05',
  ]);
  const result = build({ signals, notes });
  assert.deepEqual(
    result.topics.find(({ id }) => id === 'n:a'),
    {
      id: 'n:a',
      kind: 'note',
      name: 'Call with the test team',
      context: 'billing',
      contextKey: 'repo:git/billing',
      noteId: 'a',
      running: false,
      words: ['call', 'team'],
    },
  );
  const { points, bySource, carriedMinutes, windows } = result.blocks[1]?.reasons ?? {};
  assert.deepEqual([points, bySource, carriedMinutes], [10, [{ source: 'note', points: 10, minutes: 10 }], 0]);
  assert.equal(windows?.[0]?.title, 'shop overview');
});

test('a commit speaks for the minutes before it, unless the agent made it alone', () => {
  const sessions = [session('s', 'Long refactoring', 'C:\\work\\billing', ['09:00-10:00'])];
  const commitsOf = (...signals: ReturnType<typeof signal>[]) =>
    build({ signals: [active('08:00-12:00'), ...signals], sessions }).blocks.flatMap(({ reasons }) =>
      reasons.commits.map(({ subject }) => subject),
    );
  assert.deepEqual(commitsOf(commit('09:30', 'billing')), []);
  assert.deepEqual(commitsOf(commit('09:10', 'billing')), ['Fix 09:10']);
  assert.deepEqual(commitsOf(commit('10:30', 'billing')), ['Fix 10:30']);
  assert.deepEqual(commitsOf(commit('10:30', 'shop', 'x'), commit('10:31', 'shop', 'x')), ['Fix x']);
});

test('the outline has the blocks and topics of the full result', () => {
  const input = { signals: [active('09:00-10:00'), window('giraffe house', '09:00-10:00')] };
  const full = build(input);
  const bare = build({ ...input, withReasons: false });
  assert.deepEqual(outlineTopicBlocks(bare), outlineTopicBlocks(full));
  assert.equal(bare.blocks[0]?.reasons.points, 0);
  assert.equal(full.blocks[0]?.reasons.points, 120);
  assert.equal(full.topics.at(-1)?.id, 'unclear');
});

test('a day without anything has no blocks but still its topics', () => {
  assert.deepEqual(build({}), { topics: [{ id: 'unclear', kind: 'unclear', name: '', words: [] }], blocks: [] });
  assert.deepEqual(blocksOf({ signals: [active('09:00-09:05')] }), ['unclear 09:00-09:05']);
});
