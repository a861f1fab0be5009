import type { Rect } from '../contract.js';

/** What a browser cannot do with its windows, but the window system can. */
export interface NativeWindows {
  /**
   * Looks out for the window that the browser is about to make, and keeps it off the screen. The marker is part of the
   * address the window opens with. Settles once nothing can slip through.
   */
  expect(marker: string, style: NativeStyle): Promise<Arrival>;
}

export interface Arrival {
  /** Null when the window did not come. */
  readonly window: Promise<NativeWindow | null>;
}

export interface NativeStyle {
  readonly frame: boolean;
  readonly resizable: boolean;
  /** Whether the window fills the screen when it is shown first. */
  readonly maximized: boolean;
}

export interface NativeWindow {
  /** Puts the window on the screen, where it was. */
  show(look: { readonly focus: boolean; readonly onTop: boolean }): Promise<void>;
  /** Takes it off the screen; the page goes to sleep like any that nobody sees. */
  hide(): Promise<void>;
  /** Moves and resizes the window while it is off the screen, in device pixels. */
  setBounds(bounds: Partial<Rect>): Promise<void>;
  /** Brings it to the workspace that the user is on. */
  followUser(): Promise<void>;
  setOnTop(on: boolean): Promise<void>;
  /** Hears of moves, of which the browser tells nobody. */
  onMoved(run: () => void): void;
}
