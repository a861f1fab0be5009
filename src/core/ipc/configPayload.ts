import type { z } from 'zod';
import type { ConfigIssue } from '../../shared/bridge/trackerApi.js';
import {
  type ColourSettings,
  ColourSettingsSchema,
  type TrackerConfig,
  TrackerConfigSchema,
} from '../../shared/config/schema.js';
import { type BilingualText, numberFormat, t, tf } from '../../shared/i18n/texts.js';
import { isPlainObject } from '../../shared/model/validation.js';
import { fieldOf } from './payload.js';

/** No real configuration comes near it; a list of a million folders is not even walked. */
export const MAX_CONFIG_JSON_LENGTH = 200_000;
const MAX_PINNED_COLOURS = 500;

const MAX_ISSUES = 50;

const UNREADABLE: BilingualText = {
  de: 'Die Einstellungen konnten nicht gelesen werden.',
  en: 'The settings could not be read.',
};
const NOT_STORABLE: BilingualText = {
  de: 'Die Einstellungen enthalten nicht speicherbare Werte.',
  en: 'The settings contain values that cannot be saved.',
};
const TOO_LARGE: BilingualText = { de: 'Die Einstellungen sind zu groß.', en: 'The settings are too large.' };
const WHOLE_NUMBER: BilingualText = { de: 'Bitte eine ganze Zahl eingeben.', en: 'Enter a whole number.' };
const MISPLACED: BilingualText = { de: 'Dieser Wert passt hier nicht.', en: 'This value does not fit here.' };

const AT_LEAST = {
  de: (bound: string) => `Mindestens ${bound}.`,
  en: (bound: string) => `At least ${bound}.`,
};
const AT_LEAST_ENTRIES = {
  de: (bound: string) => `Mindestens ${bound} Einträge.`,
  en: (bound: string) => `At least ${bound} entries.`,
};
const AT_MOST = {
  de: (bound: string) => `Höchstens ${bound}.`,
  en: (bound: string) => `At most ${bound}.`,
};
const AT_MOST_ENTRIES = {
  de: (bound: string) => `Höchstens ${bound} Einträge.`,
  en: (bound: string) => `At most ${bound} entries.`,
};
const AT_MOST_CHARACTERS = {
  de: (bound: string) => `Höchstens ${bound} Zeichen.`,
  en: (bound: string) => `At most ${bound} characters.`,
};

/** Messages that the schema has in English only, for whoever repairs the file by hand. */
const TRANSLATED_RULES: ReadonlyMap<string, BilingualText> = new Map([
  [
    'titleRegex must be a valid regular expression',
    {
      de: 'Dieses Muster lässt sich nicht lesen – vielleicht fehlt eine Klammer oder ein Zeichen braucht ein \\ davor.',
      en: 'This pattern cannot be read – maybe a bracket is missing or a character needs a \\ in front of it.',
    },
  ],
  [
    'match needs at least one of name, pathGlob, bundleId, titleRegex',
    {
      de: 'Die Regel braucht einen Wert, auf den sie achtet – oder sie wird entfernt.',
      en: 'The rule needs a value to look for – or it is removed.',
    },
  ],
]);

export type ConfigValidation =
  | { readonly ok: true; readonly config: TrackerConfig }
  | { readonly ok: false; readonly issues: readonly ConfigIssue[] };

/** Checks a whole configuration, with every issue worded for the settings form. */
export function validateConfigPayload(payload: unknown): ConfigValidation {
  const refuse = (message: BilingualText) => ({ ok: false, issues: [{ path: '', message: t(message) }] }) as const;
  if (!isPlainObject(payload)) return refuse(UNREADABLE);
  const text = jsonOf(payload);
  if (text === undefined) return refuse(NOT_STORABLE);
  if (text.length > MAX_CONFIG_JSON_LENGTH) return refuse(TOO_LARGE);
  const parsed = TrackerConfigSchema.safeParse(payload, { error: configErrorText });
  if (parsed.success) return { ok: true, config: parsed.data };
  const issues = parsed.error.issues.slice(0, MAX_ISSUES).map(({ path, message }) => {
    const translated = TRANSLATED_RULES.get(message);
    return { path: path.join('.'), message: translated === undefined ? message : t(translated) };
  });
  return { ok: false, issues };
}

export type ColourValidation =
  { readonly ok: true; readonly value: ColourSettings } | { readonly ok: false; readonly message: string };

/** Checks the pinned colours, which are saved without the rest of the configuration. */
export function validateColourSettings(payload: unknown): ColourValidation {
  const colours = fieldOf(payload, 'colours');
  if (!isPlainObject(colours)) {
    return {
      ok: false,
      message: t({ de: 'Die Farben konnten nicht gelesen werden.', en: 'The colours could not be read.' }),
    };
  }
  const { byContext } = colours;
  if (isPlainObject(byContext) && Object.keys(byContext).length > MAX_PINNED_COLOURS) {
    return { ok: false, message: t({ de: 'Zu viele festgelegte Farben.', en: 'Too many pinned colours.' }) };
  }
  const parsed = ColourSettingsSchema.safeParse(colours);
  if (parsed.success) return { ok: true, value: parsed.data };
  const [issue] = parsed.error.issues;
  return { ok: false, message: issue?.message ?? t({ de: 'Ungültige Farbe.', en: 'Invalid colour.' }) };
}

/** The sentence for an issue without a message of its own. */
function configErrorText(issue: z.core.$ZodRawIssue): string {
  switch (issue.code) {
    case 'too_small': {
      const bound = boundText(issue.minimum);
      if (issue.origin === 'string' || (issue.origin === 'array' && issue.minimum === 1)) {
        return t({ de: 'Darf nicht leer sein.', en: 'Must not be empty.' });
      }
      return tf(issue.origin === 'array' ? AT_LEAST_ENTRIES : AT_LEAST, bound);
    }
    case 'too_big': {
      const bound = boundText(issue.maximum);
      if (issue.origin === 'string') return tf(AT_MOST_CHARACTERS, bound);
      return tf(issue.origin === 'array' ? AT_MOST_ENTRIES : AT_MOST, bound);
    }
    case 'invalid_type':
      if (issue.expected === 'int' || issue.expected === 'number') return t(WHOLE_NUMBER);
      return t(issue.expected === 'string' ? { de: 'Bitte einen Text eingeben.', en: 'Enter a text.' } : MISPLACED);
    case 'not_multiple_of':
      return t(WHOLE_NUMBER);
    case 'invalid_value':
      return t({ de: 'Das ist keiner der möglichen Werte.', en: 'This is not one of the possible values.' });
    case 'invalid_format':
      return t({ de: 'Das Format stimmt nicht.', en: 'The format is not right.' });
    default:
      return t(MISPLACED);
  }
}

function boundText(bound: unknown): string {
  return typeof bound === 'number' ? numberFormat().format(bound) : String(bound);
}

/** Undefined for a value that JSON cannot hold, such as a cycle. */
function jsonOf(value: object): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    return undefined;
  }
}
