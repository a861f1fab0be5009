/** Ends a subscription; calling it again changes nothing. */
export type Off = () => void;

/** A page of the program. The shell translates the address to the one the browser loads. */
export type PageUrl = `app://tracker/${string}`;

/** Plain data as JSON carries it. What a page sent is checked by the receiver, never by the shell. */
export type Json = unknown;

/** How the reason ends with which a window is `gone` when there are browsers, but none that serves. */
export const NO_BROWSER_SERVES = 'the browser opened no window for the program; a policy may forbid that';

/** A box in CSS pixels. */
export interface Rect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** One picture in several sizes; each system takes the form it can show. */
export interface Icon {
  /** The same picture for a display of scale 1 and of scale 2. */
  readonly png: readonly { readonly scale: 1 | 2; readonly bytes: Uint8Array }[];
  /** The icon file that Windows prefers. */
  readonly icoPath?: string;
  /** A shape without colour, which the menu bar of macOS tints itself. */
  readonly template?: boolean;
}

/** Why a process of the browser ended. */
export type GoneReason =
  | 'clean-exit'
  | 'abnormal-exit'
  | 'killed'
  | 'crashed'
  | 'oom'
  | 'launch-failed'
  | 'integrity-failure'
  | 'memory-eviction';

export interface Gone {
  readonly reason: GoneReason;
  readonly exitCode: number;
}

/**
 * The desktop as this program needs it. Whatever answers without a promise answers from memory or within a
 * millisecond. A missing browser, display, bus or tray is no failure of the shell: the parts that need it say so
 * or do nothing, and the rest works.
 */
export interface DesktopShell {
  readonly app: ShellApp;
  readonly instance: ShellInstance;
  readonly pages: ShellPages;
  readonly channels: ShellChannels;
  readonly windows: ShellWindows;
  readonly screen: ShellScreen;
  readonly look: ShellLook;
  readonly tray: ShellTray;
  readonly shortcuts: ShellShortcuts;
  readonly dialogs: ShellDialogs;
  readonly desktop: ShellDesktop;
  readonly power: ShellPower;
  readonly loginItem: ShellLoginItem;
  readonly secrets: ShellSecrets;
}

export type PathKind = 'appData' | 'userData' | 'temp' | 'app' | 'resources' | 'exe';

/** A program and what it is given; no shell reads either. */
export interface StartCommand {
  readonly executable: string;
  readonly args: readonly string[];
}

/** Where things lie, answered from the first moment of the process on. */
export interface ShellPaths {
  /** True for an installed build, false for a run from the sources. */
  readonly packaged: boolean;
  /** The program's own version. */
  readonly version: string;
  /** Names the program, and on Windows the entry it gets in the task bar. Call it before everything else. */
  setIdentity(name: string, windowsIdSuffix?: '.uitest' | '.demoshots' | '.demo'): void;
  /** The folder or file of that kind; `userData` throws until it was set. */
  path(kind: PathKind): string;
  /** Starts this program again from any folder, without the flags of this run. `exe` alone is only its runtime. */
  startCommand(): StartCommand;
  /** Fixes the folder of this run, before `ready`. It must exist. */
  setUserData(folder: string): void;
}

/** The life of the process. */
export interface ShellApp extends ShellPaths {
  /** Which system this is. Nothing above the shell and the providers asks the process for that. */
  readonly platform: NodeJS.Platform;
  /** Version of the runtime the main process runs on. */
  readonly shellVersion: string;
  /** Lets the browser leave its crash dumps below this folder; answers the folder in force. */
  setCrashDumps(folder: string): string;
  /** Draws every window of this process at this scale. Call it before the first window. */
  forceScaleFactor(factor: number): void;
  /** Settles when display and bus were asked. Never waits for a browser, and a missing desktop does not fail it. */
  ready(): Promise<void>;
  /** Runs the `onBeforeQuit` listeners and leaves the end of the process to them; without any it ends with code 0. */
  quit(): void;
  /** Ends the process now. No window is asked, no listener runs, and no file operation is waited for. */
  exit(code: number): never;
  /** Also heard when the system asks the process to end: by a signal, or on Windows by closing its console. */
  onBeforeQuit(run: () => void): Off;
  /** The process behind a page ended, whichever window it was. */
  onPageGone(run: (gone: Gone) => void): Off;
  /** Another process of the shell ended: the browser itself, unless the program ended it. The next window starts it anew. */
  onHelperGone(run: (gone: HelperGone) => void): Off;
  /** Told once of each part of the desktop that this machine lacks; what was found out earlier is told at once. */
  onMissing(run: (what: string) => void): Off;
}

