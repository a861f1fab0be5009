import { uptime } from 'node:os';
import path from 'node:path';
import { compileExclusions } from '../../shared/config/exclusions.js';
import type { TrackerConfig } from '../../shared/config/schema.js';
import type { Clock } from '../../shared/model/clock.js';
import { AgentCollector } from '../agents/agentCollector.js';
import type { AgentOptions } from '../agents/agentOptions.js';
import type { AgentTranscriptSource } from '../agents/transcriptSource.js';
import { CLAUDE_SOURCE } from '../claude/claudeSource.js';
import { CODEX_SOURCE } from '../codex/codexSource.js';
import { COPILOT_SOURCE } from '../copilot/copilotSource.js';
import type { ErrorIntervalTracker } from '../errors/errorIntervals.js';
import { FileChangeAggregator } from '../files/fileChangeAggregator.js';
import { ForegroundTracker } from '../foreground/foregroundTracker.js';
import { GitCollector } from '../git/gitCollector.js';
import { AudioCaptureTracker } from '../microphone/audioCaptureTracker.js';
import { ComputerActiveTracker } from '../presence/computerActiveTracker.js';
import { SessionLockedTracker } from '../presence/sessionLockedTracker.js';
import { UserActiveTracker } from '../presence/userActiveTracker.js';
import type {
  FileWatcher,
  IdleProvider,
  MicrophoneProvider,
  WifiProvider,
  WindowProvider,
} from '../providers/ports.js';
import { RemoteSessionStates } from '../remote/remoteSessions.js';
import type { BatchStore, RowStore, SignalStore } from '../store/contract.js';
import { WifiTracker } from '../wlan/wifiTracker.js';
import type { RemoteHostPart, RuntimeParts } from './parts.js';
import type { RuntimePlatform } from './runtimeOptions.js';

export type AgentId = 'claude' | 'codex' | 'copilot';

/** The coding agents, in the order in which they are scanned, listed and deleted. */
export const AGENTS: readonly { readonly id: AgentId; readonly source: AgentTranscriptSource }[] = [
  { id: 'claude', source: CLAUDE_SOURCE },
  { id: 'codex', source: CODEX_SOURCE },
  { id: 'copilot', source: COPILOT_SOURCE },
];

export interface LocalAgent {
  readonly id: AgentId;
  readonly collector: AgentCollector;
}

export interface Microphone {
  readonly provider: MicrophoneProvider;
  readonly tracker: AudioCaptureTracker;
}

export interface Wifi {
  readonly provider: WifiProvider;
  readonly tracker: WifiTracker;
  /** Some systems only tell which network the machine is in. */
  readonly recordsNearby: boolean;
}

/** Everything that records, and what it reads from. What is switched off or has no source here is absent. */
export interface Collectors {
  readonly idle: IdleProvider;
  readonly computerActive: ComputerActiveTracker;
  readonly userActive: UserActiveTracker;
  readonly sessionLocked: SessionLockedTracker;
  readonly windows: WindowProvider;
  readonly foreground: ForegroundTracker;
  readonly microphone: Microphone | null;
  readonly wifi: Wifi | null;
  readonly watcher: FileWatcher;
  readonly files: FileChangeAggregator;
  readonly git: GitCollector | null;
  readonly agents: readonly LocalAgent[];
  readonly remoteHosts: readonly RemoteHostPart[];
  /** Also of hosts that are switched off or removed. */
  readonly remoteSessions: RemoteSessionStates;
}

export interface CollectorsOptions {
  readonly store: SignalStore;
  /** For the rows of what can be observed only once. */
  readonly observations: RowStore & BatchStore;
  readonly clock: Clock;
  readonly config: TrackerConfig;
  readonly errors: ErrorIntervalTracker;
  readonly platform: RuntimePlatform;
  readonly parts: RuntimeParts;
  /** The user data folder of a demo, which only shows what is stored; null for a real run. */
  readonly demoFolder: string | null;
}

