import assert from 'node:assert/strict';
import { test } from 'node:test';
import { drawBrandMark, flattenPath, hintedEdges, type RgbaImage } from '../../../src/shared/icon/brandMark.js';

function pixel(image: RgbaImage, column: number, row: number): number[] {
  const at = (row * image.width + column) * 4;
  return [...image.data.subarray(at, at + 4)];
}

test('the small icon sits on whole pixels with cut corners and a solid check', () => {
  const icon = drawBrandMark(16);
  assert.deepEqual(pixel(icon, 6, 1), [0x20, 0x8c, 0xbe, 152], 'a cut corner');
  assert.deepEqual(pixel(icon, 7, 2), [0x20, 0x8c, 0xbe, 255], 'inside the top cell');
  assert.deepEqual(pixel(icon, 9, 6), [0x72, 0xbf, 0x44, 255], 'a corner where the check joins its cells');
  assert.deepEqual(pixel(icon, 11, 4), [0x72, 0xbf, 0x44, 255]);
  for (const at of [0, 15]) {
    for (let step = 0; step < 16; step += 1) {
      assert.equal(pixel(icon, step, at)[3], 0);
      assert.equal(pixel(icon, at, step)[3], 0);
    }
  }
  assert.deepEqual(pixel(icon, 5, 7), [0, 0, 0, 0], 'the gap between two cells');
});

test('the silhouette has the same shape without colour', () => {
  const coloured = drawBrandMark(40).data;
  const plain = drawBrandMark(40, { monochrome: true }).data;
  plain.forEach((value, index) => {
    assert.equal(value, index % 4 === 3 ? coloured[index] : 0);
  });
});

test('grid edges of the hinted sizes', () => {
  for (const [size, edges] of [
    [16, [1, 5, 6, 10, 11, 15]],
    [20, [0, 5, 7, 12, 14, 19]],
    [24, [1, 7, 9, 15, 17, 23]],
    [32, [1, 9, 12, 20, 23, 31]],
    [33, null],
  ] as const) {
    assert.deepEqual(hintedEdges(size), edges);
  }
});

test('paths: relative commands, repeated parameters, open and too short subpaths', () => {
  assert.deepEqual(flattenPath('m1 1 2 0 0 2h-2'), [[1, 1, 3, 1, 3, 3, 1, 3]]);
  assert.deepEqual(flattenPath('M0 0L1 1ZM5 5V6H6'), [[5, 5, 5, 6, 6, 6]]);
  assert.throws(() => flattenPath('M0 0Q1 1 2 2'), /unsupported path command "Q"/);
  for (const size of [0, 4097, 16.5]) assert.throws(() => drawBrandMark(size), new RegExp(`got ${size}$`));
});
