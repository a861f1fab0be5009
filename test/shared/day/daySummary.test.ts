import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildDayLog } from '../../../src/shared/day/dayLog.js';
import { buildDayOverview, isRoundedAway } from '../../../src/shared/day/dayOverview.js';
import { buildDaySummary, type DaySummaryInput, forgottenTopic } from '../../../src/shared/day/daySummary.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import type { Topic } from '../../../src/shared/topics/topic.js';
import { at, span } from '../../support/at.js';

// The days of these tests begin at 0.
process.env['TZ'] = 'UTC';

function summaryOf(minutes: Record<string, number>, input: Partial<DaySummaryInput> = {}) {
  return buildDaySummary({
    dayStartMs: 0,
    contexts: [],
    contextMinutes: new Map(Object.entries(minutes)),
    unassignedKey: 'unklar',
    runs: [],
    commitsByContext: new Map(),
    meetings: [],
    commits: [],
    sessions: [],
    titles: new Map(),
    ...input,
  });
}

function run(contextKey: string, times: string) {
  return { ...span(times), contextKey };
}

function commit(time: string, key: string | null, repo: string) {
  return { atMs: at(time), key, repo, message: `in ${repo}` };
}

test('topics are the contexts with at least a minute, longest first, then by name', () => {
  const summary = summaryOf(
    { b: 30, a: 30, brief: 0.9, unklar: 12, c: 1 },
    {
      contexts: [{ key: 'a', label: 'Zeta', kind: 'app' }],
      runs: [run('unklar', '09:00-09:12'), run('a', '08:00-08:30')],
    },
  );
  assert.deepEqual(
    summary.topics.map(({ label, kind, ms }) => [label, kind, ms]),
    [
      ['b', 'workspace', at('00:30')],
      ['Zeta', 'app', at('00:30')],
      ['c', 'workspace', at('00:01')],
    ],
  );
  assert.deepEqual(summary.band, [
    { ...span('08:00-08:30'), key: 'a' },
    { ...span('09:00-09:12'), key: null },
  ]);
  assert.deepEqual([summary.assignedMs, summary.unassignedMs], [at('01:01'), at('00:12')]);
  assert.deepEqual(summary.unassignedRanges, [span('09:00-09:12')]);
});

test('a topic shows up to four pieces of evidence, its commits included', () => {
  const sessions = ['1', '1', '', '2', '3', '4', '5'].map((label) => ({ key: 'a', label, agent: 'Codex' }));
  const evidenceOf = (input: Partial<DaySummaryInput>) => summaryOf({ a: 60 }, input).topics[0]?.evidence;
  assert.deepEqual(evidenceOf({ sessions }), ['Codex: 1', 'Codex: 2', 'Codex: 3', 'Codex: 4']);
  assert.equal(evidenceOf({ sessions, commitsByContext: new Map([['a', 2]]) })?.length, 3);
  assert.deepEqual(evidenceOf({ titles: new Map([['a', 'main.ts']]) }), ['main.ts']);
  assert.equal(summaryOf({ a: 60 }, { sessions }).topics[0]?.sessions, 7);
});

test('short calls, short topics, commits in passing and work at the edges are easily forgotten', () => {
  const summary = summaryOf(
    { long: 60, other: 60, inCall: 10, short: 10, never: 5 },
    {
      runs: [
        run('long', '06:30-07:30'),
        run('other', '10:00-11:00'),
        run('inCall', '12:00-12:10'),
        run('short', '13:00-13:10'),
        run('long', '18:50-19:20'),
      ],
      meetings: [
        { ...span('12:05-12:15'), label: 'Jour fixe', app: 'Teams' },
        { ...span('14:00-14:15'), label: 'Planning', app: 'Teams' },
        { ...span('15:00-15:00'), label: 'Nothing', app: 'Teams' },
      ],
      commits: [
        commit('10:30', 'long', 'repo'),
        commit('10:20', 'long', 'repo'),
        commit('10:25', 'other', 'same'),
        commit('10:40', null, 'loose'),
        commit('10:45', 'short', 'named already'),
        commit('22:00', 'long', 'outside every run'),
      ],
    },
  );
  assert.deepEqual(
    summary.forgotten.map(({ kind, what, atMs, ms }) => [kind, what, atMs, ms]),
    [
      ['early', 'long', at('06:30'), at('00:30')],
      ['commit', 'repo', at('10:20'), 0],
      ['commit', 'loose', at('10:40'), 0],
      ['call', 'Jour fixe', at('12:05'), at('00:10')],
      ['short', 'short', at('13:00'), at('00:10')],
      ['late', 'long', at('19:00'), at('00:20')],
      ['short', 'never', Number.POSITIVE_INFINITY, at('00:05')],
    ],
  );
  assert.equal(summary.callCount, 2);
  assert.deepEqual(
    summary.forgotten.map((item) => forgottenTopic(summary, item)),
    ['long', 'long', 'other', 'inCall', 'short', 'long', 'never'],
  );
});

test('early and late go by the clock on the days when it changes', (t) => {
  process.env['TZ'] = 'Europe/Vienna';
  t.after(() => {
    process.env['TZ'] = 'UTC';
  });
  for (const dayKey of ['2026-03-29', '2026-10-25']) {
    const on = (time: string) => Date.parse(`${dayKey}T${time}`);
    const runs = [{ contextKey: 'long', beginMs: on('06:30'), endMs: on('19:20') }];
    const { forgotten } = summaryOf({ long: 770 }, { dayStartMs: on('00:00'), runs });
    assert.deepEqual(
      forgotten.map(({ kind, ms }) => `${kind} ${ms / 60_000}`),
      ['early 30', 'late 20'],
    );
  }
});

