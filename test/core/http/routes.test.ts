import assert from 'node:assert/strict';
import { test } from 'node:test';
import { tokenProof } from '../../../src/core/http/bearerTokens.js';
import { PairingRequests } from '../../../src/core/pairing/pairingRequests.js';
import { ComputationTimeoutError } from '../../../src/core/worker/rangeContextPool.js';
import { FakeClock } from '../../../src/shared/model/clock.js';
import type { SignalData, SignalType } from '../../../src/shared/model/signals.js';
import { agentSession } from '../../support/dayRows.js';
import { note, signal } from '../../support/signals.js';
import { CALENDAR, OTHER_CALENDAR, testApi } from './testApi.js';

process.env['TZ'] = 'Europe/Vienna';

const SOURCE = { name: 'Orvane Novlet', version: '1.2.3', deviceName: 'desk' };
const DAY = range('2026-10-20T00:00', '2026-10-21T00:00');
/** The day on which the clocks are set back. */
const LONG_DAY = 'from=2026-10-25T00:00%2B02:00&to=2026-10-26T00:00%2B01:00';

function range(from: string, to: string): string {
  return `from=${from}%2B02:00&to=${to}%2B02:00`;
}

/** A local time on the day of the test API's clock, which stands at 14:00. */
function at(time: string): number {
  return Date.parse(`2026-10-20T${time}+02:00`);
}

function row(type: SignalType, times: string, data: SignalData = {}, source?: string) {
  const [begin = '', end] = times.split('-');
  const endMs = end === undefined ? null : at(end);
  return signal({ id: `${type} ${begin}`, type, beginMs: at(begin), endMs, data, ...(source && { source }) });
}

/** Unlike a deep comparison, this one sees the order of the fields, which is part of the contract. */
function assertJson(actual: unknown, expected: unknown): void {
  assert.equal(JSON.stringify(actual, null, 1), JSON.stringify(expected, null, 1));
}

test('who has no token learns the name, and whether this program issued the tokens of its origin', async (t) => {
  const asked: string[] = [];
  const api = await testApi(t, { tokenProofs: (...question) => [`proof ${asked.push(question.join(' '))}`] });
  const name = 'Orvane Novlet';
  const challenge = 'c-_'.repeat(8);
  assertJson((await api.get('/api/v1/info', '')).body, { name, apiVersion: 1 });
  assertJson((await api.get(`/api/v1/info?challenge=${challenge}%2B`, '')).body, { name, apiVersion: 1 });
  const { body: proven } = await api.get(`/api/v1/info?challenge=${challenge}`, '');
  assertJson(proven, { name, apiVersion: 1, tokenProofs: ['proof 1'] });
  assert.deepEqual(asked, [`${CALENDAR} ${challenge}`]);

  const { body } = await api.get(`/api/v1/info?challenge=${challenge}`);
  const fields = 'name apiVersion version deviceName platform timeZone capabilities collectors sources';
  assert.equal(Object.keys(body).join(' '), fields);
  assert.equal(body.capabilities.length, 19);
});

test('a port proof is keyed with the text of the token hash', () => {
  // printf 'challenge:41337' | openssl dgst -sha256 -hmac <the hash in lower case>
  const proof = '7fdd278ac887a0ea9751319e3eaded3d3f5e3a0caebbf7dfa589a463bb386a98';
  assert.equal(tokenProof('AB'.repeat(32), 'challenge', 41_337), proof);
});

