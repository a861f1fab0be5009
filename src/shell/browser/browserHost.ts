import { setTimeout as wait } from 'node:timers/promises';
import type { Protocol } from 'devtools-protocol';
import { type Gone, type GoneReason, type HelperGone, NO_BROWSER_SERVES } from '../contract.js';
import { BrowserProcess, type BrowserSetup, openAppWindow } from './browserProcess.js';
import type { DevToolsSession } from './devtools.js';
import { isOwnUrl } from './privateOrigin.js';

const OPEN_TIMEOUT_MS = 30_000;
/** A browser hands a page over in the moment in which it tells of it, unless a policy forbids its developer tools. */
const ATTACH_TIMEOUT_MS = 2_000;
/** A browser whose program was just killed holds the profile for a moment, and swallows the windows of its successor. */
const PROFILE_RETRIES = 10;
const PROFILE_RETRY_MS = 200;

/** A page in a window of its own, as the browser knows it. */
export interface OpenPage {
  readonly browser: DevToolsSession;
  readonly session: DevToolsSession;
  readonly targetId: string;
  readonly windowId: number;
  readonly browserProcessId: number | null;
}

/** What happens to a page without its doing. */
export interface PageFate {
  crashed(gone: Gone): void;
  /** The page was closed, or the browser ended. */
  closed(): void;
}

/** A browser opened nothing. Whoever asks again gets the next one that is installed. */
export class TryNextBrowser extends Error {}

interface Expected {
  readonly marker: string;
  take(target: Protocol.Target.AttachedToTargetEvent): void;
  giveUp(): void;
}

interface Running {
  readonly process: BrowserProcess;
  readonly setup: BrowserSetup;
  readonly pages: Map<string, PageFate>;
  /** The program wants it to end. */
  isDismissed: boolean;
}

/**
 * Starts the browser for the first window, has it open the others, and ends it after the last. Pages that nobody here
 * asked for are closed before they load.
 */
export class BrowserHost {
  #running: Running | null = null;
  #lastGone: Promise<unknown> = Promise.resolve();
  #turn: Promise<unknown> = Promise.resolve();
  #expected: Expected | null = null;
  /** The programs that have opened nothing. */
  readonly #passedOver = new Set<string>();

  constructor(
    /** One for each installed browser, the preferred one first. */
    private readonly setups: (headless: boolean) => readonly BrowserSetup[],
    private readonly onGone: (gone: HelperGone) => void,
    private readonly onForeignLink?: (program: string, address: string) => void,
  ) {}

  /** Opens a window on an address that contains the marker, which no other window's address does. */
  open(address: string, marker: string, headless: boolean, fate: PageFate): Promise<OpenPage> {
    const turn = this.#turn.then(() => this.#open(address, marker, headless, fate));
    this.#turn = turn.catch(() => {});
    return turn;
  }

  /** Ends the browser with all its pages; settles when it has gone. */
  async close(): Promise<void> {
    await this.#turn;
    this.#hangUp();
    await this.#lastGone;
  }

