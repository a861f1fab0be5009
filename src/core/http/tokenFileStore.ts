import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import type { Clock } from '../../shared/model/clock.js';
import { isMissing } from '../fs/fsPort.js';
import { writeFileAtomicSync } from '../fs/writeFileAtomic.js';
import { generateToken, type TokenStore } from './bearerTokens.js';
import { MAX_TEXT_LENGTH, parseTokenFile, serializeTokenFile, type TokenRecord } from './tokenFile.js';

/** How often at most the use of a token costs a write: a calendar asks all the time. */
const TOUCH_INTERVAL_MS = 60_000;

/** The tokens of the paired calendars. The file is read once; from then on the memory is the truth. */
export class TokenFileStore implements TokenStore {
  /** Null until the file could be read. */
  #records: readonly TokenRecord[] | null = null;
  /** Whether the memory is ahead of the file. */
  #isAhead = false;
  #lastWriteMs = 0;

  constructor(
    private readonly filePath: string,
    private readonly clock: Clock,
  ) {}

  /** Empty while the file cannot be read, so that no token is valid then. */
  list(): readonly TokenRecord[] {
    try {
      return this.#load();
    } catch {
      return [];
    }
  }

  /** Newest first. */
  listForOrigin(origin: string): TokenRecord[] {
    return this.list()
      .filter((record) => record.origin === origin)
      .sort((a, b) => b.createdAtMs - a.createdAtMs);
  }

  /** Throws when the time is due to be written and cannot be. */
  touch(id: string, atMs: number): void {
    const records = this.list();
    if (!records.some((record) => record.id === id)) return;
    this.#records = records.map((record) => (record.id === id ? { ...record, lastUsedMs: atMs } : record));
    this.#isAhead = true;
    if (this.clock.now() - this.#lastWriteMs >= TOUCH_INTERVAL_MS) this.flush();
  }

  /** Issues a token. This answer is the only place where its text ever is. Throws when it cannot be stored. */
  create(origin: string, label = ''): { readonly record: TokenRecord; readonly token: string } {
    const records = this.#load();
    const { token, tokenHash } = generateToken();
    const record: TokenRecord = {
      id: randomBytes(8).toString('hex'),
      tokenHash,
      origin,
      label: label.slice(0, MAX_TEXT_LENGTH) || origin,
      createdAtMs: this.clock.now(),
      lastUsedMs: null,
    };
    try {
      this.#write([...records, record]);
    } catch (error) {
      // Nobody will ever have this token.
      this.#records = records;
      throw error;
    }
    return { record, token };
  }

  /** Answers whether there was such a token. A revoked one is no longer valid, even when the write fails and throws. */
  revoke(id: string): boolean {
    return this.#remove((record) => record.id === id) > 0;
  }

  /** Answers how many went. */
  revokeForOrigin(origin: string): number {
    return this.#remove((record) => record.origin === origin);
  }

  /** Writes what is not in the file yet. */
  flush(): void {
    if (this.#isAhead) this.#write(this.#load());
  }

  #remove(isRevoked: (record: TokenRecord) => boolean): number {
    const records = this.#load();
    const kept = records.filter((record) => !isRevoked(record));
    if (kept.length < records.length) this.#write(kept);
    return records.length - kept.length;
  }

  /** Throws when the file is there and cannot be read, and tries again next time: writing now would lose every pairing. */
  #load(): readonly TokenRecord[] {
    this.#records ??= parseTokenFile(readTextFile(this.filePath));
    return this.#records;
  }

  #write(records: readonly TokenRecord[]): void {
    this.#records = records;
    this.#isAhead = true;
    // Also for a write that fails: the next request must not try again at once.
    this.#lastWriteMs = this.clock.now();
    writeFileAtomicSync(this.filePath, serializeTokenFile(records));
    this.#isAhead = false;
  }
}

function readTextFile(filePath: string): string {
  try {
    return readFileSync(filePath, 'utf8');
  } catch (error) {
    if (isMissing(error)) return '';
    throw error;
  }
}
