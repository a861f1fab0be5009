import { EventEmitter } from 'node:events';
import { isDeepStrictEqual } from 'node:util';
import type { Protocol } from 'devtools-protocol';
import { endsWithin } from '../../shared/base/deadline.js';
import type {
  Gone,
  Json,
  Off,
  Rect,
  ShellWindow,
  Size,
  WindowCheck,
  WindowEvents,
  WindowOptions,
} from '../contract.js';
import { type BrowserHost, type OpenPage, TryNextBrowser } from './browserHost.js';
import type { ChannelRegistry } from './channels.js';
import { followConsole } from './console.js';
import type { NativeWindow, NativeWindows, WindowSystem } from './nativeWindows.js';
import type { PageFolder } from './pageFolder.js';
import { PageLink, readScripts } from './pageLink.js';
import { answerRequests } from './pageRequests.js';
import { fromBrowserUrl, isOwnUrl, toBrowserUrl } from './privateOrigin.js';
import { PageCheck } from './windowCheck.js';

/** Moves that follow each other faster are one, and the browser itself takes a moment to notice the last of them. */
const SETTLE_MS = 100;
/** A window manager may refuse a size for good. */
const MAX_SIZE_CORRECTIONS = 3;
/** A page that is too busy to draw must not stay on the screen for good. */
const LONGEST_DRAWING_MS = 1_000;
const PAGE_SIZE = '({ width: innerWidth, height: innerHeight })';
/** A page is told of a new size only after it has drawn the one before. One that is covered draws nothing. */
const DRAWN_PAGE_SIZE = `new Promise((done) => {
  requestAnimationFrame(() => requestAnimationFrame(done));
  setTimeout(done, 500);
}).then(() => ${PAGE_SIZE})`;

/** What all windows share. */
export interface WindowSurroundings {
  readonly host: BrowserHost;
  readonly channels: ChannelRegistry;
  readonly pages: PageFolder;
  readonly hiddenWindows: WindowSystem['hiddenWindows'];
  /** Null where the windows of the browser are out of reach. */
  nativeWindows(): Promise<NativeWindows | null>;
  readonly look: { readonly dark: boolean; onDark(run: (dark: boolean) => void): Off };
  /** Null leaves it to the browser. */
  timeZone(): string | null;
  /** Where a window without a place of its own opens. */
  workArea(): Rect;
  onPageGone(gone: Gone): void;
  readonly hasDevTools: boolean;
}

interface Parts {
  readonly page: OpenPage;
  readonly native: NativeWindow | null;
}

let windowCount = 0;

/** An app window of the browser. What is asked of it before it is there happens once it is, in the same order. */
export class BrowserWindow implements ShellWindow {
  readonly check: WindowCheck;
  readonly #parts: Promise<Parts>;
  readonly #stopFollowingLook: Off;
  readonly #events = new EventEmitter<{ [K in keyof WindowEvents]: Parameters<WindowEvents[K]> }>();
  #steps: Promise<void>;
  #page: OpenPage | null = null;
  #link: PageLink | null = null;
  #settling: NodeJS.Timeout | null = null;
  /** The document that is shown, by the browser's name for its load. */
  #document: string | null = null;
  #isPainted = false;
  /** Until the window is shown first, its page is told that it is in front: otherwise it would not lay itself out. */
  #pretendsSeen = false;
  /** Where the page itself wants to go; a close request has no such place. */
  #destination: string | null = null;
  #destroyed = false;
  #visible = false;
  #minimized = false;
  /** Where hiding only minimizes: the page has said since that nobody sees it. */
  #isPutAway = false;
  #onTop = false;
  #maximized: boolean;
  #bounds: Rect;
  #content: Size;
  /** While the page has not been seen at the size it was given: how often that may still be corrected. */
  #resizing: { correctionsLeft: number; lastSeen?: Size | null } | null = null;

