import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type AgentUsageInput, computeAgentUsage } from '../../../src/core/usage/agentUsage.js';
import { sessionRangeMetrics } from '../../../src/core/usage/sessionTime.js';
import type { AgentUsageSource, UsageSession } from '../../../src/core/usage/usageSources.js';
import type { ModelTotals } from '../../../src/shared/agents/session.js';
import { buildContextCatalog } from '../../../src/shared/attribution/contextCatalog.js';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const MILLION = 1_000_000;
/** A local time of one day in the middle of a month. */
const at = (hour: number, minute = 0) => new Date(2026, 8, 15, hour, minute).getTime();
const day = { beginMs: at(0), endMs: at(24) };

function session(id: string, fields: Partial<UsageSession> = {}): UsageSession {
  return {
    id,
    agent: 'claude-code',
    project: '/work/demo',
    title: id,
    blocks: [],
    prompts: [],
    turnEnds: [],
    ...fields,
  };
}

const A = session('a', {
  blocks: [{ beginMs: at(10), endMs: at(11), promptCount: 2 }],
  prompts: [at(10), at(10, 40)],
  turnEnds: [at(10, 20), at(10, 50)],
});
const B = session('b', {
  blocks: [{ beginMs: at(10, 30), endMs: at(11, 30), promptCount: 1 }],
  prompts: [at(10, 30)],
  turnEnds: [at(11, 10)],
});

/** A session whose tokens were all used at one moment. */
function source(
  sessionId: string,
  atMs: number,
  tokens: Record<string, Partial<ModelTotals[string]>>,
): AgentUsageSource {
  const zero = { input: 0, output: 0, cacheRead: 0, cacheCreation5m: 0, cacheCreation1h: 0 };
  const byModel = Object.fromEntries(Object.entries(tokens).map(([model, counts]) => [model, { ...zero, ...counts }]));
  return {
    sourceId: 'local',
    sessionId,
    agent: Object.keys(tokens).some((model) => model.startsWith('copilot/')) ? 'copilot' : 'claude-code',
    project: '/work/demo',
    usage: (fromMs, toMs) => (fromMs <= atMs && atMs < toMs ? byModel : {}),
  };
}

function report(input: Partial<AgentUsageInput>) {
  const { sessions = [] } = input;
  const catalog = buildContextCatalog({ signals: [], sessions });
  return computeAgentUsage({ ranges: [day], sessions, usage: [], catalog, nowMs: at(24), ...input });
}

test('parallel sessions share their time in a group, and keep it apart on their own', () => {
  const minutes = (numbers: Record<string, unknown>) =>
    ['wallMs', 'userActiveMs', 'agentSoloMs', 'idleMs', 'agentBusyMs', 'agentHoursMs'].map(
      (field) => Number(numbers[field]) / MINUTE,
    );
  const together = report({ sessions: [A, B] });
  assert.deepEqual(
    together.groups.map((group) => [group.key, ...minutes({ ...group })]),
    [[{ context: 'arbeitsbereich:demo', contextLabel: 'demo', agent: 'claude-code' }, 90, 8, 52, 30, 60, 70]],
  );
  assert.deepEqual(minutes({ ...together.totals }), [90, 8, 52, 30, 60, 70]);
  assert.deepEqual(
    report({ sessions: [A, B], groupBy: ['session'] }).groups.map((group) => minutes({ ...group })),
    [
      [60, 7, 28, 25, 30, 30],
      [60, 1, 39, 20, 40, 40],
    ],
  );
  assert.deepEqual(sessionRangeMetrics(A, day.beginMs, day.endMs), {
    userActiveMs: 7 * MINUTE,
    agentSoloMs: 28 * MINUTE,
    idleMs: 25 * MINUTE,
  });
});

