import { getLanguage, setFormatLocale, setLanguage } from '../../shared/i18n/texts.js';

// The language first: what the modules of the form build, they build in it.
try {
  const { language, formatLocale } = await novletNote.getLocale();
  setLanguage(language);
  setFormatLocale(formatLocale);
} catch {
  // A note can be written in German, too.
}
document.documentElement.lang = getLanguage();
const { startNoteForm } = await import('./noteForm.js');
startNoteForm();
