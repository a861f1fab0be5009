import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inflateSync } from 'node:zlib';
import { brandMarkIco, encodeIco } from '../../src/main/icons/ico.js';
import { brandMarkPng } from '../../src/main/icons/png.js';
import { drawBrandMark } from '../../src/shared/icon/brandMark.js';

test('a PNG gives back the pixels it was made of', () => {
  const png = brandMarkPng(16);
  assert.equal(png.subarray(8, 33).toString('hex'), '0000000d4948445200000010000000100806000000' + '1ff3ff61');
  assert.equal(png.subarray(-12).toString('hex'), '0000000049454e44ae426082');
  const rows = inflateSync(png.subarray(41, 41 + png.readUInt32BE(33)));
  const pixels = Buffer.concat(Array.from({ length: 16 }, (_, row) => rows.subarray(row * 65 + 1, (row + 1) * 65)));
  assert.deepEqual(pixels, Buffer.from(drawBrandMark(16).data));
});

test('the icon file lists its entries by size and points at their bytes', () => {
  const ico = brandMarkIco();
  assert.equal(ico.readUInt16LE(4), 12);
  assert.deepEqual([ico[6], ico.readUInt32LE(18)], [16, 198]);
  assert.equal(ico[6 + 11 * 16], 0, 'the largest entry has 256 pixels');

  const two = encodeIco([
    { size: 256, png: Buffer.from('large') },
    { size: 16, png: Buffer.from('small') },
  ]);
  assert.equal(two.subarray(38).toString(), 'smalllarge');
  assert.throws(() => encodeIco([{ size: 257, png: Buffer.alloc(0) }]), /cannot be 257 pixels/);
});
