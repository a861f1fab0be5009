import { HOUR_MS, MINUTE_MS } from '../../../../shared/base/time.js';
import type { UiDay } from '../../../../shared/bridge/day.js';
import { buildDayOverview } from '../../../../shared/day/dayOverview.js';
import { formatRange } from '../../../../shared/i18n/formatters.js';
import { t } from '../../../../shared/i18n/texts.js';
import type { DayModel } from '../../../shared/dayModel.js';
import { append, el } from '../../../shared/elements.js';
import { buildPaneTab } from '../../../shared/paneTab.js';
import type { DayViewHost } from '../contract.js';
import { applyPanelWidth, buildPanelSplitter } from '../panelWidth.js';
import {
  readOverviewLayout,
  readOverviewPaneCollapsed,
  readOverviewRaster,
  writeOverviewPaneCollapsed,
} from '../storedChoices.js';
import { ablauf } from './ablauf.js';
import { DayAnswer } from './dayAnswer.js';
import { DayTopics } from './dayTopics.js';
import type { OverviewFolds, Sheet } from './sheet.js';
import { SidePane } from './sidePane.js';
import { contextMapping, loadFigures, summarize, topicColour } from './summarize.js';
import { themen } from './themen.js';
import { toolbar } from './toolbar.js';

/** The topic blocks are the expensive answer, and today changes with nearly every refresh. */
const BLOCKS_REFRESH_MS = MINUTE_MS;

/**
 * The day in words: what it consisted of, and what is easily missed when it is booked. Its frame and its side pane stay
 * in the page from one drawing to the next, and with them what is scrolled, typed or selected there.
 */
export class SimpleView {
  readonly element = el('div', 'simple-main');
  readonly #view: DayViewHost;
  readonly #column = el('div', 'simple-view');
  readonly #waiting = waitingCard();
  readonly #paneFrame = el('div', 'simple-pane-frame');
  readonly #splitter: HTMLElement;
  readonly #pane: SidePane;

  readonly #redraw = () => void this.#redrawWhenQuiet();
  readonly #figures = new DayAnswer(loadFigures, this.#redraw);
  readonly #blocks = new DayAnswer((dayKey) => tracker.getTopicBlocks(dayKey), this.#redraw, BLOCKS_REFRESH_MS);
  readonly #topics = new DayTopics();
  readonly #folds: OverviewFolds = { openTopics: new Set(), openRows: new Set(), rulesOpen: false };
  #drawnDayKey = '';

  constructor(view: DayViewHost) {
    this.#view = view;
    this.#pane = new SidePane(this.#topics, () => view.onOpenSettings?.('g:brain'));
    this.#splitter = buildPanelSplitter(view, this.element, () => this.#paneFrame.offsetWidth);
    append(this.element, this.#column, append(this.#paneFrame, this.#pane.element));
    // Nothing draws an earlier day anew when the window gets narrower.
    new ResizeObserver(() => applyPanelWidth(this.element, this.#splitter, view.panelWidth)).observe(this.element);
  }

  /** While the day view was away, an assistant may have been set up. */
  invalidate(): void {
    this.#pane.invalidate();
  }

  /** The next drawing has the day evaluated anew, and a proposal waits for that. */
  forgetEvaluation(): void {
    for (const keeper of [this.#figures, this.#blocks, this.#topics]) keeper.forget();
  }

  forgetRecorded(): void {
    this.#topics.shown('');
    this.forgetEvaluation();
    this.#pane.forget();
    this.#column.replaceChildren();
  }

  /** Asks for the answers that are missing, and has the view drawn again when they come. */
  draw(header: HTMLElement, day: UiDay, model: DayModel): void {
    const isOnScreen = this.element.isConnected && day.dayKey === this.#drawnDayKey;
    this.#drawnDayKey = day.dayKey;
    if (!this.element.isConnected) this.#view.panel.append(this.element);
    this.#column.previousElementSibling?.remove();
    this.#column.before(header);
    const content = this.#build(day, model);
    // What is being read stays, with its scroll place, until the new evaluation is there. Put in anew, the waiting card
    // would fade in again.
    const stays = content[0] === this.#waiting && (isOnScreen || this.#waiting.isConnected);
    if (!stays) this.#column.replaceChildren(...content);
    // As wide as the longest clock range of the region.
    const lateMs = day.fromMs + 22 * HOUR_MS;
    this.element.style.setProperty('--clock-width', `${formatRange(lateMs, lateMs).length}ch`);
    this.#drawPane(day);
  }

  #build(day: UiDay, model: DayModel): HTMLElement[] {
    this.#topics.shown(day.dayKey);
    const figures = this.#figures.read(day);
    const blocks = this.#blocks.read(day);
    if (!figures?.value || !blocks?.value) {
      const failed = [figures, blocks].find((answer) => answer?.value === null);
      if (failed) this.#topics.failed();
      return [failed ? problemCard(failed.message) : this.#waiting];
    }
    const analysed = summarize(day, model, figures.value);
    const contextOf = contextMapping(model.legend.resolver);
    const sheet: Sheet = {
      ...buildDayOverview(blocks.value, day.fromMs, readOverviewRaster(), analysed, contextOf),
      view: this.#view,
      dayStartMs: day.fromMs,
      folds: this.#folds,
      colourOf: (key) => topicColour(model, key),
    };
    this.#topics.evaluated(sheet.summary);
    const layout = readOverviewLayout();
    return [toolbar(sheet, layout), layout === 'themen' ? themen(sheet) : ablauf(sheet)];
  }

  #drawPane({ dayKey }: UiDay): void {
    const view = this.#view;
    const isCollapsed = readOverviewPaneCollapsed();
    this.element.classList.toggle('is-pane-collapsed', isCollapsed);
    this.#pane.show(dayKey);
    this.#paneFrame.querySelector('.simple-pane-tab')?.remove();
    this.#pane.element.before(
      buildPaneTab('simple-pane-tab', isCollapsed, (collapses) => {
        writeOverviewPaneCollapsed(collapses);
        view.render();
      }),
    );
    if (isCollapsed) {
      this.#splitter.remove();
      return;
    }
    if (!this.#splitter.isConnected) this.#paneFrame.prepend(this.#splitter);
    view.drawn.panelSplitter = this.#splitter;
    applyPanelWidth(this.element, this.#splitter, view.panelWidth);
  }

  /** A drawing under a pressed pointer would swallow its click. */
  async #redrawWhenQuiet(): Promise<void> {
    const view = this.#view;
    await view.quiet();
    if (view.visible && view.mode === 'simple' && view.dayKey === view.day?.dayKey) view.render();
  }
}

function waitingCard(): HTMLElement {
  const text = t({ de: 'Der Tag wird ausgewertet…', en: 'Evaluating the day…' });
  const card = append(el('div', 'empty page-loading'), el('span', 'ins-spinner is-large'), text);
  card.role = 'status';
  return card;
}

function problemCard(message: string): HTMLElement {
  const card = el('p', 'banner is-error is-problem', message);
  card.role = 'alert';
  return card;
}
