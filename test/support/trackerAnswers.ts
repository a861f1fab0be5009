import { DEFAULT_BRAIN_SETTINGS } from '../../src/core/brain/settingsStore.js';
import type { BrainSettingsView } from '../../src/shared/bridge/assistant.js';
import type { UiUpdateStatus } from '../../src/shared/bridge/data.js';
import type { UiBootstrap, UiLocale, UiStatus } from '../../src/shared/bridge/status.js';
import type { TrackerAnswers, TrackerChannel } from '../../src/shared/bridge/trackerApi.js';
import { parseConfig } from '../../src/shared/config/schema.js';

type Answers = {
  readonly [Channel in TrackerChannel]?:
    | TrackerAnswers[Channel]
    | ((payload: unknown) => TrackerAnswers[Channel] | Promise<TrackerAnswers[Channel]>);
};

export const STATUS: UiStatus = {
  recording: true,
  paused: false,
  pausedUntilMs: null,
  pauseReason: null,
  apiEnabled: true,
  apiPort: 41337,
  apiAddress: 'http://127.0.0.1:41337',
  collectors: [],
  errors: [],
  countsToday: {},
  idleSeconds: 3,
  locked: false,
  nowMs: Date.UTC(2026, 8, 16, 9, 30),
};

export const BOOTSTRAP: UiBootstrap = {
  appName: 'Orvane Novlet',
  appVersion: '0.9.0',
  platform: 'linux',
  isPackaged: false,
  userDataPath: '/home/mara/.config/orvane-novlet',
  databasePath: '/home/mara/.config/orvane-novlet/signals.sqlite',
  uitest: false,
  status: STATUS,
  config: { ...parseConfig({}), telemetry: { enabled: false, asked: true } },
  autostart: { supported: true, enabled: true, hint: '' },
};

export const UPDATE: UiUpdateStatus = {
  phase: 'idle',
  currentVersion: '0.9.0',
  availableVersion: null,
  progress: null,
  lastCheckMs: null,
  message: null,
  preview: false,
  feed: 'https://download.orvane.example/download/novlet/',
  feedOverridden: false,
};

export const NO_MODEL: BrainSettingsView = {
  ...DEFAULT_BRAIN_SETTINGS,
  hasKey: false,
  hasClaudeKey: false,
  keyUnreadable: false,
  claudeKeyUnreadable: false,
  encryptionAvailable: true,
  vaultLocked: false,
};

export const LOCALES: Readonly<Record<UiLocale['language'], UiLocale>> = {
  de: { language: 'de', formatLocale: 'de-AT', systemLanguage: 'de' },
  en: { language: 'en', formatLocale: 'en-GB', systemLanguage: 'en' },
};

/** What a tracker answers that records and is paired with nobody; a test names what is different. */
export function trackerAnswers(different: Answers = {}): Answers {
  const bootstrap = different['tracker:bootstrap'];
  const status = typeof bootstrap === 'object' ? bootstrap.status : STATUS;
  return {
    'tracker:locale': LOCALES.de,
    'tracker:bootstrap': BOOTSTRAP,
    'tracker:status': status,
    'tracker:pairing': {
      origins: [],
      apiEnabled: true,
      apiAddress: STATUS.apiAddress,
      apiPort: 41337,
      accessLog: [],
      requests: [],
    },
    'tracker:config-get': BOOTSTRAP.config,
    'tracker:update-status': UPDATE,
    'tracker:legacy-copies': { copies: [], error: '' },
    'tracker:process-names': [],
    'remote:status': [],
    'brain:get': NO_MODEL,
    'tracker:data-info': () => {
      throw new Error('nothing is recorded');
    },
    ...different,
  };
}
