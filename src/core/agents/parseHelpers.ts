import { isPlainObject } from '../../shared/model/validation.js';

// Readers for values of outside files and old databases. None of them throws.

export type JsonRecord = Readonly<Record<string, unknown>>;

/** The value when it is an object with named fields. */
export function asRecord(value: unknown): JsonRecord | undefined {
  return isPlainObject(value) ? value : undefined;
}

export function asString(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined;
}

/** A token count; 0 for anything that is none. */
export function asCount(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? Math.floor(value) : 0;
}

/** The epoch milliseconds of an ISO 8601 text. */
export function parseTime(value: unknown): number | undefined {
  if (typeof value !== 'string') return undefined;
  const ms = Date.parse(value);
  return Number.isFinite(ms) ? ms : undefined;
}

/** The start of a text, never ending in half a character. */
export function shorten(text: string, maxLength: number): string {
  if (text.length <= maxLength) return text;
  const splitsPair = /[\uD800-\uDBFF]/.test(text.charAt(maxLength - 1));
  const start = text.slice(0, splitsPair ? maxLength - 1 : maxLength);
  // A slice keeps the whole text alive, which may be megabytes; a title lives as long as the program.
  return Buffer.from(start, 'utf16le').toString('utf16le');
}

export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}

/** The object a line of JSON holds. A cut or broken line holds none. */
export function parseJsonRecord(line: string): JsonRecord | undefined {
  try {
    return asRecord(JSON.parse(line));
  } catch {
    return undefined;
  }
}
