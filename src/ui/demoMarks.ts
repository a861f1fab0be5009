import type { DemoDisplay, UiDemo } from '../shared/bridge/status.js';
import { DEMO_TITLE_SUFFIX } from '../shared/day/demoTexts.js';
import { DemoBar, featuredDemoDays } from './demoBar.js';
import { el } from './shared/elements.js';

export interface DemoActions {
  showDay(dayKey: string): void;
  /** A calendar seems paired now, or no longer: what is on screen may depend on it. */
  pairingChanged(): Promise<void>;
}

/** What tells a demo from the real program: the title, a badge beside the wordmark and the strip of days. */
export class DemoMarks {
  readonly #badge = el('span', 'badge demo-badge', 'Demo');
  readonly #bar: DemoBar | null;

  constructor(
    demo: UiDemo,
    private readonly actions: DemoActions,
  ) {
    if (!document.title.endsWith(DEMO_TITLE_SUFFIX)) document.title += DEMO_TITLE_SUFFIX;
    document.querySelector('.titlebar .wordmark')?.after(this.#badge);
    this.#bar =
      featuredDemoDays(demo.days).length === 0
        ? null
        : new DemoBar(demo, {
            pickDay: (dayKey) => actions.showDay(dayKey),
            switchPaired: (paired) => this.#setPaired(paired),
          });
    if (this.#bar) {
      document.querySelector('.page > main')?.before(this.#bar.element);
      this.#setPaired();
    }
    this.#display(demo.display);
    tracker.onDemoPaired((paired) => this.#pairedChanged(paired));
    tracker.onDemoDisplay((display) => this.#display(display));
  }

  setCurrentDay(dayKey: string): void {
    this.#bar?.setCurrent(dayKey);
  }

  /** Marks that are switched off stay in the page: the tray can show them again at any time. */
  #display({ badge, bar }: DemoDisplay): void {
    this.#badge.hidden = !badge;
    if (this.#bar) this.#bar.element.hidden = !bar;
  }

  /** Without a wanted state it only asks for the present one. */
  async #setPaired(wanted?: boolean): Promise<void> {
    try {
      const answer = await tracker.setDemoPaired(wanted);
      if (!answer.ok) console.warn(`demo pairing: ${answer.message}`);
      else if (wanted === undefined) this.#bar?.setPaired(answer.value.paired);
      else await this.#pairedChanged(answer.value.paired);
    } catch (error) {
      console.warn('demo pairing failed', error);
    }
  }

  async #pairedChanged(paired: boolean): Promise<void> {
    this.#bar?.setPaired(paired);
    await this.actions.pairingChanged();
  }
}
