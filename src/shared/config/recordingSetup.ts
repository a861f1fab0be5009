import type { TrackerConfig } from './schema.js';

export type SwitchState = 'on' | 'off';

/** A source that watches folders records nothing without one, whatever its switch says. */
export type FolderSourceState = SwitchState | 'noFolder';

/** Which sources record: tells the day view why a track is empty. */
export interface RecordingSetup {
  /** `unsupported`: on, but this system tells no program which window is in front. */
  readonly windows: SwitchState | 'unsupported';
  readonly windowTitles: boolean;
  readonly files: FolderSourceState;
  readonly git: FolderSourceState;
  readonly claude: SwitchState;
  readonly codex: SwitchState;
  readonly copilot: SwitchState;
  readonly wifi: SwitchState;
  readonly microphone: SwitchState;
  /** The accelerator that opens the note window; empty when it is off. */
  readonly noteShortcut: string;
}

/** The display name of a source by its id, where it has one. */
export type SourceLabels = (sourceId: string) => string | undefined;

export function recordingSetupOf(config: TrackerConfig): RecordingSetup {
  return {
    windows: switchState(config.windows.enabled),
    windowTitles: config.windows.recordTitles,
    files: folderSourceState(config.files.enabled, config.files.includeFolders),
    git: folderSourceState(config.git.enabled, config.git.roots),
    claude: switchState(config.claude.enabled),
    codex: switchState(config.codex.enabled),
    copilot: switchState(config.copilot.enabled),
    wifi: switchState(config.wifi.enabled),
    microphone: switchState(config.microphone.enabled),
    noteShortcut: config.notes.shortcut,
  };
}

export function configSourceLabels(config: Pick<TrackerConfig, 'remote'>): SourceLabels {
  return (sourceId) => config.remote.hosts.find((host) => host.id === sourceId)?.label;
}

function switchState(enabled: boolean): SwitchState {
  return enabled ? 'on' : 'off';
}

function folderSourceState(enabled: boolean, folders: readonly string[]): FolderSourceState {
  return folders.length === 0 ? 'noFolder' : switchState(enabled);
}
