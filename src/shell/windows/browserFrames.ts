import { setTimeout as wait } from 'node:timers/promises';
import { errorText } from '../../shared/base/text.js';
import { joinCom } from '../../win32/com.js';
import { type Handle, library, user32 } from '../../win32/library.js';
import { processOfWindow } from '../../win32/processes.js';
import { GetForegroundWindow, SetForegroundWindow, windowsIn } from '../../win32/windowList.js';
import type { Arrival, NativeStyle, NativeWindow, NativeWindows } from '../browser/nativeWindows.js';
import type { WindowsIdentity } from './identity.js';
import type { MessageThread } from './messageThread.js';

const IsWindow = user32('int IsWindow(void *window)');
const IsWindowVisible = user32('int IsWindowVisible(void *window)');
const IsIconic = user32('int IsIconic(void *window)');
const GetWindowLongW = user32('int GetWindowLongW(void *window, int which)');
const DwmGetWindowAttribute = library('dwmapi.dll')(
  'int DwmGetWindowAttribute(void *window, uint32 which, _Out_ uint32 *value, uint32 size)',
);
// These three wait for the browser.
const SetWindowLongW = user32('int SetWindowLongW(void *window, int which, int value)').later;
const ShowWindow = user32('int ShowWindow(void *window, int how)').later;
const SetWindowPos = user32(
  'int SetWindowPos(void *window, intptr_t after, int x, int y, int width, int height, uint32 flags)',
).later;

/** The class of every window of a browser of the Chromium family, its bubbles and menus included. */
export const BROWSER_WINDOW_CLASS = 'Chrome_WidgetWin_1';

const GWL_STYLE = -16;
const WS = { MAXIMIZEBOX: 0x1_0000, MINIMIZEBOX: 0x2_0000, THICKFRAME: 0x4_0000, CAPTION: 0xc0_0000 };
const SW = { HIDE: 0, SHOWMAXIMIZED: 3, SHOW: 5, SHOWNA: 8, RESTORE: 9 };
const SWP = { NOSIZE: 0x1, NOMOVE: 0x2, NOZORDER: 0x4, NOACTIVATE: 0x10, FRAMECHANGED: 0x20 };
const IN_PLACE = SWP.NOSIZE | SWP.NOMOVE | SWP.NOACTIVATE;
const HWND_TOPMOST = -1;
const HWND_NOTOPMOST = -2;
const DWMWA_CLOAKED = 14;

/** The browser has made the window by the time it is claimed; this is for one that shows it late. */
const LOOKS = 100;
const LOOK_EVERY_MS = 20;

/** Hides and shows the windows of the browser, which can only minimize them. */
export class BrowserFrames implements NativeWindows {
  readonly drawsUnseen = false;
  readonly #frames = new Map<bigint, Frame>();

  constructor(
    thread: MessageThread,
    private readonly identity: WindowsIdentity,
    private readonly log: (message: string) => void,
  ) {
    thread.on('windowMoved', (window) => this.#frames.get(window)?.moved());
  }

  /** The window in front if it is one of ours, as the owner of a dialog. */
  get inFront(): Handle {
    const window = GetForegroundWindow();
    return window !== null && this.#frames.has(window) ? window : null;
  }

  /** No other program can keep a window from the screen: it is seen for the moment until it is claimed. */
  async expect(_marker: string, style: NativeStyle): Promise<Arrival> {
    return { claim: (browserProcessId) => this.#claim(browserProcessId, style) };
  }

  async #claim(browserProcessId: number | null, style: NativeStyle): Promise<NativeWindow | null> {
    for (const known of this.#frames.keys()) if (!IsWindow(known)) this.#frames.delete(known);
    for (let look = 0; look < LOOKS; look++) {
      const window = windowsIn(null, BROWSER_WINDOW_CLASS).find(
        (each) => !this.#frames.has(each) && processOfWindow(each) === browserProcessId && isAppWindow(each),
      );
      if (window !== undefined) return this.#take(window, style);
      await wait(LOOK_EVERY_MS);
    }
    return null;
  }

  async #take(window: bigint, { frame, resizable, maximized, icon }: NativeStyle): Promise<Frame> {
    const taken = new Frame(window, maximized);
    this.#frames.set(window, taken);
    await taken.hide();
    const unwanted = (frame ? 0 : WS.CAPTION) | (resizable ? 0 : WS.THICKFRAME | WS.MAXIMIZEBOX);
    await SetWindowLongW(window, GWL_STYLE, GetWindowLongW(window, GWL_STYLE) & ~unwanted);
    await SetWindowPos(window, 0, 0, 0, 0, 0, IN_PLACE | SWP.NOZORDER | SWP.FRAMECHANGED);
    try {
      joinCom('free');
      if (icon?.icoPath) this.identity.applyTaskbarIdentity(window, icon.icoPath);
    } catch (error) {
      this.log(`the task bar shows the browser's logo: ${errorText(error)}`);
    }
    return taken;
  }
}

function isAppWindow(window: bigint): boolean {
  return IsWindowVisible(window) !== 0 && (GetWindowLongW(window, GWL_STYLE) & WS.MINIMIZEBOX) !== 0;
}

class Frame implements NativeWindow {
  moved: () => void = () => {};

  constructor(
    private readonly window: bigint,
    private opensMaximized: boolean,
  ) {}

  async show({ focus, onTop }: { focus: boolean; onTop: boolean }): Promise<void> {
    await ShowWindow(this.window, this.#wayToShow(focus));
    this.opensMaximized = false;
    await this.setOnTop(onTop);
  }

  async hide(): Promise<void> {
    await ShowWindow(this.window, SW.HIDE);
  }

  async followUser(): Promise<void> {
    const cloaked: [number] = [0];
    // Such a window lies on another virtual desktop; one that is shown anew comes to the current one.
    if (DwmGetWindowAttribute(this.window, DWMWA_CLOAKED, cloaked, 4) === 0 && cloaked[0] !== 0) {
      await this.hide();
      await ShowWindow(this.window, SW.SHOW);
    }
    // It was this process that heard the user's keys or click, so only it may change what is in front.
    await SetForegroundWindow.later(this.window);
  }

  async setOnTop(on: boolean): Promise<void> {
    await SetWindowPos(this.window, on ? HWND_TOPMOST : HWND_NOTOPMOST, 0, 0, 0, 0, IN_PLACE);
  }

  onMoved(run: () => void): void {
    this.moved = run;
  }

  #wayToShow(focus: boolean): number {
    if (this.opensMaximized) return SW.SHOWMAXIMIZED;
    if (IsIconic(this.window)) return SW.RESTORE;
    return focus ? SW.SHOW : SW.SHOWNA;
  }
}
