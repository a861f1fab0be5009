import { isPlainObject } from '../../shared/model/validation.js';

/** The only names a question can show for who asks: text of a web page never stands next to the button that allows it. */
const PAIRING_KNOWN_CLIENTS = ['Edge', 'Opera', 'Firefox', 'Chrome', 'Safari', 'Browser'] as const;

export type PairingClient = (typeof PAIRING_KNOWN_CLIENTS)[number];

const DEFAULT_CLIENT: PairingClient = 'Browser';

/** Base64url: at least 128 bits of the calendar's randomness. */
const REQUEST_ID = /^[\w-]{22,64}$/;

/** What a calendar asks of the pairing route. */
interface PairingQuery {
  readonly request: string;
  readonly client: PairingClient;
  /** The calendar takes its question back. */
  readonly cancel: boolean;
}

export function isPairingRequestId(value: unknown): value is string {
  return typeof value === 'string' && REQUEST_ID.test(value);
}

/** A browser we don't know may pair like any other. */
export function pairingClientName(value: unknown): PairingClient {
  const name = typeof value === 'string' ? value.trim() : '';
  return PAIRING_KNOWN_CLIENTS.find((known) => known === name) ?? DEFAULT_CLIENT;
}

/** Null when a parameter is missing, malformed or given twice. */
export function parsePairingQuery(query: URLSearchParams): PairingQuery | null {
  const [request, ...otherRequests] = query.getAll('request');
  const [client, ...otherClients] = query.getAll('client');
  const [cancel, ...otherCancels] = query.getAll('cancel');
  const isAmbiguous = otherRequests.length + otherClients.length + otherCancels.length > 0;
  if (isAmbiguous || !isPairingRequestId(request) || client === undefined) return null;
  if (cancel !== undefined && cancel !== '1') return null;
  return { request, client: pairingClientName(client), cancel: cancel !== undefined };
}

/** Reads what a window sends when the user has answered. */
export function validatePairingAnswer(
  payload: unknown,
):
  | { readonly ok: true; readonly request: string; readonly allow: boolean }
  | { readonly ok: false; readonly message: string } {
  if (!isPlainObject(payload)) return { ok: false, message: 'The answer must be an object.' };
  const { request, allow } = payload;
  if (!isPairingRequestId(request)) return { ok: false, message: 'request is not the id of a question to pair.' };
  if (typeof allow !== 'boolean') return { ok: false, message: 'allow must be true or false.' };
  return { ok: true, request, allow };
}
