import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  clipSpans,
  intersectSpans,
  type Span,
  spansDuration,
  subtractSpans,
  unionSpans,
} from '../../../src/shared/attribution/spans.js';

/** Spans such as `0-10 20-30`. */
function spans(text: string): Span[] {
  const pairs = text.split(' ').map((pair) => pair.split('-').map(Number));
  return pairs.map(([beginMs = 0, endMs = 0]) => ({ beginMs, endMs }));
}

test('every answer is sorted, joined and free of empty spans', () => {
  assert.deepEqual(unionSpans(spans('10-20 0-10 5-5 9-3 30-40 32-35')), spans('0-20 30-40'));
  assert.deepEqual(unionSpans([{ beginMs: 0, endMs: Number.POSITIVE_INFINITY }]), []);
  assert.deepEqual(subtractSpans(spans('0-30 40-50'), spans('5-10 10-12 29-41 50-60')), spans('0-5 12-29 41-50'));
  assert.deepEqual(subtractSpans(spans('0-10'), spans('0-10')), []);
  assert.deepEqual(intersectSpans(spans('0-10 20-30'), spans('10-22 25-40')), spans('20-22 25-30'));
  assert.deepEqual(clipSpans(spans('0-10 20-30'), 5, 25), spans('5-10 20-25'));
  assert.deepEqual(clipSpans(spans('0-10'), 8, 8), []);
});

test('what two lists share and what only one has add up to that one', () => {
  let state = 1;
  const next = (below: number) => {
    state = (state * 48_271) % 2_147_483_647;
    return state % below;
  };
  const some = () =>
    Array.from({ length: next(8) }, () => {
      const beginMs = next(50);
      return { beginMs, endMs: beginMs + next(15) - 2 };
    });
  for (let i = 0; i < 500; i += 1) {
    const [first, second] = [some(), some()];
    const parts = spansDuration(subtractSpans(first, second)) + spansDuration(intersectSpans(first, second));
    assert.equal(parts, spansDuration(first), JSON.stringify([first, second]));
  }
});
