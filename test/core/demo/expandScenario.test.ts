import assert from 'node:assert/strict';
import { test } from 'node:test';
import { localTime } from '../../../src/core/demo/calendar.js';
import { scenarioSchema, worldSchema } from '../../../src/core/demo/data/format.js';
import { localizeWorld } from '../../../src/core/demo/data/textPairs.js';
import { type ExpandedDay, expandScenario } from '../../../src/core/demo/expansion/expandScenario.js';
import { makeRandom } from '../../../src/core/demo/random.js';
import { assertValidNote } from '../../../src/core/store/contract.js';
import { localIsoTime } from '../../../src/shared/base/time.js';
import type { SignalType, StoredSignal, WifiScanData } from '../../../src/shared/model/signals.js';
import { block, RAW_WORLD, rawScenario } from '../../support/demoData.js';

process.env['TZ'] = 'Europe/Vienna';

const DATE = '2026-03-10';
const WORLD = worldSchema.parse(localizeWorld(RAW_WORLD, 'en'));
const IDE = { app: 'code', repository: 'shop', files: ['src/a.ts', 'src/b.ts'] };
const PAGES = { titles: ['one', 'two'] };

function expand(blocks: object[], { date = DATE, nowMs = Number.MAX_SAFE_INTEGER, ...fields }: Options = {}) {
  return expandScenario(WORLD, scenarioSchema.parse(rawScenario(blocks, fields)), { date, nowMs, language: 'en' });
}
type Options = { date?: string; nowMs?: number; seed?: number; wifi?: unknown };

const rows = (day: ExpandedDay, type: SignalType) => day.signals.filter((row) => row.type === type);
const clock = (ms: number | null) => (ms === null ? '' : localIsoTime(ms).slice(11, 19).replace(/:00$/, ''));
const told = (day: ExpandedDay, type: SignalType, ...fields: string[]) =>
  rows(day, type).map(({ beginMs, endMs, data }) =>
    [`${clock(beginMs)}-${clock(endMs)}`, ...fields.map((field) => String(data[field]))].join(' '),
  );

test('a block depends on nothing but itself, its place and the seed', () => {
  const afternoon = block('ide', '13:00-16:00', {
    ...IDE,
    terminal: ['make'],
    commits: [{ at: '14:00', message: 'm' }],
  });
  const after = (morning: object, options?: Options) =>
    expand([morning, afternoon], options).signals.filter(({ beginMs }) => beginMs >= localTime(DATE, '13:00'));
  const before = after(block('browser', '08:00-09:00', PAGES));
  assert.deepEqual(after(block('mail', '08:00-11:00', { subjects: ['s'] })), before);
  const reseeded = after(block('browser', '08:00-09:00', PAGES), { seed: 2 });
  assert.notDeepEqual(reseeded, before);
  const commitId = (signals: StoredSignal[]) => signals.find(({ type }) => type === 'git.commit')?.id;
  assert.equal(commitId(reseeded), commitId(before));
});

test('windows fill their block without a gap or a repetition, and their titles are text', () => {
  const day = expand([block('ide', '08:00-12:00', { ...IDE, files: ['x/$&.ts', 'b.ts'], terminal: [] })]);
  const windows = rows(day, 'window.active');
  const titles = windows.map(({ data }) => data['WindowTitle']);
  assert.deepEqual([...new Set(titles)].sort(), ['$&.ts - Shop', 'b.ts - Shop']);
  assert.ok(titles.every((title, index) => title !== titles[index - 1]));
  assert.deepEqual(
    [...windows.map(({ beginMs }) => beginMs), localTime(DATE, '12:00')],
    [localTime(DATE, '08:00'), ...windows.map(({ endMs }) => endMs)],
  );
  assert.equal(windows[0]?.data['ProcessId'], 10_283);
});