test('the log joins a topic across a short interruption and shows the breaks', () => {
  const rowsOf = (...runs: ReturnType<typeof run>[]) =>
    buildDayLog(summaryOf({ a: 5 }, { runs })).map((row) => {
      if (row.kind !== 'block') return row.kind;
      const { key, ms, gapMs, interruptions, forgotten } = row.block;
      return [key, ms / 60_000, gapMs / 60_000, interruptions.length, forgotten.length];
    });
  assert.deepEqual(rowsOf(run('a', '09:00-09:30'), run('b', '09:32-09:35'), run('a', '09:36-10:00')), [
    ['a', 54, 3, 1, 1],
  ]);
  assert.deepEqual(rowsOf(run('b', '08:00-08:30'), run('a', '09:00-09:30'), run('a', '09:45-10:00')), [
    ['b', 30, 0, 0, 0],
    'away',
    ['a', 30, 0, 0, 1],
    'away',
    ['a', 15, 0, 0, 0],
  ]);
  assert.deepEqual(rowsOf(run('unklar', '09:00-09:02'), run('unklar', '09:02-09:04')), [
    [null, 2, 0, 0, 0],
    [null, 2, 0, 0, 0],
    'item',
  ]);
});

test('the overview sums the calendar blocks per context, and keeps meetings apart', () => {
  const topic = (fields: Partial<Topic> & Pick<Topic, 'id' | 'kind' | 'name'>): Topic => ({ words: [], ...fields });
  const context = { context: 'billing', contextKey: 'repo:c:/work/billing' };
  const topics = [
    topic({ id: 's:1', kind: 'session', name: 'Fix totals', ...context }),
    topic({ id: 'r:x', kind: 'repo', name: 'billing', ...context }),
    topic({ id: 'm:1', kind: 'meeting', name: 'Jour fixe' }),
    topic({ id: 'o:1', kind: 'open', name: 'some words' }),
  ];
  const blocks = [
    { ...span('09:00-09:20'), topic: 's:1' },
    { ...span('09:34-09:40'), topic: 'r:x' },
    { ...span('09:55-10:00'), topic: 'r:x' },
    { ...span('10:00-10:10'), topic: 'm:1' },
    { ...span('10:10-10:12'), topic: 'o:1' },
    { ...span('10:12-10:15'), topic: 'gone' },
  ];
  const analysed = summaryOf(
    { 'repo:c:/work/billing': 5 },
    { commitsByContext: new Map([['repo:c:/work/billing', 3]]) },
  );
  const overview = buildDayOverview({ topics, blocks }, 0, 0, analysed);

  assert.deepEqual(
    overview.summary.topics.map(({ key, label, kind, ms, commits, evidence }) => [
      key,
      label,
      kind,
      ms / 60_000,
      commits,
      evidence,
    ]),
    [
      ['repo:c:/work/billing', 'billing', 'workspace', 31, 3, ['Fix totals']],
      ['m:1', 'Jour fixe', 'meeting', 10, 0, []],
    ],
  );
  assert.equal(overview.summary.unassignedMs, at('00:05'));
  assert.deepEqual(overview.summary.forgotten, analysed.forgotten);
  assert.deepEqual(
    overview.log.map((entry) => (entry.kind === 'block' ? [entry.row.key, entry.row.pieces.length] : entry.kind)),
    [['repo:c:/work/billing', 2], 'away', ['repo:c:/work/billing', 1], ['m:1', 1], [null, 2], 'item'],
  );

  const renamed = buildDayOverview({ topics, blocks }, 0, 15, analysed, (key) => ({
    key: `own:${key}`,
    label: 'Billing',
  }));
  assert.equal(renamed.summary.topics[0]?.label, 'Billing');
  assert.ok(renamed.pieces.every(({ beginMs, endMs }) => beginMs % at('00:15') === 0 && endMs % at('00:15') === 0));
});

test('the overview names a call that has no name of its own in the language of the window', (t) => {
  t.after(() => setLanguage('de'));
  setLanguage('en');
  const names = ['Besprechung (Teams)', 'Web-Anruf', 'Besprechung', 'Besprechung (Vertrieb)'];
  const topics = names.map((name): Topic => ({ id: name, kind: 'meeting', name, words: [] }));
  const blocks = names.map((topic, hour) => ({ beginMs: at(`${hour}`), endMs: at(`${hour}:30`), topic }));
  const { summary, pieces } = buildDayOverview({ topics, blocks }, 0, 0, summaryOf({}));
  const shown = ['Meeting (Teams)', 'Web call', 'Meeting', 'Besprechung (Vertrieb)'];
  assert.deepEqual(
    pieces.map(({ name, key }) => [name, key]),
    shown.map((name, i) => [name, names[i]]),
  );
  assert.deepEqual(new Set(summary.topics.map(({ label }) => label)), new Set(shown));
  assert.ok(summary.topics.every(({ evidence }) => evidence.length === 0));
});

test('a quarter of an hour of work that the rounding has no cell for is told from a break', () => {
  const times = ['09:04-09:15', '09:15-09:23', '09:23-09:30', '09:30-09:41', '10:04-10:15'];
  const blocks = times.map((each, index) => ({ ...span(each), topic: index < 2 ? 'a' : 'b' }));
  const overview = buildDayOverview({ topics: [], blocks }, 0, 15, summaryOf({}));
  const gaps = overview.log.flatMap((entry) => (entry.kind === 'away' ? entry : []));
  assert.deepEqual(
    gaps.map((gap) => [gap.beginMs, gap.endMs, isRoundedAway(overview, gap)]),
    [
      [at('09:15'), at('09:30'), true],
      [at('09:45'), at('10:00'), false],
    ],
  );
});
