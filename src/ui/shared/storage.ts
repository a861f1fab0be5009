import { isPlainObject } from '../../shared/model/validation.js';

// What the user chose in a window, across restarts. A storage that refuses only forgets: the page goes on with what it
// holds.

export function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    // A window without storage starts with the defaults.
    return null;
  }
}

/** Null removes the entry. */
export function writeStored(key: string, value: string | null): void {
  try {
    if (value === null) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  } catch {
    // The choice holds until the window ends.
  }
}

export function readStoredNumber(key: string): number | null {
  const stored = readStored(key)?.trim();
  const value = stored ? Number(stored) : Number.NaN;
  return Number.isFinite(value) ? value : null;
}

/** The members of a stored JSON object; none for anything else. */
export function readStoredRecord(key: string): Readonly<Record<string, unknown>> {
  try {
    const value: unknown = JSON.parse(readStored(key) ?? '{}');
    return isPlainObject(value) ? value : {};
  } catch {
    // Somebody else's text.
    return {};
  }
}