  constructor(
    private readonly options: WindowOptions,
    private readonly around: WindowSurroundings,
  ) {
    this.#content = options.content;
    this.#bounds = options.bounds ?? centred(options.content, around.workArea());
    this.#maximized = options.maximized ?? false;
    this.#parts = this.#openInAnyBrowser();
    this.check = new PageCheck(this.#parts.then(({ page }) => page.session));
    this.#steps = this.#parts.then(
      () => {},
      (error: Error) => {
        if (this.#destroyed) return;
        this.#events.emit('gone', error.message);
        this.#end();
      },
    );
    this.#stopFollowingLook = around.look.onDark((dark) => {
      // At once, whatever the window is busy with; one that opens takes the colours of that moment.
      this.#parts.then(({ page }) => setColours(page, dark)).catch(() => {});
    });
  }

  get destroyed(): boolean {
    return this.#destroyed;
  }

  get visible(): boolean {
    return this.#visible;
  }

  get minimized(): boolean {
    return this.#minimized;
  }

  on<K extends keyof WindowEvents>(event: K, run: WindowEvents[K]): Off {
    const events: EventEmitter = this.#events;
    events.on(event, run);
    return () => events.off(event, run);
  }

  push(channel: string, payload: Json): void {
    if (!this.#destroyed) this.#link?.push(channel, payload);
  }

  show(focus: boolean): void {
    if (this.#destroyed) return;
    const isOffScreen = !this.#visible;
    this.#visible = true;
    this.#minimized = false;
    this.#isPutAway = false;
    this.#do(async ({ page, native }) => {
      if (this.options.headless) return;
      // The place to which it will return when it fills the screen no more.
      if (isOffScreen && this.#maximized) await native?.setBounds?.(await toDevicePixels(page, this.#bounds));
      if (native) await native.show({ focus, onTop: this.#onTop });
      else await setBounds(page, { windowState: this.#maximized ? 'maximized' : 'normal' });
      if (focus) await activate(page, native);
      if (this.#pretendsSeen) await pretendSeen(page, false);
      this.#pretendsSeen = false;
    });
    this.#look();
    this.#events.emit('visibility', true);
  }

  hide(): void {
    if (this.around.hiddenWindows === 'closed' && !this.options.headless) this.#end();
    if (this.#destroyed || !this.#visible) return;
    this.#visible = false;
    this.#minimized = false;
    const newSize = this.#resizing && this.#content;
    this.#do(async ({ page, native }) => {
      if (this.options.headless) return;
      // GNOME never shows a window again that went before it had drawn its new size. The page may have crashed.
      if (newSize) await endsWithin(hasDrawn(page, newSize), LONGEST_DRAWING_MS).catch(() => {});
      if (native) await native.hide();
      else await setBounds(page, { windowState: 'minimized' });
    });
    this.#events.emit('visibility', false);
  }

  restore(): void {
    if (!this.#minimized) return;
    this.#minimized = false;
    this.#do(({ page }) => setBounds(page, { windowState: 'normal' }));
    this.#events.emit('visibility', true);
  }

  focus(): void {
    this.#do(({ page, native }) => activate(page, native));
  }

  setOnTop(on: boolean): void {
    this.#onTop = on;
    this.#do(async ({ native }) => native?.setOnTop(on));
  }

  bounds(): Rect {
    return this.#bounds;
  }

  setBounds(bounds: Partial<Rect>): void {
    this.#bounds = { ...this.#bounds, ...bounds };
    const { x, y, width, height } = this.#bounds;
    this.#place(bounds, (page) => setBounds(page, { left: x, top: y, width, height }));
  }

  contentSize(): Size | null {
    return this.#content;
  }

  setContentSize(width: number, height: number): void {
    const { width: outerWidth, height: outerHeight } = this.#bounds;
    this.#bounds = {
      ...this.#bounds,
      width: outerWidth + width - this.#content.width,
      height: outerHeight + height - this.#content.height,
    };
    this.#content = { width, height };
    this.#resizing = { correctionsLeft: MAX_SIZE_CORRECTIONS };
    this.#place({ width, height }, (page) => setContentSize(page, { width, height }));
    this.#look();
  }

  reload(): void {
    // As the page would do it: otherwise its leaving looks like a request to close.
    this.#do(({ page }) => page.session.send('Runtime.evaluate', { expression: 'location.reload()' }));
  }

  followTimeZone(): void {
    this.#do(({ page }) => setTimeZone(page, this.around.timeZone()));
  }

  destroy(): void {
    this.#end();
  }

  /** Copies a text as if the user had done it in this page. */
  async copy(text: string): Promise<boolean> {
    return this.check.run<boolean>(`(() => {
      let taken = false;
      addEventListener('copy', (event) => {
        event.clipboardData.setData('text/plain', ${JSON.stringify(text)});
        event.preventDefault();
        event.stopImmediatePropagation();
        taken = true;
      }, { capture: true, once: true });
      return document.execCommand('copy') && taken;
    })()`);
  }

  /** Each try begins anew: the window system may have taken the window of the browser before for ours. */
  async #openInAnyBrowser(): Promise<Parts> {
    for (;;) {
      try {
        return await this.#open();
      } catch (error) {
        if (!(error instanceof TryNextBrowser) || this.#destroyed) throw error;
      }
    }
  }

  async #open(): Promise<Parts> {
    const { title, background, headless = false, frame, resizable, bridge, icon } = this.options;
    const marker = `novlet-${++windowCount}-window`;
    const colour = encodeURIComponent(background ?? '#ffffff');
    const blank = `data:text/html;charset=utf-8,<title>${encodeURIComponent(title)}</title><body id=${marker} bgcolor=${colour}>`;

    const scripts = readScripts(bridge, this.around.hasDevTools);
    // They are read while the browser starts. A failure is met below, unless the browser fails first.
    scripts.catch(() => {});
    const nativeWindows = headless ? null : await this.around.nativeWindows();
    const style = { frame, resizable, maximized: this.#maximized, ...(icon && { icon }) };
    const arrival = await nativeWindows?.expect(marker, style);
    this.#pretendsSeen = nativeWindows?.drawsUnseen === false;
    const page = await this.around.host.open(blank, marker, headless, {
      crashed: (gone) => {
        this.#events.emit('gone', gone.reason);
        this.around.onPageGone(gone);
      },
      closed: () => this.#end(),
    });
    this.#page = page;
    if (this.#destroyed) this.#closePage();
    const [native = null] = await Promise.all([
      arrival?.claim(page.browserProcessId),
      scripts.then((text) => this.#load(page, text)),
    ]);
    native?.onMoved(() => this.#look());
    await setBounds(page, { left: this.#bounds.x, top: this.#bounds.y });
    return { page, native };
  }

  async #load(page: OpenPage, scripts: string): Promise<void> {
    const { session } = page;
    const { background, icon, url, bridge, bounds, content } = this.options;
    this.#followPage(session);
    answerRequests(session, this.around.pages, icon);
    followConsole(session, (...message) => this.#events.emit('console', ...message));
    this.#link = new PageLink(session, this.around.channels, {
      window: ({ event, width, height, hidden }) => {
        if (!this.#visible && this.around.hiddenWindows === 'minimized') this.#noticeReturn(hidden);
        if (this.#knowsItsSize && this.#resizing === null) this.#content = { width, height };
        if (event === 'blur') this.#events.emit('blur');
        this.#look();
      },
      broken: (message) => this.#events.emit('gone', `the bridge script ${bridge} failed: ${message}`),
    });
    await Promise.all([
      session.send('Page.enable'),
      session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
      session.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
      session.send('Runtime.enable'),
      session.send('Log.enable'),
      this.#link.install(scripts),
      this.#pretendsSeen && pretendSeen(page, true),
      setColours(page, this.around.look.dark),
      setTimeZone(page, this.around.timeZone()),
      background && session.send('Emulation.setDefaultBackgroundColorOverride', { color: toRgb(background) }),
      // The page may ask for another size as soon as it runs: it has to find the first one.
      bounds ? setBounds(page, { width: bounds.width, height: bounds.height }) : setContentSize(page, content),
    ]);
    // Only what was in force before this reaches the process that the page will get.
    await session.send('Page.navigate', { url: toBrowserUrl(url) });
  }

  #followPage(session: OpenPage['session']): void {
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.parentId !== undefined || !isOwnUrl(frame.url)) return;
      this.#document = frame.loaderId;
      this.#destination = null;
      // Only a page that the user has touched is asked before it closes.
      session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {});
    });
    session.on('Page.lifecycleEvent', ({ loaderId, name }) => {
      if (loaderId !== this.#document) return;
      if (name === 'load') {
        // Nothing leads back to the page with which the window opened.
        session.send('Page.resetNavigationHistory').catch(() => {});
        this.#events.emit('loaded');
      }
      // What a page only draws in pretence may never count as painted.
      if (!this.#isPainted && (name === 'firstPaint' || (name === 'load' && this.#pretendsSeen))) {
        this.#isPainted = true;
        this.#events.emit('firstPaint');
      }
    });
    session.on('Page.frameRequestedNavigation', ({ url }) => {
      this.#destination = fromBrowserUrl(url);
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      const accept = type === 'beforeunload' && this.#mayLeave();
      session.send('Page.handleJavaScriptDialog', { accept }).catch(() => {});
    });
  }

  /** The page is about to go: it reloads, it wants to be elsewhere, or somebody closes its window. */
  #mayLeave(): boolean {
    const destination = this.#destination;
    this.#destination = null;
    if (destination !== null) return pathOf(destination) === pathOf(this.options.url);
    if (this.options.onCloseRequest() === 'close') return true;
    this.hide();
    // That may have closed it.
    return this.#destroyed;
  }

  /** Something about the window may have changed: what, the browser knows once it has settled. */
  #look(): void {
    if (this.#settling) {
      this.#settling.refresh();
      return;
    }
    this.#settling = setTimeout(() => {
      this.#settling = null;
      this.#do(async ({ page }) => {
        const { bounds } = await page.browser.send('Browser.getWindowForTarget', { targetId: page.targetId });
        if (this.#knowsItsSize && this.#resizing) await this.#correctSize(page, bounds);
        if (this.#visible && this.#resizing === null) this.#compare(bounds);
      });
    }, SETTLE_MS);
  }

  /** A window that is only minimized instead of hidden can be brought back by the user, from the Dock for one. */
  #noticeReturn(isPageHidden: boolean): void {
    const wasPutAway = this.#isPutAway;
    this.#isPutAway = isPageHidden;
    if (!wasPutAway || isPageHidden) return;
    this.#visible = true;
    this.#events.emit('visibility', true);
  }

  /** A page that nobody sees learns of a new size only when it is shown. */
  get #knowsItsSize(): boolean {
    return this.#visible || this.options.headless === true;
  }

  /** The browser works a size out from the one it believes to have, which is wrong after two changes in quick order. */
  async #correctSize(page: OpenPage, { width = 0, height = 0, windowState }: Protocol.Browser.Bounds): Promise<void> {
    const resizing = this.#resizing;
    const inner = await sizeInPage(page, windowState === 'normal' ? DRAWN_PAGE_SIZE : PAGE_SIZE);
    // Asked for yet another size meanwhile: that has a look of its own.
    if (resizing === null || resizing !== this.#resizing) return;
    // A busy page lags behind its window, and to make up for that would overshoot: only a size that stays counts.
    if (!isDeepStrictEqual(inner, resizing.lastSeen)) {
      resizing.lastSeen = inner;
      this.#look();
      return;
    }
    const lack = { width: this.#content.width - inner.width, height: this.#content.height - inner.height };
    // On a scaled display a pixel is lost in rounding.
    const fits = Math.abs(lack.width) <= 1 && Math.abs(lack.height) <= 1;
    if (fits || windowState !== 'normal' || resizing.correctionsLeft === 0) {
      this.#resizing = null;
      if (windowState !== 'minimized') this.#content = inner;
      return;
    }
    resizing.correctionsLeft -= 1;
    resizing.lastSeen = null;
    await setBounds(page, { width: width + lack.width, height: height + lack.height });
    this.#look();
  }

  #compare({ left = 0, top = 0, width = 0, height = 0, windowState }: Protocol.Browser.Bounds): void {
    const isMinimized = windowState === 'minimized';
    if (isMinimized !== this.#minimized) {
      this.#minimized = isMinimized;
      this.#events.emit('visibility', !isMinimized);
    }
    if (isMinimized) return;
    const isMaximized = windowState !== 'normal';
    const { min = { width: 0, height: 0 } } = this.options;
    if (!isMaximized && (width < min.width || height < min.height)) {
      this.setBounds({ x: left, y: top, width: Math.max(width, min.width), height: Math.max(height, min.height) });
      return;
    }
    const last = this.#bounds;
    // A maximized window keeps the place to which it will return.
    if (!isMaximized) this.#bounds = { x: left, y: top, width, height };
    if (isMaximized === this.#maximized && isDeepStrictEqual(last, this.#bounds)) return;
    this.#maximized = isMaximized;
    this.#events.emit('state', this.#bounds, isMaximized);
  }

  /** The browser leaves the bounds of a window alone that is off the screen. */
  #place(bounds: Partial<Rect>, onScreen: (page: OpenPage) => Promise<void>): void {
    const isOffScreen = !this.#visible;
    this.#do(async ({ page, native }) => {
      if (isOffScreen && native?.setBounds) await native.setBounds(await toDevicePixels(page, bounds));
      else await onScreen(page);
    });
  }

  #do(step: (parts: Parts) => Promise<unknown>): void {
    this.#steps = this.#steps.then(async () => {
      if (this.#destroyed) return;
      try {
        await step(await this.#parts);
      } catch (error) {
        // A window may end in the middle of a step.
        if (!this.#destroyed) process.stderr.write(`window "${this.options.title}": ${(error as Error).message}\n`);
      }
    });
  }

  #end(): void {
    if (this.#destroyed) return;
    this.#destroyed = true;
    this.#visible = false;
    this.#minimized = false;
    if (this.#settling) clearTimeout(this.#settling);
    this.#stopFollowingLook();
    this.#closePage();
    this.#events.emit('closed');
  }

  #closePage(): void {
    const targetId = this.#page?.targetId;
    // It may have closed by itself.
    if (targetId) this.#page?.browser.send('Target.closeTarget', { targetId }).catch(() => {});
  }
}

