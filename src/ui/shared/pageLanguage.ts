import type { UiLocale } from '../../shared/bridge/status.js';
import { getLanguage, resolveFormatLocale, setFormatLocale, setLanguage } from '../../shared/i18n/texts.js';

type PageLocale = Pick<UiLocale, 'language' | 'formatLocale'>;

/** As it was answered: the browser knows fewer regional formats than the main process, and may have taken another. */
let builtFrom: PageLocale | null = null;

/**
 * Puts a page into the user's language. Modules build their texts when they are loaded, so a page does this before it
 * loads any other; without an answer it stays German.
 */
export async function applyPageLanguage(locale: Promise<PageLocale>): Promise<void> {
  try {
    builtFrom = await locale;
    setLanguage(builtFrom.language);
    setFormatLocale(resolveFormatLocale(builtFrom.formatLocale, getLanguage()));
  } catch {
    // The page itself will tell what is wrong.
  }
  document.documentElement.lang = getLanguage();
}

/** Whether loading the page anew for this answer would change nothing. */
export function isPageBuiltFrom({ language, formatLocale }: PageLocale): boolean {
  return builtFrom?.language === language && builtFrom.formatLocale === formatLocale;
}
