import { statSync } from 'node:fs';
import { DAY_MS } from '../../shared/base/time.js';
import type { UiDataInfo } from '../../shared/bridge/data.js';
import { LOCAL_SOURCE, SIGNAL_TYPES } from '../../shared/model/signals.js';
import type { TrackerStatus } from '../../shared/model/trackerStatus.js';
import type { TrackerRuntime } from '../runtime/trackerRuntime.js';

export interface DataInfoInput {
  readonly runtime: TrackerRuntime;
  readonly status: Pick<TrackerStatus, 'collectors' | 'databasePath'>;
  readonly platform: NodeJS.Platform;
  readonly userDataPath: string;
  readonly retentionDays: number;
  readonly nowMs: number;
}

/** The facts of the database. */
export function uiDataInfo(input: DataInfoInput): UiDataInfo {
  const { runtime, status, platform, userDataPath, retentionDays, nowMs } = input;
  const { databasePath, collectors } = status;
  return {
    databasePath,
    databaseBytes: sizeOf(databasePath),
    walBytes: sizeOf(`${databasePath}-wal`) + sizeOf(`${databasePath}-shm`),
    userDataPath,
    ...storeFacts(runtime, nowMs),
    retentionDays,
    collectors,
    platform,
    backupsPath: runtime.backupsPath,
    latestBackup: latestBackup(runtime),
  };
}

type StoreFacts = Pick<
  UiDataInfo,
  'journalMode' | 'totalRows' | 'countsByType' | 'oldestMs' | 'newestMs' | 'stateKeys'
>;

function storeFacts(runtime: TrackerRuntime, nowMs: number): StoreFacts {
  const { store } = runtime;
  try {
    const countsByType = store.countsByType();
    const [oldest] = store.queryRange({ fromMs: 0, toMs: nowMs + DAY_MS, limit: 1 });
    const newest = SIGNAL_TYPES.flatMap((type) => store.latestOfType(type, LOCAL_SOURCE)?.beginMs ?? []);
    return {
      journalMode: 'journalMode' in store ? store.journalMode : '',
      totalRows: [...countsByType.values()].reduce((sum, count) => sum + count, 0),
      countsByType: Object.fromEntries(countsByType),
      oldestMs: oldest?.beginMs ?? null,
      newestMs: newest.length === 0 ? null : Math.max(...newest),
      stateKeys: runtime.stateKeyCount(),
    };
  } catch {
    // The store is closed during a shutdown; the paths and sizes still help.
    return { journalMode: '', totalRows: 0, countsByType: {}, oldestMs: null, newestMs: null, stateKeys: 0 };
  }
}

function latestBackup(runtime: TrackerRuntime): UiDataInfo['latestBackup'] {
  const backup = runtime.latestBackup();
  if (backup === null) return null;
  const { fileName, dayKey, atMs, bytes } = backup;
  return { fileName, dayKey, atMs, bytes };
}

function sizeOf(file: string): number {
  return statSync(file, { throwIfNoEntry: false })?.size ?? 0;
}