test('a session across midnight belongs to both days', () => {
  const night = session('n', { blocks: [{ beginMs: at(23), endMs: at(25), promptCount: 0 }] });
  const ranges = [{ beginMs: at(0), endMs: at(48) }];
  const byDay = report({ sessions: [night], ranges, groupBy: ['day'] });
  assert.deepEqual(
    byDay.groups.map(({ key, wallMs }) => [key.day, wallMs]),
    [
      ['2026-09-15', HOUR],
      ['2026-09-16', HOUR],
    ],
  );
  assert.equal(report({ sessions: [night], ranges }).groups[0]?.wallMs, 2 * HOUR);
});

test('nothing in a report is nothing, not unknown', () => {
  const { totals, groups, fromMs } = report({ ranges: [{ beginMs: 5, endMs: 5 }], sessions: [A] });
  assert.deepEqual([groups, fromMs], [[], 0]);
  const { tokens, ...numbers } = totals;
  assert.deepEqual(Object.keys(tokens), []);
  assert.deepEqual(numbers, {
    sessions: 0,
    prompts: 0,
    userActiveMs: 0,
    agentSoloMs: 0,
    idleMs: 0,
    wallMs: 0,
    agentHoursMs: 0,
    agentBusyMs: 0,
    costUsd: 0,
    costByKindUsd: { input: 0, output: 0, cacheRead: 0, cacheWrite: 0 },
    costEffectiveUsd: 0,
    effectiveProvisional: false,
    unknownModels: [],
  });
});

test('by model there are tokens and no times, also for a session that only the usage knows', () => {
  const tokens = { 'claude-opus-5': { input: MILLION }, novel: { input: 1 }, '<synthetic>': { input: 9 } };
  const usage = [source('0123456789', at(12), tokens)];
  const { groups, totals } = report({ usage, sessions: [A], groupBy: ['model', 'session', 'nonsense'] });
  assert.deepEqual(
    groups.map(({ key, costUsd, costEffectiveUsd, wallMs }) => ({ ...key, costUsd, costEffectiveUsd, wallMs })),
    [
      ['claude-opus-5', 5],
      ['novel', null],
    ].map(([model, cost]) => ({
      model,
      sessionId: '0123456789',
      sessionLabel: 'Session 01234567',
      costUsd: cost,
      costEffectiveUsd: cost,
      wallMs: null,
    })),
  );
  assert.deepEqual([totals.costUsd, totals.unknownModels, totals.wallMs], [5, ['novel'], HOUR]);
});

test('a subscription is spread over the month by what its usage would have cost', () => {
  const opus = (millions: number) => ({ 'claude-opus-5': { input: millions * MILLION } });
  const copilot = (credits: number) => ({ 'copilot/x': { input: 1, nanoAiu: credits * 1e9 } });
  const earlier = new Date(2026, 8, 2, 12).getTime();
  const monthEnd = new Date(2026, 9, 1).getTime();
  const subscription = (agent: 'claude-code' | 'copilot', monthlyUsd: number) => ({ agent, label: '', monthlyUsd });
  for (const [usage, subscriptions, effective] of [
    [[source('a', at(12), opus(2)), source('b', earlier, opus(6))], [subscription('claude-code', 20)], 5],
    [[source('a', at(12), opus(2))], [subscription('claude-code', 0)], 0],
    [[source('a', at(12), opus(2))], [subscription('copilot', 10)], 10],
    [[source('a', at(12), copilot(1)), source('b', earlier, copilot(3))], [subscription('copilot', 10)], 2.5],
    [
      [source('a', at(12), { novel: { input: 1 } }), source('b', earlier, { novel: { input: 3 } })],
      [subscription('claude-code', 4), subscription('claude-code', 4)],
      2,
    ],
  ] as const) {
    const { totals } = report({ usage, subscriptions, nowMs: monthEnd });
    assert.deepEqual([totals.costEffectiveUsd, totals.effectiveProvisional], [effective, false]);
  }
  const running = report({ usage: [source('a', at(12), opus(1))], subscriptions: [subscription('claude-code', 20)] });
  assert.equal(running.totals.effectiveProvisional, true);
});