/** Makes the collectors without starting or writing anything. */
export function createCollectors(options: CollectorsOptions): Collectors {
  const { store, observations, clock, config, errors, platform, parts, demoFolder } = options;
  const isDemo = demoFolder !== null;
  const observing = { store: observations, clock };
  const exclusions = compileExclusions(config.windows.exclusions);
  const microphoneProvider = config.microphone.enabled && !isDemo ? platform.createMicrophoneProvider() : null;
  const wifiProvider = config.wifi.enabled && !isDemo ? platform.createWifiProvider() : null;
  const recordNearby = config.wifi.recordNearby && wifiProvider?.listsNearby !== false;
  const remoteSessions = new RemoteSessionStates(store);
  return {
    idle: platform.createIdleProvider(config.userActive.idleThresholdSec),
    computerActive: new ComputerActiveTracker({
      ...observing,
      ...config.computerActive,
      getUptimeSec: uptime,
      platform: platform.system,
    }),
    userActive: new UserActiveTracker({ ...observing, ...config.userActive }),
    sessionLocked: new SessionLockedTracker(observing),
    windows: platform.createWindowProvider(),
    foreground: new ForegroundTracker({ ...observing, ...config.windows, exclusions }),
    microphone: microphoneProvider && {
      provider: microphoneProvider,
      tracker: new AudioCaptureTracker({ ...observing, provider: microphoneProvider, exclusions, errors }),
    },
    wifi: wifiProvider && {
      provider: wifiProvider,
      tracker: new WifiTracker({ ...observing, provider: wifiProvider, recordNearby, errors }),
      recordsNearby: recordNearby,
    },
    watcher: platform.createFileWatcher(clock),
    files: new FileChangeAggregator({ store: observations, ...config.files }),
    git:
      config.git.enabled && !isDemo
        ? new GitCollector({
            store,
            clock,
            runGit: platform.runGit,
            ...config.git,
            retentionDays: config.retentionDays,
          })
        : null,
    agents: AGENTS.flatMap(({ id, source }) => {
      // In the demo the collectors serve the stored sessions and never read a folder.
      const dir = isDemo ? path.join(demoFolder, 'demo-no-transcripts', id) : agentFolder(config, id);
      if (dir === null) return [];
      const collector = new AgentCollector({ store, clock, dir, source, options: agentOptions(config, id) });
      return [{ id, collector }];
    }),
    remoteHosts: config.remote.hosts
      .filter((host) => host.enabled && !isDemo)
      .map((host) =>
        parts.createRemoteHost({
          ...optionsForEveryHost(config),
          config: host,
          store,
          observations,
          clock,
          shell: platform.createRemoteShell(host.sshAlias),
          sessions: remoteSessions,
        }),
      ),
    remoteSessions,
  };
}

/** How the sessions of an agent are stored and shown. One switch decides for all agents what of their texts is kept. */
export function agentOptions(config: TrackerConfig, id: AgentId): AgentOptions {
  const { titles, recordPromptText } = config.claude;
  return { blockGapMinutes: config[id].blockGapMinutes, titles, recordPromptText };
}

/** The configured folder of an agent's transcripts, whether it is switched on or not. */
export function configuredAgentFolder(config: TrackerConfig, id: AgentId): string | null {
  switch (id) {
    case 'claude':
      return config.claude.projectsDir;
    case 'codex':
      return config.codex.sessionsDir;
    case 'copilot':
      return config.copilot.sessionStateDir;
  }
}

function agentFolder(config: TrackerConfig, id: AgentId): string | null {
  return config[id].enabled ? configuredAgentFolder(config, id) : null;
}

/** What this machine's configuration says of the agents, git and files holds over there too. */
function optionsForEveryHost(config: TrackerConfig) {
  return {
    claudeOptions: agentOptions(config, 'claude'),
    codexOptions: agentOptions(config, 'codex'),
    copilotOptions: agentOptions(config, 'copilot'),
    gitMaxDepth: config.git.maxDepth,
    gitBackfillDays: config.git.backfillDays,
    retentionDays: config.retentionDays,
    fileBucketMinutes: config.files.bucketMinutes,
    fileBurstThreshold: config.files.burstThreshold,
  };
}
