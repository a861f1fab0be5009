import path from 'node:path';
import type { TrackerConfig } from '../../shared/config/schema.js';
import type { Clock } from '../../shared/model/clock.js';
import { ErrorIntervalTracker, errorGapMs } from '../errors/errorIntervals.js';
import { AccessLog } from '../http/accessLog.js';
import type { RouterDeps } from '../http/routerDeps.js';
import { TOKEN_FILE_NAME } from '../http/tokenFile.js';
import { TokenFileStore } from '../http/tokenFileStore.js';
import { formatErrorChange } from '../log/logFields.js';
import { BACKLOG_FILE_NAME, Backlog } from '../store/backlog.js';
import { type BackupFile, NewestBackupCache } from '../store/backups.js';
import { ObservationStore } from '../store/observationStore.js';
import { SqliteStore } from '../store/sqliteStore.js';
import { RangeContextPool } from '../worker/rangeContextPool.js';
import { AgentQueries } from './agentQueries.js';
import { CollectionGate } from './collectionGate.js';
import { type Collectors, createCollectors } from './collectors.js';
import { DataDeletion } from './dataDeletion.js';
import { DeviceTicks } from './deviceTicks.js';
import { LocalApi } from './localApi.js';
import { Maintenance } from './maintenance.js';
import { RUNTIME_PARTS } from './parts.js';
import { FILE_FLUSH_SEC, PausableCollectors } from './pausableCollectors.js';
import { PauseController } from './pauseState.js';
import { PowerEventHandler } from './powerEvents.js';
import { RemoteHosts } from './remoteHosts.js';
import type { StoreProblem, TrackerRuntimeOptions } from './runtimeOptions.js';
import { SourceTicks } from './sourceTicks.js';
import { StatusReport } from './statusReport.js';
import type { OpenedStore } from './storeStartup.js';
import { TickGuard } from './tickGuard.js';
import { TimerTable } from './timerTable.js';

/** What a runtime stands on. */
export interface RuntimeBase extends OpenedStore {
  readonly databasePath: string;
  readonly backupsPath: string;
  readonly clock: Clock;
  readonly tellProblem: (problem: StoreProblem) => void;
}

/** What the parts ask of the runtime that owns them. */
export interface RuntimeHooks {
  /** The configuration of this moment. */
  config(): TrackerConfig;
  isRecording(): boolean;
  /** The status changed enough for the tray to show it. */
  notify(): void;
  /** Samples the user's presence now, and then in its period. */
  restartPresence(): void;
  shutDown(): void;
  /** Where the API reads. */
  apiSources(): RouterDeps;
}

/** The parts of one runtime, connected with each other. */
export interface Assembly {
  readonly errors: ErrorIntervalTracker;
  readonly guard: TickGuard;
  readonly backlog: Backlog;
  readonly observations: ObservationStore;
  readonly pause: PauseController;
  readonly collectors: Collectors;
  /** The timers that a pause leaves running. */
  readonly timers: TimerTable;
  readonly devices: DeviceTicks;
  readonly sources: SourceTicks;
  readonly remoteHosts: RemoteHosts;
  readonly pausable: PausableCollectors;
  readonly power: PowerEventHandler;
  readonly api: LocalApi;
  readonly accessLog: AccessLog;
  readonly tokens: TokenFileStore;
  readonly workers: RangeContextPool;
  readonly report: StatusReport;
  readonly agentQueries: AgentQueries;
  readonly deletion: DataDeletion;
  readonly latestBackup: () => BackupFile | null;
  /** Null while the database cannot be used. */
  readonly maintenance: Maintenance | null;
}

