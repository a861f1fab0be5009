import type { BilingualText, Language } from '../../../shared/i18n/texts.js';
import { isPlainObject } from '../../../shared/model/validation.js';
import { formatPlace, type Place } from './problems.js';

export const DEMO_LANGUAGES: readonly Language[] = ['de', 'en'];

/** The fields that end up in rows, which have one language. The pairs of all other fields stay pairs. */
export const LOCALIZED_WORLD_FIELDS = ['device', 'repositories', 'applications', 'wifi', 'remoteHosts'] as const;
export const LOCALIZED_SCENARIO_FIELDS = ['blocks'] as const;

/** The keys whose texts a viewer reads. */
export const TEXT_KEYS: ReadonlySet<PropertyKey> = new Set([
  ...['message', 'titles', 'subjects', 'title', 'text', 'files', 'branch', 'terminal', 'ref'],
  ...['name', 'path', 'remote', 'ssid', 'label', 'user', 'home'],
]);

export function isTextPair(value: unknown): value is BilingualText {
  if (!isPlainObject(value) || Object.keys(value).length !== DEMO_LANGUAGES.length) return false;
  return DEMO_LANGUAGES.every((language) => typeof value[language] === 'string');
}

/** A copy in which every pair, at any depth, is its text in that language. */
export function localizeTree(value: unknown, language: Language): unknown {
  if (isTextPair(value)) return value[language];
  if (Array.isArray(value)) return value.map((element) => localizeTree(element, language));
  if (!isPlainObject(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, localizeTree(entry, language)]));
}

export function localizeWorld(raw: unknown, language: Language): unknown {
  return localizeFields(raw, LOCALIZED_WORLD_FIELDS, language);
}

export function localizeScenario(raw: unknown, language: Language): unknown {
  return localizeFields(raw, LOCALIZED_SCENARIO_FIELDS, language);
}

function localizeFields(raw: unknown, fields: readonly string[], language: Language): unknown {
  if (!isPlainObject(raw)) return raw;
  const present = fields.filter((field) => Object.hasOwn(raw, field));
  return { ...raw, ...Object.fromEntries(present.map((field) => [field, localizeTree(raw[field], language)])) };
}

/** The places below these fields of a file at which a viewer would read the same text in both languages. */
export function untranslatedTexts(raw: unknown, fields: readonly string[]): string[] {
  return isPlainObject(raw) ? fields.flatMap((field) => plainTexts(raw[field], [field], false)) : [];
}

function plainTexts(value: unknown, place: Place, isRead: boolean): string[] {
  if (typeof value === 'string') return isRead ? [formatPlace(place)] : [];
  if (Array.isArray(value)) return value.flatMap((element, index) => plainTexts(element, [...place, index], isRead));
  if (!isPlainObject(value) || isTextPair(value)) return [];
  return Object.entries(value).flatMap(([key, entry]) => plainTexts(entry, [...place, key], TEXT_KEYS.has(key)));
}
