import type { MenuEntry } from '../common/menuEntries.js';
import type { Icon, Notice } from '../contract.js';

/** The class of the program's one window of its own, which nobody ever sees. */
export const WINDOW_CLASS = 'OrvaneNovletDesktop';

/** Numbers of window messages: the system's, and from `WM_APP` on our own. */
export const WM = {
  NULL: 0x0,
  CLOSE: 0x10,
  QUERYENDSESSION: 0x11,
  ENDSESSION: 0x16,
  SETTINGCHANGE: 0x1a,
  CONTEXTMENU: 0x7b,
  LBUTTONDBLCLK: 0x203,
  POWERBROADCAST: 0x218,
  WTSSESSION_CHANGE: 0x2b1,
  HOTKEY: 0x312,
  /** The user did something with the icon in the tray. */
  TRAY: 0x8000,
  /** Commands wait on the thread's port. */
  COMMANDS: 0x8001,
  /** With an id, and modifiers and key in the two halves of one number. Answers 0, or the system's error. */
  TAKE_KEYS: 0x8002,
  RELEASE_KEYS: 0x8003,
  /** Ends the thread. */
  FINISH: 0x8004,
} as const;

/** What the main thread wants of the tray. */
export type TrayCommand =
  | { readonly kind: 'icon'; readonly icon: Icon | null }
  | { readonly kind: 'tooltip'; readonly text: string }
  | { readonly kind: 'menu'; readonly entries: readonly MenuEntry[] }
  | { readonly kind: 'notice'; readonly notice: Notice };

/** What the thread of the window has heard. */
export interface SystemEvents {
  ready: [window: bigint];
  trayOpen: [];
  menuChoice: [id: number];
  noticeFailed: [];
  shortcut: [id: number];
  /** The thread holds the sleep up until it is released, for a moment at most. */
  suspend: [];
  resume: [];
  lock: [];
  unlock: [];
  /** At the end itself the thread holds the system up until the program has closed. */
  sessionEnd: [phase: 'query' | 'end', reasons: readonly string[]];
  /** Another program asks this one to end, as `taskkill` does without its force. */
  quitRequest: [];
  settingsChanged: [];
  /** The user has moved or resized a window, of whichever program. */
  windowMoved: [window: bigint];
}

/** The places in the memory that both threads share; each turns from 0 to 1. */
export const GATE = { suspendHeard: 0, closed: 1 } as const;