test('switching never stays, however small the weight of the other window is', () => {
  const between = [
    { kind: 'ide', ...IDE, branch: 'topic' },
    { kind: 'mail', subjects: ['s'], weight: 1e-300 },
  ];
  const day = expand([block('switching', '08:00-09:00', { between })]);
  const programs = rows(day, 'window.active').map(({ data }) => data['ProcessName']);
  assert.ok(programs.length > 60 && programs.every((name, index) => name === (index % 2 === 0 ? 'Code' : 'Outlook')));
  assert.deepEqual(told(day, 'git.checkout', 'from', 'to'), ['08:00- main topic']);
});

test('a work tree stays on its branch, and the files of a commit are saved half a minute before it', () => {
  const commit = { at: '10:30', message: 'm', files: ['doc/Read.md', 'DOC/read.md'], insertions: 1, deletions: 0 };
  const day = expand([
    block('ide', '08:00-09:00', { ...IDE, branch: 'topic' }),
    block('ide', '09:00-10:00', { ...IDE, worktree: 'fix', commits: [{ at: '09:30', message: 'm' }] }),
    block('ide', '10:00-11:00', { ...IDE, commits: [commit] }),
  ]);
  assert.deepEqual(told(day, 'git.checkout', 'to'), ['08:00:20- topic']);
  const commits = rows(day, 'git.commit');
  assert.deepEqual(
    commits.map(({ data }) => [data['ArtifactUri'], data['branch'], data['Committer']]),
    [
      ['C:\\src\\Shop-fix', 'main', 'Ann <a@firm.example>'],
      ['C:\\src\\Shop', 'topic', 'Ann <a@firm.example>'],
    ],
  );
  const saved = clock((commits[1]?.beginMs ?? 0) - 30_000);
  assert.deepEqual(
    told(day, 'file.changed', 'FilePath', 'count').filter((line) => line.includes('.md')),
    [`${saved}-${saved} C:\\src\\Shop\\doc\\Read.md 2`],
  );
});

test('over SSH the window is here, and files, git and the login are there', () => {
  const git = {
    branch: 'b',
    commits: [{ at: '08:30', message: 'm' }],
    events: [{ at: '08:40', kind: 'push', ref: 'r' }],
  };
  const day = expand([
    block('ssh', '08:00-11:00', { host: 'box', repository: 'shop', files: ['a/B.c'], terminal: ['make'], ...git }),
  ]);
  const there = day.signals.filter(({ source }) => source === 'box');
  const types = ['git.checkout', 'git.commit', 'git.event', 'ssh.session', 'file.changed'];
  assert.deepEqual([...new Set(there.map(({ type }) => type))], types);
  assert.deepEqual(
    day.signals.filter(({ id }) => id.startsWith('box|')),
    there,
  );
  assert.equal(there.at(-1)?.data['FilePath'], '/home/ann/src/shop/a/B.c');
  const titles = new Set(rows(day, 'window.active').map(({ data }) => data['WindowTitle']));
  assert.deepEqual([...titles].sort(), ['ann@box: ~/src/shop', 'ann@box: ~/src/shop > make']);
});

const WORKING_DAY = [
  block('meeting', '08:00-09:00', { app: 'call', title: 'x' }),
  block('meeting', '09:04-10:00', { app: 'call', title: 'y', microphone: false }),
  block('browser', '10:05-12:00', PAGES),
  block('break', '12:00-13:00', { suspend: true, locked: false }),
  block('browser', '13:00-14:00', PAGES),
  block('break', '14:00-14:30'),
  { kind: 'note', at: '13:10', text: 'point', repository: 'shop' },
  { kind: 'note', at: '13:15', to: '15:00', text: 'span' },
];

