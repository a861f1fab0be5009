import type { RuntimePlatform } from '../core/runtime/runtimeOptions.js';
import { ActiveWindowQueryProvider } from './foreground/activeWindowQueryProvider.js';
import { DarwinWindowProvider, WINDOW_HELPER_NAME } from './foreground/darwinWindowProvider.js';
import { macWindowQuery } from './foreground/macWindowQuery.js';
import type { WindowQuery } from './foreground/windowQuery.js';
import { createWindowsWindowQuery } from './foreground/windowsWindowQuery.js';
import { createX11WindowQuery, type Display } from './foreground/x11WindowQuery.js';
import { defaultRunGit } from './git/defaultRunGit.js';
import { type HelperFolders, locateHelper } from './helpers.js';
import { AUDIO_SESSIONS_HELPER_NAME } from './microphone/audioSessions.js';
import { DarwinMicrophoneProvider } from './microphone/darwinMicrophoneProvider.js';
import { LinuxMicrophoneProvider } from './microphone/linuxMicrophoneProvider.js';
import { WindowsMicrophoneProvider } from './microphone/windowsMicrophoneProvider.js';
import { type PowerMonitor, ShellIdleProvider, ShellPowerEvents } from './power/shellPower.js';
import { ResidentHelper } from './residentHelper.js';
import { RemoteShell } from './ssh/remoteShell.js';
import { NativeFileWatcher } from './watcher/nativeFileWatcher.js';
import { DarwinWifiProvider } from './wlan/darwinWifiProvider.js';
import { LinuxWifiProvider } from './wlan/linuxWifiProvider.js';
import { WindowsWifiProvider } from './wlan/windowsWifiProvider.js';

export interface Machine {
  /** The desktop shell's power monitor. */
  readonly power: PowerMonitor;
  readonly display: Display;
  readonly helpers: HelperFolders;
  readonly platform?: NodeJS.Platform;
}

/**
 * The providers of this machine. Make one for the whole process: resident helpers are shared
 * by the runtimes that follow each other.
 */
export function createMachinePlatform({
  power,
  display,
  helpers,
  platform = process.platform,
}: Machine): RuntimePlatform {
  const audioSessions = new ResidentHelper({
    name: AUDIO_SESSIONS_HELPER_NAME,
    locate: () => locateHelper(AUDIO_SESSIONS_HELPER_NAME, helpers),
  });
  let query: WindowQuery | null = null;
  const loadQuery = async () => {
    query ??= loadWindowQuery({ display, helpers, platform });
    return query;
  };
  return {
    createIdleProvider: (idleThresholdSec) => new ShellIdleProvider(power, idleThresholdSec, platform),
    createPowerEvents: () => new ShellPowerEvents(power, platform),
    createFileWatcher: (clock) => new NativeFileWatcher(clock),
    createRemoteShell: (alias) => new RemoteShell({ alias }),
    runGit: defaultRunGit,
    createWindowProvider: () => {
      const helper = platform === 'darwin' ? locateHelper(WINDOW_HELPER_NAME, helpers) : null;
      return helper === null
        ? new ActiveWindowQueryProvider({ loadQuery, platform })
        : new DarwinWindowProvider(helper);
    },
    createMicrophoneProvider: () => {
      if (platform === 'win32')
        return new WindowsMicrophoneProvider({ queryAudioSessions: () => audioSessions.query() });
      if (platform === 'darwin') return new DarwinMicrophoneProvider(helpers);
      return platform === 'linux' ? new LinuxMicrophoneProvider() : null;
    },
    createWifiProvider: () => {
      if (platform === 'win32') return new WindowsWifiProvider();
      if (platform === 'darwin') return new DarwinWifiProvider(helpers);
      return platform === 'linux' ? new LinuxWifiProvider() : null;
    },
  };
}

/** The machine's own way to ask for the window in front. Throws where there is none. */
export function loadWindowQuery({
  display,
  helpers,
  platform = process.platform,
}: Omit<Machine, 'power'>): WindowQuery {
  if (platform === 'darwin') return macWindowQuery;
  return platform === 'win32' ? createWindowsWindowQuery(helpers) : createX11WindowQuery(display);
}
