import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  assignLanes,
  clampZoom,
  colorIndexForKey,
  hourMarks,
  mergeSpans,
  minutesOfDay,
  nextZoom,
  pixelsToMs,
  spanToBox,
  unionDuration,
  workSpan,
  ZOOM_STEPS,
} from '../../../src/shared/day/timeline.js';
import { at, span } from '../../support/at.js';

const MORNING_TO_EVENING = { startMinutes: 420, endMinutes: 1140, pixelsPerHour: 78 };

test('every hour of the view has a mark, both edges included', () => {
  assert.deepEqual(hourMarks(MORNING_TO_EVENING), [7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19]);
});

test('a span is drawn where it lies in the view, and not at all outside it', () => {
  const yesterday = { beginMs: at('20:00') - at('24:00'), endMs: at('22:00') - at('24:00') };
  const cases = [
    { of: span('08:00-09:00'), top: 78, height: 78 },
    { of: span('06:00-07:00'), top: 0, height: 0 },
    { of: span('06:00-08:00'), top: 0, height: 78 },
    { of: span('10:00-09:00'), top: 234, height: 3 },
    { of: { beginMs: at('07:00'), endMs: null }, top: 0, height: 3 },
    { of: { beginMs: at('19:00'), endMs: null }, top: 936, height: 3 },
    { of: { beginMs: Number.NaN, endMs: null }, top: 0, height: 0 },
  ];
  for (const { of, ...box } of cases) assert.deepEqual(spanToBox(of, 0, MORNING_TO_EVENING), box);
  const wholeDay = { startMinutes: 0, endMinutes: 1440, pixelsPerHour: 60 };
  assert.deepEqual(spanToBox(yesterday, 0, wholeDay), { top: 0, height: 0 });
});

test('overlapping items stand side by side, counted per cluster', () => {
  const lanesOf = (times: string[], minMs?: number) =>
    assignLanes(times.map(span), minMs).map(({ beginMs, lane, laneCount }) => [beginMs, lane, laneCount]);
  assert.deepEqual(lanesOf(['11:00-12:00', '08:00-10:00', '08:30-09:00', '09:30-11:00']), [
    [at('08:00'), 0, 2],
    [at('08:30'), 1, 2],
    [at('09:30'), 1, 2],
    [at('11:00'), 0, 1],
  ]);
  const seconds = ['08:00:00-08:00:01', '08:00:30-08:00:31'];
  assert.deepEqual(lanesOf(seconds, 60_000), [
    [at('08:00'), 0, 2],
    [at('08:00:30'), 1, 2],
  ]);
  assert.deepEqual(lanesOf(seconds), [
    [at('08:00'), 0, 1],
    [at('08:00:30'), 0, 1],
  ]);
});

test('spans that overlap, touch or lie within the join distance become one', () => {
  const spans = [span('09:01-10:00'), span('08:00-09:00'), span('12:00-11:00'), { beginMs: at('08:30'), endMs: null }];
  assert.deepEqual(mergeSpans(spans, 60_000), [span('08:00-10:00')]);
  assert.deepEqual(mergeSpans(spans, 59_999), [span('08:00-09:00'), span('09:01-10:00')]);
  assert.equal(unionDuration([...spans, { beginMs: at('15:00'), endMs: null }]), at('01:59'));
});

test('the automatic fit never shows less than four hours, inside the day', () => {
  const cases: [number, number, { startMinutes: number; endMinutes: number } | null][] = [
    [600, 660, { startMinutes: 510, endMinutes: 750 }],
    [0, 30, { startMinutes: 0, endMinutes: 240 }],
    [1420, 1440, { startMinutes: 1200, endMinutes: 1440 }],
    [540, 1020, { startMinutes: 510, endMinutes: 1050 }],
    [660, 600, null],
  ];
  for (const [beginMinute, endMinute, expected] of cases) {
    assert.deepEqual(workSpan([{ beginMinute, endMinute }]), expected);
  }
});

test('the zoom moves along its steps from any height and stays at its ends', () => {
  assert.deepEqual(ZOOM_STEPS, [26, 33, 41, 51, 64, 80, 100, 125, 156, 195, 240]);
  assert.deepEqual([32.5, 25.4, 1000, Number.NaN].map(clampZoom), [33, 26, 240, 26]);
  assert.deepEqual([nextZoom(37, 1), nextZoom(37, -1), nextZoom(240, 1), nextZoom(26, -1)], [41, 33, 240, 26]);
  assert.deepEqual([nextZoom(300, -1), nextZoom(20, 1), nextZoom(37, 0)], [195, 33, 37]);
  assert.equal(Math.round(pixelsToMs(6, MORNING_TO_EVENING)), 276_923);
  assert.equal(pixelsToMs(-1, MORNING_TO_EVENING), 0);
});

test('a name prefers the same colour however it is written', () => {
  assert.deepEqual(
    ['a', 'abc', '€', ' Code ', 'CODE', ''].map((key) => colorIndexForKey(key)),
    [0, 1, 5, 0, 0, 0],
  );
  assert.equal(colorIndexForKey('abc', 0), 0);
});

test('minutes count from the start of the day, wherever that lies, and stay inside it', () => {
  const dayStartMs = Date.parse('2026-09-15T00:00:00+02:00');
  const minutes = [-1, at('09:30'), at('24:00') + 1].map((ms) => minutesOfDay(dayStartMs + ms, dayStartMs));
  assert.deepEqual(minutes, [0, 570, 1440]);
});
