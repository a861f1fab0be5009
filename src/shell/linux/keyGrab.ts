import type { X11Display } from './x11Display.js';

const ASYNC = 1;

/** One key with every set of modifiers it is to be heard with. */
export interface KeyGrab {
  readonly keycode: number;
  readonly modifiers: readonly number[];
}

/** Takes the key away from every other program; false, and nothing is taken, when another one was first. */
export async function grabKey(display: X11Display, grab: KeyGrab): Promise<boolean> {
  const attempts = grab.modifiers.map((modifiers) =>
    display.request('GrabKey', display.root, 0, modifiers, grab.keycode, ASYNC, ASYNC),
  );
  const taken = (await Promise.allSettled(attempts)).some((attempt) => attempt.status === 'rejected');
  if (taken) await releaseKey(display, grab);
  return !taken;
}

export async function releaseKey(display: X11Display, { keycode, modifiers }: KeyGrab): Promise<void> {
  await Promise.all(modifiers.map((each) => display.request('UngrabKey', display.root, keycode, each)));
}
