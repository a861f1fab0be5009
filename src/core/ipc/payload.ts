import type { BilingualText } from '../../shared/i18n/texts.js';
import { invalid, isPlainObject, type ValidationResult, valid } from '../../shared/model/validation.js';

// Windows are not trusted: a validator reads only the fields it names and answers a value built anew. Texts are
// measured and lists counted before anything walks them, so that no payload can make a validator expensive.

export const YES_OR_NO: BilingualText = { de: 'Erwartet wird ja oder nein.', en: 'Expected is yes or no.' };

/** The field of a payload; undefined as well for a payload that is no object. */
export function fieldOf(payload: unknown, field: string): unknown {
  return isPlainObject(payload) ? payload[field] : undefined;
}

/** The trimmed text, or undefined for anything else and for a text that was too long before trimming. */
export function readString(value: unknown, maxLength: number): string | undefined {
  return typeof value === 'string' && value.length <= maxLength ? value.trim() : undefined;
}

export function readInteger(value: unknown, min: number, max: number): number | undefined {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= min && value <= max ? value : undefined;
}

export function validateBooleanField(payload: unknown, field: string): ValidationResult<boolean> {
  const value = fieldOf(payload, field);
  return typeof value === 'boolean' ? valid(value) : invalid(field, YES_OR_NO);
}
