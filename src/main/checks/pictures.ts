import { mkdirSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Rect, ShellWindow, Size } from '../../shell/contract.js';

const SECOND_TRY_MS = 600;

export interface SavedPicture extends Size {
  readonly filePath: string;
  readonly bytes: number;
}

/** Writes what the page shows, or a box of it, into a PNG file. Null when the window has nothing to show. */
export async function savePicture(window: ShellWindow, filePath: string, box?: Rect): Promise<SavedPicture | null> {
  await awaitFrames(window);
  let picture = await window.check.capture(box);
  if (picture === null) {
    // A window that was never shown may refuse to paint.
    window.show(false);
    await wait(SECOND_TRY_MS);
    picture = await window.check.capture(box);
  }
  if (picture === null) return null;
  mkdirSync(path.dirname(filePath), { recursive: true });
  const { png, ...size } = picture;
  writeFileSync(filePath, png);
  return { filePath, bytes: png.length, ...size };
}

/** Two, because the callback of a frame runs before that frame is composed. */
async function awaitFrames(window: ShellWindow): Promise<void> {
  await window.check.run('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done(true))))');
}