test('a calendar pairs with one click', async (t) => {
  const pairing = new PairingRequests({
    clock: new FakeClock(),
    createToken: () => ({ id: 'id', token: 'plain' }),
    revokeToken: () => {},
  });
  const { accessLog, get } = await testApi(t, { pairing });
  const id = 'q'.repeat(22);
  const ask = async (more = '', origin = CALENDAR) => {
    const { status, body } = await get(`/api/v1/pairing?request=${id}${more}`, '', origin);
    return `${status} ${JSON.stringify(body)}`;
  };
  assert.match(await ask(), /^400 .*invalid_pairing/);
  assert.equal(await ask('&client=Firefox'), '202 {"state":"pending","expiresInMs":120000}');
  assert.equal(await ask('&client=Edge'), '202 {"state":"pending","expiresInMs":120000}');
  assert.match(await ask('&client=Edge', OTHER_CALENDAR), /^403 .*forbidden_origin/);
  pairing.answer(id, true);
  assert.equal(await ask('&client=Edge'), '200 {"state":"granted","token":"plain"}');
  assert.equal(await ask('&client=Edge&cancel=1'), '410 {"state":"expired"}');
  assert.deepEqual(
    accessLog.entries().map(({ outcome, detail }) => `${outcome} ${detail ?? ''}`),
    [
      'invalid_pairing ',
      'pairing_asked Firefox',
      'pairing_forbidden_origin ',
      'pairing_granted Firefox',
      'pairing_expired Edge',
    ],
  );
});

test('every signal of the range is served, without who logged in from where', async (t) => {
  const { get, store } = await testApi(t);
  store.upsertMany([
    row('window.active', '08:00-09:30', { ProcessName: 'Code', WindowTitle: 'orders.ts' }),
    row('git.commit', '09:15', { Id: 'abcdef0123', ChangeSetComment: '' }, 'build-box'),
    row('ssh.session', '09:20', { user: 'ada', tty: 'pts/0', from: '203.0.113.7', endReason: null }),
    row('wifi.scan', '10:00', { networks: [] }),
  ]);
  const { body } = await get(`/api/v1/signals?${range('2026-10-20T09:00', '2026-10-20T10:00')}`);
  assertJson(body, {
    format: 'orvane.local-signals',
    version: 1,
    source: SOURCE,
    signals: [
      {
        id: 'window.active 08:00',
        kind: 'duration',
        beginTime: '2026-10-20T06:00:00.000Z',
        description: 'Code – orders.ts',
        category: 'window.active',
        type: 'window.active',
        data: { ProcessName: 'Code', WindowTitle: 'orders.ts' },
        sourceId: 'local',
        endTime: '2026-10-20T07:30:00.000Z',
      },
      {
        id: 'git.commit 09:15',
        kind: 'point',
        beginTime: '2026-10-20T07:15:00.000Z',
        description: 'Commit abcdef01',
        category: 'git.commit',
        type: 'git.commit',
        data: { Id: 'abcdef0123', ChangeSetComment: '' },
        sourceId: 'build-box',
      },
      {
        id: 'ssh.session 09:20',
        kind: 'duration',
        beginTime: '2026-10-20T07:20:00.000Z',
        description: 'SSH login ada on pts/0, still logged in',
        category: 'ssh.session',
        type: 'ssh.session',
        data: { user: 'ada', tty: 'pts/0', endReason: null },
        sourceId: 'local',
        endTime: '2026-10-20T07:20:00.000Z',
      },
    ],
  });
  const commits = await get(`/api/v1/signals/?${DAY}&types=git.commit,git.commit`);
  assert.equal(commits.body.signals.length, 1);
});

test('a range with too many rows is refused as a whole, and says where to cut it', async (t) => {
  const { get, store } = await testApi(t);
  const beginMs = at('00:00') - 1_000;
  const rows = Array.from({ length: 10_001 }, (_, i) =>
    signal({ id: `${i}`, beginMs: beginMs + i, endMs: at('01:00') }),
  );
  store.upsertMany(rows);
  const error = (nextFrom: string) => {
    const message = 'The range contains more than 10000 signals.';
    return { error: { code: 'too_many_items', message, nextFrom } };
  };
  for (const path of ['signals', 'work-blocks']) {
    const { status, body } = await get(`/api/v1/${path}?${DAY}`);
    assert.equal(status, 413);
    assertJson(body, error('2026-10-19T22:00:09.000Z'));
  }
  // The rows of a day begin an hour before it; the client's range does not.
  store.upsertMany(rows.map((each) => ({ ...each, beginMs: each.beginMs - 60_000 })));
  assertJson((await get(`/api/v1/topic-blocks?${DAY}`)).body, error('2026-10-19T22:00:00.000Z'));
  store.deleteIds(['0']);
  assert.equal((await get(`/api/v1/signals?${DAY}`)).body.signals.length, 10_000);
});

