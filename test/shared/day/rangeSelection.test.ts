import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  clipSpanToRanges,
  formatSelectionRanges,
  intersectsRanges,
  invertRanges,
  mergeRanges,
  msAtOffset,
  removeRange,
  snapDragRange,
} from '../../../src/shared/day/rangeSelection.js';
import { buildSnapEdges, gridTime, nearestEdge, snapThresholdMs } from '../../../src/shared/day/snapEdges.js';
import { at, span } from '../../support/at.js';

test('the snap distance is six pixels, but never more than half a grid step', () => {
  assert.deepEqual(
    [78, 144, 200, 240, 0, Number.NaN].map((height) => snapThresholdMs(height)),
    [150_000, 150_000, 108_000, 90_000, 0, 0],
  );
  assert.equal(snapThresholdMs(78, 6, 2.9), 60_000);
});

test('the nearest edge wins, of two equally near ones the earlier', () => {
  const edges = [at('10:00'), at('10:02')];
  const cases: [string, string | null][] = [
    ['10:01', '10:00'],
    ['10:01:00.001', '10:02'],
    ['10:02', '10:02'],
    ['10:03:00.001', null],
  ];
  for (const [pointer, edge] of cases) {
    assert.equal(nearestEdge(at(pointer), edges, 60_000), edge === null ? null : at(edge), pointer);
  }
  assert.equal(nearestEdge(at('10:00'), edges, 0), null);
});

test('the grid counts from local midnight, not from the epoch', () => {
  const midnight = at('18:30');
  assert.equal(gridTime(at('20:05'), midnight, 60), at('20:30'));
  assert.equal(gridTime(midnight - 150_000, midnight), midnight);
});

test('edges are the begins and ends inside the day, each once', () => {
  const yesterday = { beginMs: -at('01:00'), endMs: at('01:00') };
  const spans = [
    span('10:00-24:00'),
    yesterday,
    { beginMs: at('10:00'), endMs: null },
    { beginMs: null, endMs: Number.NaN },
  ];
  assert.deepEqual(buildSnapEdges(0, at('24:00'), spans), [at('01:00'), at('10:00'), at('24:00')]);
});

test('a drag covers at least what it touched and at least one grid step', () => {
  const cases = [
    { drag: '10:01-10:03', range: '10:00-10:05' },
    { drag: '10:03-10:01', range: '10:00-10:05' },
    { drag: '10:00-10:12', range: '10:00-10:15' },
    { drag: '10:00-10:00', range: '10:00-10:05' },
    { drag: '10:01-10:02', minMinutes: 12, range: '10:00-10:12' },
    { drag: '10:01-10:03', edges: ['10:04'], thresholdMs: 90_000, range: '09:55-10:04', endEdge: '10:04' },
    { drag: '10:01:30-10:04', edges: ['10:01'], thresholdMs: 90_000, range: '10:01-10:10', beginEdge: '10:01' },
    {
      drag: '09:59:50-10:01:40',
      edges: ['10:00', '10:01:30'],
      thresholdMs: 150_000,
      range: '10:00-10:01:30',
      beginEdge: '10:00',
      endEdge: '10:01:30',
    },
    { drag: '10:02-10:03', edges: ['10:03:10'], thresholdMs: 150_000, range: '10:03:10-10:10', beginEdge: '10:03:10' },
  ];
  for (const { drag, range, edges = [], beginEdge, endEdge, ...options } of cases) {
    const { beginMs, endMs } = span(drag);
    assert.deepEqual(
      snapDragRange(beginMs, endMs, 0, { ...options, edges: edges.map(at) }),
      { range: span(range), beginEdge: beginEdge ? at(beginEdge) : null, endEdge: endEdge ? at(endEdge) : null },
      drag,
    );
  }
});

test('an offset beyond the track stays inside the day', () => {
  const view = { startMinutes: 0, endMinutes: 1440, pixelsPerHour: 60 };
  assert.deepEqual(
    [90, -10, 1500].map((offset) => msAtOffset(offset, 0, view)),
    [at('01:30'), 0, at('24:00')],
  );
  assert.equal(msAtOffset(90, 5, { ...view, pixelsPerHour: 0 }), 5);
});

test('ranges merge where they touch, and removing one can leave two parts', () => {
  const ranges = [span('11:00-12:00'), span('10:00-09:00'), span('10:00-11:00'), span('13:00-13:00')];
  assert.deepEqual(mergeRanges(ranges), [span('09:00-12:00')]);
  assert.deepEqual(removeRange(ranges, span('10:00-11:00')), [span('09:00-10:00'), span('11:00-12:00')]);
  assert.deepEqual(removeRange(ranges, span('12:00-13:00')), [span('09:00-12:00')]);
  assert.deepEqual(removeRange(ranges, span('10:00-10:00')), [span('09:00-12:00')]);
  assert.deepEqual(removeRange(ranges, span('08:00-13:00')), []);
});

test('no selection counts as the whole day', () => {
  const selection = [span('09:00-10:00'), span('11:30-13:00')];
  const piece = { ...span('08:00-12:00'), name: 'x' };
  assert.deepEqual(clipSpanToRanges(piece, selection), [span('09:00-10:00'), span('11:30-12:00')]);
  assert.deepEqual(clipSpanToRanges(piece, []), [piece]);
  assert.deepEqual(clipSpanToRanges(span('09:00-09:00'), []), []);

  assert.equal(intersectsRanges(span('08:00-09:00'), selection), false);
  assert.equal(intersectsRanges(span('10:00-10:00'), selection), false);
  assert.equal(intersectsRanges(span('09:00-09:00'), selection), true);
  assert.equal(intersectsRanges(span('10:00-10:00'), []), true);
});

test('what is not selected is the complement inside the day', () => {
  const ranges = [span('07:00-09:00'), span('11:00-12:00')];
  assert.deepEqual(invertRanges(ranges, at('08:00'), at('13:00')), [span('09:00-11:00'), span('12:00-13:00')]);
  assert.deepEqual(invertRanges([], at('08:00'), at('13:00')), [span('08:00-13:00')]);
  assert.deepEqual(invertRanges([], at('13:00'), at('13:00')), []);
});

test('a selection names two ranges and counts the others', () => {
  const hour = (atMs: number) => String(atMs / at('01:00'));
  assert.equal(
    formatSelectionRanges([span('13:00-14:00'), span('09:00-10:00'), span('16:00-17:00')], hour),
    '9–10, 13–14 +1',
  );
  assert.equal(formatSelectionRanges([], hour), '');
});
