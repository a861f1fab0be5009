import { failureText } from '../../core/ipc/failureText.js';
import { type ValidDeleteRequest, validateDeleteRequest } from '../../core/ipc/rangeRequests.js';
import { uiDataInfo } from '../../core/ipc/uiDataInfo.js';
import type { TrackerRuntime } from '../../core/runtime/trackerRuntime.js';
import { startOfLocalDay, startOfNextLocalDay } from '../../shared/attribution/localDays.js';
import type { MsRange } from '../../shared/bridge/trackerApi.js';
import { refusal } from './answers.js';
import type { ConfigWriter } from './configWriter.js';
import type { IpcContext, TrackerHandlers } from './ipcContext.js';

/** The stored data: its facts, and its deletion. */
export function dataChannels({ analytics, host, shell, nowMs = Date.now }: IpcContext, config: ConfigWriter) {
  const info = (runtime: TrackerRuntime) =>
    uiDataInfo({
      platform: shell.app.platform,
      runtime,
      status: host.status(),
      userDataPath: host.userDataPath,
      retentionDays: config.saved.retentionDays,
      nowMs: Date.now(),
    });

  return {
    'tracker:data-info': () => host.read(info),

    'tracker:data-count': async (payload) => {
      const request = validateDeleteRequest(payload);
      if (!request.ok) return refusal(request.error.message);
      const bounds = deleteBounds(request.value, nowMs());
      const { fromMs, toMs } = bounds ?? { fromMs: 0, toMs: Number.MAX_SAFE_INTEGER };
      try {
        const value = await host.read(({ store }) => {
          const counts = bounds === null ? [store.count()] : store.countsByTypeInRange(fromMs, toMs).values();
          return {
            rows: [...counts].reduce((sum, count) => sum + count, 0),
            notes: request.value.notes ? store.notesBetween(fromMs, toMs).length : 0,
          };
        });
        return { ok: true, value };
      } catch (error) {
        const what = { de: 'Die Anzahl konnte nicht ermittelt werden', en: 'The count could not be determined' };
        return refusal(failureText(what, error));
      }
    },

    'tracker:data-delete': async (payload) => {
      const request = validateDeleteRequest(payload);
      if (!request.ok) return refusal(request.error.message);
      const { notes } = request.value;
      const bounds = deleteBounds(request.value, nowMs());
      analytics?.clear();
      try {
        const report = await host.use(async (runtime) =>
          bounds === null
            ? await runtime.wipeAll(notes)
            : {
                ...(await runtime.deleteRange(bounds.fromMs, bounds.toMs, notes)),
                clearedStateKeys: 0,
                seededAtNow: false,
              },
        );
        return { ok: true, value: { ...report, info: await host.read(info) } };
      } catch (error) {
        return refusal(failureText({ de: 'Löschen fehlgeschlagen', en: 'Deleting failed' }, error));
      } finally {
        // A day that was read while the deletion waited for its turn has been kept meanwhile.
        analytics?.clear();
      }
    },
  } satisfies Partial<TrackerHandlers>;
}

/** Null for everything. A local day has 23, 24 or 25 hours. */
function deleteBounds(request: ValidDeleteRequest, nowMs: number): MsRange | null {
  if (request.scope === 'all') return null;
  if (request.scope === 'range') return request.range;
  return { fromMs: startOfLocalDay(nowMs), toMs: startOfNextLocalDay(nowMs) };
}
