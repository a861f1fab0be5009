import type { UiDay } from '../../../src/shared/bridge/day.js';
import type { AgentUsageRequest } from '../../../src/shared/bridge/trackerApi.js';
import { todayKey } from '../../../src/shared/i18n/formatters.js';
import { setLanguage } from '../../../src/shared/i18n/texts.js';
import type { StagedPage } from '../../support/pages.js';
import { panelDay, usageOf } from '../../support/panelDay.js';
import { dayAnswers, openDetails } from '../dayPage.js';
import type { Scene } from './scenes.js';

const FOLD_ALL = '.draft-tools-step:last-child';

/** Today with all sections open, after the user has clicked these; a step without a dot is typed into the search. */
function panelScene(name: string, ...steps: readonly string[]): Scene {
  return {
    name: `panel-${name}`,
    options: (locale) => {
      setLanguage(locale.language);
      const day: UiDay = panelDay(todayKey());
      const usage = (request: unknown) => usageOf(day, request as AgentUsageRequest);
      return { answers: dayAnswers(() => day, { 'tracker:locale': locale, 'tracker:agent-usage': usage }) };
    },
    prepare: async (page) => {
      await openDetails(page);
      for (const step of ['.draft-tools-step', '.ai-details-toggle[aria-expanded="true"]', ...steps]) {
        await take(page, step);
      }
    },
  };
}

function take(page: StagedPage, step: string): Promise<void> {
  return page.run((taken) => {
    const field = document.querySelector<HTMLInputElement>('.draft-search-input');
    if (taken.startsWith('.')) {
      document.querySelector<HTMLElement>(taken)?.click();
    } else if (field) {
      field.value = taken;
      field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    }
  }, step);
}

export const PANEL_SCENES: readonly Scene[] = [
  panelScene('folded', FOLD_ALL),
  panelScene('notes', '.note-row [data-note-action="delete"]'),
  panelScene('note-edit', '.note-row [data-note-action="edit"]'),
  panelScene('note-end', '.note-row-finish [data-note-action="finish"]'),
  panelScene('ai', FOLD_ALL, '.ai-head', '.ai-details-toggle', '.ai-row.is-session'),
  panelScene('files', FOLD_ALL, '.filesbox-head', '.ftree-row.is-file .ftree-caret', '.ftree-row[data-depth="2"]'),
  panelScene('titles', FOLD_ALL, '.titlesbox-head', '.tagcloud-head', '.kw'),
  panelScene('apps', FOLD_ALL, '.appsbox-head', '.app-fold', '.app-row'),
  panelScene('wifi', FOLD_ALL, '.wifibox-head', '.wifi-row'),
  panelScene('selection', '.bar.session'),
  panelScene('search', 'cart'),
];
