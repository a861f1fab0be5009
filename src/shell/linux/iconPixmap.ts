import { inflateSync } from 'node:zlib';
import type { Icon } from '../contract.js';

/** A picture as the desktop's services take it: width, height and the pixels as ARGB, most significant byte first. */
export type Pixmap = readonly [width: number, height: number, argb: Buffer];

const HEADER_END = 33;

export function iconPixmaps(icon: Icon): Pixmap[] {
  return icon.png.map(({ bytes }) => pixmapOf(Buffer.from(bytes)));
}

/** Reads the one kind of PNG that the program draws: 8-bit RGBA, no row filter, no interlacing. */
function pixmapOf(png: Buffer): Pixmap {
  const width = png.readUInt32BE(16);
  const height = png.readUInt32BE(20);
  if (png.readUInt32BE(24) !== 0x08060000) throw new Error('an icon must be an 8-bit RGBA image');
  const compressed: Buffer[] = [];
  for (let offset = HEADER_END; offset < png.length; ) {
    const length = png.readUInt32BE(offset);
    if (png.toString('latin1', offset + 4, offset + 8) === 'IDAT') {
      compressed.push(png.subarray(offset + 8, offset + 8 + length));
    }
    offset += length + 12;
  }
  const rows = inflateSync(Buffer.concat(compressed));
  const argb = Buffer.alloc(width * height * 4);
  const rowBytes = width * 4;
  for (let row = 0; row < height; row += 1) {
    const start = row * (rowBytes + 1);
    if (rows[start] !== 0) throw new Error('an icon must be an image without row filters');
    for (let x = 0; x < rowBytes; x += 4) {
      const rgba = rows.readUInt32BE(start + 1 + x);
      argb.writeUInt32BE(((rgba << 24) | (rgba >>> 8)) >>> 0, row * rowBytes + x);
    }
  }
  return [width, height, argb];
}
