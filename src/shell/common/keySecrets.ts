import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { endsWithin } from '../../shared/base/deadline.js';
import type { ShellSecrets } from '../contract.js';

const CIPHER = 'aes-256-gcm';
const FORMAT = 1;
const NONCE_END = 13;
const TAG_END = 29;

/** An open vault answers in milliseconds. One that hangs, or asks the user, must not hold up the settings. */
const VAULT_WAIT_MS = 1_000;

/** The key is in a vault that its user has to open first. */
export class VaultLockedError extends Error {
  override readonly name = 'VaultLockedError';
}

/** Encrypts in this process with one key, which the user's vault keeps. */
export class KeySecrets implements ShellSecrets {
  #key: Buffer | null = null;
  #isLocked = false;
  /** While the vault is being asked. All who wait briefly share the one deadline. */
  #question: { readonly end: Promise<void>; readonly briefly: Promise<unknown> } | null = null;
  #opening: Promise<void> | null = null;

  /**
   * `fetchKey` rejects while there is no key to be had. `unlock` has the user asked for the password of a locked vault
   * and settles once that is over; left out where `fetchKey` itself asks.
   */
  constructor(
    private readonly fetchKey: () => Promise<Buffer>,
    private readonly unlock?: () => Promise<void>,
  ) {}

  /** Asks for the key without waiting for it: until the vault has answered, there is no encryption. */
  prepare(): void {
    if (this.#key || this.#question) return;
    const end = this.#fetch().finally(() => {
      this.#question = null;
    });
    this.#question = { end, briefly: endsWithin(end, VAULT_WAIT_MS) };
  }

  async askVault(): Promise<void> {
    this.prepare();
    await this.#question?.briefly;
  }

  openVault(): Promise<void> {
    this.#opening ??= this.#open().finally(() => {
      this.#opening = null;
    });
    return this.#opening;
  }

  locked(): boolean {
    return this.#key === null && this.#isLocked;
  }

  available(): boolean {
    this.prepare();
    return this.#key !== null;
  }

  encrypt(text: string): Uint8Array {
    const nonce = randomBytes(NONCE_END - 1);
    const cipher = createCipheriv(CIPHER, this.#requireKey(), nonce);
    const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
    return Buffer.concat([Buffer.of(FORMAT), nonce, cipher.getAuthTag(), body]);
  }

  decrypt(bytes: Uint8Array): string {
    const key = this.#requireKey();
    if (bytes[0] !== FORMAT || bytes.length < TAG_END) throw new Error('this was not encrypted here');
    const decipher = createDecipheriv(CIPHER, key, bytes.subarray(1, NONCE_END));
    decipher.setAuthTag(bytes.subarray(NONCE_END, TAG_END));
    return Buffer.concat([decipher.update(bytes.subarray(TAG_END)), decipher.final()]).toString('utf8');
  }

  async #open(): Promise<void> {
    if (this.#key) return;
    if (this.unlock) {
      // What is wrong with the vault shows when it is asked for the key.
      await this.unlock().catch(() => {});
      // That may have been asked before, of the locked vault.
      await this.#question?.end;
    }
    this.prepare();
    await this.#question?.end;
  }

  async #fetch(): Promise<void> {
    try {
      this.#key = await this.fetchKey();
    } catch (error) {
      // The next question asks again: the user may have opened the vault by then.
      this.#isLocked = error instanceof VaultLockedError;
    }
  }

  #requireKey(): Buffer {
    if (!this.#key) throw new Error('no encryption is available for this user');
    return this.#key;
  }
}
