import { MINUTE_MS } from '../../../shared/base/time.js';
import type { UiDay } from '../../../shared/bridge/day.js';
import type { UiPairing } from '../../../shared/bridge/pairing.js';
import { type EmptyHint, emptyHint, type HintSource } from '../../../shared/day/emptyHint.js';
import { addRange, type TimeRange } from '../../../shared/day/rangeSelection.js';
import { t, tf } from '../../../shared/i18n/texts.js';
import { formatAccelerator } from '../../../shared/notes/accelerator.js';
import type { RenderResult } from '../../areaContract.js';
import { countTokens } from '../../shared/calendarPairing.js';
import { buildDayModel } from '../../shared/dayModel.js';
import { append, clear, el } from '../../shared/elements.js';
import { focusByKey, focusedKey } from '../../shared/focusKeys.js';
import { buildLoading } from '../../shared/message.js';
import { hideTooltip } from '../../shared/tooltip.js';
import type { DayViewHost } from './contract.js';
import { DayFeed } from './dayFeed.js';
import { applyFreeColours } from './freeColours.js';
import { buildCalendarLink, showCalendarProblem } from './head/calendarLink.js';
import { TotalsRow } from './head/totalsRow.js';
import { WeekStripPart } from './head/weekStrip.js';
import { isLiveDay } from './helpers.js';
import { Legend } from './legend/legend.js';
import { ModeSwitch } from './modeSwitch.js';
import { SimpleView } from './overview/simpleView.js';
import { listenToPage } from './pageInput.js';
import { RightPanel } from './panel/rightPanel.js';
import type { LegendPart, RightPanelPart, SelectionPart, TimelineKeysPart, ZoomPart } from './parts.js';
import { AxisSelection } from './selection.js';
import { readDayMode, readPanelWidth, readZoomMode, writeDayMode } from './storedChoices.js';
import { TimelineLayoutPart } from './timeline/timelineLayout.js';
import { TimelineKeys } from './timelineKeys.js';
import { createTracks } from './tracks/createTracks.js';
import type { HeadDraw } from './tracks/track.js';
import {
  type ColourContext,
  type DayMode,
  DrawState,
  type HighlightSource,
  KEYWORD_HIGHLIGHT_PREFIX,
  type LegendFilter,
  type PanelHighlight,
  type ScrollAnchor,
  type ZoomMode,
} from './viewState.js';
import { AxisZoom } from './zoom.js';

/** How far above the first chosen range the axis opens. */
const RANGE_LEAD_MINUTES = 30;
const BUSY_POLL_MS = 250;

/** What may make something untrue that the view keeps beside the loaded day. */
type Change = 'was-away' | 'midnight' | 'other-day' | 'notes' | 'deletion';

/** One local day, as an overview or as tracks on a time axis. It alone knows its parts, and holds what they share. */
export class DayView implements DayViewHost {
  onRendered: ((result: RenderResult) => void) | null = null;
  onOpenTab: DayViewHost['onOpenTab'] = null;
  onOpenSettings: DayViewHost['onOpenSettings'] = null;
  /** The platform id of the main process. */
  platform = '';

  mode: DayMode = readDayMode();
  drawn = new DrawState();

  selection: readonly TimeRange[] = [];
  stickyFilter: LegendFilter | null = null;
  highlight: PanelHighlight | null = null;
  readonly highlightSources = new Map<string, HighlightSource>();

  searchTerms: readonly string[] = [];
  aiPending = false;
  wifiBoxOverride: boolean | null = null;
  panelWidth = readPanelWidth();

  zoomMode: ZoomMode = readZoomMode();
  autoFollow = true;
  scrollAnchor: ScrollAnchor | null = null;

  helpOpen = false;
  colourPicker: ColourContext | null = null;
  calendarProblem = '';
  /** The pinned colours that the page carries. */
  freeColours: readonly string[] = [];

