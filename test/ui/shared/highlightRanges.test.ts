import assert from 'node:assert/strict';
import { test } from 'node:test';
import { scopeRanges, sliceRanges } from '../../../src/ui/shared/highlightRanges.js';

const span = (beginMs: number, endMs: number) => ({ beginMs, endMs });

test('a row marks its spans inside the day and the selection', () => {
  const spans = [span(-20, 30), span(30, 50), span(90, 130), span(Number.NaN, 70), span(70, 60)];
  assert.deepEqual(scopeRanges(spans, 0, 100, []), [span(0, 50), span(90, 100)]);
  assert.deepEqual(scopeRanges(spans, 0, 100, [span(20, 40), span(45, 95)]), [
    span(20, 40),
    span(45, 50),
    span(90, 95),
  ]);
});

test('a change marks the whole slices that it touches, and none that it only ends at', () => {
  const times = [{ beginMs: 13, endMs: null }, span(25, 33), span(55, 55)];
  assert.deepEqual(sliceRanges(times, 3, 10), [span(13, 33), span(53, 63)]);
  assert.deepEqual(sliceRanges(times, 3, 0), []);
});
