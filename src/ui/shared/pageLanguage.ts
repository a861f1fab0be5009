import type { UiLocale } from '../../shared/bridge/status.js';
import { getLanguage, setFormatLocale, setLanguage } from '../../shared/i18n/texts.js';

/**
 * Puts a page into the user's language. Modules build their texts when they are loaded, so a page does this before it
 * loads any other; without an answer it stays German.
 */
export async function applyPageLanguage(locale: Promise<Pick<UiLocale, 'language' | 'formatLocale'>>): Promise<void> {
  try {
    const { language, formatLocale } = await locale;
    setLanguage(language);
    setFormatLocale(formatLocale);
  } catch {
    // The page itself will tell what is wrong.
  }
  document.documentElement.lang = getLanguage();
}
