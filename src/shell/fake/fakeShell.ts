import { EventEmitter } from 'node:events';
import os from 'node:os';
import { ChannelRegistry } from '../browser/channels.js';
import type {
  DesktopShell,
  Gone,
  HelperGone,
  Icon,
  Json,
  LockAnswer,
  MenuItem,
  Notice,
  Off,
  PathKind,
  Point,
  PowerEvent,
  Rect,
  Sender,
  StartCommand,
  ThemeSource,
  WindowOptions,
} from '../contract.js';
import { FakeWindow } from './fakeWindow.js';

const MAIN_PAGE: Sender = { url: 'app://tracker/index.html', isMainFrame: true };

/** A desktop in memory for the tests of its callers: each part keeps what it was asked for and fires what a test wants. */
export class FakeShell implements DesktopShell {
  readonly app = new FakeApp();
  readonly instance = new FakeInstance();
  readonly pages = {
    folder: null as string | null,
    serve(folder: string): void {
      this.folder = folder;
    },
  };
  readonly channels = new ChannelRegistry();
  readonly windows = {
    /** Every window made so far, oldest first. */
    all: [] as FakeWindow[],
    canHide: true,
    create(options: WindowOptions): FakeWindow {
      const window = new FakeWindow(options);
      this.all.push(window);
      return window;
    },
    setTimeZone: () => {},
    async close(): Promise<void> {
      for (const window of this.all) window.destroy();
    },
  };
  readonly screen = {
    pointerAt: { x: 0, y: 0 } as Point,
    areas: [{ x: 0, y: 0, width: 1920, height: 1040 }] as Rect[],
    pointer(): Point {
      return this.pointerAt;
    },
    workAreas(): readonly Rect[] {
      return this.areas;
    },
    frontWindow: async () => null,
  };
  readonly look = new FakeLook();
  readonly tray = new FakeTray();
  readonly shortcuts = new FakeShortcuts();
  readonly dialogs = {
    errors: [] as { readonly title: string; readonly text: string }[],
    /** What the user picks next. */
    folders: [] as string[],
    errorBox(title: string, text: string): void {
      this.errors.push({ title, text });
    },
    async pickFolders(): Promise<string[]> {
      return this.folders;
    },
  };
  readonly desktop = new FakeDesktop();
  readonly power = new FakePower();
  readonly loginItem = {
    on: false,
    get(): boolean {
      return this.on;
    },
    set(on: boolean): void {
      this.on = on;
    },
  };
  readonly secrets = {
    isAvailable: true,
    available(): boolean {
      return this.isAvailable;
    },
    encrypt: (text: string): Uint8Array => Buffer.from(text, 'utf8').reverse(),
    decrypt: (bytes: Uint8Array): string => Buffer.from(bytes).reverse().toString('utf8'),
  };

  /** Sends a request as a page would; payload and answer cross as plain data. */
  async request(channel: string, payload?: Json, sender: Sender = MAIN_PAGE): Promise<Json> {
    return asPlainData(await this.channels.answer(channel, sender, asPlainData(payload)));
  }

  /** Sends a report, to which there is no answer. */
  report(channel: string, payload?: Json, sender: Sender = MAIN_PAGE): void {
    this.channels.report(channel, sender, asPlainData(payload));
  }
}

function asPlainData(value: Json): Json {
  return value === undefined ? undefined : JSON.parse(JSON.stringify(value));
}

/** Thrown by `exit`, so that the code behind it does not run on. */
export class FakeExit extends Error {
  constructor(readonly code: number) {
    super(`exit ${code}`);
  }
}

class FakeApp {
  platform: NodeJS.Platform = 'linux';
  packaged = false;
  version = '0.0.0';
  readonly shellVersion = 'fake';
  name = '';
  exitCode: number | null = null;
  scaleFactor = 1;
  entryScript = '/opt/novlet/main.js';
  readonly paths: Record<PathKind, string> = {
    appData: os.tmpdir(),
    userData: os.tmpdir(),
    temp: os.tmpdir(),
    app: process.cwd(),
    resources: process.cwd(),
    exe: process.execPath,
  };
  readonly #events: EventEmitter = new EventEmitter();

