import type { BrainSettings } from '../bridge/assistant.js';
import { type BilingualText, t } from '../i18n/texts.js';

/** Where questions go. */
export interface BrainDestination {
  /** For a band, such as "Claude · Cloud". */
  readonly short: string;
  /** For a sentence. */
  readonly long: string;
  /** Nothing leaves this computer. */
  readonly local: boolean;
}

export const DEFAULT_BASE_URL = 'https://api.openai.com/v1';

export const NOT_SET_UP: BilingualText = { de: 'nicht eingerichtet', en: 'not set up' };

export function brainDestination(settings: Pick<BrainSettings, 'provider' | 'baseUrl' | 'model'>): BrainDestination {
  const { provider, baseUrl, model } = settings;
  const name = providerName(settings);
  if (provider === 'claude') {
    const long = t({ de: `Claude von Anthropic (${model})`, en: `Claude by Anthropic (${model})` });
    return { short: `${name} · Cloud`, long, local: false };
  }
  if (isLocalEndpoint(baseUrl)) {
    const long = t({ de: `dein lokales Modell (${model})`, en: `your local model (${model})` });
    return { short: name, long, local: true };
  }
  return { short: `${name} · Cloud`, long: `${name} (${model})`, local: false };
}

/** "Claude", "lokal", or the endpoint's host. */
export function providerName({ provider, baseUrl }: Pick<BrainSettings, 'provider' | 'baseUrl'>): string {
  if (provider === 'claude') return 'Claude';
  if (isLocalEndpoint(baseUrl)) return t({ de: 'lokal', en: 'local' });
  return hostOf(baseUrl)?.replace(/^api\./, '') ?? baseUrl;
}

/** A server in the user's own network is not local: the facts leave this computer. */
export function isLocalEndpoint(baseUrl: string): boolean {
  const host = hostOf(baseUrl) ?? '';
  return ['localhost', '127.0.0.1', '[::1]'].includes(host) || host.endsWith('.localhost');
}

/** Whether scheme, host and port are the same. */
export function isSameServer(first: string, second: string): boolean {
  return URL.canParse(first) && URL.canParse(second) && new URL(first).origin === new URL(second).origin;
}

function hostOf(address: string): string | null {
  return URL.canParse(address) ? new URL(address).hostname : null;
}
