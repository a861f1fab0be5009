import type { ColourSettings } from '../../../shared/config/schema.js';
import { t } from '../../../shared/i18n/texts.js';
import { append, el } from '../../shared/elements.js';
import { errorText } from '../../shared/errorText.js';
import { hideTooltip } from '../../shared/tooltip.js';
import type { Optional } from './charts/chartCard.js';
import { ChartSurface } from './charts/chartSurface.js';
import { emptyState } from './dashboards/blocks.js';
import { ColourBook } from './dashboards/colourBook.js';
import { coverage } from './dashboards/coverage.js';
import { type Dashboard, DashboardContext, type PreviousView } from './dashboards/dashboardContext.js';
import type { PeriodView } from './dashboards/periodView.js';

/** What a dashboard is drawn from. */
export interface DashboardData {
  readonly current: PeriodView;
  readonly previous: PreviousView;
  readonly pins: ColourSettings | null;
}

/** The place of the selected dashboard. It owns the charts on screen. */
export class DashboardSpace {
  readonly element = el('div', 'ins-main');
  #context: DashboardContext | null = null;

  /** What stands here stays while the next figures are computed, dimmed. */
  setLoading(isLoading: boolean): void {
    this.element.classList.toggle('is-loading', isLoading);
    this.element.ariaBusy = String(isLoading);
    if (isLoading && !this.element.hasChildNodes()) this.element.append(computingCard());
  }

  /** @param data null without a result */
  draw(dashboard: Dashboard, data: DashboardData | null): void {
    hideTooltip();
    this.#context?.surface.dispose();
    this.#context = data && createContext(data, (text) => tracker.copyToClipboard(text));
    const heading = el('header', 'ins-heading');
    heading.append(el('h2', 'ins-title', t(dashboard.title)), el('p', 'hint', t(dashboard.question)));
    const content = this.#context ? [...cards(dashboard, this.#context), methodNote(dashboard)] : [this.#placeholder()];
    this.element.replaceChildren(append(el('div', 'ins-page'), heading, ...content));
    this.#context?.surface.drawAll();
  }

  clear(): void {
    this.#context?.surface.dispose();
    this.#context = null;
    this.element.replaceChildren();
  }

  setPrevious(previous: PreviousView): void {
    if (previous !== 'pending') this.#context?.setPrevious(previous);
  }

  #placeholder(): HTMLElement {
    if (this.element.classList.contains('is-loading')) return computingCard();
    return emptyState(
      t({ de: 'Keine Auswertung', en: 'No insights' }),
      t({
        de: 'Für diesen Zeitraum liegt noch keine Berechnung vor.',
        en: 'Nothing has been computed for this period yet.',
      }),
    );
  }
}

/** Whoever asks disposes of its surface. */
export function createContext({ current, previous, pins }: DashboardData, copy: DashboardContext['copy']) {
  const colours = new ColourBook(current.range, pins);
  return new DashboardContext({ current, previous, colours, copy, surface: new ChartSurface() });
}

function cards(dashboard: Dashboard, context: DashboardContext): readonly Optional<HTMLElement>[] {
  // That one tells why there is nothing.
  if (!context.current.hasData && dashboard !== coverage) return [nothingRecorded()];
  try {
    return dashboard.build(context);
  } catch (error) {
    const text = errorText(error);
    const message = t({
      de: `Diese Auswertung konnte nicht dargestellt werden: ${text}`,
      en: `This view could not be shown: ${text}`,
    });
    return [el('p', 'banner is-error', message)];
  }
}

function nothingRecorded(): HTMLElement {
  return emptyState(
    t({ de: 'Im Zeitraum wurde nichts aufgezeichnet', en: 'Nothing was recorded in this period' }),
    t({
      de: 'Wähle einen anderen Zeitraum, oder sieh unter „Datenbasis“ nach, welche Quellen an welchem Tag geliefert haben. Für Tage, an denen Novlet noch nicht lief, bleibt die Ansicht leer.',
      en: 'Pick another period, or look under “Data coverage” which sources delivered on which day. For days on which Novlet was not running yet, the view stays empty.',
    }),
  );
}

function computingCard(): HTMLElement {
  const text = t({
    de: 'Die Auswertung wird berechnet … Bei vielen Tagen dauert das einige Sekunden.',
    en: 'Computing the insights … For many days this takes a few seconds.',
  });
  return append(el('div', 'card ins-computing'), el('span', 'ins-spinner is-large'), el('p', 'hint', text));
}

function methodNote({ method }: Dashboard): HTMLElement {
  return append(
    el('details', 'ins-method'),
    el('summary', '', t({ de: 'So wird gerechnet', en: 'How this is computed' })),
    ...method.map((paragraph) => el('p', 'hint', t(paragraph))),
  );
}