export interface HelperGone extends Gone {
  readonly type: string;
  readonly name?: string;
  readonly serviceName?: string;
}

/** `running`: another process has the lock and was told of this start. `unreached`: it has it, but was not told. */
export type LockAnswer = 'locked' | 'running' | 'unreached';

/** One running program per user data folder. */
export interface ShellInstance {
  /**
   * Takes the lock, or tells the process that has it of this start, together with `data`. Stands still until that one
   * is reached, some seconds if need be or at most `reachMs`.
   */
  tryLock(data?: Json, reachMs?: number): LockAnswer;
  /** Another start of the program reached this one; starts that came earlier are handed over at once. */
  onSecondStart(run: (data: Json | undefined) => void): Off;
}

export interface ShellPages {
  /** Answers `app://tracker/…` with the files of this folder and of no other; every permission is refused. */
  serve(folder: string): void;
}

/** The frame a request came from, as the browser names it. */
export interface Sender {
  /** Address of the document, as `app://tracker/…` for a page of the program. */
  readonly url: string;
  readonly isMainFrame: boolean;
}

/** Requests of the pages. A channel has one handler; a second one throws. */
export interface ShellChannels {
  /** The page gets what `run` answers; a throw rejects its request with exactly that message. */
  handle(channel: string, run: (sender: Sender, payload: Json) => Json | Promise<Json>): Off;
  /** For reports that get no answer; what `run` throws is dropped. */
  on(channel: string, run: (sender: Sender, payload: Json) => void): Off;
}

export interface WindowOptions {
  readonly url: PageUrl;
  /** File of the bridge script, which runs before every script of the page. */
  readonly bridge: string;
  readonly title: string;
  /** First size of the page, where `bounds` does not say otherwise. */
  readonly content: Size;
  /** Outer place and size to open at; without it the window opens centred. */
  readonly bounds?: Rect;
  readonly maximized?: boolean;
  /** Smallest outer size the user can give the window. */
  readonly min?: Size;
  /** False: no title bar; the page's elements with `data-window-drag` move the window. */
  readonly frame: boolean;
  readonly resizable: boolean;
  /** Colour before the first paint. */
  readonly background?: '#1a212b' | '#ffffff';
  readonly icon?: Icon;
  /** Never on a screen, but painting all the time, for the check modes. All windows of a process are of one kind. */
  readonly headless?: boolean;
  /** The user or the system wants the window closed. */
  onCloseRequest(): 'hide' | 'close';
}

export interface ShellWindows {
  /** False where `hide` minimizes a window or closes it: there none is worth making before somebody asks for it. */
  readonly canHide: boolean;
  /** Makes a hidden window and starts to load its page. The first window starts the browser. */
  create(options: WindowOptions): ShellWindow;
  /** Gives every page this time zone, open ones included; null leaves it to the browser. */
  setTimeZone(name: string | null): void;
  /** Ends all windows and the browser; settles when its processes have gone and its files are free. */
  close(): Promise<void>;
}

/** A window. Its operations take effect in the order called; after the end of the window they do nothing. */
export interface ShellWindow {
  readonly destroyed: boolean;
  /** Shown and not hidden; a minimized window is still visible. */
  readonly visible: boolean;
  readonly minimized: boolean;
  /** Sends an event to the page, in order. Dropped while no page is loaded; never fails. */
  push(channel: string, payload: Json): void;
  /** Puts the window on the screen, with the keyboard focus or without. */
  show(focus: boolean): void;
  /**
   * Takes the window off the screen and out of the task bar. The page lives on; only where nobody could bring it back
   * is the window closed.
   */
  hide(): void;
  /** Brings a minimized window back. */
  restore(): void;
  /** Gives the keyboard to the window and its page. */
  focus(): void;
  setOnTop(on: boolean): void;
  /** Outer place and size, as last seen. */
  bounds(): Rect;
  setBounds(bounds: Partial<Rect>): void;
  /** Size of the page; null until it is known. */
  contentSize(): Size | null;
  /** Resizes the window around this page size; the top left corner stays. */
  setContentSize(width: number, height: number): void;
  /** Loads the page anew. */
  reload(): void;
  /** Ends the window and its page at once, without a close request. */
  destroy(): void;
  on<K extends keyof WindowEvents>(event: K, run: WindowEvents[K]): Off;
  readonly check: WindowCheck;
}

