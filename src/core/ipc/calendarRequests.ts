import type { ApiChange } from '../../shared/bridge/pairing.js';
import { PRODUCTION_ORIGINS } from '../../shared/config/origins.js';
import { type BilingualText, numberFormat, tf } from '../../shared/i18n/texts.js';
import { invalid, isPlainObject, type ValidationResult, valid } from '../../shared/model/validation.js';
import { fieldOf, readInteger, readString, YES_OR_NO } from './payload.js';

const MAX_PORT = 65_535;

const MAX_ORIGIN_LENGTH = 200;
const MAX_TYPED_ADDRESS_LENGTH = 2048;
const MAX_LABEL_LENGTH = 200;
const WILDCARD = '*';
const TOKEN_ID = /^[\w-]{1,128}$/;

const NO_ADDRESS: BilingualText = { de: 'Keine Adresse angegeben.', en: 'No address given.' };
const NO_CHANGE: BilingualText = { de: 'Keine Änderung angegeben.', en: 'No change given.' };
const NOT_AN_ADDRESS = {
  de: (example: string | undefined) => `Das ist keine gültige Adresse (erwartet wird z. B. ${example}).`,
  en: (example: string | undefined) => `This is not a valid address (expected is e.g. ${example}).`,
};
const BROWSER_FORM = {
  de: (origin: string) => `Bitte genau so schreiben, wie der Browser es sendet: ${origin}`,
  en: (origin: string) => `Write it exactly the way the browser sends it: ${origin}`,
};
const PORT_RANGE = {
  de: (max: string) => `Bitte eine ganze Zahl von 1 bis ${max} eingeben.`,
  en: (max: string) => `Enter a whole number from 1 to ${max}.`,
};

/** An origin of the list of allowed ones. It is compared with the browser's `Origin` header, so it has to be its form. */
export function validateAllowedOrigin(value: unknown): ValidationResult<string> {
  const refuse = (message: BilingualText | string) => invalid('origin', message);
  const text = readString(value, MAX_ORIGIN_LENGTH);
  if (!text) return refuse(NO_ADDRESS);
  if (text.includes(WILDCARD)) {
    return refuse({ de: 'Platzhalter sind nicht erlaubt.', en: 'Wildcards are not allowed.' });
  }
  const origin = text.replace(/\/$/, '');
  if (origin === '') return refuse(NO_ADDRESS);
  const url = parseUrl(origin);
  if (url === null) return refuse(tf(NOT_AN_ADDRESS, PRODUCTION_ORIGINS[0]));
  if (url.username !== '' || url.password !== '') {
    return refuse({
      de: 'Benutzername und Kennwort sind in einer Adresse nicht erlaubt.',
      en: 'User name and password are not allowed in an address.',
    });
  }
  if (url.search !== '' || url.hash !== '' || !['', '/'].includes(url.pathname)) {
    return refuse({
      de: 'Eine Adresse besteht nur aus https:// oder http://, dem Host und dem Port - ohne Pfad.',
      en: 'An address consists only of https:// or http://, the host and the port - without a path.',
    });
  }
  if (url.protocol === 'http:') {
    if (!['localhost', '127.0.0.1'].includes(url.hostname)) {
      return refuse({
        de: 'http:// ist nur für localhost und 127.0.0.1 erlaubt, sonst https://.',
        en: 'http:// is only allowed for localhost and 127.0.0.1, otherwise https://.',
      });
    }
    if (url.port === '') {
      return refuse({
        de: 'Bei http://localhost muss der Port angegeben werden.',
        en: 'With http://localhost, the port must be given.',
      });
    }
  } else if (url.protocol !== 'https:') {
    return refuse({
      de: 'Erlaubt sind nur https:// und http:// auf localhost.',
      en: 'Only https:// and http:// on localhost are allowed.',
    });
  }
  if (url.port === '0') {
    return refuse({
      de: `Der Port muss zwischen 1 und ${MAX_PORT} liegen.`,
      en: `The port must be between 1 and ${MAX_PORT}.`,
    });
  }
  return origin === url.origin ? valid(origin) : refuse(tf(BROWSER_FORM, url.origin));
}

