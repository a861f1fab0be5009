import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { endsWithin } from '../../shared/base/deadline.js';
import type { ShellSecrets } from '../contract.js';

const CIPHER = 'aes-256-gcm';
const FORMAT = 1;
const NONCE_END = 13;
const TAG_END = 29;

/** An open vault answers in milliseconds. One that hangs, or asks the user, must not hold up the settings. */
const VAULT_WAIT_MS = 1_000;

/** Encrypts in this process with one key, which the user's vault keeps. */
export class KeySecrets implements ShellSecrets {
  #key: Buffer | null = null;
  /** While the vault is being asked. All who wait share its one deadline. */
  #answer: Promise<unknown> | null = null;

  /** `fetchKey` rejects while there is no key to be had. */
  constructor(private readonly fetchKey: () => Promise<Buffer>) {}

  /** Asks for the key without waiting for it: until the vault has answered, there is no encryption. */
  prepare(): void {
    if (this.#key || this.#answer) return;
    const fetching = this.fetchKey()
      .then(
        (key) => {
          this.#key = key;
        },
        () => {
          // The next question asks again: the user may have opened the vault by then.
        },
      )
      .finally(() => {
        this.#answer = null;
      });
    this.#answer = endsWithin(fetching, VAULT_WAIT_MS);
  }

  async askVault(): Promise<void> {
    this.prepare();
    await this.#answer;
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

  #requireKey(): Buffer {
    if (!this.#key) throw new Error('no encryption is available for this user');
    return this.#key;
  }
}
