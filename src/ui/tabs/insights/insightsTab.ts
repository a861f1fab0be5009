import { normalizeRange, presetRange } from '../../../shared/analytics/aggregate/ranges.js';
import { ANALYTICS_MAX_DAYS } from '../../../shared/analytics/constants.js';
import type { DayRange } from '../../../shared/analytics/rangeAnalytics.js';
import type { ColourSettings } from '../../../shared/config/schema.js';
import { formatDayLong, todayKey } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import type { InsightsArea } from '../../areaContract.js';
import { append, el } from '../../shared/elements.js';
import { hideTooltip } from '../../shared/tooltip.js';
import { AskSection } from './askSection.js';
import { type DashboardData, DashboardSpace } from './dashboardSpace.js';
import { DARK_PAGE } from './dashboards/colourBook.js';
import type { Dashboard } from './dashboards/dashboardContext.js';
import { makeView } from './dashboards/periodView.js';
import { Navigation } from './navigation.js';
import { type LoadStep, PeriodLoader, previousView } from './periodLoader.js';
import { RangePicker } from './rangePicker.js';
import { renderReport, type SelfCheck, selfTest } from './renderReport.js';
import { SidePanel } from './sidePanel.js';
import { StatusBar } from './statusBar.js';
import { CUSTOM_RANGE, readDashboard, readPeriodChoice, writeDashboard, writePeriodChoice } from './storedChoices.js';

/** The area "Auswertungen": one period, computed once, in ten dashboards. It has no timers and asks nothing by itself. */
export class InsightsTab implements InsightsArea {
  onRendered: InsightsArea['onRendered'] = null;
  onOpenSettings: InsightsArea['onOpenSettings'] = null;

  readonly #root = el('div', 'ins-root');
  readonly #body = el('div', 'ins-body');
  readonly #picker = new RangePicker({
    choosePreset: (preset) => this.#choosePeriod(preset, presetRange(preset, todayKey()), null),
    chooseDays: (range) => this.#chooseDays(range),
  });
  readonly #status = new StatusBar({
    hideWeekends: (isHidden) => this.#hideWeekends(isHidden),
    recompute: () => void this.#loader.load(this.#choice, true),
  });
  readonly #navigation = new Navigation((dashboard) => this.#chooseDashboard(dashboard));
  readonly #space = new DashboardSpace();
  readonly #ask = new AskSection(() => this.onOpenSettings?.('g:brain'));
  readonly #side = new SidePanel(this.#root, this.#ask.element);
  readonly #loader = new PeriodLoader((step) => this.#onLoadStep(step));

  #choice = readPeriodChoice();
  #dashboard = readDashboard();
  #rangeNotice: string | null = null;
  #pins: ColourSettings | null = null;
  #isActive = false;
  #isSweep = false;
  #selfCheck: SelfCheck | null = null;

  constructor(private readonly panel: HTMLElement) {
    const layout = append(el('div', 'ins-layout'), this.#navigation.element, this.#space.element);
    this.#root.append(this.#picker.element, append(this.#body, ...this.#status.elements, layout), this.#side.element);
    // A pinned colour has a variant for each theme, and so has what is said about shades.
    DARK_PAGE.addEventListener('change', () => {
      if (this.#isActive && this.#loader.holds(this.#choice)) this.#drawDashboard();
    });
  }

  setEnvironment({ uitest }: { readonly uitest: boolean }): void {
    this.#isSweep = uitest;
  }

  async activate(): Promise<void> {
    this.#isActive = true;
    if (!this.#root.isConnected) this.panel.append(this.#root);
    this.#ask.invalidate();
    this.#side.fitWidth();
    const { preset } = this.#choice;
    if (preset !== CUSTOM_RANGE) this.#choice = { ...this.#choice, ...presetRange(preset, todayKey()) };
    this.#drawChrome();

    this.#pins = await tracker.getConfig().then(
      ({ colours }) => colours,
      () => this.#pins,
    );
    if (!this.#isActive) return;
    if (this.#loader.holds(this.#choice)) {
      this.#drawAll();
      this.#report();
    } else {
      await this.#loader.load(this.#choice);
    }
  }

  deactivate(): void {
    this.#isActive = false;
    hideTooltip();
  }

  forgetRecorded(): void {
    this.#loader.forget();
    this.#space.clear();
    this.#ask.forgetAnswers();
  }

  #chooseDays(entered: DayRange): void {
    const { clamped, ...range } = normalizeRange(entered, todayKey(), ANALYTICS_MAX_DAYS);
    this.#choosePeriod(CUSTOM_RANGE, range, clamped ? shortenedText(range) : null);
  }

  #choosePeriod(preset: string, range: DayRange, notice: string | null): void {
    this.#choice = { ...this.#choice, preset, ...range };
    this.#rangeNotice = notice;
    writePeriodChoice(this.#choice);
    void this.#loader.load(range);
    // A load of the same days that is under way tells no start.
    this.#drawChrome();
  }

  #hideWeekends(hideWeekends: boolean): void {
    this.#choice = { ...this.#choice, hideWeekends };
    writePeriodChoice(this.#choice);
    this.#drawDashboard();
  }

  #chooseDashboard(dashboard: Dashboard): void {
    if (dashboard === this.#dashboard) return;
    this.#dashboard = dashboard;
    writeDashboard(dashboard);
    this.#drawDashboard();
    this.#body.scrollTop = 0;
  }

  #onLoadStep(step: LoadStep): void {
    // The next activation draws whatever has come.
    if (!this.#isActive) return;
    this.#drawChrome();
    if (step === 'answered' || step === 'failed') this.#drawDashboard();
    if (step === 'compared') this.#space.setPrevious(previousView(this.#loader.state, this.#choice.hideWeekends));
    if (step === 'compared' || step === 'failed') this.#report();
  }

  #drawAll(): void {
    this.#drawChrome();
    this.#drawDashboard();
  }

  #drawChrome(): void {
    const { state } = this.#loader;
    this.#picker.draw(this.#choice);
    this.#status.draw(this.#choice, state, this.#rangeNotice);
    this.#space.setLoading(state.loading);
    this.#ask.draw(this.#choice);
  }

  #drawDashboard(): void {
    const data = this.#data();
    // Until its charts are drawn the new page is shorter than the old one.
    const { scrollTop } = this.#body;
    this.#navigation.draw(this.#dashboard, data?.current ?? null);
    this.#space.draw(this.#dashboard, data);
    this.#body.scrollTop = scrollTop;
  }

  #data(): DashboardData | null {
    const { state } = this.#loader;
    const { hideWeekends } = this.#choice;
    if (state.current === null) return null;
    const current = makeView(state.current, hideWeekends);
    return { current, previous: previousView(state, hideWeekends), pins: this.#pins };
  }

  #report(): void {
    const data = this.#isSweep && this.#selfCheck === null ? this.#data() : null;
    if (data !== null) this.#selfCheck = selfTest(data);
    this.onRendered?.(renderReport(this.#root, this.#loader.state, this.#selfCheck));
  }
}

function shortenedText({ fromDayKey }: DayRange): string {
  const start = formatDayLong(fromDayKey);
  return t({
    de: `Ein Zeitraum darf höchstens ${ANALYTICS_MAX_DAYS} Tage lang sein; er beginnt deshalb am ${start}.`,
    en: `A period can be at most ${ANALYTICS_MAX_DAYS} days long, so it starts on ${start}.`,
  });
}
