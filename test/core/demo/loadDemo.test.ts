import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { loadDemo } from '../../../src/core/demo/data/loadDemo.js';
import { DemoValidationError, formatProblem } from '../../../src/core/demo/data/problems.js';
import { untranslatedTexts } from '../../../src/core/demo/data/textPairs.js';
import { block, RAW_WORLD, rawScenario, writeDemo } from '../../support/demoData.js';
import { tempFolder } from '../../support/tempFolder.js';

const IDE = { app: 'code', repository: 'shop', files: ['a.ts'] };
const PAUSE = block('break', '09:00-10:00');

async function problems(t: TestContext, files: Record<string, unknown>): Promise<string[]> {
  try {
    await loadDemo(writeDemo(tempFolder(t), { 'world.json': RAW_WORLD, ...files }));
    return [];
  } catch (error) {
    assert.ok(error instanceof DemoValidationError);
    const lines = error.problems.map(formatProblem);
    assert.equal(error.message, `Invalid demo data:\n  ${lines.join('\n  ')}`);
    return lines;
  }
}

async function dayProblems(t: TestContext, blocks: object[], fields = {}): Promise<string[]> {
  const lines = await problems(t, { 'scenarios/day.json': rawScenario(blocks, fields) });
  return lines.map((line) => line.replace('scenarios/day.json: ', ''));
}

test('a demo is loaded in one language, with its defaults, and keeps the titles of its days in both', async (t) => {
  const day = rawScenario([block('browser', '00:00-23:59', { titles: [{ de: 'Seite', en: 'Page' }] })]);
  const files = {
    'world.json': `\uFEFF${JSON.stringify(RAW_WORLD)}`,
    'scenarios/day.json': day,
    'scenarios/x.JSON': '',
  };
  const { world, scenarios } = await loadDemo(writeDemo(tempFolder(t), files), 'en');
  assert.equal(world.wifi[0]?.ssid, 'Office');
  const blocks = [block('browser', '00:00-23:59', { app: 'chrome', titles: ['Page'] })];
  assert.deepEqual(scenarios, [{ ...day, featured: true, seed: 1, blocks }]);
});

test('a value of the wrong shape is told at its place', async (t) => {
  const kinds = 'expected one of ide, ssh, browser, mail, chat, meeting, agent, switching, break, note';
  const meeting = (microphone: unknown) => block('meeting', '09:00-10:00', { app: 'call', title: 'x', microphone });
  const between = [{ kind: 'agent' }, { kind: 'ide', ...IDE }];
  const cases: [object, string | RegExp][] = [
    [{ ...PAUSE, to: '24:00' }, 'blocks[0].to: expected a local time "HH:MM", e.g. "08:10"'],
    [{ ...PAUSE, comits: [], $comment: 'x' }, 'blocks[0]: unknown field "comits", "$comment" (a typo?)'],
    [{ from: '09:00' }, `blocks[0]: missing "kind"; ${kinds}`],
    [{ kind: 7 }, `blocks[0]: unknown kind 7; ${kinds}`],
    [
      block('switching', '09:00-10:00', { between }),
      'blocks[0].between[0]: unknown kind "agent"; expected one of ide, browser, mail, chat',
    ],
    [{ kind: 'note', text: 'x' }, 'blocks[0].at: required field is missing'],
    [{ kind: 'note', at: '09:00', text: null }, /^blocks\[0\]\.text: .*expected string/],
    [{ kind: 'note', at: '09:00', text: { de: 'a', en: 'b', fr: 'c' } }, /^blocks\[0\]\.text: .*expected string/],
    [
      block('ide', '09:00-10:00', { ...IDE, events: [{ at: '09:00', ref: 'x' }] }),
      /^blocks\[0\]\.events\[0\]\.kind: .*"merge"/,
    ],
    [block('ide', '09:00-10:00', { ...IDE, segmentMinutes: 0 }), /^blocks\[0\]\.segmentMinutes: /],
    [meeting(true), 'blocks[0].microphone: expected "from" and "to", or false'],
    [meeting({ from: '09:00' }), 'blocks[0].microphone.to: required field is missing'],
  ];
  for (const [broken, expected] of cases) {
    const [line = '', ...others] = await dayProblems(t, [broken]);
    assert.deepEqual(others, []);
    if (typeof expected === 'string') assert.equal(line, expected);
    else assert.match(line, expected);
  }
});

