import { parsePairingQuery } from '../../pairing/pairingInput.js';
import type { PairingRequests } from '../../pairing/pairingRequests.js';
import { errorResult, type RouteResult } from '../routeResult.js';

/** The calendar's side of the one-click pairing: it asks with the same id until the user has answered. */
export function pairingRoute(query: URLSearchParams, origin: string, pairing: PairingRequests): RouteResult {
  const asked = parsePairingQuery(query);
  if (asked === null) {
    const message =
      '`request` (base64url, 22 to 64 characters) and `client` (the name of the browser) are required, each once.';
    return errorResult(400, 'invalid_pairing', message);
  }
  if (!asked.cancel) return ask(pairing, origin, asked.request, asked.client);
  const withdrawn = pairing.withdraw(origin, asked.request);
  if (withdrawn === 'forbidden') return FORBIDDEN;
  const outcome = withdrawn === 'gone' ? 'pairing_expired' : 'pairing_withdrawn';
  return { status: 410, body: { state: 'expired' }, outcome, logDetail: asked.client };
}

function ask(pairing: PairingRequests, origin: string, request: string, client: string): RouteResult {
  const result = pairing.ask(origin, request, client);
  switch (result.kind) {
    case 'pending': {
      const { expiresInMs, created } = result;
      const body = { state: 'pending', expiresInMs };
      // The calendar asks every second or two; the first time is the one that says something.
      return created
        ? { status: 202, body, outcome: 'pairing_asked', logDetail: result.client }
        : { status: 202, body, quiet: true };
    }
    case 'granted': {
      const body = { state: 'granted', token: result.token };
      return { status: 200, body, outcome: 'pairing_granted', logDetail: result.client };
    }
    case 'denied':
    case 'expired': {
      const outcome = `pairing_${result.kind}`;
      return { status: 410, body: { state: result.kind }, outcome, logDetail: result.client };
    }
    case 'forbidden':
      return FORBIDDEN;
    case 'limited': {
      const headers = { 'Retry-After': String(result.retryAfterSec) };
      return errorResult(429, 'pairing_rate_limited', 'Too many questions to pair; try again later.', { headers });
    }
  }
}

const FORBIDDEN = errorResult(403, 'forbidden_origin', 'This question to pair was asked from another origin.', {
  outcome: 'pairing_forbidden_origin',
});
