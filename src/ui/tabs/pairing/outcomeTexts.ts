import { type BilingualText, t } from '../../../shared/i18n/texts.js';

/** How the access log tells the outcome of a request. A label without words, such as `not_found`, speaks for itself. */
export function outcomeText(outcome: string): string {
  const words = OUTCOME_WORDS.get(outcome);
  return words === undefined ? outcome : t(words);
}

const PREFLIGHT: BilingualText = { de: 'Vorabfrage des Browsers', en: 'browser preflight' };
const NO_SENDER: BilingualText = { de: 'ohne Absender abgewiesen', en: 'rejected, no sender' };

const OUTCOME_WORDS: ReadonlyMap<string, BilingualText> = new Map([
  ['ok', { de: 'gelesen', en: 'read' }],
  ['ok_anonymous', { de: 'nur Info, ohne Token', en: 'info only, without a token' }],
  ['preflight', PREFLIGHT],
  ['options', PREFLIGHT],
  ['unauthorized:missing', { de: 'ohne Token abgewiesen', en: 'rejected, no token' }],
  ['unauthorized:unknown_token', { de: 'unbekanntes oder widerrufenes Token', en: 'unknown or revoked token' }],
  ['unauthorized:malformed', { de: 'Token unlesbar', en: 'token unreadable' }],
  ['token_origin_mismatch', { de: 'Token einer anderen Adresse', en: 'token of another address' }],
  ['forbidden_origin:not_allowed', { de: 'Adresse nicht erlaubt', en: 'address not allowed' }],
  ['forbidden_origin:missing', NO_SENDER],
  ['forbidden_origin:null', NO_SENDER],
  ['forbidden_host', { de: 'falscher Host abgewiesen', en: 'rejected, wrong host' }],
  ['token_in_query', { de: 'Token in der Adresse – abgewiesen', en: 'token in the address – rejected' }],
  ['rate_limited', { de: 'zu viele Fehlversuche – gebremst', en: 'too many failed attempts – throttled' }],
  ['method_not_allowed', { de: 'Methode nicht erlaubt', en: 'method not allowed' }],
  ['request_body_rejected', { de: 'Anfrage abgewiesen', en: 'request rejected' }],
  ['uri_too_long', { de: 'Anfrage zu lang', en: 'request too long' }],
  ['invalid', { de: 'ungültige Anfrage', en: 'invalid request' }],
  ['internal_error', { de: 'Fehler in Novlet', en: 'error in Novlet' }],
  ['computation_timeout', { de: 'Berechnung zu lang – abgebrochen', en: 'computation too long – cancelled' }],
  ['pairing_asked', { de: 'Anfrage zum Koppeln', en: 'question to pair' }],
  ['pairing_granted', { de: 'Koppeln erlaubt', en: 'pairing allowed' }],
  ['pairing_denied', { de: 'Koppeln abgelehnt', en: 'pairing declined' }],
  ['pairing_expired', { de: 'Anfrage zum Koppeln abgelaufen', en: 'question to pair expired' }],
  ['pairing_withdrawn', { de: 'Anfrage zum Koppeln zurückgezogen', en: 'question to pair withdrawn' }],
  ['pairing_forbidden_origin', { de: 'Anfrage einer anderen Adresse', en: 'question of another address' }],
  ['pairing_rate_limited', { de: 'zu viele Anfragen zum Koppeln', en: 'too many questions to pair' }],
  ['invalid_pairing', { de: 'ungültige Anfrage zum Koppeln', en: 'invalid question to pair' }],
]);
