import { type BilingualText, t } from '../../../shared/i18n/texts.js';
import { el } from '../../shared/elements.js';
import { keyedButton } from '../../shared/focusKeys.js';
import { attachHint } from '../../shared/tooltip.js';
import { DASHBOARDS } from './dashboards/allDashboards.js';
import type { Dashboard } from './dashboards/dashboardContext.js';
import type { PeriodView } from './dashboards/periodView.js';

const NO_DATA: BilingualText = { de: 'keine Daten im Zeitraum', en: 'no data in this period' };

/** The list of the dashboards. Its entries appear with the first drawing and stay, with their focus. */
export class Navigation {
  readonly element = el('nav', 'ins-nav');
  readonly #entries: ReadonlyMap<Dashboard, HTMLElement>;

  constructor(choose: (dashboard: Dashboard) => void) {
    this.element.ariaLabel = t({ de: 'Auswertungen', en: 'Insights' });
    this.#entries = new Map(DASHBOARDS.map((dashboard) => [dashboard, buildEntry(dashboard, () => choose(dashboard))]));
    new ResizeObserver(() => this.#revealSelected()).observe(this.element);
  }

  draw(selected: Dashboard, view: PeriodView | null): void {
    if (!this.element.hasChildNodes()) this.element.append(...this.#entries.values());
    for (const [dashboard, entry] of this.#entries) {
      const isEmpty = view !== null && dashboard.hasData?.(view) === false;
      entry.classList.toggle('is-empty', isEmpty);
      entry.ariaDescription = isEmpty ? t(NO_DATA) : null;
      entry.ariaCurrent = dashboard === selected ? 'page' : null;
    }
    this.#revealSelected();
  }

  /** In a narrow column the entries are one row that scrolls. The column itself stays where it is. */
  #revealSelected(): void {
    const entry = this.element.querySelector<HTMLElement>('[aria-current]');
    if (entry) this.element.scrollLeft = entry.offsetLeft - (this.element.clientWidth - entry.offsetWidth) / 2;
  }
}

function buildEntry({ id, title, question }: Dashboard, choose: () => void): HTMLElement {
  const entry = keyedButton('ins-nav-item', '', `dashboard:${id}`, choose);
  entry.append(el('span', 'ins-nav-name', t(title)), el('span', 'ins-nav-question', t(question)));
  attachHint(entry, () => entry.ariaDescription ?? '');
  return entry;
}
