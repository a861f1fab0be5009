import { brandMarkPng } from './png.js';

export interface IcoEntry {
  /** Width and height in pixels. */
  readonly size: number;
  readonly png: Buffer;
}

/**
 * The small icon (16 at 100 %) and the large one (32) at every display scaling of Windows, so that it never has to
 * scale one itself, and the sizes of its file manager.
 */
export const ICO_SIZES = [16, 20, 24, 28, 32, 40, 48, 56, 64, 96, 128, 256] as const;

const HEADER_BYTES = 6;
const ENTRY_BYTES = 16;

/** The bytes of a Windows icon file with PNG entries. */
export function encodeIco(entries: readonly IcoEntry[]): Buffer {
  const sorted = [...entries].sort((a, b) => a.size - b.size);
  const directory = Buffer.alloc(HEADER_BYTES + ENTRY_BYTES * sorted.length);
  directory.writeUInt16LE(1, 2);
  directory.writeUInt16LE(sorted.length, 4);
  let offset = directory.length;
  sorted.forEach(({ size, png }, index) => {
    if (size < 1 || size > 256) throw new Error(`brandMark: an ICO entry cannot be ${size} pixels`);
    const at = HEADER_BYTES + ENTRY_BYTES * index;
    // One byte a side: 0 stands for 256.
    directory.writeUInt8(size % 256, at);
    directory.writeUInt8(size % 256, at + 1);
    directory.writeUInt16LE(1, at + 4);
    directory.writeUInt16LE(32, at + 6);
    directory.writeUInt32LE(png.length, at + 8);
    directory.writeUInt32LE(offset, at + 12);
    offset += png.length;
  });
  return Buffer.concat([directory, ...sorted.map(({ png }) => png)]);
}

/** The program's own icon file. */
export function brandMarkIco(): Buffer {
  return encodeIco(ICO_SIZES.map((size) => ({ size, png: brandMarkPng(size) })));
}
