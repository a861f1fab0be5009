import { existsSync, readFileSync, rmSync } from 'node:fs';
import path from 'node:path';
import { DEFAULT_BASE_URL, isSameServer } from '../../shared/brain/destination.js';
import type { BrainProvider, BrainSettings } from '../../shared/bridge/assistant.js';
import { t } from '../../shared/i18n/texts.js';
import { isPlainObject } from '../../shared/model/validation.js';
import { writeFileAtomicSync } from '../fs/writeFileAtomic.js';
import type { CheckedChange } from './settingsChange.js';

const SETTINGS_FILE_NAME = 'brain.json';
/** A file each, so that a switch of the provider loses no key. */
const KEY_FILE_NAMES = { openai: 'brain-key.bin', claude: 'brain-key-claude.bin' };

const NO_ENCRYPTION = {
  de: 'Der Schlüssel lässt sich nicht speichern: Für diesen Benutzer ist keine Verschlüsselung verfügbar.',
  en: 'the key cannot be stored: no encryption is available for this user',
};

const LOCKED = {
  de: 'Der Schlüssel wurde nicht gespeichert: Der Passwortspeicher deines Systems ist gesperrt.',
  en: 'The key was not stored: the password store of your system is locked.',
};

export const DEFAULT_BRAIN_SETTINGS: BrainSettings = {
  provider: 'openai',
  baseUrl: DEFAULT_BASE_URL,
  model: '',
  jsonMode: true,
  exportFile: '',
};

/** The operating system's protection of the user's credentials. */
export interface Cipher {
  /** Waits briefly for the vault, where there is one. */
  askVault?(): Promise<void>;
  /** Has the user asked for the password of a locked vault, and waits for that. */
  openVault?(): Promise<void>;
  /** Whether only that password is missing. */
  locked?(): boolean;
  /** May turn true while the program runs: the user has opened the vault. */
  available(): boolean;
  encrypt(text: string): Uint8Array;
  /** Throws for bytes that this user cannot decrypt. */
  decrypt(bytes: Uint8Array): string;
}

/** The assistant's settings and its encrypted keys. Every call reads or writes the files afresh. */
export class BrainSettingsStore {
  constructor(
    private readonly folder: string,
    private readonly cipher: Cipher,
  ) {}

  read(): BrainSettings {
    return parseStored(this.#stored());
  }

  hasKey(provider: BrainProvider): boolean {
    return existsSync(this.#keyFile(provider));
  }

  keyState(provider: BrainProvider): 'none' | 'locked' | 'unreadable' | 'readable' {
    if (!this.hasKey(provider)) return 'none';
    if (this.vaultLocked()) return 'locked';
    return this.key(provider) === undefined ? 'unreadable' : 'readable';
  }

  encryptionAvailable(): boolean {
    return this.cipher.available();
  }

  vaultLocked(): boolean {
    return this.cipher.locked?.() ?? false;
  }

  /** For the one request that needs it: nobody keeps a key. */
  key(provider: BrainProvider): string | undefined {
    try {
      return this.cipher.decrypt(Buffer.from(readFileSync(this.#keyFile(provider), 'utf8').trim(), 'base64'));
    } catch {
      // A key that cannot be read is no key; `keyState` tells the two apart.
      return undefined;
    }
  }

  save({ provider, baseUrl, model, jsonMode, exportFile, apiKey }: CheckedChange): BrainSettings {
    if (apiKey && !this.cipher.available()) {
      throw new Error(t(this.vaultLocked() ? LOCKED : NO_ENCRYPTION));
    }
    const encrypted = apiKey ? Buffer.from(this.cipher.encrypt(apiKey)).toString('base64') : null;
    // A key belongs to the server it was entered for. It goes first, so that no failure leaves it to another one.
    // Where the file has lost the address, nobody knows whose key it is.
    const former = this.#stored()['baseUrl'];
    if (typeof former !== 'string' || !isSameServer(former, baseUrl)) rmSync(this.#keyFile('openai'), { force: true });
    const settings = { provider, baseUrl, model, jsonMode, exportFile };
    writeFileAtomicSync(path.join(this.folder, SETTINGS_FILE_NAME), `${JSON.stringify(settings, null, 2)}\n`);
    if (apiKey === null) rmSync(this.#keyFile(provider), { force: true });
    if (encrypted !== null) writeFileAtomicSync(this.#keyFile(provider), encrypted);
    return settings;
  }

  #stored(): Readonly<Record<string, unknown>> {
    const file = path.join(this.folder, SETTINGS_FILE_NAME);
    return existsSync(file) ? objectOf(readFileSync(file, 'utf8')) : {};
  }

  #keyFile(provider: BrainProvider): string {
    return path.join(this.folder, KEY_FILE_NAMES[provider]);
  }
}

/** A field of the wrong type takes its own default. */
function parseStored(stored: Readonly<Record<string, unknown>>): BrainSettings {
  const { provider, baseUrl, model, jsonMode, exportFile } = stored;
  return {
    provider: provider === 'claude' ? 'claude' : 'openai',
    baseUrl: typeof baseUrl === 'string' ? baseUrl : DEFAULT_BASE_URL,
    model: typeof model === 'string' ? model : '',
    jsonMode: jsonMode !== false,
    exportFile: typeof exportFile === 'string' ? exportFile : '',
  };
}

function objectOf(text: string): Readonly<Record<string, unknown>> {
  try {
    const parsed: unknown = JSON.parse(text);
    return isPlainObject(parsed) ? parsed : {};
  } catch {
    // The next save writes a sound file.
    return {};
  }
}
