import { type BilingualText, t } from '../i18n/texts.js';

/** The answer of a validator: the value to go on with, or the first field that failed and a sentence for the user. */
export type ValidationResult<T> =
  | { readonly ok: true; readonly value: T }
  | { readonly ok: false; readonly error: { readonly field: string; readonly message: string } };

/** True for a JSON object: not null and not a list. */
export function isPlainObject(value: unknown): value is Readonly<Record<string, unknown>> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

export function valid<Value>(value: Value): ValidationResult<Value> {
  return { ok: true, value };
}

export function invalid(field: string, message: BilingualText | string): ValidationResult<never> {
  return { ok: false, error: { field, message: typeof message === 'string' ? message : t(message) } };
}