function pathOf(url: string): string {
  return url.replace(/[?#].*$/, '');
}

function centred({ width, height }: Size, area: Rect): Rect {
  return {
    x: Math.round(area.x + Math.max(0, (area.width - width) / 2)),
    y: Math.round(area.y + Math.max(0, (area.height - height) / 2)),
    width,
    height,
  };
}

async function activate({ browser, targetId }: OpenPage, native: NativeWindow | null): Promise<void> {
  await native?.followUser();
  await browser.send('Target.activateTarget', { targetId });
}

async function setBounds(
  { browser, windowId }: Pick<OpenPage, 'browser' | 'windowId'>,
  bounds: {
    left?: number;
    top?: number;
    width?: number;
    height?: number;
    windowState?: 'normal' | 'minimized' | 'maximized';
  },
): Promise<void> {
  await browser.send('Browser.setWindowBounds', { windowId, bounds });
}

async function setContentSize(page: OpenPage, { width, height }: Size): Promise<void> {
  try {
    await page.browser.send('Browser.setContentsSize', { windowId: page.windowId, width, height });
  } catch {
    // Older browsers only know outer sizes.
    const rim = await sizeInPage(page, '({ width: outerWidth - innerWidth, height: outerHeight - innerHeight })');
    await setBounds(page, { width: width + rim.width, height: height + rim.height });
  }
}

async function sizeInPage({ session }: OpenPage, expression: string): Promise<Size> {
  const { result } = await session.send('Runtime.evaluate', { expression, returnByValue: true, awaitPromise: true });
  return result.value;
}

/** Settles when the page has drawn itself at this size, or in vain: a window manager may refuse it. */
async function hasDrawn({ session }: OpenPage, { width, height }: Size): Promise<void> {
  const expression = `new Promise((done) => {
    const look = () => {
      // On a scaled display a pixel is lost in rounding.
      const fits = Math.abs(innerWidth - ${width}) <= 1 && Math.abs(innerHeight - ${height}) <= 1;
      requestAnimationFrame(fits ? done : look);
    };
    look();
    setTimeout(done, 500);
  })`;
  await session.send('Runtime.evaluate', { expression, awaitPromise: true });
}

async function toDevicePixels({ session }: OpenPage, bounds: Partial<Rect>): Promise<Partial<Rect>> {
  const { result } = await session.send('Runtime.evaluate', { expression: 'devicePixelRatio' });
  return Object.fromEntries(Object.entries(bounds).map(([side, value]) => [side, Math.round(value * result.value)]));
}

async function pretendSeen({ session }: OpenPage, enabled: boolean): Promise<void> {
  await session.send('Emulation.setFocusEmulationEnabled', { enabled });
}

async function setColours({ session }: OpenPage, isDark: boolean): Promise<void> {
  const features = [{ name: 'prefers-color-scheme', value: isDark ? 'dark' : 'light' }];
  await session.send('Emulation.setEmulatedMedia', { features });
}

async function setTimeZone({ session }: OpenPage, name: string | null): Promise<void> {
  // Refused for a zone that this browser does not know, and when another page of the same process has set it.
  await session.send('Emulation.setTimezoneOverride', { timezoneId: name ?? '' }).catch(() => {});
}

function toRgb(colour: string): { r: number; g: number; b: number } {
  const value = Number.parseInt(colour.slice(1), 16);
  return { r: value >> 16, g: (value >> 8) & 255, b: value & 255 };
}
