import { contextLabel } from '../../../../shared/analytics/aggregate/contextRows.js';
import { type CompareKind, describeDelta } from '../../../../shared/analytics/aggregate/deltas.js';
import { formatDurationOrZero, formatKpiDuration } from '../../../../shared/analytics/aggregate/figureTexts.js';
import { isComparablePeriod } from '../../../../shared/analytics/aggregate/totals.js';
import type { BilingualText } from '../../../../shared/i18n/texts.js';
import { append, el } from '../../../shared/elements.js';
import type { Optional } from '../charts/chartCard.js';
import type { ChartSurface } from '../charts/chartSurface.js';
import { type KpiTile, kpiTile } from '../charts/kpiTile.js';
import type { ColourBook } from './colourBook.js';
import type { PeriodView } from './periodView.js';

/** One question about a period, and its answer. It keeps nothing between two builds. */
export interface Dashboard {
  /** Stored as the user's choice. */
  readonly id: string;
  readonly title: BilingualText;
  readonly question: BilingualText;
  /** How the numbers are computed, in paragraphs. */
  readonly method: readonly BilingualText[];
  /** False marks its entry in the navigation as empty. */
  hasData?(view: PeriodView): boolean;
  /** May run while its elements are in no page. */
  build(context: DashboardContext): readonly Optional<HTMLElement>[];
}

export interface KpiSpec {
  readonly label: string;
  /** Is asked of the previous period too, so it reads only the view that it is given. Null for no value. */
  readonly value: (view: PeriodView) => number | null;
  readonly format: (value: number) => string;
  /** About the current period. */
  readonly sub?: string | undefined;
  readonly hint?: string;
  /** `ratio` unless given. */
  readonly compare?: CompareKind;
}

/** Null when it failed or was not asked for. */
export type PreviousView = PeriodView | 'pending' | null;

export interface DashboardContextOptions {
  readonly current: PeriodView;
  readonly previous: PreviousView;
  readonly surface: ChartSurface;
  readonly colours: ColourBook;
  /** Puts a text on the clipboard, or rejects. */
  readonly copy: (text: string) => Promise<void>;
}

interface Kpi {
  readonly spec: KpiSpec;
  readonly tile: KpiTile;
  readonly value: number | null;
}

/** What one drawing of a dashboard draws from. It knows the tiles, so that a late comparison needs no new drawing. */
export class DashboardContext {
  readonly current: PeriodView;
  readonly surface: ChartSurface;
  readonly colours: ColourBook;
  readonly copy: DashboardContextOptions['copy'];
  readonly #kpis: Kpi[] = [];
  #previous: PreviousView;

  constructor({ current, previous, surface, colours, copy }: DashboardContextOptions) {
    this.current = current;
    this.surface = surface;
    this.colours = colours;
    this.copy = copy;
    this.#previous = previous;
  }

  /** What the window calls a context key. */
  label(key: string): string {
    return contextLabel(this.current.range.contexts, key);
  }

  kpi(spec: KpiSpec): HTMLElement {
    const { label, format, sub, hint } = spec;
    const value = spec.value(this.current);
    const exact = value === null ? '–' : format(value);
    const shown = value !== null && format === formatDurationOrZero ? formatKpiDuration(value) : exact;
    const kpi = { spec, value, tile: kpiTile(label, shown, { sub, hint, exact }) };
    this.#kpis.push(kpi);
    this.#compare(kpi);
    return kpi.tile.element;
  }

  kpiRow(...specs: readonly Optional<KpiSpec>[]): HTMLElement {
    const row = append(el('div', 'ins-kpis'), ...specs.map((spec) => spec && this.kpi(spec)));
    row.dataset['tiles'] = String(row.childElementCount);
    row.style.setProperty('--tiles', row.dataset['tiles']);
    return row;
  }

  setPrevious(previous: PeriodView | null): void {
    this.#previous = previous;
    for (const kpi of this.#kpis) this.#compare(kpi);
  }

  #compare({ spec, tile, value }: Kpi): void {
    const { compare = 'ratio', format } = spec;
    const view = compare === 'none' ? null : this.#previous;
    // A new tile says so by itself.
    if (view === 'pending') return;
    const isComparable = view?.hasData === true && isComparablePeriod(view.days, this.current.days);
    const previous = isComparable ? spec.value(view) : null;
    const delta = describeDelta(compare, value, previous, isComparable);
    tile.setDelta(delta, previous === null ? undefined : format(previous));
  }
}
