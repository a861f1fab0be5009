import assert from 'node:assert/strict';
import { test } from 'node:test';
import { classifyTrackerErrors } from '../../../src/shared/day/trackerErrorSplit.js';
import { at } from '../../support/at.js';
import { signal } from '../../support/signals.js';

const NOW = at('12:00');

function error(beginMs: number, endMs: number | null, collector = 'git') {
  return signal({ type: 'tracker.error', beginMs, endMs, data: { collector, code: 'scan_failed' } });
}

test('an error is brief once it is over and lasted less than a minute', () => {
  const cases: [number, number | null, boolean][] = [
    [NOW - 180_000, NOW - 180_000 + 59_999, true],
    [NOW - 180_000, NOW - 120_000, false],
    [NOW - 130_000, NOW - 120_000, false],
    [NOW - 130_000, NOW - 120_001, true],
    [at('08:00'), null, false],
  ];
  for (const [beginMs, endMs, brief] of cases) {
    assert.equal(classifyTrackerErrors([error(beginMs, endMs)], NOW).brief.length, brief ? 1 : 0);
  }
});

test('brief errors of one collector join while they lie less than five minutes apart', () => {
  const rows = [
    error(at('08:05:01') - 1, at('08:05:02')),
    error(at('08:00'), at('08:00:01')),
    error(at('08:00:02'), at('08:00:03'), 'wifi'),
    error(at('08:05:03'), at('08:05:10'), 'wifi'),
    error(at('08:10:02'), at('08:10:03')),
  ];
  assert.deepEqual(
    classifyTrackerErrors(rows, NOW).briefGroups.map(({ collector, errors, totalMs }) => [
      collector,
      errors.length,
      totalMs,
    ]),
    [
      ['git', 2, 2001],
      ['wifi', 1, 1000],
      ['wifi', 1, 7000],
      ['git', 1, 1000],
    ],
  );
});

test('a machine without Wi-Fi has no gap in its recording', () => {
  const noWifi = { ...error(at('08:00'), null), data: { collector: 'wifi', code: 'wifi_unsupported' } };
  assert.deepEqual(classifyTrackerErrors([noWifi], NOW), { serious: [], brief: [], briefGroups: [] });
});
