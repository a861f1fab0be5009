import { setImmediate as nextTurn } from 'node:timers/promises';
import type { DayAnalyticsResult, DayWindow } from '../../shared/analytics/dayAnalytics.js';
import type { FailedDay, RangeAnalytics } from '../../shared/analytics/rangeAnalytics.js';
import { localDayStarts, startOfNextLocalDay } from '../../shared/attribution/localDays.js';
import { HOUR_MS } from '../../shared/base/time.js';
import type { AnalyticsRequest } from '../../shared/bridge/trackerApi.js';
import type { SourceLabels } from '../../shared/config/recordingSetup.js';
import { dayKeyOf } from '../../shared/i18n/formatters.js';
import type { RepoInfo } from '../../shared/model/repo.js';
import { dayKeyBounds } from '../ipc/rangeRequests.js';
import { DayCache } from './dayCache.js';
import { mergeDays } from './mergeDays.js';
import { type AnalyticsRuntime, RangeReader } from './rangeReader.js';

/** A day's figures look this far beyond its end. */
const CACHE_AFTER_MS = HOUR_MS;

export interface AnalyticsServiceOptions<Runtime> {
  /** The runtime to read from; waits while one is being replaced. */
  readonly runtime: () => Promise<Runtime>;
  readonly repos: (runtime: Runtime) => readonly RepoInfo[];
  readonly nowMs: () => number;
  /** The configured ones. */
  readonly remoteHostIds: () => readonly string[];
  readonly sourceLabels: SourceLabels;
}

/** Computes ranges of local days, one day after the other on the worker thread, and keeps the finished days. */
export class AnalyticsService<Runtime extends AnalyticsRuntime> {
  #filled: { readonly runtime: AnalyticsRuntime; readonly repos: string; readonly cache: DayCache } | null = null;

  constructor(private readonly options: AnalyticsServiceOptions<Runtime>) {}

  get cachedDays(): number {
    return this.#filled?.cache.size ?? 0;
  }

  /** Forgets every day, also those being computed. */
  clear(): void {
    this.#filled?.cache.clear();
  }

  /** A day that fails is named in the answer and fails nothing else. */
  async compute(request: AnalyticsRequest): Promise<RangeAnalytics> {
    for (;;) {
      const runtime = await this.options.runtime();
      const answer = await this.#computeWith(runtime, request);
      const isWhole = answer.failedDays.length === 0 && answer.agentUsageByModel !== null;
      // A save in the settings stops the runtime under a request, and the next one can answer.
      if (isWhole || (await this.options.runtime()) === runtime) return answer;
    }
  }

  async #computeWith(runtime: Runtime, request: AnalyticsRequest): Promise<RangeAnalytics> {
    const { fromDayKey, toDayKey, refresh } = request;
    const range = { fromMs: dayKeyBounds(fromDayKey).fromMs, toMs: dayKeyBounds(toDayKey).toMs };
    const repos = this.options.repos(runtime);
    const cache = this.#cacheFor(runtime, repos);
    if (refresh) cache.forget(({ dayKey }) => dayKey >= fromDayKey && dayKey <= toDayKey);

    const reader = new RangeReader(runtime, range, repos);
    const { results, failedDays } = await this.#computeDays(dayWindows(range.fromMs, range.toMs), reader, cache);
    // A turn of its own, so that the collectors never wait for the last day and the usage together.
    await nextTurn();
    return {
      fromDayKey,
      toDayKey,
      ...range,
      ...reader.agentUsage(),
      ...mergeDays(results, this.options.remoteHostIds(), this.options.sourceLabels),
      computedAtMs: this.options.nowMs(),
      failedDays,
    };
  }

  async #computeDays(days: readonly DayWindow[], reader: RangeReader, cache: DayCache) {
    const results: DayAnalyticsResult[] = [];
    const failedDays: FailedDay[] = [];
    // All of them now: the sessions of the last day are read with those of the first.
    cache.expect(days);
    try {
      for (const day of days) {
        const kept = cache.get(day);
        if (kept !== undefined) {
          results.push(kept);
          continue;
        }
        const nowMs = this.options.nowMs();
        const computed = await reader.computeDay(day, nowMs);
        if (computed.ok) {
          results.push(computed.value);
          if (day.toMs + CACHE_AFTER_MS < nowMs) cache.keep(day, computed.value);
        } else {
          failedDays.push({ dayKey: day.dayKey, message: computed.message });
        }
      }
    } finally {
      cache.release(days);
    }
    return { results, failedDays };
  }

  /** Another runtime has other settings, and other repositories give the contexts other keys. */
  #cacheFor(runtime: AnalyticsRuntime, known: readonly RepoInfo[]): DayCache {
    const repos = JSON.stringify(known);
    if (this.#filled?.runtime !== runtime || this.#filled.repos !== repos) {
      this.clear();
      this.#filled = { runtime, repos, cache: new DayCache(runtime.store) };
    }
    return this.#filled.cache;
  }
}

function dayWindows(fromMs: number, toMs: number): DayWindow[] {
  return localDayStarts(fromMs, toMs).map((startMs) => ({
    dayKey: dayKeyOf(startMs),
    fromMs: startMs,
    toMs: startOfNextLocalDay(startMs),
  }));
}
