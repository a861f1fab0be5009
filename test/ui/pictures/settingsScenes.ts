import type { UiLocale } from '../../../src/shared/bridge/status.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import { GLOBAL_SECTIONS, LOCAL_SECTIONS } from '../../../src/ui/tabs/settings/sections.js';
import { trackerAnswers } from '../../support/trackerAnswers.js';
import { answerTo, proposalFor, WITH_MODEL } from '../assistantPage.js';
import { click, enter, openSettings, SavedSettings, save, showSection } from '../settingsPage.js';
import type { Scene } from './scenes.js';

const LONG_NAME = 'kundenportal-abrechnung-und-vertragsverwaltung-migration-auf-die-neue-plattform-2026';

const LIVED_IN = {
  files: {
    enabled: true,
    includeFolders: ['/home/mara/repos', `/home/mara/Dokumente/${LONG_NAME}`],
    folderLevels: { '/home/mara/repos': 1 },
  },
  git: { roots: ['/home/mara/repos'], authorEmails: ['mara@beispiel.example'] },
  usage: { subscriptions: [{ agent: 'claude-code', label: 'Max', monthlyUsd: 89.99 }] },
  remote: { hosts: [{ id: 'buildbox', sshAlias: 'mara@buildbox', label: 'Buildbox' }] },
  colours: {
    byContext: {
      besprechung: { colour: 'w5', label: 'Besprechung' },
      'repo:kalender': { colour: 'w0', label: 'kalender' },
      'repo:portal': { colour: '#d94f9a', label: LONG_NAME },
    },
  },
};

const APPLICATIONS = ['code', 'firefox', 'slack', 'gnome-terminal-server', 'thunderbird', 'redacted', 'nautilus'].map(
  (name, rank) => ({ name, segments: 3, totalMs: 9_000_000 / 3 ** rank, redacted: false }),
);

function options(locale: UiLocale) {
  setLanguage(locale.language);
  const { answers } = new SavedSettings(LIVED_IN);
  return { answers: trackerAnswers({ ...answers, 'tracker:locale': locale, 'tracker:process-names': APPLICATIONS }) };
}

const ASSISTANT_IN_USE: Scene = {
  name: 'settings-assistant-in-use',
  sizes: [1000, 1320, 1920].map((width) => ({ width, height: 2500 })),
  options: (locale) => ({
    answers: {
      ...options(locale).answers,
      'brain:get': WITH_MODEL,
      'brain:save': { ok: true, value: WITH_MODEL },
      'brain:models': { ok: true, value: ['large-2', 'small-1'] },
      'brain:ask': answerTo,
      'brain:propose': proposalFor,
    },
  }),
  prepare: async (page) => {
    await openSettings(page, 'g:brain');
    await click(page, '.brain-card .tech-notes > summary');
    await enter(page, 'question', 'Woran habe ich am Nachmittag gearbeitet?');
    for (const key of ['other-model', 'ask', 'propose']) {
      const button = `.brain-card [data-focus="${key}"][aria-disabled="false"]`;
      await page.appears(button);
      await click(page, button);
    }
    await page.appears('.brain-table');
    await click(page, '.brain-card [data-focus="proposal-sent"]');
  },
};

export const SETTINGS_SCENES: readonly Scene[] = [
  ASSISTANT_IN_USE,
  ...[...LOCAL_SECTIONS, ...GLOBAL_SECTIONS].map(
    (section): Scene => ({
      name: `settings-${section.replace('g:', '')}`,
      options,
      prepare: (page) => openSettings(page, section),
    }),
  ),
  {
    name: 'settings-refused',
    options,
    prepare: async (page) => {
      await openSettings(page, 'mic');
      await enter(page, 'microphone.pollIntervalMs', '0,4');
      await showSection(page, 'git');
      await enter(page, 'git.maxDepth', '2');
      await showSection(page, 'windows');
      await click(page, '[data-focus="add-rule"]');
      await save(page);
    },
  },
  {
    name: 'settings-picker-details',
    options,
    prepare: async (page) => {
      await openSettings(page);
      await enter(page, 'userActive.idleThresholdSec', '7,5');
      await click(page, '.tech-notes > summary');
      await click(page, '.machine-current');
    },
  },
];
