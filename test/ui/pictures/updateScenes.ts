import type { UiUpdateStatus } from '../../../src/shared/bridge/data.js';
import type { BilingualText } from '../../../src/shared/i18n/texts.js';
import { fullDay } from '../../support/fullDay.js';
import { STATUS, UPDATE } from '../../support/trackerAnswers.js';
import { dayAnswers } from '../dayPage.js';
import type { Scene } from './scenes.js';

function withMenu(name: string, update: Partial<UiUpdateStatus>, message?: BilingualText): Scene {
  return {
    name,
    options: (locale) => ({
      answers: dayAnswers(fullDay, {
        'tracker:locale': locale,
        'tracker:update-status': { ...UPDATE, ...update, ...(message && { message: message[locale.language] }) },
      }),
    }),
    prepare: async (page) => {
      await page.appears('.day-head');
      await page.run(() => document.querySelector<HTMLElement>('.rail-update-line')?.click());
    },
  };
}

export const UPDATE_SCENES: readonly Scene[] = [
  withMenu('update-download', { phase: 'downloading', availableVersion: '0.9.1', progress: 42 }),
  withMenu(
    'update-failed',
    {
      phase: 'error',
      lastCheckMs: STATUS.nowMs,
    },
    { de: 'Die Suche nach Updates ist fehlgeschlagen: offline', en: 'The check for updates failed: offline' },
  ),
  withMenu('update-ready', { phase: 'ready', availableVersion: '0.9.1', preview: true }),
  {
    name: 'update-card-old-copies',
    prepare: (page) => page.appears('.day-head'),
    options: (locale) => ({
      answers: dayAnswers(fullDay, {
        'tracker:locale': locale,
        'tracker:update-status': { ...UPDATE, phase: 'ready', availableVersion: '0.9.1' },
        'tracker:legacy-copies': {
          copies: ['/Users/mara/Desktop/Orvane Novlet.app', '/Users/mara/Downloads/Programme/Orvane Novlet 2.app'],
          error: {
            de: 'Die Kopie konnte nicht in den Papierkorb gelegt werden: keine Berechtigung',
            en: 'The copy could not be moved to the Trash: no permission',
          }[locale.language],
        },
      }),
    }),
  },
];