test('presence, microphone and networks follow from the blocks', () => {
  const day = expand(WORKING_DAY, { wifi: 'office' });
  assert.deepEqual(told(day, 'computer.active', 'beginSource', 'endReason'), [
    '07:57-12:00 boot suspend',
    '13:00-15:02 resume shutdown',
  ]);
  assert.deepEqual(told(day, 'user.active', 'endReason'), [
    '08:00-10:00 idle',
    '10:05-12:00 suspend',
    '13:00-14:00 lock',
  ]);
  assert.deepEqual(told(day, 'session.locked'), ['14:00-14:30']);
  assert.deepEqual(told(day, 'audio.capture'), ['08:00:20-08:59:50']);
  assert.deepEqual(told(day, 'wifi.connected', 'SSID'), ['07:57-12:00 Office', '13:00-15:02 Office']);
  assert.deepEqual(
    day.notes.map(({ workspace }) => workspace),
    ['repo:git.example/firm/shop', null],
  );

  const random = makeRandom('day/1/-1/wifi');
  const expected = Array.from({ length: 6 }, () => {
    const own = Math.min(100, 96 + Math.floor(random() * 7));
    return random() < 0.5 ? [own, 8 + Math.floor(random() * 5)] : [own];
  });
  const scans = rows(expand(WORKING_DAY, { wifi: [{ network: 'office', from: '08:00', to: '10:00' }] }), 'wifi.scan');
  assert.deepEqual(
    scans.map(({ data }) => (data as WifiScanData).networks.map(({ signal }) => signal)),
    expected,
  );
});

test('today looks like a day that is being recorded', () => {
  const nowMs = localTime(DATE, '13:30');
  const day = expand(WORKING_DAY, { nowMs });
  assert.ok(day.signals.every(({ beginMs, endMs }) => (endMs ?? beginMs) <= nowMs));
  assert.deepEqual(told(day, 'computer.active', 'endReason'), ['07:57-12:00 suspend', '13:00-13:30 null']);
  assert.deepEqual(
    day.notes.map(({ text }) => text),
    ['point'],
  );
});

test('a change of the clocks leaves nothing that runs backwards or that the store refuses', () => {
  const skipped = [block('break', '02:50-03:10'), { kind: 'note', at: '02:50', to: '03:10', text: 'x' }];
  const spring = expand(skipped, { date: '2026-03-29', wifi: [{ network: 'office', from: '02:50', to: '03:10' }] });
  assert.deepEqual(
    spring.signals.map(({ type }) => type),
    ['computer.active'],
  );
  assert.equal(spring.notes[0]?.endMs, null);
  assertValidNote(expand([{ kind: 'note', at: '00:00', to: '23:59', text: 'x' }], { date: '2026-10-25' }).notes[0]);
});

const session = (agent: string, fields: object) =>
  block('agent', '09:00-11:00', {
    agent,
    repository: 'shop',
    model: 'large',
    prompts: ['09:00', '09:10', '11:00'].map((at) => ({ at, text: `at ${at}` })),
    ...fields,
  });

test("sessions are what the agents' parsers make of their lines", () => {
  const day = expand([session('claude-code', { title: 'Title', subagentModel: 'small' }), session('codex', {})]);
  assert.deepEqual(
    rows(day, 'agent.block').map(({ data }) => [data['agent'], data['title'], data['promptCount']].join()),
    ['claude-code,Title,2', 'claude-code,Title,1', 'codex,at 09:00,2', 'codex,at 09:00,1'],
  );
  assert.deepEqual(
    day.sessions.map(({ kvKey, state }) => [
      kvKey.replace(state.sessionId, ''),
      state.project,
      ...new Set(Object.values(state.usageByMessageId).map(({ model }) => model)),
    ]),
    [
      ['claude.session.', 'C:\\src\\Shop', 'large', 'small'],
      ['codex.session.', 'C:\\src\\Shop', 'large'],
    ],
  );
});

test('a session exists from its first prompt on, not from its title or the opening of its turn', () => {
  for (const agent of [session('claude-code', { title: 'Title' }), session('codex', {})]) {
    const [promptMs = 0] = expand([agent]).sessions[0]?.state.promptTimes ?? [];
    assert.deepEqual(expand([agent], { nowMs: promptMs - 1 }).sessions, []);
    assert.deepEqual(expand([agent], { nowMs: promptMs }).sessions[0]?.state.messageTimes, [promptMs]);
  }
});