export interface WindowEvents {
  /** The page has drawn itself for the first time: showing the window now flashes nothing. */
  firstPaint(): void;
  /** A load of the page finished, every reload included. */
  loaded(): void;
  /** The window was hidden, minimized, shown or restored; also told when nothing changed. */
  visibility(seen: boolean): void;
  /** The window lost the keyboard focus. */
  blur(): void;
  /** Place, size or maximized state changed; moves in a row come as one. */
  state(bounds: Rect, maximized: boolean): void;
  /** Everything the page's console shows, uncaught errors and refusals of the content policy included. */
  console(level: 'error' | 'warning' | 'info', text: string, line: number, source: string): void;
  /** The page's process ended, or its bridge script failed; the reason fits into a log line. */
  gone(reason: string): void;
  /** The window has ended, for whatever reason. */
  closed(): void;
}

export interface Held {
  readonly shift?: boolean;
  readonly control?: boolean;
}

export interface Picture extends Size {
  readonly png: Uint8Array;
}

/** How the check modes drive a page: the input counts as the user's own. Everything rejects when the page is gone. */
export interface WindowCheck {
  /** Runs an expression in the page as if the user had just clicked; awaits a promise; a throw rejects. */
  run<T = Json>(expression: string): Promise<T>;
  /** Adds a style sheet, which the page's content policy does not concern. */
  addStyle(css: string): Promise<void>;
  /** What the page shows, or a box of it, in device pixels; null when there is nothing to see. */
  capture(box?: Rect): Promise<Picture | null>;
  /** Moves, presses or releases the pointer; `button` says that the left button is held during a move. */
  pointer(
    kind: 'move' | 'press' | 'release',
    x: number,
    y: number,
    held?: Held & { readonly button?: boolean },
  ): Promise<void>;
  /** Turns the wheel away from the user: the page sees a negative delta. */
  wheelUp(x: number, y: number, notches: number, held?: Held): Promise<void>;
  /** Presses and releases a key. */
  key(name: 'Down' | 'End' | 'Home' | 'Right' | 'Left'): Promise<void>;
}

export interface ShellScreen {
  /** Where the pointer is; the middle of the first display when nobody knows. */
  pointer(): Point;
  /** Each display without its task bars; at least one. */
  workAreas(): readonly Rect[];
  /** The window in front, of whichever program; null when there is none. Only an X display tells: rejects elsewhere. */
  frontWindow(): Promise<FrontWindow | null>;
}

export interface FrontWindow {
  readonly title: string;
  readonly processId: number | null;
}

export type ThemeSource = 'system' | 'light' | 'dark';

export interface ShellLook {
  /** The user's languages, the preferred one first; empty when the system names none. */
  languages(): readonly string[];
  /** Language tag whose regional formats the user chose, where the system knows one. */
  regionalFormat(): string | undefined;
  /** What decides between light and dark. A change reaches every page at once. */
  theme: ThemeSource;
  /** Whether dark colours are in effect now. */
  readonly dark: boolean;
  /** `dark` changed, through `theme` or by the system. */
  onDark(run: (dark: boolean) => void): Off;
}

export type MenuItem =
  | { readonly type: 'separator' }
  | { readonly type: 'submenu'; readonly label: string; readonly items: readonly MenuItem[] }
  | {
      readonly type?: 'item';
      readonly label: string;
      readonly enabled?: boolean;
      /** Present: the item has a check box. */
      readonly checked?: boolean;
      /** Shown beside the label; the shell does not listen for it. */
      readonly shownAccelerator?: string;
      readonly click?: () => void;
    };

export interface ShellTray {
  /** Puts an icon into the tray; `onOpen` hears its double click, or the click that stands for one. */
  create(icon: Icon, onOpen: () => void): TrayIcon;
  /**
   * True on a desktop that shows windows but no tray icons: there a program in the tray is found by nobody. Null without
   * a display, which shows neither.
   */
  isMissing(): Promise<boolean | null>;
}

