import type { Icon, Rect } from '../contract.js';

/** What each system's desktop adds to the windows of the browser. */
export interface WindowSystem {
  /** What becomes of a window that is hidden. Only where the user can bring it back may it be minimized. */
  readonly hiddenWindows: 'hidden' | 'minimized' | 'closed';
  /** Null where the windows of another program are out of reach. After `onGone` the answer serves no new window. */
  connectWindows(onGone: () => void): Promise<NativeWindows | null>;
  /** Where the system hands the user's links to any running browser, ours included: opens one in the user's own. */
  passOnLink?(browserProgram: string, address: string): void;
}

/** What a browser cannot do with its windows, but the window system can. */
export interface NativeWindows {
  /** False where the browser draws nothing in a window that was taken off the screen before it was ever shown. */
  readonly drawsUnseen: boolean;
  /**
   * Looks out for the window that the browser is about to make, and keeps it off the screen. The marker is part of the
   * address the window opens with. Settles once nothing can slip through.
   */
  expect(marker: string, style: NativeStyle): Promise<Arrival>;
}

export interface Arrival {
  /** Called as soon as the browser with this process has made the window. Null when it is not found. */
  claim(browserProcessId: number | null): Promise<NativeWindow | null>;
}

export interface NativeStyle {
  readonly frame: boolean;
  readonly resizable: boolean;
  /** Whether the window fills the screen when it is shown first. */
  readonly maximized: boolean;
  readonly icon?: Icon;
}

export interface NativeWindow {
  /** Puts the window on the screen, where it was. */
  show(look: { readonly focus: boolean; readonly onTop: boolean }): Promise<void>;
  /** Takes it off the screen; the page goes to sleep like any that nobody sees. */
  hide(): Promise<void>;
  /** Moves and resizes the window while it is off the screen, in device pixels; absent where the browser can. */
  setBounds?(bounds: Partial<Rect>): Promise<void>;
  /** Brings it to the workspace that the user is on. */
  followUser(): Promise<void>;
  setOnTop(on: boolean): Promise<void>;
  /** Hears of moves, of which the browser tells nobody. */
  onMoved(run: () => void): void;
}
