import { activeDays } from '../../core/ipc/activeDays.js';
import { DayAnswers } from '../../core/ipc/dayAnswers.js';
import { failureText } from '../../core/ipc/failureText.js';
import { fieldOf } from '../../core/ipc/payload.js';
import { todaysProcessNames } from '../../core/ipc/processNames.js';
import {
  dayKeyBounds,
  validateActiveDaysRequest,
  validateAgentUsageRequest,
  validateAnalyticsRequest,
  validateDayKey,
} from '../../core/ipc/rangeRequests.js';
import type { TrackerRuntime } from '../../core/runtime/trackerRuntime.js';
import { ANALYTICS_FAILED } from '../../shared/analytics/constants.js';
import { configSourceLabels } from '../../shared/config/recordingSetup.js';
import type { BilingualText } from '../../shared/i18n/texts.js';
import { accept } from './answers.js';
import type { Analytics, IpcContext, TrackerHandlers } from './ipcContext.js';

/** What the window reads of recorded days. A failure rejects the request with one sentence. */
export function dayChannels({ host, nowMs = Date.now, repos, sourceLabels }: IpcContext, analytics: Analytics) {
  const days = new DayAnswers();
  const reposOf = (runtime: TrackerRuntime) => repos?.() ?? runtime.repositories();
  const read = <Value>(what: BilingualText, question: (runtime: TrackerRuntime) => Value | Promise<Value>) =>
    host.read(question).catch((error: unknown) => {
      throw new Error(failureText(what, error));
    });
  return {
    'tracker:day': async (payload) => {
      const dayKey = accept(validateDayKey(fieldOf(payload, 'dayKey')));
      return host.read((runtime) =>
        days.answer({
          dayKey,
          ...dayKeyBounds(dayKey),
          runtime,
          config: host.completedConfig,
          repos: reposOf(runtime),
          sourceLabels: sourceLabels ?? configSourceLabels(host.config),
          now: nowMs,
        }),
      );
    },

    'tracker:agent-usage': async (payload) => {
      const { ranges, groupBy } = accept(validateAgentUsageRequest(payload));
      return read(USAGE_FAILED, (runtime) => {
        const spans = ranges.map(({ fromMs, toMs }) => ({ beginMs: fromMs, endMs: toMs }));
        const [report] = runtime.agentUsageReports(spans, [groupBy], reposOf(runtime));
        if (report === undefined) throw new Error('no report');
        return report;
      });
    },

    'tracker:active-days': async (payload) => {
      const dayKeys = accept(validateActiveDaysRequest(payload));
      return read(ACTIVE_TIME_FAILED, ({ store }) => activeDays(store, dayKeys, nowMs()));
    },

    'tracker:analytics': async (payload) => {
      const request = accept(validateAnalyticsRequest(payload));
      return read(ANALYTICS_FAILED, () => analytics.compute(request));
    },

    'tracker:topic-blocks': async (payload) => {
      const { fromMs, toMs } = dayKeyBounds(accept(validateDayKey(fieldOf(payload, 'dayKey'))));
      return read(TOPICS_FAILED, (runtime) => runtime.topicBlocksOfDay(fromMs, toMs));
    },

    'tracker:process-names': async () => {
      try {
        return await host.read(({ store }) => todaysProcessNames(store, Date.now()));
      } catch {
        // The list only spares the user some typing.
        return [];
      }
    },
  } satisfies Partial<TrackerHandlers>;
}

const USAGE_FAILED: BilingualText = {
  de: 'Die KI-Nutzung konnte nicht berechnet werden',
  en: 'The AI usage could not be computed',
};
const ACTIVE_TIME_FAILED: BilingualText = {
  de: 'Die aktive Zeit der Woche konnte nicht gelesen werden',
  en: 'The active time of the week could not be read',
};
const TOPICS_FAILED: BilingualText = {
  de: 'Die Themenblöcke des Tages konnten nicht berechnet werden',
  en: 'The topic blocks of the day could not be computed',
};