  readonly simpleView = new SimpleView(this);
  readonly legendPart: LegendPart = new Legend(this);
  readonly layoutPart = new TimelineLayoutPart(this, createTracks(this));
  readonly zoomPart: ZoomPart = new AxisZoom(this);
  readonly keysPart: TimelineKeysPart = new TimelineKeys(this);
  readonly selectionPart: SelectionPart = new AxisSelection(this);
  readonly rightPanelPart: RightPanelPart = new RightPanel(this);
  readonly weekPart = new WeekStripPart((dayKey) => void this.load(dayKey));

  readonly #totals = new TotalsRow();
  readonly #modeSwitch = new ModeSwitch((mode) => this.setMode(mode));
  readonly #feed: DayFeed;
  /** The next draw of the Details takes its position from the data. */
  #resetScroll = true;
  #isPaired = false;
  #isPointerDown = false;

  constructor(readonly panel: HTMLElement) {
    this.#feed = new DayFeed({
      getDay: (dayKey) => tracker.getDay(dayKey),
      isPageHidden: () => document.hidden,
      isEditing: () => this.rightPanelPart.notesBox.isEditing,
      quiet: () => this.quiet(),
      otherDayBegins: () => this.#invalidate('other-day'),
      dayEnded: () => this.#invalidate('midnight'),
      draw: () => this.render(),
      moveClock: () => this.#moveClock(),
      moveAge: () => this.#moveAge(),
    });
    this.#modeSwitch.element.hidden = true;
    this.#modeSwitch.show(this.mode);
    document.getElementById('tabbutton-heute')?.after(this.#modeSwitch.element);

    listenToPage(this);
    panel.addEventListener('pointerdown', ({ button }) => {
      this.#isPointerDown = button === 0;
    });
    // The browser's menu, which Ctrl and a click open on a Mac, keeps the release to itself. So may another window.
    for (const release of ['pointerup', 'pointercancel', 'contextmenu', 'blur'] as const) {
      addEventListener(release, () => {
        this.#isPointerDown = false;
      });
    }
    matchMedia('(prefers-color-scheme: dark)').addEventListener('change', () =>
      applyFreeColours(this.freeColours, this.freeColours),
    );
  }

  get dayKey(): string {
    return this.#feed.dayKey;
  }

  get day(): UiDay | null {
    return this.#feed.day;
  }

  get visible(): boolean {
    return this.#feed.isActive;
  }

  async activate(): Promise<void> {
    this.#modeSwitch.element.hidden = false;
    this.#invalidate('was-away');
    const loaded = this.#feed.activate();
    // A busy day takes seconds to compute, and meanwhile another one can be chosen.
    if (!this.panel.hasChildNodes()) this.render();
    void this.#refreshPaired();
    await loaded;
  }

  deactivate(): void {
    this.#feed.deactivate();
    this.#modeSwitch.element.hidden = true;
    this.rightPanelPart.settleSearch();
    this.zoomPart.stopResizeWatch();
    hideTooltip();
    // A popover of a hidden area would open again, unasked, with the next draw.
    this.legendPart.closeHelp(false);
    this.legendPart.closeColourPicker(false);
  }

  setWindowHidden(isHidden: boolean): void {
    void this.#feed.setWindowHidden(isHidden);
  }

  /** The next activation draws from nothing. */
  forgetRecorded(): void {
    this.#invalidate('deletion');
  }

  /** The day that the next activation shows. */
  startOn(dayKey: string): void {
    this.#feed.dayKey = dayKey;
  }

  load(dayKey: string): Promise<void> {
    return this.#feed.load(dayKey);
  }

  /** The way into the calendar is there as long as one is paired. */
  async setPairing(pairing: UiPairing): Promise<void> {
    const isPaired = countTokens(pairing) > 0;
    await this.quiet();
    if (isPaired === this.#isPaired) return;
    this.#isPaired = isPaired;
    if (this.visible) this.render();
  }

  /** A note was saved in the note window. */
  reloadNotes(): void {
    this.#invalidate('notes');
    void this.#feed.notesChanged();
  }

  changeDay(change: Partial<Pick<UiDay, 'colours' | 'notes'>>): void {
    this.#feed.change(change);
    if (change.notes) this.#invalidate('notes');
  }

  nowMs(): number {
    return this.#feed.nowMs();
  }

  ageText(): string {
    const seconds = this.#feed.ageSeconds();
    const [age, unit] = seconds < 60 ? [seconds, 's'] : [Math.floor(seconds / 60), 'min'];
    return tf({ de: (text) => `vor ${text} aktualisiert`, en: (text) => `updated ${text} ago` }, `${age} ${unit}`);
  }

  emptyHint(source: HintSource): EmptyHint {
    const setup = this.day?.recordingSetup;
    return emptyHint(source, setup, {
      today: this.day !== null && isLiveDay(this.day),
      noteShortcut: formatAccelerator(setup?.noteShortcut ?? '', this.platform),
      platform: this.platform,
    });
  }

  highlightedKeyword(): string | null {
    const id = this.highlight?.id;
    return id?.startsWith(KEYWORD_HIGHLIGHT_PREFIX) ? id.slice(KEYWORD_HIGHLIGHT_PREFIX.length) : null;
  }

  setMode(mode: DayMode): void {
    if (mode === this.mode) return;
    if (mode === 'details') this.#openAnew();
    this.#enter(mode);
  }

  showDetails(ranges: readonly TimeRange[]): void {
    this.selection = ranges.reduce<readonly TimeRange[]>(addRange, []);
    this.wifiBoxOverride = null;
    const [first] = ranges;
    if (this.day && first) {
      const minute = (first.beginMs - this.day.fromMs) / MINUTE_MS - RANGE_LEAD_MINUTES;
      this.autoFollow = false;
      this.scrollAnchor = { minute: Math.max(0, minute), offsetPx: 0 };
    } else {
      this.#openAnew();
    }
    this.#enter('details');
  }

  render(): void {
    if (this.scrollAnchor === null && !this.#resetScroll) this.scrollAnchor = this.zoomPart.currentAnchor();
    const focusKey = focusedKey(this.panel);
    this.keysPart.beforeRedraw();
    this.weekPart.beforeRedraw();
    const scrollLeft = this.panel.querySelector('.tl-scroll')?.scrollLeft ?? 0;

    const day = this.#feed.error === null ? this.day : null;
    // The overview draws itself in place.
    if (!day || this.mode !== 'simple' || !this.simpleView.element.isConnected) clear(this.panel);
    this.panel.classList.toggle('is-simple', this.mode === 'simple');
    this.drawn = new DrawState();
    const result = { counts: {}, problems: [] };
    const header = this.#buildHeader(day);
    if (day) {
      const model = buildDayModel(day);
      this.drawn.model = model;
      applyFreeColours(model.legend.freeColours, this.freeColours);
      this.freeColours = model.legend.freeColours;
      const draw = { day, model, counters: result.counts, problems: result.problems };
      if (this.mode === 'simple') this.simpleView.draw(header, day, model);
      else this.#drawDetails(header, draw);
    } else {
      this.panel.append(header, this.#buildStandIn());
    }
    this.panel.querySelector('.tl-scroll')?.scrollTo({ left: scrollLeft, behavior: 'instant' });
    if (this.drawn.view) this.legendPart.placePopovers(result.counts);
    focusByKey(this.panel, focusKey);
    this.#calmPointerFocus();

    this.#resetScroll = false;
    this.#feed.drew();
    this.onRendered?.(result);
  }

  #buildHeader(day: UiDay | null): HTMLElement {
    const totals = day && this.#totals.build(day);
    // While another day is being loaded, the old one is still drawn under the new one's name.
    const activeMs = totals && day?.dayKey === this.dayKey ? totals.activeMs : null;
    const head = append(
      el('div', 'day-head'),
      this.weekPart.build(this.dayKey, activeMs),
      totals && append(el('div', 'day-head-end'), totals.element, this.#isPaired && buildCalendarLink(this)),
      day?.truncated &&
        el(
          'span',
          'banner is-warn',
          t({
            de: 'Der Tag hat mehr Signale als angezeigt werden können.',
            en: 'The day has more signals than can be shown.',
          }),
        ),
    );
    showCalendarProblem(this, head);
    return head;
  }

  /** What is said in place of a day. */
  #buildStandIn(): HTMLElement {
    const { error, isLoading } = this.#feed;
    if (error !== null) {
      const failure = tf(
        {
          de: (reason) => `Der Tag konnte nicht geladen werden: ${reason}`,
          en: (reason) => `The day could not be loaded: ${reason}`,
        },
        error,
      );
      return el('div', 'banner is-error', failure);
    }
    return isLoading ? buildLoading() : el('div', 'banner', t({ de: 'Keine Daten.', en: 'No data.' }));
  }

  #drawDetails(header: HTMLElement, draw: HeadDraw): void {
    const { legendPart } = this;
    legendPart.prepare(draw.day, draw.model.legend, draw.counters);
    const chips = legendPart.buildSourceChips();
    if (chips) header.querySelector('.day-head-end')?.before(chips);
    this.layoutPart.buildTimeline(header, draw);
    legendPart.applyFilter();
  }

  /** What was clicked a while ago gets the focus back, but the pointer has moved on: it explains and lights nothing. */
  #calmPointerFocus(): void {
    if (document.activeElement?.matches(':focus-visible')) return;
    hideTooltip();
    if (this.drawn.hoverFilter === null) return;
    this.drawn.hoverFilter = null;
    this.legendPart.applyFilter();
  }

  /** The next draw of the Details stands where a first one would. */
  #openAnew(): void {
    this.scrollAnchor = null;
    this.#resetScroll = true;
    this.autoFollow = true;
  }

  #enter(mode: DayMode): void {
    this.mode = mode;
    writeDayMode(mode);
    this.#modeSwitch.show(mode);
    hideTooltip();
    this.render();
  }

  /** The one place that knows what each change drops. */
  #invalidate(change: Change): void {
    switch (change) {
      case 'was-away':
        // Meanwhile an assistant may have been set up, a calendar paired and a day deleted.
        this.calendarProblem = '';
        this.simpleView.invalidate();
        this.weekPart.invalidate();
        break;
      case 'midnight':
        this.weekPart.invalidate();
        break;
      case 'other-day':
        // Only here is a draw sure to come and show it: the refresh of an unchanged day draws nothing.
        this.rightPanelPart.settleSearch();
        this.selection = [];
        this.stickyFilter = null;
        this.highlight = null;
        this.wifiBoxOverride = null;
        this.calendarProblem = '';
        this.autoFollow = true;
        break;
      case 'notes':
        // Notes make topics, and the loaded day keeps its version when one is changed here.
        this.simpleView.forgetEvaluation();
        break;
      case 'deletion':
        this.#feed.day = null;
        this.simpleView.forgetRecorded();
        this.drawn = new DrawState();
        clear(this.panel);
        break;
    }
  }

  #moveClock(): void {
    // Nothing of the overview follows the clock.
    if (this.day && this.mode === 'simple') return;
    if (this.day && this.layoutPart.moveNow(this.day)) {
      this.#moveAge();
      this.rightPanelPart.notesBox.refreshClock();
    } else {
      this.render();
    }
  }

  #moveAge(): void {
    const age = this.panel.querySelector('.tl-live-age');
    if (age) age.textContent = this.ageText();
  }

  async #refreshPaired(): Promise<void> {
    try {
      await this.setPairing(await tracker.getPairing());
    } catch {
      // The head stays as it is.
    }
  }

  async quiet(): Promise<void> {
    while (this.#isBusy()) await new Promise((resolve) => setTimeout(resolve, BUSY_POLL_MS));
  }

  #isBusy(): boolean {
    if (!this.visible) return false;
    // An own colour, typed or picked, is lost with its fields until it is applied.
    const isChoosingColour = document.activeElement?.closest('.colour-free') != null;
    const { isComposing, notesBox } = this.rightPanelPart;
    return this.#isPointerDown || notesBox.isEditing || isComposing || isChoosingColour || hasOpenPicker(this.panel);
  }
}

/** The browser shows its calendar or its colours for a field. */
function hasOpenPicker(panel: HTMLElement): boolean {
  try {
    return panel.querySelector('input:open') !== null;
  } catch {
    // Browsers before version 133 do not know the selector, and cannot tell.
    return false;
  }
}
