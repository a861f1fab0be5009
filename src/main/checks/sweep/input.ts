import { setTimeout as wait } from 'node:timers/promises';
import type { Size, WindowCheck } from '../../../shell/contract.js';
import { NARROW_WINDOW, RESIZE_ANSWER_MS } from './constants.js';
import { unlessGone } from './pageScripts.js';
import type { Sweep } from './sweep.js';

// Real input: the page cannot tell it from a user's. Without a window nothing happens.

/** Nothing there has a tooltip or a highlight. */
const CORNER_PX = 4;
const DRAG_MOVES = 8;

export interface DragOptions {
  readonly shift?: boolean;
  /** Runs while the button is still down. */
  readonly beforeRelease?: () => Promise<unknown>;
}

/** For whatever a hover would change. */
export async function parkPointer(sweep: Sweep): Promise<void> {
  await send(sweep, (input) => input.pointer('move', CORNER_PX, CORNER_PX));
}

/** For whatever relies on focus events, which a page gets only while it has the focus. Parks the pointer as well. */
export async function focusWindow(sweep: Sweep): Promise<void> {
  sweep.window?.show(false);
  sweep.window?.focus();
  await parkPointer(sweep);
}

export async function click(sweep: Sweep, x: number, y: number): Promise<void> {
  await send(sweep, async (input) => {
    for (const kind of ['move', 'press', 'release'] as const) await input.pointer(kind, x, y);
  });
  await sweep.page.painted();
}

/** Straight down or up, in several moves as a hand makes them. */
export async function drag(
  sweep: Sweep,
  x: number,
  from: number,
  to: number,
  options: DragOptions = {},
): Promise<void> {
  const held = { shift: options.shift ?? false };
  await send(sweep, async (input) => {
    await input.pointer('move', x, from, held);
    await input.pointer('press', x, from, held);
    for (let move = 1; move <= DRAG_MOVES; move++) {
      await input.pointer('move', x, Math.round(from + ((to - from) * move) / DRAG_MOVES), { ...held, button: true });
    }
    await sweep.page.painted();
    await options.beforeRelease?.();
    await input.pointer('release', x, to, held);
  });
  await sweep.page.painted();
}

/** One notch upwards with Ctrl held. Answers whether there was a window. */
export function ctrlWheel(sweep: Sweep, x: number, y: number): Promise<boolean> {
  return send(sweep, (input) => input.wheelUp(x, y, 1, { control: true }));
}

export async function pressKey(sweep: Sweep, key: Parameters<WindowCheck['key']>[0]): Promise<void> {
  await send(sweep, (input) => input.key(key));
  await sweep.page.painted();
}

/** Runs the action with the page at that size, and gives the former size back whatever happens. */
export async function atSize<Result>(sweep: Sweep, size: Size, action: () => Promise<Result>): Promise<Result> {
  const former = sweep.window?.contentSize() ?? NARROW_WINDOW;
  try {
    await resize(sweep, size);
    return await action();
  } finally {
    await resize(sweep, former);
  }
}

/** Waits until the page has answered a change of its size, or of the room in it. */
export async function settle(sweep: Sweep): Promise<void> {
  await sweep.page.painted();
  await wait(RESIZE_ANSWER_MS);
  await sweep.page.painted();
}

async function resize(sweep: Sweep, { width, height }: Size): Promise<void> {
  sweep.window?.setContentSize(width, height);
  // A size that cannot be had is for the probe to name: it measures the window itself.
  await sweep.page.takesSize(width, height);
  await settle(sweep);
}

async function send(sweep: Sweep, gesture: (input: WindowCheck) => Promise<void>): Promise<boolean> {
  return (await unlessGone(sweep.window, (window) => gesture(window.check))) !== null;
}
