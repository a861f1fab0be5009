import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { TestContext } from 'node:test';
import { fileURLToPath } from 'node:url';
import { WINDOW_CLASS, WM } from '../../../src/shell/windows/messages.js';
import { type Handle, textBuffer, textIn, user32 } from '../../../src/win32/library.js';
import { processOfWindow } from '../../../src/win32/processes.js';
import { GetForegroundWindow, windowsIn } from '../../../src/win32/windowList.js';
import { until } from '../../support/until.js';

// What a user, the task bar and the system do to a program on Windows.

export const PostMessageW = user32('int PostMessageW(void *window, uint32 message, uintptr_t first, intptr_t second)');
/** Settles when the window has answered, as the system waits for it. */
export const send = user32(
  'intptr_t SendMessageW(void *window, uint32 message, uintptr_t first, intptr_t second)',
).later;
const IsWindowVisible = user32('int IsWindowVisible(void *window)');
const keybd_event = user32<void>('void keybd_event(uint8 key, uint8 scanCode, uint32 flags, uintptr_t extra)');
const GetMenuItemCount = user32('int GetMenuItemCount(uintptr_t menu)');
const GetMenuStringW = user32(
  'int GetMenuStringW(uintptr_t menu, uint32 item, _Out_ void *text, int length, uint32 by)',
);
const GetMenuState = user32('uint32 GetMenuState(uintptr_t menu, uint32 item, uint32 by)');

export const KEY = { return: 0x0d, shift: 0x10, control: 0x11, alt: 0x12, up: 0x26, right: 0x27, down: 0x28, n: 0x4e };
const KEY_UP = 2;
const WM_KEYDOWN = 0x100;
const MN_GETHMENU = 0x1e1;
const MENU_CLASS = '#32768';
const BY_POSITION = 0x400;

/** Holds the keys down together. */
export function press(...keys: number[]): void {
  for (const key of keys) keybd_event(key, 0, 0, 0);
  for (const key of keys.reverse()) keybd_event(key, 0, KEY_UP, 0);
}

export function isVisible(window: Handle): boolean {
  return IsWindowVisible(window) !== 0;
}

export function windowOf(processId: number | undefined, className = WINDOW_CLASS): Promise<bigint> {
  return until(() => windowsIn(null, className).find((each) => processOfWindow(each) === processId));
}

/** Starts a program and waits until its window is in front. */
export async function openProgram(t: TestContext, title: string, className = 'Editor') {
  const script = fileURLToPath(new URL('./otherProgram.js', import.meta.url));
  const program = spawn(process.execPath, [script, className, title], { stdio: 'ignore' });
  t.after(() => end(program));
  const window = await windowOf(program.pid, className);
  await until(() => GetForegroundWindow() === window);
  return { processId: program.pid ?? 0, window };
}

export async function end(program: ChildProcess): Promise<void> {
  if (program.exitCode === null && program.kill()) await once(program, 'exit');
}

/**
 * Clicks the icon with the right button. Of a menu of this process it answers the rows, each with `(off)` or `(x)` where
 * that applies.
 */
export async function openTrayMenu(window: Handle): Promise<string[]> {
  // Away from the pointer, which would select the row under it.
  PostMessageW(window, WM.TRAY, 1200 | (900 << 16), WM.CONTEXTMENU);
  const menu = await send(await until(() => windowsIn(null, MENU_CLASS).find(isVisible)), MN_GETHMENU, 0, 0);
  return Array.from({ length: GetMenuItemCount(menu) }, (_, index) => {
    const text = textBuffer(200);
    GetMenuStringW(menu, index, text, 200, BY_POSITION);
    const state = GetMenuState(menu, index, BY_POSITION);
    return textIn(text) === '' ? '-' : textIn(text) + (state & 1 ? ' (off)' : '') + (state & 8 ? ' (x)' : '');
  });
}

/** Steers through the open menu, and waits until it has closed. */
export async function steerMenu(window: Handle, ...keys: number[]): Promise<void> {
  for (const key of keys) PostMessageW(window, WM_KEYDOWN, key, 0);
  await until(() => !windowsIn(null, MENU_CLASS).some(isVisible));
}
