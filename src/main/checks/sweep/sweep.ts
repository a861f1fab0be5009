import type { UiTab } from '../../../shared/bridge/status.js';
import { PAGE_SCRIPTS } from '../../../shared/sweep/page.js';
import type { PageAnswer, ScriptGroup } from '../../../shared/sweep/scriptGroup.js';
import type { Json, ShellWindow, ThemeSource } from '../../../shell/contract.js';
import type { SavedPicture } from '../pictures.js';
import { TAB_TIMEOUT_MS } from './constants.js';
import type { Calls } from './pageScripts.js';
import type { Drawing } from './renderReports.js';
import type { Stage } from './stage.js';

/** Looks at one thing, says what is wrong with it, puts back what it changed, and answers what it read. */
export type Probe<Reading = unknown> = (sweep: Sweep) => Promise<Reading>;

/** What has to hold, and the line for when it does not. */
export type Rule = readonly [holds: unknown, line: string];

/** The lines of those that are broken. */
export function linesOf(rules: readonly Rule[]): string[] {
  return rules.flatMap(([holds, line]) => (holds ? [] : [line]));
}

/** A chain among other rules: of its own, only the first that is broken is left. */
export function inTurn(rules: readonly Rule[]): Rule[] {
  return rules.filter(([holds]) => !holds).slice(0, 1);
}

/** Null when the window showed nothing. */
export type Camera = (window: ShellWindow, fileName: string) => Promise<SavedPicture | null>;

const APPEAR_LIMIT_MS = 6000;
const OVERVIEW_SHOWN = '#panel-heute:not([hidden]) .simple-main';

/** The main window in the hands of a probe, and what the probes have found so far. */
export class Sweep {
  /** The pictures that were filed under a key. */
  readonly pictures = new Map<string, SavedPicture>();
  readonly #readings = new Map<Probe, unknown>();

  constructor(
    readonly stage: Stage,
    /** For the pictures of other windows; those of the main window go through `capture`. */
    readonly camera: Camera,
  ) {}

  /** Null once it has gone. */
  get window(): ShellWindow | null {
    return this.stage.mainWindow.window;
  }

  /** What can be asked of every page, for that of the main window. */
  get page() {
    return this.scripts(PAGE_SCRIPTS);
  }

  /** A group of page scripts, to be run in the main window unless another is named. */
  scripts<Scripts>(group: ScriptGroup<Scripts>, windowOf = () => this.window): Calls<Scripts> {
    return this.stage.pageScripts.of(group, windowOf);
  }

  async run<Reading>(probe: Probe<Reading>): Promise<Reading> {
    const reading = await probe(this);
    this.#readings.set(probe, reading);
    return reading;
  }

  /** What an earlier probe answered; null when it has not run. */
  readingOf<Reading>(probe: Probe<Reading>): Reading | null {
    return (this.#readings.get(probe) as Reading | undefined) ?? null;
  }

  /** One English line without a full stop. Answers null, for a probe that ends with it. */
  fail(line: string): null {
    this.stage.errors.push(line);
    return null;
  }

  /** Each rule by itself. */
  expect(rules: readonly Rule[]): void {
    for (const [holds, line] of rules) if (!holds) this.fail(line);
  }

  /** Only the first rule that is broken has a line. Answers whether all hold. */
  expectInTurn(rules: readonly Rule[]): boolean {
    const broken = inTurn(rules);
    this.expect(broken);
    return broken.length === 0;
  }

  /** Whether the window has gone, which is a line then. */
  isGoneBefore(what: string): boolean {
    if (this.window === null) this.fail(`the window disappeared before ${what}`);
    return this.window === null;
  }

  /** What a script measured; or null, after a line with the script's reason or, without any answer, with `silence`. */
  measured<Measured>(answer: PageAnswer<Measured> | null, prefix: string, silence: string): Measured | null {
    if (!answer?.ok) return this.fail(`${prefix}: ${answer?.reason || silence}`);
    const { ok: _, ...measured } = answer;
    return measured as Measured;
  }

  /** The counters of the area's last report. */
  counts(tab: UiTab = 'heute'): Readonly<Record<string, number>> {
    return this.stage.reports.last.get(tab)?.counts ?? {};
  }

  problems(tab: UiTab = 'heute'): readonly string[] {
    return this.stage.reports.last.get(tab)?.problems ?? [];
  }

  push(channel: string, payload: Json): void {
    this.stage.mainWindow.send(channel, payload);
  }

  /**
   * Makes a gesture that has the area draw, and waits until that drawing is on the screen. False, at once, when the
   * gesture answers false or null: it found nothing to act on. A report that stays away is a line, and true.
   */
  async redrawing(tab: UiTab, gesture: () => unknown): Promise<boolean> {
    await this.page.ping();
    const before = this.stage.reports.last.get(tab);
    const answer = await gesture();
    if (answer === false || answer === null) return false;
    await this.#awaitContent(tab, before);
    await this.page.painted();
    return true;
  }

  actOnDay(gesture: () => unknown): Promise<boolean> {
    return this.redrawing('heute', gesture);
  }

  /**
   * Has an area drawn afresh. For the day that also starts the 30 s anew after which it redraws unasked: call it before
   * holding on to one of its elements.
   */
  openTab(tab: UiTab): Promise<boolean> {
    return this.redrawing(tab, () => {
      this.push('tracker:select-tab', tab);
      return this.window !== null;
    });
  }

  /** Whether such an element is there, or comes within some seconds. */
  async waitFor(selector: string): Promise<boolean> {
    return (await this.page.appears(selector, APPEAR_LIMIT_MS)) === true;
  }

  /** Writes `uitest-<name>.png`; with a key, its size stands in the result. */
  async capture(name: string, key?: string): Promise<SavedPicture | null> {
    await this.page.painted();
    if (this.window === null) return this.fail('the window disappeared before the screenshot');
    const fileName = `uitest-${name}.png`;
    const picture = await this.camera(this.window, fileName);
    if (picture === null) return this.fail(`the picture came back empty: ${fileName}`);
    if (key !== undefined) this.pictures.set(key, picture);
    return picture;
  }

  captureIn(theme: 'light' | 'dark', name: string, key?: string): Promise<SavedPicture | null> {
    return this.inTheme(theme, () => this.capture(name, key));
  }

  /** The theme is the system's again afterwards, whatever happens. */
  async inTheme<Result>(theme: 'light' | 'dark', action: () => Promise<Result>): Promise<Result> {
    try {
      await this.#setTheme(theme);
      return await action();
    } finally {
      await this.#setTheme('system');
    }
  }

  /** An area also reports its "loading…", which like the overview of the day has nothing to count. */
  async #awaitContent(tab: UiTab, known: Drawing | undefined): Promise<void> {
    const drawing = await this.stage.reports.after(tab, known, TAB_TIMEOUT_MS);
    if (drawing === undefined) {
      this.fail(`tab ${tab} did not report that it rendered within ${TAB_TIMEOUT_MS} ms`);
    } else if (Object.keys(drawing.counts).length === 0 && !(await this.page.appears(OVERVIEW_SHOWN, 0))) {
      await this.#awaitContent(tab, drawing);
    }
  }

  async #setTheme(theme: ThemeSource): Promise<void> {
    const { look } = this.stage.shell;
    look.theme = theme;
    if ((await this.page.takesTheme(look.dark)) === false) this.fail(`the page did not take the ${theme} theme`);
    await this.page.painted();
  }
}
