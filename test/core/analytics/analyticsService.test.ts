import assert from 'node:assert/strict';
import { test } from 'node:test';
import { AnalyticsService } from '../../../src/core/analytics/analyticsService.js';
import type { AnalyticsRuntime } from '../../../src/core/analytics/rangeReader.js';
import { MAX_DAY_SIGNALS } from '../../../src/core/ipc/uiDay.js';
import { MemoryStore } from '../../../src/core/store/memoryStore.js';
import { ComputationTimeoutError } from '../../../src/core/worker/rangeContextPool.js';
import type { AgentSession } from '../../../src/shared/agents/session.js';
import { buildDayAnalytics } from '../../../src/shared/analytics/day/buildDayAnalytics.js';
import type { DayAnalyticsInput } from '../../../src/shared/analytics/dayAnalytics.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import type { RepoInfo } from '../../../src/shared/model/repo.js';
import type { SignalType } from '../../../src/shared/model/signals.js';
import { openWindow } from '../../main/channels/testWindow.js';
import { dayWindow } from '../../support/analyticsDays.js';
import { at } from '../../support/at.js';
import { agentSession } from '../../support/dayRows.js';
import { signal } from '../../support/signals.js';

process.env['TZ'] = 'UTC';
setLanguage('en');

const WEEK = { fromDayKey: '2026-07-06', toDayKey: '2026-07-10' };
const on = (day: number, time: string) => dayWindow('2026-07-01').fromMs + (day - 1) * at('24') + at(time);

class TestRuntime implements AnalyticsRuntime {
  readonly store = new MemoryStore();
  sessions: AgentSession[] = [];
  /** Days of the month. */
  computed: number[] = [];
  whileComputing = (_day: number) => {};
  agentSessions = () => this.sessions;
  agentUsageReports = () => [];

  async computeDayAnalytics(input: DayAnalyticsInput) {
    const day = Number(input.dayKey.slice(8));
    this.computed.push(day);
    this.whileComputing(day);
    return buildDayAnalytics(input);
  }

  write(type: SignalType, beginMs: number): void {
    this.store.upsert(signal({ type, beginMs, endMs: beginMs + at('1') }));
  }
}

function setUp() {
  const world = { runtime: new TestRuntime(), repos: [] as RepoInfo[], nowMs: on(10, '00:30') };
  const service = new AnalyticsService({
    runtime: async () => world.runtime,
    repos: () => world.repos,
    nowMs: () => world.nowMs,
    remoteHostIds: () => ['build'],
    sourceLabels: (id) => (id === 'build' ? 'Build server' : undefined),
  });
  const computedBy = async (request: Parameters<typeof service.compute>[0] = WEEK) => {
    world.runtime.computed = [];
    await service.compute(request);
    return world.runtime.computed;
  };
  return { world, service, computedBy };
}

test('a finished day is computed once, until something that it was made of changes', async (t) => {
  const { world, service, computedBy } = setUp();
  assert.deepEqual(await computedBy(), [6, 7, 8, 9, 10]);
  assert.deepEqual(await computedBy(), [9, 10], 'yesterday is finished an hour after midnight');
  world.nowMs = on(12, '12:00');
  await computedBy();
  t.after(() => {
    process.env['TZ'] = 'UTC';
  });
  for (const [what, change, days] of [
    ['a row of today', () => world.runtime.write('user.active', world.nowMs), []],
    ['a late row', () => world.runtime.write('user.active', on(7, '12:00')), [7]],
    ['a row near midnight', () => world.runtime.write('user.active', on(8, '00:30')), [7, 8]],
    ['an agent that may run all night', () => world.runtime.write('agent.block', on(8, '20:00')), [8, 9]],
    ['another repository', () => world.repos.push({ workTree: '/w', key: 'w', isMain: true }), [6, 7, 8, 9, 10]],
    ['a deletion', () => service.clear(), [6, 7, 8, 9, 10]],
    ['a journey', () => Object.assign(process.env, { TZ: 'Asia/Tokyo' }), [6, 7, 8, 9, 10]],
  ] as const) {
    change();
    assert.deepEqual(await computedBy(), days, what);
  }
  assert.deepEqual(await computedBy({ ...WEEK, toDayKey: '2026-07-07', refresh: true }), [6, 7]);
  assert.equal(service.cachedDays, 5);
});

