import type { TitleMode, UiLanguage, UiTheme } from '../../../shared/config/schema.js';
import { type BilingualText, getLanguage, t } from '../../../shared/i18n/texts.js';
import type { Environment } from './frame.js';

// What a card offers and the navigation repeats.

export const TITLE_MODE_LABELS: Readonly<Record<TitleMode, BilingualText>> = {
  summary: { de: 'Titel, den Claude Code vergibt', en: 'Title from Claude Code' },
  firstPrompt: { de: 'Anfang des ersten Prompts', en: 'Start of the first prompt' },
  workspaceOnly: { de: 'Nur der Arbeitsbereich', en: 'Workspace only' },
};

export const THEME_LABELS: Readonly<Record<UiTheme, BilingualText>> = {
  system: { de: 'System', en: 'System' },
  light: { de: 'Hell', en: 'Light' },
  dark: { de: 'Dunkel', en: 'Dark' },
};

/** Each in its own language, so that a reader of the other one still finds theirs. */
const LANGUAGE_NAMES = { de: 'Deutsch', en: 'English' };

export function languageLabel(setting: UiLanguage, { platform, locale }: Environment): string {
  if (setting !== 'system') return LANGUAGE_NAMES[setting];
  const system =
    platform === 'win32'
      ? { de: 'Windows-Sprache', en: 'Windows language' }
      : { de: 'Systemsprache', en: 'System language' };
  return `${t(system)} (${LANGUAGE_NAMES[locale?.systemLanguage ?? getLanguage()]})`;
}
