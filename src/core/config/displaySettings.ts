import type { UiLocale } from '../../shared/bridge/status.js';
import type { TrackerConfig, UiTheme } from '../../shared/config/schema.js';
import {
  getFormatLocale,
  getLanguage,
  type Language,
  resolveFormatLocale,
  resolveLanguage,
  setFormatLocale,
  setLanguage,
} from '../../shared/i18n/texts.js';

/** What the operating system says about the user's languages. */
export interface SystemLocale {
  /** Language tags, the preferred one first. */
  readonly preferredLanguages: readonly string[];
  readonly regionalFormat?: string | undefined;
}

/** The part of the desktop that the display settings need. */
export interface DisplayPort {
  languages(): readonly string[];
  regionalFormat(): string | undefined;
  /** What decides between light and dark in every window. */
  theme: UiTheme;
}

/** Puts language, regional format and theme of the configuration into effect in the main process. */
export class DisplaySettings {
  #theme: UiTheme | null = null;
  #system: SystemLocale | null = null;

  constructor(private readonly desktop: DisplayPort) {}

  /** Answers the language now in effect. */
  applyUiSettings({ ui }: Pick<TrackerConfig, 'ui'>, system = this.shellSystemLocale()): Language {
    this.#system = system;
    const language = resolveLanguage(ui.language, system.preferredLanguages);
    setLanguage(language);
    setFormatLocale(resolveFormatLocale(system.regionalFormat, language));
    // An unchanged setting leaves a theme alone that something else has set meanwhile.
    if (ui.theme !== this.#theme) {
      this.#theme = ui.theme;
      this.desktop.theme = ui.theme;
    }
    return language;
  }

  currentUiLocale(): UiLocale {
    const { preferredLanguages } = this.#system ?? this.shellSystemLocale();
    return {
      language: getLanguage(),
      formatLocale: getFormatLocale(),
      systemLanguage: resolveLanguage('system', preferredLanguages),
    };
  }

  /** What the desktop reports; a query that fails counts as no answer. */
  shellSystemLocale(): SystemLocale {
    return {
      preferredLanguages: answerOf(() => this.desktop.languages()) ?? [],
      regionalFormat: answerOf(() => this.desktop.regionalFormat()),
    };
  }
}

function answerOf<T>(query: () => T): T | undefined {
  try {
    return query();
  } catch {
    return undefined;
  }
}