  setIdentity(name: string): void {
    this.name = name;
  }
  path(kind: PathKind): string {
    return this.paths[kind];
  }
  startCommand(): StartCommand {
    return { executable: this.paths.exe, args: [this.entryScript] };
  }
  setUserData(folder: string): void {
    this.paths.userData = folder;
  }
  setCrashDumps(folder: string): string {
    return folder;
  }
  forceScaleFactor(factor: number): void {
    this.scaleFactor = factor;
  }
  async ready(): Promise<void> {}
  quit(): void {
    this.#events.emit('quit');
  }
  exit(code: number): never {
    this.exitCode = code;
    throw new FakeExit(code);
  }
  onBeforeQuit(run: () => void): Off {
    return subscribe(this.#events, 'quit', run);
  }
  onPageGone(run: (gone: Gone) => void): Off {
    return subscribe(this.#events, 'pageGone', run);
  }
  onHelperGone(run: (gone: HelperGone) => void): Off {
    return subscribe(this.#events, 'helperGone', run);
  }
  onMissing(run: (what: string) => void): Off {
    return subscribe(this.#events, 'missing', run);
  }
  fire(...event: ['pageGone', Gone] | ['helperGone', HelperGone] | ['missing', string]): void {
    const [name, ...args] = event;
    this.#events.emit(name, ...args);
  }
}

class FakeInstance {
  /** Whether this process gets the lock. */
  isFirst = true;
  /** Whether the running instance hears of a refused start. */
  isReachable = true;
  /** What each refused start told the running instance. */
  readonly told: (Json | undefined)[] = [];
  readonly #events: EventEmitter = new EventEmitter();

  tryLock(data?: Json): LockAnswer {
    if (this.isFirst) return 'locked';
    if (this.isReachable) this.told.push(data);
    return this.isReachable ? 'running' : 'unreached';
  }
  onSecondStart(run: (data: Json | undefined) => void): Off {
    return subscribe(this.#events, 'start', run);
  }
  startAgain(data?: Json): void {
    this.#events.emit('start', data);
  }
}

class FakeLook {
  tags: readonly string[] = ['de-AT'];
  format: string | undefined = 'de-AT';
  readonly #events: EventEmitter = new EventEmitter();
  #theme: ThemeSource = 'system';
  #systemDark = false;

  languages(): readonly string[] {
    return this.tags;
  }
  regionalFormat(): string | undefined {
    return this.format;
  }
  get theme(): ThemeSource {
    return this.#theme;
  }
  set theme(theme: ThemeSource) {
    this.#theme = theme;
    this.#events.emit('dark', this.dark);
  }
  get dark(): boolean {
    return this.#theme === 'system' ? this.#systemDark : this.#theme === 'dark';
  }
  /** The system changes its colours. */
  set systemDark(isDark: boolean) {
    this.#systemDark = isDark;
    this.#events.emit('dark', this.dark);
  }
  onDark(run: (dark: boolean) => void): Off {
    return subscribe(this.#events, 'dark', run);
  }
}

class FakeTray {
  /** The icon in the tray; null before it was made and after it was destroyed. */
  icon: { readonly icon: Icon; tooltip: string; menu: readonly MenuItem[]; open(): void } | null = null;

  missing = false;

  async isMissing(): Promise<boolean> {
    return this.missing;
  }

  create(icon: Icon, onOpen: () => void) {
    const shown = { icon, tooltip: '', menu: [] as readonly MenuItem[], open: onOpen };
    this.icon = shown;
    return {
      setTooltip: (text: string) => {
        shown.tooltip = text;
      },
      setMenu: (items: readonly MenuItem[]) => {
        shown.menu = items;
      },
      destroy: () => {
        this.icon = null;
      },
    };
  }
}

class FakeShortcuts {
  /** Keys that another program has. */
  readonly taken = new Set<string>();
  readonly #runs = new Map<string, () => void>();

  register(accelerator: string, run: () => void): boolean {
    if (this.taken.has(accelerator)) return false;
    this.#runs.set(accelerator, run);
    return true;
  }
  unregister(accelerator: string): void {
    this.#runs.delete(accelerator);
  }
  /** Presses the keys; false when nobody listens. */
  press(accelerator: string): boolean {
    const run = this.#runs.get(accelerator);
    run?.();
    return run !== undefined;
  }
}

class FakeDesktop {
  readonly notices: Notice[] = [];
  readonly opened: string[] = [];
  readonly trashed: string[] = [];
  clipboard = '';
  /** Set, it makes every opener fail with this text. */
  problem = '';

  notify(notice: Notice): void {
    this.notices.push(notice);
  }
  async openUrl(url: string): Promise<void> {
    if (this.problem) throw new Error(this.problem);
    this.opened.push(url);
  }
  async openPath(path: string): Promise<string> {
    if (!this.problem) this.opened.push(path);
    return this.problem;
  }
  async trash(path: string): Promise<void> {
    this.trashed.push(path);
  }
  async writeClipboard(text: string): Promise<void> {
    if (this.problem) throw new Error(this.problem);
    this.clipboard = text;
  }
}

class FakePower {
  idle = 0;
  isLocked = false;
  readonly #events: EventEmitter = new EventEmitter();

  idleSeconds(): number {
    return this.idle;
  }
  idleState(thresholdSec: number): 'active' | 'idle' | 'locked' {
    if (this.isLocked) return 'locked';
    return this.idle >= thresholdSec ? 'idle' : 'active';
  }
  on(event: PowerEvent, run: () => void): Off {
    return subscribe(this.#events, event, run);
  }
  onSessionEnd(run: (phase: string, reasons: readonly string[]) => void): Off {
    return subscribe(this.#events, 'sessionEnd', run);
  }
  fire(...event: [PowerEvent] | ['sessionEnd', string, readonly string[]]): void {
    const [name, ...args] = event;
    this.#events.emit(name, ...args);
  }
}

function subscribe<A extends unknown[]>(events: EventEmitter, event: string, run: (...args: A) => void): Off {
  const listener = run as (...args: unknown[]) => void;
  events.on(event, listener);
  return () => events.off(event, listener);
}
