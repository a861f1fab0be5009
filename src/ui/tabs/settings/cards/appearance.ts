import { getFormatLocale, tf } from '../../../../shared/i18n/texts.js';
import { append } from '../../../shared/elements.js';
import { card } from '../card.js';
import { languageLabel, THEME_LABELS } from '../choices.js';
import { bound, choiceField, choicesOf } from '../fields.js';
import type { SettingsFrame } from '../frame.js';
import { sectionName } from '../sections.js';

const LANGUAGES = ['system', 'de', 'en'] as const;

const LANGUAGE_HINT = {
  de: (format: string) =>
    `Gilt für das Fenster und das Menü im Infobereich; das Fenster lädt nach dem Speichern neu. Datum und Zahlen folgen dem Regionalformat des Rechners (${format}).`,
  en: (format: string) =>
    `Applies to the window and the tray menu; the window reloads after saving. Dates and numbers follow the regional format of your computer (${format}).`,
};

export function buildAppearance(frame: SettingsFrame): HTMLElement {
  const { config, environment } = frame;
  return append(
    card('appearance', sectionName('g:appearance')).card,
    choiceField(frame, {
      ...bound('ui', config.ui, 'language'),
      label: { de: 'Sprache', en: 'Language' },
      hint: tf(LANGUAGE_HINT, environment.locale?.formatLocale ?? getFormatLocale()),
      choices: LANGUAGES.map((value) => ({ value, label: languageLabel(value, environment) })),
    }),
    choiceField(frame, {
      ...bound('ui', config.ui, 'theme'),
      label: { de: 'Farbschema', en: 'Theme' },
      hint: {
        de: '„System“ folgt dem hellen oder dunklen Modus des Betriebssystems. Gilt nach dem Speichern sofort.',
        en: '“System” follows the light or dark mode of your operating system. Takes effect as soon as you save.',
      },
      choices: choicesOf(THEME_LABELS),
    }),
  );
}
