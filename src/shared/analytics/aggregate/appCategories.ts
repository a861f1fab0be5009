import type { BilingualText } from '../../i18n/texts.js';
import type { AppCategory } from '../dayAnalytics.js';

export interface AppCategoryEntry {
  readonly key: AppCategory;
  readonly label: BilingualText;
  readonly explanation: BilingualText;
}

/** In the order of the stacks and lists. */
export const APP_CATEGORIES: readonly AppCategoryEntry[] = [
  {
    key: 'ide',
    label: { de: 'Entwicklung', en: 'Development' },
    explanation: { de: 'Editoren, IDEs und Terminals', en: 'editors, IDEs and terminals' },
  },
  {
    key: 'browser',
    label: { de: 'Browser', en: 'Browser' },
    explanation: { de: 'Webbrowser, egal welche Seite offen war', en: 'web browsers, whatever page was open' },
  },
  {
    key: 'communication',
    label: { de: 'Kommunikation', en: 'Communication' },
    explanation: { de: 'Teams, Zoom, Slack, Outlook und ähnliche', en: 'Teams, Zoom, Slack, Outlook and the like' },
  },
  {
    key: 'office',
    label: { de: 'Office', en: 'Office' },
    explanation: {
      de: 'Word, Excel, PowerPoint, PDF-Leser und ähnliche',
      en: 'Word, Excel, PowerPoint, PDF readers and the like',
    },
  },
  {
    key: 'agent',
    label: { de: 'KI-Apps', en: 'AI apps' },
    explanation: {
      de: 'Desktop-Apps von Claude, ChatGPT und ähnliche',
      en: 'desktop apps of Claude, ChatGPT and the like',
    },
  },
  {
    key: 'other',
    label: { de: 'Sonstige', en: 'Other' },
    explanation: { de: 'alles, was keiner Gruppe zugeordnet ist', en: 'everything that is in no group' },
  },
];