test('notes are served by their begin, and one of today runs', async (t) => {
  const { get, store } = await testApi(t);
  assert.equal((await get(`/api/v1/notes?${DAY}`)).status, 404);
  const api = await testApi(t, { notes: store });
  store.saveNote(note({ id: 'before', time: at('08:59'), endMs: at('10:00') }));
  store.saveNote(note({ id: 'span', time: at('09:00'), endMs: at('10:00'), workspace: 'repo:a' }));
  store.saveNote(note({ id: 'point', time: at('13:00'), noEnd: true }));
  store.saveNote(note({ id: 'running', time: at('12:00') }));
  const { body } = await api.get(`/api/v1/notes?${range('2026-10-20T09:00', '2026-10-21T00:00')}`);
  assertJson(body.notes[0], {
    id: 'span',
    time: '2026-10-20T07:00:00.000Z',
    end: '2026-10-20T08:00:00.000Z',
    running: false,
    noEnd: false,
    text: 'text',
    workspace: 'repo:a',
    sourceId: 'local',
  });
  assert.deepEqual(
    body.notes.map((each: { id: string; running: boolean }) => `${each.id} ${each.running}`),
    ['span false', 'running true', 'point false'],
  );
});

test('a session shows what it did and used in the range, apart from its namesake on another machine', async (t) => {
  const tokens = { input: 1_000_000, output: 0, cacheRead: 0, cacheCreation5m: 0, cacheCreation1h: 0 };
  const block = { beginMs: at('09:00'), endMs: at('09:30'), promptCount: 1 };
  const local = agentSession('/work/a', '', {
    id: 's',
    blocks: [block],
    prompts: [at('09:10')],
    turnEnds: [at('09:20')],
  });
  const usage = { byModel: { 'claude-haiku-4-5': tokens, mystery: tokens }, subagentByModel: {} };
  const { get } = await testApi(t, {
    agentSessions: () => [local, { ...local, source: 'build-box' }],
    agentUsage: () => new Map([['build-box', new Map([['s', usage]])]]),
  });
  const { body } = await get(`/api/v1/agent-sessions?${range('2026-10-20T09:00', '2026-10-20T09:20')}`);
  const times = { userActiveMs: 6 * 60_000, agentSoloMs: 9 * 60_000, idleMs: 5 * 60_000 };
  const none = { rangeTokens: {}, rangeSubagentTokens: {}, rangeCostUsd: {}, rangeCostByKindUsd: {} };
  assertJson(body.sessions[0], { ...local, ...none, ...times, sourceId: 'local' });
  assertJson(body.sessions[1], {
    ...local,
    rangeTokens: usage.byModel,
    rangeSubagentTokens: {},
    rangeCostUsd: { 'claude-haiku-4-5': 1, mystery: null },
    rangeCostByKindUsd: { 'claude-haiku-4-5': { input: 1, output: 0, cacheRead: 0, cacheWrite: 0 }, mystery: null },
    ...times,
    sourceId: 'build-box',
  });

  const { body: report } = await get(`/api/v1/agent-usage?${DAY}&groupBy=agent,context`);
  assert.deepEqual(report.groupBy, ['context', 'agent']);
  assert.deepEqual([report.from, report.currency, report.totals.sessions], ['2026-10-19T22:00:00.000Z', 'EUR', 2]);
  assertJson(report.groups[0].key, { context: 'arbeitsbereich:a', contextLabel: 'a', agent: 'claude-code' });
});