/** The origin that a browser sends for what a person typed or pasted; anything unclear stays for the strict check. */
function originFromInput(value: unknown): unknown {
  if (typeof value !== 'string') return value;
  const text = value.trim();
  if (text === '' || text.includes(WILDCARD) || text.length > MAX_TYPED_ADDRESS_LENGTH) return text;
  const url = parseUrl(/^([a-z][a-z\d+.-]*:|\/)/i.test(text) ? text : `https://${text}`);
  const isUsable = url !== null && /^https?:$/.test(url.protocol) && url.username === '' && url.password === '';
  return isUsable ? url.origin : text;
}

export function validateKnownOrigin(payload: unknown, allowedOrigins: readonly string[]): ValidationResult<string> {
  const origin = readString(fieldOf(payload, 'origin'), MAX_ORIGIN_LENGTH);
  if (!origin) return invalid('origin', NO_ADDRESS);
  return allowedOrigins.includes(origin)
    ? valid(origin)
    : invalid('origin', {
        de: 'Diese Adresse steht nicht in der Liste der erlaubten Adressen.',
        en: 'This address is not in the list of allowed addresses.',
      });
}

export function validateNewOrigin(payload: unknown, allowedOrigins: readonly string[]): ValidationResult<string> {
  const origin = validateAllowedOrigin(originFromInput(fieldOf(payload, 'origin')));
  return origin.ok && allowedOrigins.includes(origin.value)
    ? invalid('origin', { de: 'Diese Adresse ist bereits eingetragen.', en: 'This address is already in the list.' })
    : origin;
}

export function validateTokenId(payload: unknown, knownIds: readonly string[]): ValidationResult<string> {
  if (!isPlainObject(payload)) return invalid('id', { de: 'Kein Token angegeben.', en: 'No token given.' });
  const id = readString(payload['id'], 128);
  if (id === undefined || !TOKEN_ID.test(id)) {
    return invalid('id', { de: 'Ungültige Token-Kennung.', en: 'Invalid token ID.' });
  }
  return knownIds.includes(id)
    ? valid(id)
    : invalid('id', { de: 'Dieses Token gibt es nicht (mehr).', en: 'This token does not exist (any more).' });
}

/** The label of a token; empty when none was given. */
export function validateLabel(payload: unknown): ValidationResult<string> {
  if (!isPlainObject(payload)) {
    return invalid('label', { de: 'Keine Bezeichnung angegeben.', en: 'No label given.' });
  }
  const label = readString(payload['label'] ?? '', MAX_LABEL_LENGTH);
  return label === undefined
    ? invalid('label', { de: 'Bezeichnung ist zu lang.', en: 'The label is too long.' })
    : valid(label.replace(/[\u0000-\u001f\u007f]/g, ' ').trim());
}

export function validateApiChange(payload: unknown): ValidationResult<ApiChange> {
  if (!isPlainObject(payload)) return invalid('api', NO_CHANGE);
  const { enabled } = payload;
  if (enabled !== undefined && typeof enabled !== 'boolean') return invalid('enabled', YES_OR_NO);
  const port = readInteger(payload['port'], 1, MAX_PORT);
  if (port === undefined && payload['port'] !== undefined) {
    return invalid('port', tf(PORT_RANGE, numberFormat().format(MAX_PORT)));
  }
  if (enabled === undefined && port === undefined) return invalid('api', NO_CHANGE);
  return valid({ ...(enabled !== undefined && { enabled }), ...(port !== undefined && { port }) });
}

function parseUrl(text: string): URL | null {
  try {
    return new URL(text);
  } catch {
    return null;
  }
}
