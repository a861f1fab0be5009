import assert from 'node:assert/strict';
import { test } from 'node:test';
import { partitionByDay, sessionsForWindow } from '../../../src/shared/attribution/dayBuckets.js';
import { localDayStarts, startOfNextLocalDay } from '../../../src/shared/attribution/localDays.js';
import { buildRangeContext } from '../../../src/shared/attribution/rangeContext.js';
import type { SignalType } from '../../../src/shared/model/signals.js';
import { agentSession } from '../../support/dayRows.js';
import { signal } from '../../support/signals.js';

const HOUR_MS = 3_600_000;

/** A local time of October 2026; the clocks go back in the night to the 25th. */
function october(day: number, hour = 0, minute = 0): number {
  return new Date(2026, 9, day, hour, minute).getTime();
}

test('the keywords of a range stand on the slices of each local day', (t) => {
  const zone = process.env['TZ'];
  process.env['TZ'] = 'Europe/Vienna';
  t.after(() => {
    if (zone === undefined) delete process.env['TZ'];
    else process.env['TZ'] = zone;
  });
  const title = (beginMs: number, endMs: number) => signal({ beginMs, endMs, data: { WindowTitle: 'Acme' } });
  const { contexts, keywordsBySlice } = buildRangeContext({
    signals: [title(october(24, 23, 58), october(25, 0, 2)), title(october(25, 23, 50), october(25, 23, 55))],
    sessions: [agentSession('/srv/app')],
    fromMs: october(24, 22),
    toMs: october(26),
  });
  assert.deepEqual(
    contexts.map(({ key }) => key),
    ['arbeitsbereich:app', 'app:'],
  );
  assert.deepEqual(
    keywordsBySlice.slices.map(({ beginMs }) => beginMs),
    [october(24, 23, 55), october(25), october(25, 23, 50)],
  );
  assert.equal(startOfNextLocalDay(october(25, 12)) - october(25), 25 * HOUR_MS);
});

test('a range without an end after its begin has contexts but no days', () => {
  const sessions = [agentSession('/srv/app')];
  const { contexts, keywordsBySlice } = buildRangeContext({ signals: [], sessions, fromMs: 5, toMs: 5 });
  assert.equal(contexts.length, 1);
  assert.deepEqual(keywordsBySlice, { sliceMs: 300_000, words: [], slices: [] });
  assert.equal(localDayStarts(0, Number.POSITIVE_INFINITY).length, 0);
  assert.equal(localDayStarts(0, 400 * 24 * HOUR_MS).length, 70);
});

test('every day gets the rows it can look at', () => {
  const days = [october(5), october(6), october(7)];
  const row = (type: SignalType, beginMs: number, endMs: number | null = null) => signal({ type, beginMs, endMs });
  const cases: [string, ReturnType<typeof row>[], number[][]][] = [
    ['a point inside a day', [row('git.commit', october(5, 12))], [[0], [], []]],
    ['a point within an hour of midnight', [row('git.commit', october(5, 23, 30))], [[0], [0], []]],
    ['an interval across midnight', [row('user.active', october(5, 20), october(6, 8))], [[0], [0], []]],
    ['a broken time', [row('git.commit', Number.NaN)], [[0], [0], [0]]],
    ['a row beyond all days', [row('git.commit', october(9))], [[], [], []]],
    [
      'a call of two captures across midnight',
      [
        row('audio.capture', october(5, 22, 30), october(5, 22, 58)),
        row('audio.capture', october(5, 23), october(6, 0, 10)),
        row('audio.capture', october(6, 12), october(6, 13)),
      ],
      [[0, 1], [0, 1, 2], []],
    ],
    ['a running call', [row('audio.capture', october(5, 12))], [[0], [0], [0]]],
  ];
  for (const [name, signals, expected] of cases) {
    const buckets = partitionByDay(signals, days).map((bucket) =>
      bucket.map((each) => signals.indexOf(each ?? row('git.event', 0))),
    );
    assert.deepEqual(buckets, expected, name);
  }
});

test('a session matters where it has a block, a prompt or a broken time', () => {
  const block = (beginMs: number, endMs: number) => ({ blocks: [{ beginMs, endMs, promptCount: 0 }] });
  const sessions = [
    agentSession('prompt', '10:30'),
    agentSession('later', '13:00', block(13 * HOUR_MS, 14 * HOUR_MS)),
    agentSession('block', '', block(9 * HOUR_MS, 10 * HOUR_MS + 1)),
    agentSession('before', '', block(9 * HOUR_MS, 10 * HOUR_MS)),
    agentSession('broken', '', block(Number.NaN, 0)),
  ];
  const kept = sessionsForWindow(sessions, 10 * HOUR_MS, 12 * HOUR_MS).map((session) => session?.project);
  assert.deepEqual(kept, ['prompt', 'block', 'broken']);
});

test('an endless title or subject that was recorded once adds next to nothing to its day', () => {
  const endless = Array.from({ length: 200_000 }, (_, i) => `w${i.toString(36)}x`).join(' ');
  const signals = [
    signal({ type: 'window.active', beginMs: 0, endMs: 60_000, data: { WindowTitle: endless } }),
    signal({ type: 'git.commit', beginMs: 1, endMs: null, data: { ChangeSetComment: endless } }),
  ];
  const context = buildRangeContext({ signals, sessions: [], fromMs: 0, toMs: 86_400_000 });
  assert.ok(JSON.stringify(context).length < 100_000);
});
