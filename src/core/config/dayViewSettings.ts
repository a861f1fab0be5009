import {
  configSourceLabels,
  type RecordingSetup,
  recordingSetupOf,
  type SourceLabels,
} from '../../shared/config/recordingSetup.js';
import type { ColourSettings, TrackerConfig } from '../../shared/config/schema.js';
import type { RemoteFolders, TrackedFolder } from '../../shared/day/fileForest.js';
import { remoteTrackedFolders } from '../remote/remoteFolders.js';
import type { SignalStore } from '../store/contract.js';
import { normalizeTrackedFolders } from './trackedFolders.js';

/** The part of a day's answer that the configuration decides, not the recorded signals. */
export interface DayViewSettings {
  readonly includeFolders: readonly TrackedFolder[];
  /** Only the remote hosts that have tracked folders. */
  readonly remoteFolders: readonly RemoteFolders[];
  readonly colours: ColourSettings;
  readonly sourceLabels: SourceLabels;
  /** Absent in the demo, which records nothing whatever its settings say. */
  readonly recordingSetup?: RecordingSetup;
}

/** `trackedFolders` are those of the demo, which configures none. */
export function dayViewSettings(
  config: TrackerConfig,
  store: Pick<SignalStore, 'kvGet'>,
  sourceLabels: SourceLabels = configSourceLabels(config),
  trackedFolders?: readonly TrackedFolder[],
): DayViewSettings {
  return {
    includeFolders:
      trackedFolders?.map((folder) => ({ ...folder })) ??
      normalizeTrackedFolders(config.files.includeFolders, config.files.folderLevels),
    remoteFolders: config.remote.hosts
      .map((host) => ({ source: host.id, folders: remoteTrackedFolders(store, host) }))
      .filter(({ folders }) => folders.length > 0),
    colours: structuredClone(config.colours),
    sourceLabels,
    ...(trackedFolders === undefined && { recordingSetup: recordingSetupOf(config) }),
  };
}