  async #open(address: string, marker: string, headless: boolean, fate: PageFate): Promise<OpenPage> {
    for (let attempt = 0; attempt <= PROFILE_RETRIES; attempt++) {
      const target = await this.#request(address, marker, headless);
      const running = this.#running;
      if (target && running) {
        const { targetId } = target.targetInfo;
        const { devtools, id: browserProcessId } = running.process;
        running.pages.set(targetId, fate);
        const { windowId } = await devtools.browser.send('Browser.getWindowForTarget', { targetId });
        const session = devtools.session(target.sessionId);
        return { browser: devtools.browser, session, targetId, windowId, browserProcessId };
      }
      await wait(PROFILE_RETRY_MS);
    }
    throw new Error('the browser ends as soon as it starts');
  }

  /** Null when the browser ended instead. */
  async #request(
    address: string,
    marker: string,
    headless: boolean,
  ): Promise<Protocol.Target.AttachedToTargetEvent | null> {
    const attached = new Promise<Protocol.Target.AttachedToTargetEvent | 'nothing'>((take) => {
      this.#expected = { marker, take, giveUp: () => take('nothing') };
    });
    const late = new AbortController();
    // Until it has opened a page, nobody knows whether the browser would notice that the program has ended.
    const killUnproven = () => this.#running?.pages.size === 0 && this.#running.process.kill();
    process.once('exit', killUnproven);
    try {
      let running = this.#running;
      if (!running) {
        await this.#lastGone;
        running = this.#start(headless ? null : address, headless);
      } else if (!headless) {
        await openAppWindow(running.setup, address);
      }
      if (headless) {
        const { browser } = running.process.devtools;
        browser.send('Target.createTarget', { url: address, newWindow: true }).catch(() => {});
      }
      const outcome = await Promise.race([
        attached,
        running.process.gone,
        wait(OPEN_TIMEOUT_MS, 'nothing' as const, { signal: late.signal }),
      ]);
      if (outcome === 'nothing') throw this.#failure(running, 'the browser opened no window', NO_BROWSER_SERVES);
      if (!('reason' in outcome)) return outcome;
      if (outcome.reason === 'clean-exit') return null;
      throw this.#failure(running, `the browser could not start: ${outcome.reason}, exit code ${outcome.exitCode}`);
    } finally {
      process.off('exit', killUnproven);
      late.abort();
      this.#expected = null;
    }
  }

  /** Ends a browser that has never opened a page, and answers what the failure means for the window. */
  #failure({ process, setup, pages }: Running, what: string, whatOfAll = what): Error {
    if (pages.size > 0) return new Error(what);
    process.kill();
    this.#hangUp();
    this.#passedOver.add(setup.program);
    if (this.#nextSetup(setup.headless)) return new TryNextBrowser();
    // It may only have been slow: the next window asks them all again.
    this.#passedOver.clear();
    return new Error(whatOfAll);
  }

  #nextSetup(headless: boolean): BrowserSetup | undefined {
    return this.setups(headless).find(({ program }) => !this.#passedOver.has(program));
  }

  #start(firstPage: string | null, headless: boolean): Running {
    const setup = this.#nextSetup(headless) ?? this.setups(headless)[0];
    if (!setup) throw new Error('no Chromium-family browser is installed; the windows need one');
    const pages: Running['pages'] = new Map();
    const process = new BrowserProcess(setup, firstPage, () => {
      if (this.#running === running) this.#running = null;
      for (const page of [...pages.values()]) page.closed();
    });
    const running: Running = { process, setup, pages, isDismissed: false };
    this.#running = running;
    this.#lastGone = process.gone.then((gone) => {
      if (!running.isDismissed) this.onGone({ ...gone, type: 'browser' });
    });

    void process.forbidden.then(() => this.#running === running && this.#expected?.giveUp());

    const { browser } = process.devtools;
    browser.on('Target.targetCreated', ({ targetInfo }) => this.#awaitHandover(browser, targetInfo.url));
    browser.on('Target.attachedToTarget', (target) => this.#take(running, target));
    browser.on('Target.detachedFromTarget', ({ sessionId }) => process.devtools.forget(sessionId));
    browser.on('Target.targetDestroyed', ({ targetId }) => this.#forget(running, targetId));
    browser.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
      running.pages.get(targetId)?.crashed({ reason: reasonOf(status), exitCode: errorCode });
    });
    // A browser that ends before it answers says so through its exit.
    Promise.all([
      browser.send('Target.setDiscoverTargets', { discover: true }),
      browser.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true }),
      // An empty list of grants refuses everything else.
      browser.send('Browser.grantPermissions', { permissions: [] }),
      browser.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
    ]).catch(() => {});
    return running;
  }

  #awaitHandover(browser: DevToolsSession, url: string): void {
    const expected = this.#expected;
    if (!expected || !url.includes(expected.marker)) return;
    // The time counts from an answer: a busy browser may not have read yet that it is to hand pages over.
    browser.send('Browser.getVersion').then(
      () => setTimeout(expected.giveUp, ATTACH_TIMEOUT_MS).unref(),
      () => {},
    );
  }

  #take(running: Running, target: Protocol.Target.AttachedToTargetEvent): void {
    const { devtools } = running.process;
    const { type, url, targetId, openerId } = target.targetInfo;
    const expected = this.#expected;
    if (type === 'page' && !(expected && url.includes(expected.marker))) {
      // What a page of the program opens is no wish of the user, and must not find a way out here.
      const isLink = /^https?:/.test(url) && !isOwnUrl(url) && openerId === undefined;
      if (isLink) this.onForeignLink?.(running.setup.program, url);
      devtools.browser.send('Target.closeTarget', { targetId }).catch(() => {});
      return;
    }
    // Parts of the browser's own surface wait for this, too.
    devtools
      .session(target.sessionId)
      .send('Runtime.runIfWaitingForDebugger')
      .catch(() => {});
    if (type === 'page') expected?.take(target);
  }

  #forget(running: Running, targetId: string): void {
    const page = running.pages.get(targetId);
    if (!page) return;
    running.pages.delete(targetId);
    // Left alone, the browser would go on without a window.
    if (running.pages.size === 0 && this.#running === running && !this.#expected) this.#hangUp();
    page.closed();
  }

  #hangUp(): void {
    const running = this.#running;
    this.#running = null;
    if (!running) return;
    running.isDismissed = true;
    running.process.devtools.close();
  }
}

const REASONS: readonly (readonly [RegExp, GoneReason])[] = [
  [/oom|memory/i, 'oom'],
  [/killed/i, 'killed'],
  [/launch/i, 'launch-failed'],
  [/integrity/i, 'integrity-failure'],
  [/abnormal/i, 'abnormal-exit'],
  [/normal/i, 'clean-exit'],
];

/** The browser names the end of a page's process in words of its own. */
function reasonOf(status: string): GoneReason {
  return REASONS.find(([words]) => words.test(status))?.[1] ?? 'crashed';
}