test('every rule of a day is told at once', async (t) => {
  const prompts = [
    { at: '09:30', text: 'a', until: '09:20' },
    { at: '09:30', text: 'b', until: '10:01' },
  ];
  const agent = { repository: 'shop', model: 'm' };
  const blocks = [
    block('ide', '08:00-12:00', {
      ...IDE,
      app: 'constructor',
      worktree: 'no',
      commits: [
        { at: '12:00', message: 'in' },
        { at: '12:01', message: 'out' },
      ],
    }),
    block('meeting', '09:00-10:00', { app: 'chrome', title: 'x', plannedTo: '10:00' }),
    block('ssh', '10:30-11:00', { host: 'far', repository: 'none', files: ['a'] }),
    block('ide', '13:00-13:00', { ...IDE, commits: [{ at: '01:00', message: 'never looked at' }] }),
    block('agent', '09:00-10:00', { ...agent, agent: 'claude-code', prompts }),
    block('agent', '09:00-10:00', {
      ...agent,
      agent: 'codex',
      subagentModel: 's',
      prompts: [{ at: '09:00', text: 'a' }],
    }),
    { kind: 'note', at: '10:00', to: '09:00', text: 'x', repository: 'none' },
  ];
  const wifi = [{ network: 'cafe', from: '08:00', to: '09:00' }];
  assert.deepEqual(await dayProblems(t, blocks, { machine: { from: '09:00', to: '08:00' }, wifi }), [
    'machine: "to" (08:00) must be after "from" (09:00)',
    'blocks[0].commits[1].at: 12:01 lies outside its block (08:00-12:00)',
    'blocks[1]: "plannedFrom" and "plannedTo" go together',
    'blocks[3]: "to" (13:00) must be after "from" (13:00)',
    'blocks[4].prompts[0]: "to" (09:20) must be after "from" (09:30)',
    'blocks[4].prompts[1].at: prompts must be in time order, at least a minute apart',
    'blocks[4].prompts[1].until: 10:01 lies outside its block (09:00-10:00)',
    'blocks[4].title: a Claude Code session needs a title',
    'blocks[5].subagentModel: only Claude Code sessions have subagents',
    'blocks[6]: "to" (09:00) must be after "from" (10:00)',
    'blocks[1]: overlaps blocks[0]: only one window can be in front at a time (an "agent" block may overlap anything)',
    'wifi[0].network: unknown network "cafe"',
    'blocks[0].app: unknown application "constructor"; known: code, terminal, chrome, outlook, call',
    'blocks[0].worktree: repository "shop" has no worktree "no"',
    'blocks[1].app: application "chrome" has no "microphone" in world.json',
    'blocks[2].host: unknown remote host "far"; known: box',
    'blocks[6].repository: unknown repository "none"; known: shop',
  ]);
});

test('a broken world leaves the references of the days unchecked, and their times not', async (t) => {
  const checkout = { host: 'box', path: '/a' };
  const world = {
    ...RAW_WORLD,
    tickets: [{ number: '1234', project: 'P', task: 'X', title: RAW_WORLD.company }],
    repositories: [{ ...RAW_WORLD.repositories[0], id: 'fix', project: 'Q', remoteCheckouts: [checkout, checkout] }],
    remoteHosts: [],
  };
  const day = rawScenario([block('ide', '09:00-08:00', { ...IDE, app: 'none' })]);
  const unknownHost = 'host: unknown remote host "box"; known: none (remoteHosts in world.json)';
  assert.deepEqual(await problems(t, { 'world.json': world, 'scenarios/day.json': day }), [
    'world.json: repositories: duplicate repository or worktree id "fix"',
    'world.json: tickets[0].task: project "P" has no task "X"',
    'world.json: repositories[0].project: unknown project "Q"',
    `world.json: repositories[0].remoteCheckouts[0].${unknownHost}`,
    `world.json: repositories[0].remoteCheckouts[1].${unknownHost}`,
    'world.json: repositories[0].remoteCheckouts: two checkouts on host "box"',
    'scenarios/day.json: blocks[0]: "to" (08:00) must be after "from" (09:00)',
  ]);

  const applications = { Code: RAW_WORLD.applications.code };
  const misshapen = { ...RAW_WORLD, applications, remoteHosts: [{ ...RAW_WORLD.remoteHosts[0], id: 'local' }] };
  assert.deepEqual(await problems(t, { 'world.json': misshapen, 'scenarios/other.txt': '' }), [
    'world.json: applications.Code: expected an id of lower case letters, digits and "-"',
    'world.json: remoteHosts[0].id: "local" is reserved for this machine',
  ]);
});

test('files that are missing, unreadable, misnamed or on one day', async (t) => {
  await assert.rejects(loadDemo(tempFolder(t)), /world.json: file not found\n {2}scenarios: folder not found$/);
  assert.deepEqual(await problems(t, { 'scenarios/other.txt': '' }), ['scenarios: no scenario file (*.json)']);
  const day = (id: string) => rawScenario([PAUSE], { id });
  const [unreadable, ...others] = await problems(t, {
    'scenarios/a.json': '{',
    'scenarios/b.json': day('b'),
    'scenarios/c.json': day('x'),
    'scenarios/d.json': day('d'),
  });
  assert.match(unreadable ?? '', /^scenarios\/a.json: not valid JSON \(.+\)$/);
  assert.deepEqual(others, [
    'scenarios/c.json: id: must be the file name without ".json" ("c")',
    'scenarios/x.json: weekday: same day as scenario "b" (week 0, tue)',
    'scenarios/d.json: weekday: same day as scenario "x" (week 0, tue)',
  ]);
});

test('a text that a viewer reads lacks a language until it is a pair', () => {
  const raw = { title: 'plain', blocks: [block('ide', '09:00-10:00', { files: [{ de: 'a', en: 'a' }, 'b'] })] };
  assert.deepEqual(untranslatedTexts(raw, ['title', 'blocks']), ['blocks[0].files[1]']);
});
