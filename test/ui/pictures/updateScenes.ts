import type { UiUpdateStatus } from '../../../src/shared/bridge/data.js';
import { fullDay } from '../../support/fullDay.js';
import { STATUS, UPDATE } from '../../support/trackerAnswers.js';
import { dayAnswers } from '../dayPage.js';
import type { Scene } from './scenes.js';

function withMenu(name: string, update: Partial<UiUpdateStatus>): Scene {
  return {
    name,
    options: (locale) => ({
      answers: dayAnswers(fullDay, { 'tracker:locale': locale, 'tracker:update-status': { ...UPDATE, ...update } }),
    }),
    prepare: async (page) => {
      await page.appears('.day-head');
      await page.run(() => document.querySelector<HTMLElement>('.rail-update-line')?.click());
    },
  };
}

export const UPDATE_SCENES: readonly Scene[] = [
  withMenu('update-download', { phase: 'downloading', availableVersion: '0.9.1', progress: 42 }),
  withMenu('update-failed', {
    phase: 'error',
    lastCheckMs: STATUS.nowMs,
    message: 'Die Suche nach Updates ist fehlgeschlagen: offline',
  }),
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
          error: 'Die Kopie konnte nicht in den Papierkorb gelegt werden: keine Berechtigung',
        },
      }),
    }),
  },
];
