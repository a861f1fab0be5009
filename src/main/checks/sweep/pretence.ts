import path from 'node:path';
import type { SystemLocale } from '../../../core/config/displaySettings.js';
import type { RuntimePlatform } from '../../../core/runtime/runtimeOptions.js';
import { NativeFileWatcher } from '../../../platform/watcher/nativeFileWatcher.js';
import { PRODUCTION_ORIGINS, TEST_ENVIRONMENT_ORIGIN } from '../../../shared/config/origins.js';
import { parseConfig, type TrackerConfig } from '../../../shared/config/schema.js';
import { PAIRING_TEST_ORIGIN } from './constants.js';
import { FIXTURE_FOLDER_LEVELS, FIXTURE_INCLUDE_FOLDERS } from './syntheticDay/facts.js';

// The machine that a run pretends to be on. Nothing of the real one may reach the result or a picture.

export const UITEST_SYSTEM_LOCALE: SystemLocale = { preferredLanguages: ['de-AT'] };

/** A zone in which it is about noon and the clocks never change: no run meets a midnight or a day of 23 hours. */
export function zoneAtNoon(nowMs: number): string {
  // These names count the hours westwards.
  const hoursBehind = new Date(nowMs).getUTCHours() - 12;
  return `Etc/GMT${hoursBehind < 0 ? '' : '+'}${hoursBehind}`;
}

/** None of the agents' folders exists. The three tracked ones are not watched: they only root the track of the files. */
export function uitestConfig(tempDir: string, port: number): TrackerConfig {
  return parseConfig({
    userActive: { pollSec: 5, idleThresholdSec: 300 },
    computerActive: { heartbeatSec: 30 },
    windows: { enabled: false },
    files: { enabled: false, includeFolders: FIXTURE_INCLUDE_FOLDERS, folderLevels: FIXTURE_FOLDER_LEVELS },
    git: { enabled: false },
    claude: { enabled: true, projectsDir: path.join(tempDir, 'claude'), scanSec: 600 },
    codex: { enabled: true, sessionsDir: path.join(tempDir, 'codex'), scanSec: 600 },
    copilot: { sessionStateDir: path.join(tempDir, 'copilot') },
    wifi: { enabled: false },
    api: { enabled: true, port, allowedOrigins: [PAIRING_TEST_ORIGIN, PRODUCTION_ORIGINS[0], TEST_ENVIRONMENT_ORIGIN] },
    ui: { language: 'de', theme: 'system' },
    telemetry: { enabled: false, asked: false },
  });
}

/** Somebody is always at the keyboard, and nothing else ever happens. Needs no display. */
export const QUIET_MACHINE: Omit<RuntimePlatform, 'system'> = {
  createIdleProvider: () => ({ getIdleSeconds: () => 0, isLocked: () => false }),
  createPowerEvents: () => ({ on: () => () => {} }),
  createMicrophoneProvider: () => null,
  createWifiProvider: () => null,
  createWindowProvider: () => ({ getActiveWindow: async () => null, status: () => ({ status: 'ok' }) }),
  createFileWatcher: (clock) => new NativeFileWatcher(clock),
  createRemoteShell: () => refuse('connects to a remote machine'),
  runGit: async () => refuse('runs git'),
};

function refuse(what: string): never {
  throw new Error(`the user interface test never ${what}`);
}
