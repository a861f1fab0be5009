import assert from 'node:assert/strict';
import { test } from 'node:test';
import { rasteriseTopicBlocks } from '../../../src/shared/topics/topicRaster.js';

const MIDNIGHT = Date.UTC(2026, 5, 1, 22);

/** Blocks such as `a0-7`: topic and minutes after midnight. */
function rasterise(blocks: string, raster: number) {
  const minute = (index: string | undefined) => MIDNIGHT + Number(index) * 60_000;
  const exact = blocks
    .split(' ')
    .map((block) => /^(\w)(\d+)-(\d+)$/.exec(block))
    .map((match) => ({ topic: match?.[1] ?? '', begin: minute(match?.[2]), end: minute(match?.[3]) }));
  const result = rasteriseTopicBlocks(exact, MIDNIGHT, raster);
  const index = (atMs: number) => (atMs - MIDNIGHT) / 60_000;
  return {
    ...result,
    blocks: result.blocks.map(({ topic, begin, end }) => `${topic}${index(begin)}-${index(end)}`).join(' '),
  };
}

test('every topic keeps its share of the day in whole cells', () => {
  const cases: [string, number, string][] = [
    ['a0-7', 5, 'a0-5'],
    ['a0-8', 5, 'a0-10'],
    ['a0-15', 10, 'a0-20'],
    ['a0-7 b7-10', 5, 'a0-5 b5-10'],
    // A has a unit left after B took the cell between them: it takes the nearest free one.
    ['a0-7 b7-13 c13-20', 5, 'a0-5 b5-10 a10-15 c15-20'],
    // Four topics for three cells: the one with the fewest minutes gets none.
    ['a0-5 b5-9 c9-12 d12-14', 5, 'a0-5 b5-10 c10-15'],
    ['a0-5 a10-15', 5, 'a0-5 a10-15'],
    ['b3-5 a0-5', 5, 'a0-5'],
    ['a0-7', 0, ''],
  ];
  for (const [blocks, raster, expected] of cases) assert.equal(rasterise(blocks, raster).blocks, expected, blocks);
});

test('minutes are counted once, with and without a raster', () => {
  const { exactMinutes, rasterMinutes } = rasterise('a0-7 b5-9', 5);
  assert.deepEqual([exactMinutes, rasterMinutes], [9, 10]);
  assert.deepEqual([rasterise('a0-7', -5).exactMinutes, rasterise('a0-7', -5).rasterMinutes], [7, 0]);
});
