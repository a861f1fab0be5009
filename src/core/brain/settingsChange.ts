import { trimEndOf } from '../../shared/base/text.js';
import type { BrainProvider, BrainSettings } from '../../shared/bridge/assistant.js';
import { isPlainObject } from '../../shared/model/validation.js';

export const BRAIN_PROVIDERS: readonly BrainProvider[] = ['openai', 'claude'];

const MAX_TEXT = 2_048;
const MAX_MODEL = 200;
const MAX_KEY = 1_024;

export interface CheckedChange extends BrainSettings {
  /** Null removes the provider's key; without one the stored key stays. */
  readonly apiKey?: string | null;
}

/** Checks what a window wants to save, and throws what is wrong with it. */
export function parseBrainSettingsChange(payload: unknown): CheckedChange {
  if (!isPlainObject(payload)) throw new Error('the brain settings must be an object');
  const text = (name: string, maxLength: number) => {
    const value = payload[name];
    if (typeof value !== 'string') throw new Error(`${name} must be text`);
    if (value.length > maxLength) throw new Error(`${name} is too long`);
    return value.trim();
  };
  const { jsonMode, apiKey } = payload;
  if (typeof jsonMode !== 'boolean') throw new Error('jsonMode must be true or false');
  const provider = BRAIN_PROVIDERS.find((known) => known === (payload['provider'] ?? 'openai'));
  if (provider === undefined) throw new Error(`provider must be one of ${BRAIN_PROVIDERS.join(', ')}`);
  const settings = {
    provider,
    baseUrl: validBaseUrl(text('baseUrl', MAX_TEXT)),
    model: text('model', MAX_MODEL),
    jsonMode,
    exportFile: text('exportFile', MAX_TEXT),
  };
  const key = apiKey === undefined ? '' : apiKey === null ? null : text('apiKey', MAX_KEY);
  return key === '' ? settings : { ...settings, apiKey: key };
}

/** The endpoint as it was entered, without slashes at its end. */
export function validBaseUrl(text: string): string {
  if (!URL.canParse(text)) throw new Error('the endpoint is not a URL');
  const { protocol, username, password } = new URL(text);
  if (protocol !== 'http:' && protocol !== 'https:') throw new Error('the endpoint must be http or https');
  if (username !== '' || password !== '') {
    throw new Error('the endpoint must not carry credentials; the key has a field of its own');
  }
  return trimEndOf(text, '/');
}
