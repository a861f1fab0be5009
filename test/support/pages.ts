import { mkdtempSync, rmSync } from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import type { Json, Off, PageUrl, ShellWindow, Size } from '../../src/shell/contract.js';
import { createShell } from '../../src/shell/createShell.js';

/** What the main process would answer on each channel: a value, or what to make of the payload. */
export type PageAnswers = Readonly<Record<string, Json | ((payload: Json) => Json)>>;

export interface PageOptions {
  /** `index`, `note` or `pairing-prompt`. */
  readonly page?: string;
  /** Name of the page's bridge script. */
  readonly bridge?: string;
  readonly answers: PageAnswers;
  readonly size?: Size;
}

/** The folder of this build. Its pages load their scripts, and a test can import any module of them. */
const BUILD_FOLDER = fileURLToPath(new URL('../../', import.meta.url));
const PAGES: PageUrl = 'app://tracker/src/ui/';
const PATIENCE_MS = 30_000;

/** Shows the program's pages in a browser without a screen, with the real bridge and the answers of a test behind it. */
export class PageStage {
  readonly shell = createShell();
  readonly #userData = mkdtempSync(path.join(os.tmpdir(), 'novlet-pages-'));
  #page: StagedPage | null = null;

  constructor() {
    this.shell.app.setUserData(this.#userData);
    this.shell.pages.serve(BUILD_FOLDER);
  }

  /** Settles when the page has loaded. There is one page at a time: it takes the place and the channels of the last. */
  async open({ page = 'index', bridge = 'trackerBridge', answers, size }: PageOptions): Promise<StagedPage> {
    this.#page?.close();
    const channels = Object.entries(answers).map(([channel, answer]) =>
      this.shell.channels.handle(channel, (_, payload) => (typeof answer === 'function' ? answer(payload) : answer)),
    );
    const window = this.shell.windows.create({
      url: `${PAGES}${page}.html`,
      bridge: path.join(BUILD_FOLDER, 'src', 'bridge', `${bridge}.js`),
      title: 'Orvane Novlet',
      content: size ?? { width: 1320, height: 860 },
      frame: true,
      resizable: true,
      headless: true,
      onCloseRequest: () => 'close',
    });
    const staged = new StagedPage(window, channels);
    this.#page = staged;
    await new Promise<void>((resolve, reject) => {
      window.on('loaded', resolve);
      window.on('gone', (reason) => reject(new Error(reason)));
    });
    return staged;
  }

  async close(): Promise<void> {
    await this.shell.windows.close();
    rmSync(this.#userData, { recursive: true, force: true });
  }
}

export class StagedPage {
  /** Every error and warning of the console, refusals of the content policy included. */
  readonly problems: string[] = [];

  constructor(
    readonly window: ShellWindow,
    private readonly channels: readonly Off[],
  ) {
    window.on('console', (level, text, line, source) => {
      if (level !== 'info') this.problems.push(`${level}: ${text} (${source}:${line})`);
    });
  }

  /** Runs a function in the page. It sees nothing of the test but its arguments, which travel as JSON. */
  run<Args extends readonly unknown[], Result>(
    run: (...args: Args) => Result | Promise<Result>,
    ...args: Args
  ): Promise<Result> {
    return this.window.check.run(`(${run})(...${JSON.stringify(args)})`);
  }

  /** Waits until the page has such an element. */
  async appears(selector: string): Promise<void> {
    const end = performance.now() + PATIENCE_MS;
    while (!(await this.window.check.run(`document.querySelector(${JSON.stringify(selector)}) !== null`))) {
      if (performance.now() > end) throw new Error(`the page never had ${selector}`);
    }
  }

  /** Waits until the function answers something; fails after some seconds. */
  async until<Args extends readonly unknown[], Result>(
    run: (...args: Args) => Result | Promise<Result>,
    ...args: Args
  ): Promise<Result> {
    const end = performance.now() + PATIENCE_MS;
    for (;;) {
      // A page that loads anew meanwhile answers the next time.
      const result = await this.run(run, ...args).catch((error: Error) => {
        if (!/navigated|context/.test(error.message)) throw error;
      });
      if (result) return result;
      if (performance.now() > end) throw new Error(`the page never came to: ${run}`);
      await wait(20);
    }
  }

  close(): void {
    this.window.destroy();
    for (const off of this.channels) off();
  }
}