test('work blocks carry what the calendar asks for', async (t) => {
  const { get, store } = await testApi(t, {
    dayView: () => ({
      includeFolders: [{ path: '/work', level: 1 }],
      remoteFolders: [],
      colours: { byContext: {} },
      sourceLabels: () => undefined,
    }),
  });
  store.upsert(row('git.commit', '09:15', { ChangeSetComment: 'Fix the export', ArtifactUri: '/work/billing' }));
  const workBlocks = async (query: string) => (await get(`/api/v1/work-blocks?${query}`)).body;
  const context = {
    key: 'repo:/work/billing',
    label: 'billing',
    kind: 'workspace',
    aliases: ['billing'],
    roots: ['/work/billing'],
  };
  const bare = {
    format: 'orvane.work-blocks',
    version: 1,
    source: SOURCE,
    contexts: [context],
    workBlocks: [],
    agentSoloBlocks: [],
  };
  assertJson(await workBlocks(`${DAY}&include=activities`), bare);
  const folders = { trackedFolders: [{ path: '/work', level: 1 }], remoteFolders: [] };
  assertJson(await workBlocks(`${DAY}&include=folders`), { ...bare, ...folders });
  const full = await workBlocks(`${DAY}&include=colours,keywords`);
  assert.ok(full.keywordsBySlice.words.some(([word]: string[]) => word === 'export'));
  const kinds = full.colours.map((colour: { kind: string }) => colour.kind);
  assert.deepEqual(kinds, ['context', 'git-work-tree']);

  assert.deepEqual((await workBlocks(`${LONG_DAY}&include=colours`)).colours, []);
  const partOfDay = range('2026-10-25T00:00', '2026-10-26T00:00');
  assert.equal((await workBlocks(`${partOfDay}&include=colours`)).error.code, 'invalid_include');
});

test('topic blocks tell a local day in local time', async (t) => {
  const { get, store } = await testApi(t);
  const title = 'export.ts - billing - Visual Studio Code';
  store.upsertMany([
    row('user.active', '09:00-09:30'),
    row('window.active', '09:00-09:30', { ProcessName: 'Code', WindowTitle: title }),
    row('git.commit', '09:15', { Id: 'a', ChangeSetComment: 'Fix the export', ArtifactUri: '/work/billing' }),
  ]);
  const { body } = await get(`/api/v1/topic-blocks?${DAY}`);
  const [block] = body.blocks;
  assert.deepEqual(
    [body.format, body.version, body.from, body.to],
    ['orvane.topic-blocks', 3, '2026-10-20T00:00:00+02:00', '2026-10-21T00:00:00+02:00'],
  );
  assert.equal(block.begin, '2026-10-20T09:00:00+02:00');
  assertJson(block.reasons.commits, [
    {
      context: 'billing',
      contextKey: 'repo:/work/billing',
      subject: 'Fix the export',
      at: '2026-10-20T09:15:00+02:00',
    },
  ]);
  const overnight = range('2026-10-20T23:00', '2026-10-21T01:00');
  assert.equal((await get(`/api/v1/topic-blocks?${overnight}`)).body.error.code, 'invalid_range');
});

test('a computation that takes too long asks the calendar to come back', async (t) => {
  const tooLong = () => Promise.reject(new ComputationTimeoutError(30_000));
  const { get } = await testApi(t, { computeRangeContext: tooLong, computeTopicBlocks: tooLong });
  for (const [path, advice] of [
    ['work-blocks', 'try a shorter range'],
    ['topic-blocks', 'try again in a moment'],
  ]) {
    const { status, headers, body } = await get(`/api/v1/${path}?${DAY}`);
    assert.equal(status, 503);
    assert.ok(headers.includes('Retry-After: 5'));
    assertJson(body, { error: { code: 'computation_timeout', message: `The computation took too long; ${advice}.` } });
  }
});

test('a path that is no route is unknown', async (t) => {
  const { get } = await testApi(t);
  for (const path of ['/api/v1/pairing', '/api/v1/Signals', '/']) {
    assertJson((await get(path)).body, { error: { code: 'not_found', message: 'Unknown route.' } });
  }
});