/** Makes everything that a runtime consists of. Starts and writes nothing. */
export function assemble(options: TrackerRuntimeOptions, base: RuntimeBase, runtime: RuntimeHooks): Assembly {
  const { databasePath, backupsPath, clock, store, tellProblem } = base;
  const { config, demo, log, platform, userDataPath } = options;
  const parts = { ...RUNTIME_PARTS, ...options.parts };
  const isDemo = demo !== undefined;
  const notify = () => runtime.notify();

  const errors = new ErrorIntervalTracker({
    store,
    clock,
    gapMs: (collector) => errorGapMs(gapConfig(), collector, { filesFlushSec: FILE_FLUSH_SEC }),
    onChange: (change) => {
      const { level, event, message } = formatErrorChange(change);
      log?.write(level, event, message);
    },
  });
  const gate = new CollectionGate();
  const guard = new TickGuard(errors, gate, notify);
  const backlog = options.backlog ?? new Backlog(path.join(userDataPath, BACKLOG_FILE_NAME));
  const observations = new ObservationStore(store instanceof SqliteStore ? store : null, backlog, (failure) =>
    guard.reportWrite(failure),
  );
  const pause = new PauseController(observations, clock);
  const demoFolder = isDemo ? userDataPath : null;
  const collectors = createCollectors({ store, observations, clock, config, errors, platform, parts, demoFolder });
  const tokens = options.tokens ?? new TokenFileStore(path.join(userDataPath, TOKEN_FILE_NAME), clock);
  const shared = { backupsPath, clock, collectors, errors, gate, guard, log, notify, observations, pause, store };

  const timers = new TimerTable();
  const pausableTimers = new TimerTable();
  const devices = new DeviceTicks({ ...shared, config, timers: pausableTimers });
  const sources = new SourceTicks({ ...shared, userDataPath });
  const remoteHosts = new RemoteHosts({ ...shared, config, timers: pausableTimers });
  const pausable = new PausableCollectors({ ...shared, config, devices, sources, remoteHosts, timers: pausableTimers });
  const accessLog = new AccessLog();
  const startApi = () =>
    parts.startApi({
      ...config.api,
      tokens,
      clock,
      accessLog,
      router: runtime.apiSources(),
      onFailure: (event, error) => log?.write('warn', event, String(error)),
    });
  const api = new LocalApi(config.api.enabled ? startApi : null, errors);

  const backups = new NewestBackupCache();
  const latestBackup = () => backups.get(backupsPath, clock.now());
  const pruneAgents = (cutoffMs: number) => sources.pruneAgents(cutoffMs);
  const maintenance =
    store instanceof SqliteStore
      ? new Maintenance({ ...shared, store, config, backups, timers, isDemo, pruneAgents, tellProblem })
      : null;

  /** Without a search for networks in reach, its long period must not hold a WLAN error open. */
  function gapConfig(): TrackerConfig {
    const current = runtime.config();
    const recordNearby = collectors.wifi?.recordsNearby ?? false;
    return { ...current, wifi: { ...current.wifi, recordNearby } };
  }

  return {
    errors,
    guard,
    backlog,
    observations,
    pause,
    collectors,
    timers,
    devices,
    sources,
    remoteHosts,
    pausable,
    api,
    accessLog,
    tokens,
    workers: new RangeContextPool({ log }),
    latestBackup,
    maintenance,
    deletion: new DataDeletion({
      ...shared,
      config,
      devices,
      pausable,
      timers,
      userDataPath,
      isDemo,
      vacuum: () => maintenance?.vacuum(),
      renewBackup: async () => maintenance?.renewBackup(),
      emptyWriteAheadLog: () => maintenance?.emptyWriteAheadLog() ?? true,
    }),
    power: new PowerEventHandler({
      ...shared,
      pausable,
      sources,
      restartPresence: () => runtime.restartPresence(),
      flushTokens: () => tokens.flush(),
      catchUp: () => maintenance?.runIfOverdue(),
      shutDown: () => runtime.shutDown(),
    }),
    report: new StatusReport({
      ...shared,
      runtime: options,
      config: () => runtime.config(),
      isRecording: () => runtime.isRecording(),
      latestBackup,
      databasePath,
      devices,
      api,
    }),
    agentQueries: new AgentQueries({
      ...shared,
      config: () => runtime.config(),
      agents: collectors.agents,
      remoteSessions: collectors.remoteSessions,
    }),
  };
}