test('what was read before a deletion or a change is not kept after it', async () => {
  const { world, service, computedBy } = setUp();
  world.nowMs = on(12, '12:00');
  world.runtime.whileComputing = (day) => day === 7 && service.clear();
  await computedBy();
  assert.equal(service.cachedDays, 0);
  world.runtime.whileComputing = (day) => day === 7 && world.runtime.write('agent.block', on(10, '09:00'));
  await computedBy();
  assert.deepEqual(await computedBy(), [10], 'its sessions had been read already');
});

test('a day that fails is named and tried again, and a replaced runtime fails none', async () => {
  const { world, service } = setUp();
  world.runtime.whileComputing = (day) => {
    if (day === 7) throw new ComputationTimeoutError(1);
    if (day === 8) throw new Error('no memory');
  };
  const { days, failedDays } = await service.compute(WEEK);
  assert.equal(days.length, 3);
  assert.deepEqual(failedDays, [
    { dayKey: '2026-07-07', message: 'Computing the day took too long.' },
    { dayKey: '2026-07-08', message: 'The insights of the day could not be computed: no memory' },
  ]);

  world.runtime.agentSessions = () => assert.fail('locked');
  const withoutSessions = await service.compute(WEEK);
  assert.equal(withoutSessions.days.length, 1);
  assert.equal(withoutSessions.failedDays[0]?.message, 'The agent sessions could not be read: locked');

  world.runtime = new TestRuntime();
  world.runtime.whileComputing = () => {
    world.runtime = new TestRuntime();
    throw new Error('The range context pool is closed.');
  };
  assert.equal((await service.compute(WEEK)).days.length, 5);
});

test('a day with too many rows keeps the first ones and says so', async () => {
  const { world, service } = setUp();
  const checkout = (_: unknown, i: number) => signal({ type: 'git.checkout', beginMs: on(7, '09:00') + i });
  world.runtime.store.upsertMany(Array.from({ length: MAX_DAY_SIGNALS + 1 }, checkout));
  const { days } = await service.compute(WEEK);
  assert.deepEqual([days[0]?.truncated, days[1]?.truncated, days[1]?.checkouts], [false, true, MAX_DAY_SIGNALS]);
});

test('a session over midnight is one, and equal ids of two machines are two', async () => {
  const { world, service } = setUp();
  const blocks = [{ beginMs: on(6, '23:00'), endMs: on(7, '02:00'), promptCount: 1 }];
  world.runtime.sessions = [
    agentSession('/w', '', { blocks }),
    agentSession('/w', '', { blocks, prompts: [on(7, '01:00')], source: 'gone' }),
  ];
  const { topSessions, sourceLabels } = await service.compute(WEEK);
  assert.deepEqual(
    topSessions.map(({ source, beginMs, endMs, agentMs }) => [source, beginMs, endMs, agentMs]),
    ['gone', undefined].map((source) => [source, on(6, '23:00'), on(7, '02:00'), at('3')]),
  );
  assert.deepEqual(sourceLabels, { local: 'Dieser Rechner', build: 'Build server', gone: 'gone' });
});

test('the window gets a range from the real runtime, and nothing of it after a deletion', async (t) => {
  const window = await openWindow(t, { nowMs: () => on(20, '12:00') });
  window.runtime.store.upsert(signal({ type: 'user.active', beginMs: on(1, '09:00'), endMs: on(1, '11:00') }));
  const ask = () => window.ask('tracker:analytics', { fromDayKey: '2026-07-01', toDayKey: '2026-07-02' });
  const before = await ask();
  assert.deepEqual([before.days.map((day) => day.userActiveMs), before.failedDays], [[at('2'), 0], []]);
  assert.deepEqual(before.agentUsageByContextModel?.groupBy, ['context', 'model']);
  await window.runtime.deleteRange(on(1, '00:00'), on(2, '00:00'));
  assert.equal((await ask()).days[0]?.userActiveMs, 0);
});