export interface TrayIcon {
  setTooltip(text: string): void;
  /** Replaces the whole menu. */
  setMenu(items: readonly MenuItem[]): void;
  destroy(): void;
}

/** Keys that work whichever program is in front. */
export interface ShellShortcuts {
  /**
   * True when the keys are ours now, false when another program has them; throws when no system could grant them. A
   * promise where the desktop asks the user, who may take any time: false when they are not granted. `onLost`: they are
   * no longer ours, and may be registered again.
   */
  register(accelerator: string, run: () => void, onLost?: () => void): boolean | Promise<boolean>;
  unregister(accelerator: string): void;
}

export interface ShellDialogs {
  /** Shows a message and waits for its OK. Works before `ready`; without a display the text goes to standard error. */
  errorBox(title: string, text: string): void;
  /** The chosen folders; empty when the user cancelled. */
  pickFolders(title: string, parent: ShellWindow | null): Promise<string[]>;
}

export interface Notice {
  readonly title: string;
  readonly body: string;
  readonly critical?: boolean;
  readonly silent?: boolean;
}

/** Everything that happens outside the program's own windows. */
export interface ShellDesktop {
  /** Shows a notification where the system has them; a failure is one line on standard error. */
  notify(notice: Notice): void;
  /** Opens an address with the program the user chose for it; rejects with the reason. */
  openUrl(url: string): Promise<void>;
  /** Opens a file or folder; answers an empty text, or what went wrong. */
  openPath(path: string): Promise<string>;
  /** Moves a file or folder to the trash; macOS only, rejects elsewhere. */
  trash(path: string): Promise<void>;
  /** Puts a text into the clipboard on behalf of the window that asked; rejects when it was not taken. */
  writeClipboard(text: string, from: ShellWindow): Promise<void>;
}

/** `shutdown` is also told when the user's session ends, where `onSessionEnd` is not. */
export type PowerEvent = 'suspend' | 'resume' | 'lock' | 'unlock' | 'shutdown';

export interface ShellPower {
  /** Seconds since the last input of the user. Throws when nobody knows: a guess would be recorded as presence. */
  idleSeconds(): number;
  idleState(thresholdSec: number): 'active' | 'idle' | 'locked' | 'unknown';
  on(event: PowerEvent, run: () => void): Off;
  /** The user's session ends (Windows). */
  onSessionEnd(run: (phase: string, reasons: readonly string[]) => void): Off;
}

/** Whether a command is run when the session starts (Windows, macOS). Both throw where it cannot be had. */
export interface ShellLoginItem {
  get(command: StartCommand): boolean;
  set(on: boolean, command: StartCommand): void;
}

/** Keeps texts so that only this user can read them. */
export interface ShellSecrets {
  /** Where a vault keeps the key: waits briefly for it, as the user may have opened it since. Never rejects. */
  askVault?(): Promise<void>;
  /** Has the user asked for the password of a locked vault, and waits for that. Never rejects. */
  openVault?(): Promise<void>;
  /** The vault is there, but locked: `openVault` may make `available` true. */
  locked?(): boolean;
  /** False: `encrypt` and `decrypt` throw. */
  available(): boolean;
  encrypt(text: string): Uint8Array;
  decrypt(bytes: Uint8Array): string;
}

/**
 * The half of the shell that the operating system's own services answer. Windows, pages and channels come from the
 * browser; `createShell` joins the two.
 */
export interface SystemDesktop {
  readonly paths: ShellPaths;
  readonly instance: ShellInstance;
  readonly screen: ShellScreen;
  readonly look: ShellLook;
  readonly tray: ShellTray;
  readonly shortcuts: ShellShortcuts;
  readonly dialogs: ShellDialogs;
  readonly desktop: Omit<ShellDesktop, 'writeClipboard'>;
  readonly power: ShellPower;
  readonly loginItem: ShellLoginItem;
  readonly secrets: ShellSecrets;
  /** Connects to display and bus as far as they are there. Never rejects. */
  start(): Promise<void>;
  /** Gives everything back: connections, grabbed keys, the lock. Called once, right before the process ends. */
  close(): void;
  /** The last step of an exit, which by itself waits for every thread, also one that reads from a dead drive. */
  endProcess(code: number): void;
}
