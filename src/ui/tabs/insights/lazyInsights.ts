import type { InsightsArea } from '../../areaContract.js';

/** Loads the insights with their first use: most openings of the window never show ten dashboards in two languages. */
export class LazyInsights implements InsightsArea {
  onRendered: InsightsArea['onRendered'] = null;
  onOpenSettings: InsightsArea['onOpenSettings'] = null;
  #tab: InsightsArea | null = null;
  #environment: Parameters<InsightsArea['setEnvironment']>[0] | null = null;
  #isSelected = false;

  constructor(private readonly panel: HTMLElement) {}

  async activate(): Promise<void> {
    this.#isSelected = true;
    const { InsightsTab } = await import('./insightsTab.js');
    this.#tab ??= new InsightsTab(this.panel);
    this.#tab.onRendered = (result) => this.onRendered?.(result);
    this.#tab.onOpenSettings = (section) => this.onOpenSettings?.(section);
    if (this.#environment) this.#tab.setEnvironment(this.#environment);
    if (this.#isSelected) await this.#tab.activate();
  }

  deactivate(): void {
    this.#isSelected = false;
    this.#tab?.deactivate();
  }

  forgetRecorded(): void {
    this.#tab?.forgetRecorded?.();
  }

  setEnvironment(environment: Parameters<InsightsArea['setEnvironment']>[0]): void {
    this.#environment = environment;
  }
}
