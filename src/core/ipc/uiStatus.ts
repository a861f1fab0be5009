import type { UiStatus } from '../../shared/bridge/status.js';
import type { TrackerStatus } from '../../shared/model/trackerStatus.js';

/** The status as plain data for the windows. */
export function toUiStatus(status: TrackerStatus, nowMs = Date.now()): UiStatus {
  const { recording, paused, pausedUntilMs, pauseReason, apiEnabled, apiPort, collectors, idleSeconds } = status;
  return {
    recording,
    paused,
    pausedUntilMs,
    pauseReason,
    apiEnabled,
    apiPort,
    apiAddress: apiPort === null ? null : `http://127.0.0.1:${apiPort}`,
    collectors,
    errors: status.errors.map(({ collector, code, detail, beginMs }) => ({
      collector,
      code,
      ...(detail !== undefined && { detail }),
      beginMs,
    })),
    countsToday: Object.fromEntries(status.countsToday),
    idleSeconds,
    locked: status.locked ?? null,
    nowMs,
  };
}
