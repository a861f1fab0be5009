import { existsSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import type { RuntimePlatform } from '../core/runtime/runtimeOptions.js';
import { ActiveWindowQueryProvider } from './foreground/activeWindowQueryProvider.js';
import { DarwinWindowProvider, WINDOW_HELPER_NAME } from './foreground/darwinWindowProvider.js';
import { macWindowQuery } from './foreground/macWindowQuery.js';
import type { WindowQuery } from './foreground/windowQuery.js';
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

const AUDIO_SESSIONS_SCRIPT = fileURLToPath(new URL('./microphone/audioSessionsHelper.js', import.meta.url));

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
    locate: () =>
      existsSync(AUDIO_SESSIONS_SCRIPT) ? { file: process.execPath, args: [AUDIO_SESSIONS_SCRIPT] } : null,
  });
  const loadQuery = () => loadWindowQuery({ display, platform });
  return {
    system: platform,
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

/** The machine's own way to ask for the window in front. Rejects where there is none. */
export async function loadWindowQuery({
  display,
  platform = process.platform,
}: Pick<Machine, 'display' | 'platform'>): Promise<WindowQuery> {
  if (platform === 'darwin') return macWindowQuery;
  // Loaded only there: it brings a native module.
  if (platform === 'win32') return (await import('./foreground/windowsWindowQuery.js')).windowsWindowQuery;
  return createX11WindowQuery(display);
}
