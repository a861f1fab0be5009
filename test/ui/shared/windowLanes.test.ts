import assert from 'node:assert/strict';
import { test } from 'node:test';
import { buildWindowLegend } from '../../../src/shared/day/legend.js';
import type { StoredSignal } from '../../../src/shared/model/signals.js';
import {
  buildAppLanes,
  buildWindowStripes,
  OTHER_LANE_KEY,
  prepareSegments,
} from '../../../src/ui/shared/windowLanes.js';
import { at } from '../../support/at.js';
import { windowRow } from '../../support/dayRows.js';
import { signal } from '../../support/signals.js';

const FROM_MS = at('00:00');
const TO_MS = at('24:00');
const redactedRow = (times: string) => windowRow(times, 'Bank', 'Konto 4711', { redacted: true });

function lanes(rows: readonly StoredSignal[], { joinMs = 0, maxLanes = 8 } = {}) {
  const legend = buildWindowLegend(rows, FROM_MS, TO_MS);
  return buildAppLanes(prepareSegments(rows, FROM_MS, TO_MS), legend, { joinMs, maxLanes });
}

test('each application has a column, and windows close together are one bar with their time in front', () => {
  const rows = [
    windowRow('09:00-09:10', 'Code', 'a'),
    windowRow('09:10-09:13', 'Mail', 'Inbox'),
    windowRow('09:13-09:20', 'Code', 'b'),
  ];
  const joined = lanes(rows, { joinMs: at('00:03') });
  assert.deepEqual(
    joined.lanes.map(({ key }) => key),
    ['Code', 'Mail'],
  );
  const [code, ...others] = joined.blocks;
  assert.equal(others.length, 1);
  assert.deepEqual([code?.beginMs, code?.endMs, code?.foregroundMs], [at('09:00'), at('09:20'), at('00:17')]);
  assert.deepEqual([code?.segmentCount, code?.titles[0]?.title], [2, 'a']);

  assert.equal(lanes(rows, { joinMs: at('00:02') }).blocks.length, 3);
});

test('the last column holds what has none of its own, and says nothing of redacted windows', () => {
  const { lanes: columns, blocks } = lanes(
    [
      windowRow('08:00-09:00', 'Code', ''),
      windowRow('09:00-09:05', 'Files', 'exports'),
      redactedRow('09:05-09:30'),
      windowRow('09:30-09:40', 'Mail', 'Inbox'),
      redactedRow('12:00-13:00'),
    ],
    { maxLanes: 1 },
  );
  assert.deepEqual(
    columns.map(({ key, colorIndex }) => [key, colorIndex !== null]),
    [
      ['Code', true],
      [OTHER_LANE_KEY, false],
    ],
  );
  const [, mixed, secret] = blocks;
  assert.deepEqual([mixed?.key, mixed?.segmentCount, mixed?.redacted], ['Mail', 3, false]);
  assert.deepEqual(
    mixed?.titles.map(({ title }) => title),
    ['Inbox', 'exports'],
  );
  assert.deepEqual([secret?.key, secret?.titles, secret?.redacted], ['', [], true]);
  assert.doesNotMatch(JSON.stringify(blocks), /Bank|4711/);
});

test('a day without windows of the last column has none', () => {
  assert.equal(lanes([windowRow('08:00-09:00', 'Code', '')]).lanes.length, 1);
  assert.deepEqual(lanes([]), { lanes: [], blocks: [] });
});

test('windows are cut to the day, and an open one is a point', () => {
  const rows = [
    windowRow('00:00-01:00', 'Code', ''),
    signal({ type: 'window.active', beginMs: at('23:50'), data: { ProcessName: 'Code' } }),
    windowRow('23:00-25:00', 'Mail', ''),
  ];
  const segments = prepareSegments(rows, at('00:30'), TO_MS);
  assert.deepEqual(
    segments.map(({ beginMs, endMs, durationMs }) => [beginMs, endMs, durationMs]),
    [
      [at('00:30'), at('01:00'), at('00:30')],
      [at('23:00'), TO_MS, at('01:00')],
      [at('23:50'), at('23:50'), 0],
    ],
  );
});

test('folded, every window is a stripe of its own in time order', () => {
  const rows = [
    windowRow('09:00-09:10', 'Code', 'a'),
    redactedRow('09:10-09:12'),
    windowRow('09:12-09:20', 'Code', 'b'),
  ];
  const { blocks } = buildWindowStripes(prepareSegments(rows), buildWindowLegend(rows, FROM_MS, TO_MS));
  assert.deepEqual(
    blocks.map(({ key, titles, redacted }) => [key, titles[0]?.title, redacted]),
    [
      ['Code', 'a', false],
      ['', undefined, true],
      ['Code', 'b', false],
    ],
  );
});
