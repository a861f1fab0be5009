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

/** Empty for anything that is no text. */
export function asText(value: unknown): string {
  return asString(value) ?? '';
}

/** Empty for anything that is no list. */
export function asArray(value: unknown): readonly unknown[] {
  return Array.isArray(value) ? value : [];
}

/** A token count; 0 for anything that is none. */
export function asCount(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? Math.floor(value) : 0;
}

/** The object a line of JSON holds. A cut or broken line holds none. */
export function parseJsonRecord(line: string): JsonRecord | undefined {
  try {
    return asRecord(JSON.parse(line));
  } catch {
    return undefined;
  }
}
