import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  assignDistinctColorIndexes,
  buildContextCatalogLegend,
  buildSessionLegend,
  buildWindowLegend,
} from '../../../src/shared/day/legend.js';
import { at, span } from '../../support/at.js';
import { signal } from '../../support/signals.js';

test('every key gets a colour of its own while the palette lasts', () => {
  const coloursOf = (preferences: number[], size?: number) => [
    ...assignDistinctColorIndexes(
      preferences.map((_, index) => String(index)),
      (key) => preferences[Number(key)] ?? 0,
      size,
    ).values(),
  ];
  assert.deepEqual(coloursOf([3, 3, 4]), [3, 4, 5]);
  assert.deepEqual(coloursOf([9, 9]), [9, 0]);
  assert.deepEqual(coloursOf([-1, 12.7, Number.NaN, -10]), [9, 2, 0, 1]);
  assert.deepEqual(coloursOf([1, 1, 1, 1], 3), [1, 2, 0, 1]);
  assert.deepEqual(coloursOf([4, 7], 0), [0, 0]);
  assert.deepEqual(
    [...assignDistinctColorIndexes(['a', 'a', 'b'], () => 3)],
    [
      ['a', 3],
      ['b', 4],
    ],
  );
});

test('the window legend lists applications by their time inside the day and never a redacted one', () => {
  const window = (ProcessName: unknown, times: string, redacted = false) =>
    signal({ type: 'window.active', ...span(times), data: { ProcessName, redacted } });
  const signals = [
    window('code', '08:00-10:00'),
    window('Code', '10:00-12:00'),
    signal({ beginMs: at('13:00'), endMs: null, data: { ProcessName: 'open' } }),
    window('secret', '12:00-20:00', true),
    window(undefined, '12:00-20:00'),
    window('late', '23:00-25:00'),
  ];
  const legend = buildWindowLegend(signals, 0, at('24:00'), 3);
  assert.deepEqual(legend.entries, [
    { key: 'Code', label: 'Code', colorIndex: 0, durationMs: at('02:00') },
    { key: 'code', label: 'code', colorIndex: 1, durationMs: at('02:00') },
    { key: 'late', label: 'late', colorIndex: legend.colorIndexByKey.get('late'), durationMs: at('01:00') },
  ]);
  assert.deepEqual(legend.rest, [{ label: 'open', durationMs: 0 }]);
  assert.deepEqual([...legend.colorIndexByKey.keys()], ['Code', 'code', 'late', 'open']);
  assert.equal(legend.hasRedacted, true);
});

test('the sessions of one workspace share one entry and colour', () => {
  const legend = buildSessionLegend([
    { id: 's1', project: 'D:\\code\\Billing', title: 'One' },
    { id: 's2', project: 'D:\\code\\Billing\\.claude\\worktrees\\calm-otter', title: 'Two' },
    { id: 's3', project: '', title: 'Spike' },
  ]);
  assert.deepEqual(
    legend.entries.map(({ key, label, path, sessionCount }) => [key, label, path, sessionCount]),
    [
      ['D:\\code\\Billing', 'Billing', 'D:\\code\\Billing', 2],
      ['s3', 'Spike', '', 1],
    ],
  );
  assert.equal(legend.colorIndexByKey.get('s2'), legend.entries[0]?.colorIndex);
  assert.equal(legend.legendKeyBySessionId.get('s2'), 'D:\\code\\Billing');
});

test('an idle repository takes no colour', () => {
  const context = (key: string, evidence: boolean) =>
    ({ key, label: key, kind: 'workspace', aliases: [], roots: [], evidence }) as const;
  const legend = buildContextCatalogLegend([
    context('repo:idle', false),
    context('repo:a', true),
    context('repo:a', true),
  ]);
  assert.deepEqual([...legend.colorIndexByKey.keys()], ['repo:a']);
  assert.equal(legend.entries.length, 1);
});
