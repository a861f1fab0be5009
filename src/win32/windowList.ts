import { type Handle, textBuffer, textIn, user32 } from './library.js';

export const GetForegroundWindow = user32<Handle>('void *GetForegroundWindow()');
export const SetForegroundWindow = user32('int SetForegroundWindow(void *window)');
const FindWindowExW = user32<Handle>('void *FindWindowExW(void *parent, void *after, str16 className, str16 title)');
const InternalGetWindowText = user32('int InternalGetWindowText(void *window, _Out_ void *text, int length)');

/** Windows that change their order meanwhile could lead the search in a circle. */
const MOST_WINDOWS = 2_000;
const LONGEST_TITLE = 4_096;

/** The windows right inside another one, or with null those on the desktop; with a class only those of it. */
export function windowsIn(parent: Handle, className: string | null = null): bigint[] {
  const found: bigint[] = [];
  while (found.length < MOST_WINDOWS) {
    const next = FindWindowExW(parent, found.at(-1) ?? null, className, null);
    if (next === null) break;
    found.push(next);
  }
  return found;
}

/** The title as the system keeps it: the window's own program, which may hang, is not asked. */
export function titleOf(window: Handle): string {
  const title = textBuffer(LONGEST_TITLE);
  InternalGetWindowText(window, title, LONGEST_TITLE);
  return textIn(title).toWellFormed();
}
