/** The languages in which every text of the program exists. */
export type Language = 'de' | 'en';

/** One text in both languages, written side by side where it is used. */
export interface BilingualText {
  readonly de: string;
  readonly en: string;
}

/** A text around values: each language builds its whole sentence, since the parts stand in different places. */
export interface BilingualFormat<Args extends readonly unknown[]> {
  readonly de: (...args: Args) => string;
  readonly en: (...args: Args) => string;
}

/** The regional format of a process until something sets another one. */
export const DEFAULT_FORMAT_LOCALE = 'de-AT';

/** The language for a user whose system prefers neither German nor English. */
export const FALLBACK_LANGUAGE: Language = 'en';

/** Entries a formatter cache holds before it is emptied. Only a few option sets occur in practice. */
export const MAX_CACHED = 200;

let language: Language = 'de';
let formatLocale = DEFAULT_FORMAT_LOCALE;

/** Sets English for `en` and German for everything else. */
export function setLanguage(tag: unknown): void {
  language = tag === 'en' ? 'en' : 'de';
}

export function getLanguage(): Language {
  return language;
}

/** Takes over a regional format; a tag that the locale services cannot use leaves the previous one in place. */
export function setFormatLocale(tag: unknown): void {
  if (typeof tag === 'string' && supportedLocale(tag) !== null) {
    formatLocale = tag;
  }
}

export function getFormatLocale(): string {
  return formatLocale;
}

/** The text in the language of this moment. */
export function t(text: BilingualText): string {
  return text[language];
}

/** The sentence in the language of this moment, built around the given values. */
export function tf<Args extends readonly unknown[]>(format: BilingualFormat<Args>, ...args: Args): string {
  return format[language](...args);
}

const numberFormats = new Map<string, Intl.NumberFormat>();
const dateTimeFormats = new Map<string, Intl.DateTimeFormat>();
const collators = new Map<string, Intl.Collator>();

export function numberFormat(options: Intl.NumberFormatOptions = {}, locale = formatLocale): Intl.NumberFormat {
  return cached(numberFormats, locale, options, () => new Intl.NumberFormat(locale, options));
}

export function dateTimeFormat(options: Intl.DateTimeFormatOptions = {}, locale = formatLocale): Intl.DateTimeFormat {
  forgetFormatsOfFormerZone();
  return cached(dateTimeFormats, locale, options, () => new Intl.DateTimeFormat(locale, options));
}

/** Sorts names as a reader of the regional format expects them. */
export function collator(options: Intl.CollatorOptions = {}): Intl.Collator {
  return cached(collators, formatLocale, options, () => new Intl.Collator(formatLocale, options));
}

/** The locale for names of weekdays and months: regional names where the format speaks the language of the texts. */
export function nameLocale(): string {
  return formatLocale.split('-', 1)[0]?.toLowerCase() === language ? formatLocale : language;
}

/** The language for a setting (`system`, `de`, `en`) over the system's preferred languages, most preferred first. */
export function resolveLanguage(setting: string, preferredLanguages: readonly unknown[]): Language {
  if (setting === 'de' || setting === 'en') {
    return setting;
  }
  for (const entry of preferredLanguages) {
    const tag = typeof entry === 'string' ? entry.trim().toLowerCase().split(/[-_]/, 1)[0] : '';
    if (tag === 'de' || tag === 'en') {
      return tag;
    }
  }
  return FALLBACK_LANGUAGE;
}

/** The regional format of the system in canonical form, or the usual one of the language when it is unusable. */
export function resolveFormatLocale(systemLocale: unknown, resolvedLanguage: Language): string {
  // British English shares the day-month order and the 24-hour clock of the German default.
  const fallback = resolvedLanguage === 'en' ? 'en-GB' : DEFAULT_FORMAT_LOCALE;
  if (typeof systemLocale !== 'string') {
    return fallback;
  }
  return supportedLocale(systemLocale.trim().replaceAll('_', '-')) ?? fallback;
}

const FIXED_CONTEXT_LABELS: ReadonlyMap<string, BilingualText> = new Map([
  ['geschwaerzt', { de: 'geschwärzt', en: 'redacted' }],
  ['app:', { de: 'unbekannt', en: 'unknown' }],
  ['besprechung', { de: 'Besprechung', en: 'Meeting' }],
  ['mail', { de: 'E-Mail', en: 'Email' }],
  ['web', { de: 'Web', en: 'Web' }],
  ['webanruf', { de: 'Web-Anruf', en: 'Web call' }],
]);

/**
 * The label of a work context as the window shows it. The stored labels are German data; the key alone decides
 * whether one is translated, since a workspace may bear a name such as "Web".
 */
export function contextDisplayLabel(key: string, label: string): string {
  const fixed = FIXED_CONTEXT_LABELS.get(key);
  if (fixed !== undefined) {
    return t(fixed);
  }
  if (language === 'de' || !key.startsWith('besprechung:')) {
    return label;
  }
  return label.replace(/^Besprechung(?=: | \(.*\)$)/s, 'Meeting');
}

/** Copies of the items with the labels that the window shows. */
export function withDisplayLabels<Item extends { readonly key: string; readonly label: string }>(
  items: readonly Item[],
): Item[] {
  return items.map((item) => ({ ...item, label: contextDisplayLabel(item.key, item.label) }));
}

/** The canonical form of a language tag, or null for one that the locale services do not know or cannot parse. */
function supportedLocale(tag: string): string | null {
  try {
    return Intl.NumberFormat.supportedLocalesOf([tag])[0] ?? null;
  } catch {
    // A malformed tag is refused with an error; it is as unusable as an unknown one.
    return null;
  }
}

/** Building a formatter costs far more than using one, and one drawing of a window formats thousands of values. */
function cached<Formatter>(
  cache: Map<string, Formatter>,
  locale: string,
  options: object,
  create: () => Formatter,
): Formatter {
  const key = `${locale}|${JSON.stringify(options)}`;
  const known = cache.get(key);
  if (known !== undefined) {
    return known;
  }
  if (cache.size >= MAX_CACHED) {
    cache.clear();
  }
  const created = create();
  cache.set(key, created);
  return created;
}

const WINTER = new Date(Date.UTC(2026, 0, 1));
const SUMMER = new Date(Date.UTC(2026, 6, 1));
let formatsZone = '';

/** Changes when this thread's time zone or its offset does, and costs next to nothing. */
export function timeZoneMark(): string {
  return `${WINTER.getTimezoneOffset()}|${SUMMER.getTimezoneOffset()}|${new Date().getTimezoneOffset()}`;
}

/** A formatter keeps the zone it was built in, while the main process moves itself and its pages to the machine's. */
function forgetFormatsOfFormerZone(): void {
  const zone = timeZoneMark();
  if (zone !== formatsZone) {
    formatsZone = zone;
    dateTimeFormats.clear();
  }
}
