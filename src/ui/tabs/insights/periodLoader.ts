import { isSameRange, previousRange } from '../../../shared/analytics/aggregate/ranges.js';
import { ANALYTICS_FAILED } from '../../../shared/analytics/constants.js';
import type { DayRange, RangeAnalytics } from '../../../shared/analytics/rangeAnalytics.js';
import { t } from '../../../shared/i18n/texts.js';
import { isShuttingDownError } from '../../../shared/model/shuttingDown.js';
import { errorText } from '../../shared/errorText.js';
import type { PreviousView } from './dashboards/dashboardContext.js';
import { makeView } from './dashboards/periodView.js';

export interface PeriodState {
  /** While another range is loading, still that of the former one. */
  readonly current: RangeAnalytics | null;
  /** The period that `current` is compared with; null without a result. */
  readonly previous: RangeAnalytics | 'pending' | 'failed' | null;
  readonly loading: boolean;
  /** Why the last load failed. */
  readonly error: string | null;
}

/** What a load has come to: its start, the answer for its range or its failure, and the end of its comparison. */
export type LoadStep = 'started' | 'answered' | 'failed' | 'compared';

const NOTHING_LOADED: PeriodState = { current: null, previous: null, loading: false, error: null };

/** Fetches a range and then the period before it. Only the newest load changes anything. */
export class PeriodLoader {
  #state: PeriodState = NOTHING_LOADED;
  #newest: DayRange | null = null;
  #done = Promise.resolve();

  constructor(private readonly onStep: (step: LoadStep) => void) {}

  get state(): PeriodState {
    return this.#state;
  }

  /** Whether the range is answered and there is nothing to wait for or to try again. */
  holds(range: DayRange): boolean {
    const { current, loading, error } = this.#state;
    return current !== null && isSameRange(current, range) && !loading && error === null;
  }

  /** Settles when the comparison is there too. Who asks for the range that is being computed waits for that. */
  load({ fromDayKey, toDayKey }: DayRange, refresh = false): Promise<void> {
    const range = { fromDayKey, toDayKey };
    if (refresh || !this.#state.loading || this.#newest === null || !isSameRange(this.#newest, range)) {
      this.#newest = range;
      this.#done = this.#fetch(range, refresh);
    }
    return this.#done;
  }

  /** Drops the result, and that of a load under way. */
  forget(): void {
    this.#state = NOTHING_LOADED;
    this.#newest = null;
  }

  async #fetch(range: DayRange, refresh: boolean): Promise<void> {
    const advance = (step: LoadStep, change: Partial<PeriodState>) => {
      if (range !== this.#newest) return;
      this.#state = { ...this.#state, ...change };
      this.onStep(step);
    };
    advance('started', { loading: true, error: null });
    let current: RangeAnalytics;
    try {
      current = await tracker.getAnalytics({ ...range, refresh });
    } catch (error) {
      advance('failed', { ...this.#leftAfterFailure(range), loading: false, error: loadErrorText(error) });
      return;
    }
    advance('answered', { current, previous: 'pending', loading: false });
    if (range !== this.#newest) return;
    const previous = await tracker.getAnalytics(previousRange(range)).catch(() => 'failed' as const);
    advance('compared', { previous });
  }

  /** Figures of other days must not stand under these, and nobody waits for an older comparison any more. */
  #leftAfterFailure(range: DayRange): Pick<PeriodState, 'current' | 'previous'> {
    const { current, previous } = this.#state;
    if (current === null || !isSameRange(current, range)) return { current: null, previous: null };
    return { current, previous: previous === 'pending' ? 'failed' : previous };
  }
}

/** The previous period as the dashboards read it. */
export function previousView({ previous }: PeriodState, hideWeekends: boolean): PreviousView {
  if (previous === null || previous === 'failed') return null;
  return previous === 'pending' ? previous : makeView(previous, hideWeekends);
}

function loadErrorText(error: unknown): string {
  const text = errorText(error);
  if (isShuttingDownError(error) || text.startsWith(t(ANALYTICS_FAILED))) return text;
  return t({
    de: `Die Auswertung konnte nicht berechnet werden: ${text}`,
    en: `The insights could not be computed: ${text}`,
  });
}
