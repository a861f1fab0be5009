import { setTimeout as wait } from 'node:timers/promises';
import { demoWeeksRange } from '../../../core/demo/calendar.js';
import type { DemoDay, UiTab } from '../../../shared/bridge/status.js';
import type { Language } from '../../../shared/i18n/texts.js';
import type { Rect, ShellWindow, Size } from '../../../shell/contract.js';
import type { TrackerWindow } from '../../mainWindow.js';
import {
  BLUR_SCRIPT,
  clickScript,
  detailsSearchScript,
  existsScript,
  hasSizeScript,
  insightsRangeScript,
  SHOT_CSS,
  scrollToCardScript,
  VIEWPORT_SCRIPT,
  WEEK_BAR_SCRIPT,
} from './pageScripts.js';
import {
  type AreaView,
  CARD_TITLES,
  DASHBOARD_TITLES,
  type DemoShot,
  type DetailsView,
  type InsightsView,
  LAYOUT_LABELS,
  type OverviewView,
  PAIR_BUTTON_LABEL,
} from './plan.js';
import { demoShotFileName } from './shotIndex.js';

/** Wide enough for the panes of the day to stand side by side. */
export const SHOT_WIDTH = 1600;
export const SHOT_HEIGHT = 1000;
export const STEP_TIMEOUT_MS = 15_000;
/** The topics and figures of a view arrive after the view itself. */
export const SETTLE_MS = 1500;
const POLL_MS = 150;
const ROUNDING_PX = 2;

export const WINDOW_GONE = 'the window disappeared';

export interface PresenterOptions {
  readonly mainWindow: Pick<TrackerWindow, 'show' | 'send' | 'window'>;
  readonly days: readonly DemoDay[];
  readonly language: Language;
  /** Takes a line for what did not come as it should. The presenter goes on all the same. */
  readonly errors: string[];
}

/** Clicks the window to the view of a picture, the way a person would. */
export class Presenter {
  constructor(private readonly options: PresenterOptions) {}

  /** Opens the window at the size of the pictures, and stops all that moves in it. */
  async open(): Promise<void> {
    this.options.mainWindow.show();
    const window = this.#window();
    // A page that nobody is said to see rests.
    window.show(false);
    window.setContentSize(SHOT_WIDTH, SHOT_HEIGHT);
    await this.#waitFor('the demo strip', existsScript('#demo-bar .demo-day.is-current'));
    await this.#correctSize(window);
    await window.check.addStyle(SHOT_CSS);
    await settle();
  }

  /** Answers the box that the picture is to show: none for the whole window, null when there is nothing to take. */
  async show(entry: DemoShot): Promise<Rect | null | undefined> {
    const { day, shot } = entry;
    const file = demoShotFileName(entry, this.options.language);
    if (shot.tab === 'week') return this.#showWeekBar(day, file);
    if (shot.tab === 'heute') await this.#showDayView(day, shot);
    else if (shot.tab === 'auswertungen') await this.#showInsights(shot, file);
    else await this.#showArea(shot);
    await settle();
    return undefined;
  }

  /** Windows rounds the frame at this scale, and the page comes out a pixel short. */
  async #correctSize(window: ShellWindow): Promise<void> {
    // The page may be drawn before its size has come. Corrected from the old one, it would grow by the step twice.
    await this.#comesTrue(hasSizeScript(SHOT_WIDTH, SHOT_HEIGHT, ROUNDING_PX));
    const first = await this.#run<Size>(VIEWPORT_SCRIPT);
    if (first.width === SHOT_WIDTH && first.height === SHOT_HEIGHT) return;
    window.setContentSize(2 * SHOT_WIDTH - first.width, 2 * SHOT_HEIGHT - first.height);
    if (await this.#comesTrue(hasSizeScript(SHOT_WIDTH, SHOT_HEIGHT, 0))) return;
    const size = await this.#run<Size>(VIEWPORT_SCRIPT);
    this.options.errors.push(`the page is ${size.width} x ${size.height} instead of ${SHOT_WIDTH} x ${SHOT_HEIGHT}`);
  }

