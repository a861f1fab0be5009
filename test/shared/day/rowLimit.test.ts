import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  cloudInkTier,
  filterSliceKeywords,
  KEYWORD_LIMIT_SPEC,
  limitKeywords,
} from '../../../src/shared/day/keywordCloud.js';
import { normalizeRowLimit, PANEL_ROW_LIMIT, rowLimitLine, stepRowLimit } from '../../../src/shared/day/rowLimit.js';
import { span } from '../../support/at.js';

test('a stored limit comes back on the grid of the list', () => {
  const limits = [undefined, '40', 0, 10, 24, 25, 1000].map((stored) => normalizeRowLimit(stored, KEYWORD_LIMIT_SPEC));
  assert.deepEqual(limits, [30, 30, 10, 10, 20, 30, 1000]);
});

test('a step starts from the rows on screen', () => {
  const coarse = { initial: 5, step: 10, min: 5 };
  const cases = [
    {
      spec: KEYWORD_LIMIT_SPEC,
      total: 45,
      up: [
        [30, 40],
        [40, 50],
        [50, 50],
      ],
      down: [
        [60, 40],
        [30, 20],
        [10, 10],
      ],
    },
    { spec: KEYWORD_LIMIT_SPEC, total: 8, up: [[30, 30]], down: [[30, 10]] },
    {
      spec: coarse,
      total: 45,
      up: [
        [5, 10],
        [10, 20],
      ],
      down: [
        [20, 10],
        [10, 5],
      ],
    },
    {
      spec: PANEL_ROW_LIMIT,
      total: 15,
      up: [[10, 11]],
      down: [
        [10, 9],
        [1, 1],
      ],
    },
  ];
  for (const { spec, total, up, down } of cases) {
    for (const [from, to] of up) assert.equal(stepRowLimit(from, total, 1, spec), to);
    for (const [from, to] of down) assert.equal(stepRowLimit(from, total, -1, spec), to);
  }
});

test('the line under a list offers only what changes something', () => {
  const cases: [number, number, boolean, boolean][] = [
    [10, 8, false, false],
    [12, 12, false, true],
    [10, 15, true, true],
    [1, 15, true, false],
  ];
  for (const [limit, total, more, fewer] of cases) {
    assert.deepEqual(rowLimitLine(limit, total, PANEL_ROW_LIMIT), { shown: Math.min(limit, total), more, fewer });
  }
});

test('the cloud inks by rank, so that every cloud has heavy words', () => {
  const tiers = (total: number) => Array.from({ length: total }, (_, rank) => cloudInkTier(rank, total)).join('');
  assert.deepEqual([1, 2, 10].map(tiers), ['3', '31', '3322211111']);
  assert.deepEqual([cloudInkTier(-1, 30), cloudInkTier(2.5, 30), cloudInkTier(30, 30)], [1, 1, 1]);
});

test('the marked word stays in a cut cloud', () => {
  const words = ['a', 'b', 'c', 'd'].map((word) => ({ word }));
  const cut = (limit: number, keep: string | null) =>
    limitKeywords(words, limit, keep)
      .map(({ word }) => word)
      .join('');
  assert.deepEqual(
    [cut(2, 'd'), cut(2, 'a'), cut(2, 'x'), cut(2.7, null), cut(-1, null)],
    ['abd', 'ab', 'ab', 'ab', ''],
  );
});

test('a selection takes the slices that it touches with more than an edge', () => {
  const slices = new Map(['09:00-09:05', '09:05-09:10', '09:10-09:15'].map((times) => [times, span(times)]));
  assert.equal(filterSliceKeywords(slices, []), slices);
  assert.deepEqual([...filterSliceKeywords(slices, [span('09:03-09:05')]).keys()], ['09:00-09:05']);
  assert.deepEqual(
    [...filterSliceKeywords(slices, [span('09:05-09:06'), span('09:07-09:10')]).keys()],
    ['09:05-09:10'],
  );
});
