import { isPlainObject } from '../../shared/model/validation.js';

export const TOKEN_FILE_NAME = 'tokens.json';

const TOKEN_HASH_PATTERN = /^[0-9a-f]{64}$/;
/** Longest id, origin and label. */
export const MAX_TEXT_LENGTH = 512;

/** The token of one paired calendar. The token itself is never stored. */
export interface TokenRecord {
  readonly id: string;
  /** SHA-256 of the token in lower-case hexadecimal digits. */
  readonly tokenHash: string;
  /** The web origin the token is valid for. */
  readonly origin: string;
  readonly label: string;
  readonly createdAtMs: number;
  readonly lastUsedMs: number | null;
}

/** The records of the file's text. An unusable file has none and an unusable record is skipped: a calendar can pair again. */
export function parseTokenFile(text: string): TokenRecord[] {
  const records = new Map<string, TokenRecord>();
  for (const entry of rawTokens(text)) {
    const record = parseTokenRecord(entry);
    if (record !== null && !records.has(record.id)) {
      records.set(record.id, record);
    }
  }
  return [...records.values()];
}

/** One entry of the file, or null for one that could never authenticate anything. */
function parseTokenRecord(entry: unknown): TokenRecord | null {
  if (!isPlainObject(entry)) {
    return null;
  }
  const tokenHash = typeof entry['tokenHash'] === 'string' ? entry['tokenHash'].toLowerCase() : '';
  const id = shortText(entry['id']) ?? '';
  const origin = shortText(entry['origin']) ?? '';
  if (!TOKEN_HASH_PATTERN.test(tokenHash) || id === '' || origin === '') {
    return null;
  }
  return {
    id,
    tokenHash,
    origin,
    label: shortText(entry['label']) ?? origin,
    createdAtMs: wholeNumber(entry['createdAtMs']) ?? 0,
    lastUsedMs: wholeNumber(entry['lastUsedMs']),
  };
}

export function serializeTokenFile(tokens: readonly TokenRecord[]): string {
  return `${JSON.stringify({ version: 1, tokens }, null, 2)}\n`;
}

function rawTokens(text: string): readonly unknown[] {
  try {
    const file: unknown = JSON.parse(text);
    return isPlainObject(file) && Array.isArray(file['tokens']) ? file['tokens'] : [];
  } catch {
    return [];
  }
}

function shortText(value: unknown): string | null {
  return typeof value === 'string' ? value.slice(0, MAX_TEXT_LENGTH) : null;
}

function wholeNumber(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) ? Math.round(value) : null;
}