  async #showWeekBar(scenario: string | null, file: string): Promise<Rect | null> {
    await this.#showDay(scenario);
    await settle();
    const box = await this.#run<Rect | null>(WEEK_BAR_SCRIPT);
    if (box === null) this.options.errors.push(`${file}: no week bar in the Tagesansicht`);
    return box;
  }

  async #showDay(scenario: string | null): Promise<void> {
    this.#select('heute');
    if (scenario === null) return;
    const date = this.options.days.find(({ id }) => id === scenario)?.date;
    if (date === undefined) throw new Error(`no demo day "${scenario}" (in the future of the anchor?)`);
    const button = `#demo-bar .demo-day[data-day="${date}"]`;
    await this.#run(clickScript(button));
    await this.#waitFor(`the day ${date}`, `${existsScript(`${button}.is-current`)} && ${isShown('heute')}`);
  }

  /** Folds and search stay from one day to the next, so every picture sets its own. */
  async #showDayView(scenario: string | null, view: OverviewView | DetailsView): Promise<void> {
    await this.#showDay(scenario);
    const mode = `.day-mode-button[data-mode="${view.mode}"]`;
    await this.#run(clickScript(mode));
    await this.#waitFor(`the ${view.mode} view`, existsScript(`${mode}[aria-pressed="true"]`));
    if (view.mode === 'details') {
      await this.#waitFor('the search of the signal details', detailsSearchScript(view.search ?? ''));
      await settle();
      // Every run is a first visit, whose card would lie over the morning of every day.
      await this.#run(clickScript('#panel-heute .help-intro-hide'));
      // The card hands the focus to its "?", which then wears a ring and explains itself.
      await this.#run(BLUR_SCRIPT);
      return;
    }
    const label = LAYOUT_LABELS[view.layout][this.options.language];
    const segment = '#panel-heute .simple-switch .seg';
    await this.#waitFor('the Überblick', existsScript(segment, label));
    await this.#run(clickScript(segment, label));
    await this.#waitFor(`the form ${label}`, existsScript(`${segment}[aria-pressed="true"]`, label));
    await settle();
    await this.#run(clickScript(`#panel-heute .simple-fold-${view.expand ? 'open' : 'close'}`));
  }

  async #showInsights({ dashboard, card }: InsightsView, file: string): Promise<void> {
    const { days, errors, language } = this.options;
    this.#select('auswertungen');
    await this.#waitFor('the Auswertungen', isShown('auswertungen'));
    const weeks = demoWeeksRange(days);
    if (weeks !== null) {
      await this.#waitFor('the period fields', insightsRangeScript(weeks.from, weeks.to));
      await settle();
    }
    const title = DASHBOARD_TITLES[dashboard][language];
    if (!(await this.#run(clickScript('#panel-auswertungen .ins-nav-item .ins-nav-name', title)))) {
      errors.push(`${file}: no dashboard "${title}"`);
    }
    await this.#waitFor(`the dashboard ${title}`, existsScript('#panel-auswertungen .ins-title', title));
    if (card === undefined) return;
    await settle();
    await this.#waitFor(`the card ${CARD_TITLES[card][language]}`, scrollToCardScript(CARD_TITLES[card][language]));
  }

  async #showArea({ tab, pair }: AreaView): Promise<void> {
    this.#select(tab);
    await this.#waitFor(`the tab ${tab}`, isShown(tab));
    const label = PAIR_BUTTON_LABEL[this.options.language];
    if (pair) await this.#waitFor(label, clickScript('#panel-koppeln .manual-pairing > summary', label));
  }

  #select(tab: UiTab): void {
    this.options.mainWindow.send('tracker:select-tab', tab);
  }

  async #waitFor(description: string, script: string): Promise<void> {
    if (!(await this.#comesTrue(script))) this.options.errors.push(`timed out waiting for ${description}`);
  }

  async #comesTrue(script: string): Promise<boolean> {
    const deadline = performance.now() + STEP_TIMEOUT_MS;
    while (!(await this.#run<boolean>(script))) {
      if (performance.now() >= deadline) return false;
      await wait(POLL_MS, undefined, { ref: false });
    }
    return true;
  }

  #run<Answer>(script: string): Promise<Answer> {
    return this.#window().check.run<Answer>(script);
  }

  #window(): ShellWindow {
    const { window } = this.options.mainWindow;
    if (window === null || window.destroyed) throw new Error(WINDOW_GONE);
    return window;
  }
}

function isShown(tab: UiTab): string {
  return existsScript(`#panel-${tab}:not([hidden])`);
}

function settle(): Promise<void> {
  return wait(SETTLE_MS, undefined, { ref: false });
}
