import type { DayAnalyticsResult, DayWindow } from '../../shared/analytics/dayAnalytics.js';
import { DAY_BUCKET_MARGIN_MS } from '../../shared/attribution/dayBuckets.js';
import { DAY_MS } from '../../shared/base/time.js';
import type { SignalType } from '../../shared/model/signals.js';
import type { SignalChange, SignalStore } from '../store/contract.js';

export const MAX_CACHED_DAYS = 400;

/** A change names only the begin of its row. Rows of these types arrive whole and days late, and may last all night. */
const LATE_INTERVAL_TYPES: readonly SignalType[] = ['agent.block', 'ssh.session'];

/** The finished days of one store, each kept until a row of it changes. While it has a day, it listens to the store. */
export class DayCache {
  /** By day key, the one stored longest ago first. */
  readonly #kept = new Map<string, DayAnalyticsResult>();
  /** The days being computed that nothing has changed since they were read. */
  readonly #expected = new Set<DayWindow>();
  #unsubscribe: (() => void) | null = null;

  constructor(private readonly store: Pick<SignalStore, 'onSignalsChanged'>) {}

  get size(): number {
    return this.#kept.size;
  }

  get({ dayKey, fromMs, toMs }: DayWindow): DayAnalyticsResult | undefined {
    const kept = this.#kept.get(dayKey);
    // The machine may have travelled since.
    return kept?.analytics.fromMs === fromMs && kept.analytics.toMs === toMs ? kept : undefined;
  }

  /** Call it before anything of the days is read, and `release` when they are done. */
  expect(days: readonly DayWindow[]): void {
    for (const day of days) this.#expected.add(day);
    this.#followStore();
  }

  /** Keeps the result of an expected day, unless the day has changed meanwhile. */
  keep(day: DayWindow, result: DayAnalyticsResult): void {
    if (!this.#expected.has(day)) return;
    this.#kept.delete(day.dayKey);
    this.#kept.set(day.dayKey, result);
    const [oldest] = this.#kept.keys();
    if (oldest !== undefined && this.#kept.size > MAX_CACHED_DAYS) this.#kept.delete(oldest);
  }

  release(days: readonly DayWindow[]): void {
    for (const day of days) this.#expected.delete(day);
    this.#followStore();
  }

  forget(isStale: (day: DayWindow) => boolean): void {
    for (const [dayKey, { analytics }] of this.#kept) {
      if (isStale(analytics)) this.#kept.delete(dayKey);
    }
    this.release([...this.#expected].filter(isStale));
  }

  clear(): void {
    this.forget(() => true);
  }

  /** A store without listeners spares itself a read at every write. */
  #followStore(): void {
    if (this.#kept.size + this.#expected.size > 0) {
      this.#unsubscribe ??= this.store.onSignalsChanged((change) => this.forget((day) => concerns(change, day)));
    } else {
      this.#unsubscribe?.();
      this.#unsubscribe = null;
    }
  }
}

function concerns(change: SignalChange, day: DayWindow): boolean {
  const fromMs = day.fromMs - DAY_BUCKET_MARGIN_MS;
  const toMs = day.toMs + DAY_BUCKET_MARGIN_MS;
  if (change.kind === 'all') return true;
  if (change.kind === 'before') return fromMs < change.cutoffMs;
  return change.rows.some(
    ({ type, beginMs }) => beginMs < toMs && beginMs >= fromMs - (LATE_INTERVAL_TYPES.includes(type) ? DAY_MS : 0),
  );
}
