import { setImmediate as nextTurn } from 'node:timers/promises';
import type { AgentSession } from '../../shared/agents/session.js';
import type { AgentUsageReport } from '../../shared/agents/usage.js';
import { sessionsAroundDay } from '../../shared/analytics/day/buildDayAnalytics.js';
import type { AnalyticsSession, DayAnalyticsResult, DayWindow } from '../../shared/analytics/dayAnalytics.js';
import type { RangeAnalytics } from '../../shared/analytics/rangeAnalytics.js';
import { DAY_BUCKET_MARGIN_MS } from '../../shared/attribution/dayBuckets.js';
import type { MsRange } from '../../shared/bridge/trackerApi.js';
import { type BilingualText, t } from '../../shared/i18n/texts.js';
import type { RepoInfo } from '../../shared/model/repo.js';
import type { StoredSignal } from '../../shared/model/signals.js';
import { hasBlockIn } from '../agents/storedSessions.js';
import { failureText } from '../ipc/failureText.js';
import { DAY_UNREADABLE, MAX_DAY_SIGNALS } from '../ipc/uiDay.js';
import type { TrackerRuntime } from '../runtime/trackerRuntime.js';
import type { SignalStore } from '../store/contract.js';
import { ComputationTimeoutError } from '../worker/rangeContextPool.js';

/** What the insights need of the runtime. */
export interface AnalyticsRuntime
  extends Pick<TrackerRuntime, 'agentSessions' | 'agentUsageReports' | 'computeDayAnalytics'> {
  readonly store: Pick<SignalStore, 'queryRange' | 'onSignalsChanged'>;
}

/** A value, or a sentence for the user. */
type Outcome<Value> = { readonly ok: true; readonly value: Value } | { readonly ok: false; readonly message: string };

/** Reads and computes the days of one range with one runtime. The sessions are read once, when first needed. */
export class RangeReader {
  #sessions: Outcome<AgentSession[]> | null = null;

  constructor(
    private readonly runtime: AnalyticsRuntime,
    private readonly range: MsRange,
    private readonly repos: readonly RepoInfo[],
  ) {}

  async computeDay(day: DayWindow, nowMs: number): Promise<Outcome<DayAnalyticsResult>> {
    const sessions = this.#readSessions();
    if (!sessions.ok) return sessions;
    const rows = this.#readRows(day);
    if (!rows.ok) return rows;
    // Copying the rows to the thread takes as long as reading them, and the collectors should not wait for both.
    await nextTurn();
    try {
      const value = await this.runtime.computeDayAnalytics({
        ...day,
        signals: rows.value.slice(0, MAX_DAY_SIGNALS),
        sessions: sessionsAroundDay(sessions.value, day).map(withoutTokens),
        repos: this.repos,
        nowMs,
        truncated: rows.value.length > MAX_DAY_SIGNALS,
      });
      return { ok: true, value };
    } catch (error) {
      const isLate = error instanceof ComputationTimeoutError;
      return { ok: false, message: isLate ? t(TOO_SLOW) : failureText(NOT_COMPUTED, error) };
    }
  }

  agentUsage() {
    const [byModel = null, byContext = null, byContextModel = null] = this.#usageReports();
    return {
      agentUsageByModel: byModel,
      agentUsageByContext: byContext,
      agentUsageByContextModel: byContextModel,
    } satisfies Partial<RangeAnalytics>;
  }

  #usageReports(): AgentUsageReport[] {
    const { fromMs, toMs } = this.range;
    const read = this.#sessions?.ok
      ? { fromMs, toMs, sessions: this.#sessions.value.filter((session) => hasBlockIn(session, fromMs, toMs)) }
      : undefined;
    try {
      const groupings = [['model'], ['context'], ['context', 'model']];
      return this.runtime.agentUsageReports([{ beginMs: fromMs, endMs: toMs }], groupings, this.repos, read);
    } catch {
      // The days are worth showing without their costs, and the window says that these are missing.
      return [];
    }
  }

  #readSessions(): Outcome<AgentSession[]> {
    const { fromMs, toMs } = widened(this.range);
    this.#sessions ??= attempt(SESSIONS_UNREADABLE, () => this.runtime.agentSessions(fromMs, toMs));
    return this.#sessions;
  }

  #readRows(day: DayWindow): Outcome<StoredSignal[]> {
    return attempt(DAY_UNREADABLE, () =>
      this.runtime.store.queryRange({ ...widened(day), limit: MAX_DAY_SIGNALS + 1 }),
    );
  }
}

function widened({ fromMs, toMs }: MsRange): MsRange {
  return { fromMs: fromMs - DAY_BUCKET_MARGIN_MS, toMs: toMs + DAY_BUCKET_MARGIN_MS };
}

function attempt<Value>(what: BilingualText, read: () => Value): Outcome<Value> {
  try {
    return { ok: true, value: read() };
  } catch (error) {
    return { ok: false, message: failureText(what, error) };
  }
}

function withoutTokens(session: AnalyticsSession): AnalyticsSession {
  const { id, agent, project, title, blocks, prompts, turnEnds, source } = session;
  return { id, agent, project, title, blocks, prompts, turnEnds, ...(source && { source }) };
}

const SESSIONS_UNREADABLE: BilingualText = {
  de: 'Die Agent-Sitzungen konnten nicht gelesen werden',
  en: 'The agent sessions could not be read',
};
const TOO_SLOW: BilingualText = {
  de: 'Die Berechnung des Tages hat zu lange gedauert.',
  en: 'Computing the day took too long.',
};
const NOT_COMPUTED: BilingualText = {
  de: 'Die Auswertung des Tages konnte nicht berechnet werden',
  en: 'The insights of the day could not be computed',
};
