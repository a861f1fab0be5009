import { describeRemoteHost } from '../../../src/core/remote/host/hostStatus.js';
import { classifySshError } from '../../../src/platform/ssh/sshErrors.js';
import type { UiLocale } from '../../../src/shared/bridge/status.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import type { StagedPage } from '../../support/pages.js';
import { listingAnswer, openHost, pressButton, remoteAnswers } from '../remotePage.js';
import { click, openSettings, SavedSettings } from '../settingsPage.js';
import type { Scene } from './scenes.js';

const LONG_NAME = 'kundenportal-abrechnung-und-vertragsverwaltung-migration-auf-die-neue-plattform-2026';

const HOSTS = [
  {
    id: 'buildbox',
    sshAlias: 'mara@buildbox',
    label: 'Buildbox',
    git: { roots: [`~/${LONG_NAME}`, '~/src'] },
    files: { enabled: true, includeFolders: ['~/none'] },
  },
  { id: 'nas', sshAlias: 'nas', label: LONG_NAME },
];

function options(locale: UiLocale) {
  setLanguage(locale.language);
  const { message, hint } = classifySshError('Permission denied', 255, 'nas');
  const running = { enabled: true, paused: false };
  const names = [LONG_NAME, ...Array.from({ length: 499 }, (_, at) => `projekt-${at}`)];
  return {
    answers: remoteAnswers(new SavedSettings({ remote: { hosts: HOSTS } }), {
      'tracker:locale': locale,
      'remote:listDir': (payload) => listingAnswer(payload, names),
      'remote:status': [
        { id: 'buildbox', label: '', repos: 7, ...describeRemoteHost({ state: 'connected' }, running) },
        { id: 'nas', label: '', ...describeRemoteHost({ state: 'error', message, hint }, running) },
      ],
    }),
  };
}

/** An area of a host, after these buttons were pressed and all of these elements came. */
function scene(id: string, section: string, buttons: readonly string[], awaited: readonly string[]): Scene {
  const prepare = async (page: StagedPage) => {
    await openHost(page, id, section);
    for (const button of buttons) await pressButton(page, button);
    for (const selector of awaited) await page.appears(selector);
  };
  return { name: `remote-${id}-${section}`, options, prepare };
}

export const REMOTE_SCENES: readonly Scene[] = [
  scene('buildbox', 'connection', ['remote-test'], ['.remote-checklist']),
  scene('nas', 'connection', [], ['.remote-conn-state.is-error']),
  scene('buildbox', 'git', ['remote-suggest'], ['.chips', '.remote-root-check:not(:empty)']),
  scene('buildbox', 'copilot', ['browse-copilot'], ['.remote-browser-list']),
  scene('buildbox', 'files', [], ['.remote-root-check.is-error']),
  scene('buildbox', 'sessions', [], []),
  {
    name: 'remote-remove',
    options,
    prepare: async (page) => {
      await openHost(page, 'buildbox', 'connection');
      await pressButton(page, 'remote-remove');
      await page.appears('dialog[open]');
      await click(page, 'dialog[open] .btn-primary, dialog[open] .btn-danger');
      await page.until(() => document.querySelector('dialog[open]')?.textContent?.includes('OK:'));
    },
  },
  {
    name: 'remote-add',
    options,
    prepare: async (page) => {
      await openSettings(page);
      await click(page, '.add-btn');
      await page.appears('option[value="nas"]');
    },
  },
];
