import { PRODUCTION_ORIGINS } from '../../shared/config/origins.js';
import type { BilingualText, Language } from '../../shared/i18n/texts.js';
import type { TokenFileStore } from '../http/tokenFileStore.js';

// The switch is a real token whose text nobody has. So every part of the window agrees that a calendar is paired,
// without knowing of the demo, and no calendar can get in.

export const DEMO_PAIRING_LABELS: BilingualText = { de: 'Orvane Kalender', en: 'Orvane calendar' };

type Tokens = Pick<TokenFileStore, 'list' | 'create' | 'touch' | 'revoke'>;

export interface DemoPairingOptions {
  readonly allowedOrigins: readonly string[];
  readonly language: Language;
  readonly nowMs: number;
}

export function isDemoPaired(tokens: Tokens): boolean {
  return switchTokens(tokens).length > 0;
}

/** Throws when the token file cannot be written. */
export function setDemoPaired(
  tokens: Tokens,
  paired: boolean,
  { allowedOrigins, language, nowMs }: DemoPairingOptions,
): { readonly paired: boolean } | { readonly message: string } {
  if (!paired) {
    for (const { id } of switchTokens(tokens)) tokens.revoke(id);
  } else if (!isDemoPaired(tokens)) {
    const origin = allowedOrigins.find((each) => PRODUCTION_ORIGINS.includes(each)) ?? allowedOrigins[0];
    if (origin === undefined) return { message: 'No calendar address is allowed in the settings of the demo profile.' };
    tokens.touch(tokens.create(origin, DEMO_PAIRING_LABELS[language]).record.id, nowMs);
  }
  return { paired };
}

function switchTokens(tokens: Tokens) {
  return tokens.list().filter(({ label }) => label === DEMO_PAIRING_LABELS.de || label === DEMO_PAIRING_LABELS.en);
}
