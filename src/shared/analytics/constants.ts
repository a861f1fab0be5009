/** The most local days that one analytics request covers; the longest range of the localhost API as well. */
export const ANALYTICS_MAX_DAYS = 62;

/** Key of present minutes that belong to no context. */
export const ANALYTICS_UNASSIGNED_KEY = 'unklar';

/** A gap in presence of at least this length is a break. */
export const ANALYTICS_BREAK_MIN_MS = 900_000;

/** The shortest focus block: one context that leads for at least this long. */
export const ANALYTICS_FOCUS_MIN_MS = 1_500_000;

/** Names of applications in a day's numbers. They are data in every language; the window translates them. */
export const REDACTED_APP = 'geschwärzt';
export const UNKNOWN_APP = 'unbekannt';

/** How the rejection of a computation that failed as a whole begins. */
export const ANALYTICS_FAILED = {
  de: 'Die Auswertungen konnten nicht berechnet werden',
  en: 'The insights could not be computed',
};
