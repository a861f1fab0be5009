import type { UiLocale } from '../../../src/shared/bridge/status.js';
import { trackerAnswers } from '../../support/trackerAnswers.js';
import { DATA_INFO, openData } from '../dataPage.js';
import { click } from '../settingsPage.js';
import type { Scene } from './scenes.js';

const options = (locale: UiLocale) => ({
  answers: trackerAnswers({
    'tracker:locale': locale,
    'tracker:data-info': DATA_INFO,
    'tracker:data-count': { ok: true, value: { rows: DATA_INFO.totalRows, notes: 0 } },
  }),
});

export const DATA_SCENES: readonly Scene[] = [
  { name: 'data-top', options, prepare: openData },
  {
    name: 'data-bottom',
    options,
    prepare: async (page) => {
      await openData(page);
      await page.run(() => document.querySelector('#panel-daten > :last-child')?.scrollIntoView());
    },
  },
  {
    name: 'data-question',
    options,
    prepare: async (page) => {
      await openData(page);
      await click(page, '[data-focus="delete-all"]');
    },
  },
];
