import type { IncomingHttpHeaders, IncomingMessage } from 'node:http';
import { type TokenStore, verifyBearer } from './bearerTokens.js';
import type { FailureRateLimiter } from './failureRateLimiter.js';
import { routePath, targetPath, targetQuery } from './requestTarget.js';
import {
  errorResult,
  METHOD_NOT_ALLOWED,
  type ResponseHeaders,
  type RouteResult,
  unauthorized,
} from './routeResult.js';

export const INFO_PATH = '/api/v1/info';
export const PAIRING_PATH = '/api/v1/pairing';

/** What an allowed origin may read without a token. */
const PUBLIC_PATHS: readonly string[] = [INFO_PATH, PAIRING_PATH];

const MAX_TARGET_LENGTH = 2048;
const PREFLIGHT_MAX_AGE_SEC = 600;
/** Longest text of a caller that goes into the access log, in UTF-16 units. */
const MAX_LOGGED_LENGTH = 200;

/** The headers that every answer carries. */
export const HARDENED_HEADERS: ResponseHeaders = {
  'Content-Type': 'application/json; charset=utf-8',
  'Cache-Control': 'no-store',
  'X-Content-Type-Options': 'nosniff',
  'Cross-Origin-Resource-Policy': 'same-origin',
  'Referrer-Policy': 'no-referrer',
};

export interface Gate {
  /** The port the server really listens on. */
  readonly port: number;
  readonly allowedOrigins: readonly string[];
  readonly tokens: Pick<TokenStore, 'list'>;
  readonly rateLimiter: FailureRateLimiter;
}

/** What becomes of a request: the gate answers it, or lets it go on to its route. */
export type Decision = AnsweredRequest | AllowedRequest;

interface SeenRequest {
  /** What every answer to this caller carries. */
  readonly headers: ResponseHeaders;
  /** For the access log: without the query, cut to a length that may be kept. */
  readonly path: string;
}

interface AnsweredRequest extends SeenRequest {
  readonly kind: 'reject' | 'preflight';
  /** Null for a request that names none. */
  readonly origin: string | null;
  readonly result: RouteResult;
}

export interface AllowedRequest extends SeenRequest {
  readonly kind: 'allow';
  readonly origin: string;
  /** Null on a public path that was asked for without a token. */
  readonly tokenId: string | null;
}

/**
 * Decides about a request. Every page in the user's browser can send one here, and only the calendar may read an answer.
 *
 * The order of the checks is part of the contract. Until the origin is known to be allowed, no answer carries a header
 * that would let a page read it; from then on every answer does, so that the calendar can read its errors too.
 */
export function evaluateRequest(request: Pick<IncomingMessage, 'method' | 'url' | 'headers'>, gate: Gate): Decision {
  const { headers, method = '', url: target = '/' } = request;
  const path = truncate(targetPath(target));

  const refusal = refuseUnheard(method, target, headers, gate.port);
  const origin = allowedOrigin(headers.origin, gate.allowedOrigins);
  if (refusal !== null || origin === null) {
    const result = refusal ?? forbiddenOrigin(headers.origin);
    const presented = headers.origin === undefined ? null : truncate(headers.origin);
    return { kind: 'reject', result, headers: HARDENED_HEADERS, origin: presented, path };
  }

  const caller = {
    headers: { ...HARDENED_HEADERS, 'Access-Control-Allow-Origin': origin, Vary: 'Origin' },
    origin,
    path,
  };
  if (method === 'OPTIONS') return { kind: 'preflight', result: preflight(headers), ...caller };
  const authentication = authenticate(target, headers.authorization ?? '', origin, gate);
  return 'status' in authentication
    ? { kind: 'reject', result: authentication, ...caller }
    : { kind: 'allow', ...authentication, ...caller };
}

/** What is wrong with a request whoever sent it. */
function refuseUnheard(method: string, target: string, headers: IncomingHttpHeaders, port: number): RouteResult | null {
  if (!addressesApi(headers.host, port)) {
    return errorResult(403, 'forbidden_host', 'The Host header does not address the local API.');
  }
  if (method !== 'GET' && method !== 'OPTIONS') return METHOD_NOT_ALLOWED;
  if (target.length > MAX_TARGET_LENGTH) return errorResult(414, 'uri_too_long', 'The request target is too long.');
  if (announcesBody(headers)) {
    const outcome = 'request_body_rejected';
    return errorResult(400, 'invalid_request', 'Request bodies are not accepted.', { outcome });
  }
  return null;
}

/** A page that reaches the port through a DNS name of its own sends that name, and is stopped here. */
function addressesApi(host: string | undefined, port: number): boolean {
  const name = host?.trim().toLowerCase();
  return name === `127.0.0.1:${port}` || name === `localhost:${port}`;
}

function announcesBody(headers: IncomingHttpHeaders): boolean {
  const hasEncoding = (headers['transfer-encoding'] ?? '').trim() !== '';
  return hasEncoding || Number.parseInt(headers['content-length'] ?? '', 10) > 0;
}

/** The origin if the list holds exactly it. Wildcards and opaque origins never count, even where a file lists them. */
function allowedOrigin(origin: string | undefined, allowedOrigins: readonly string[]): string | null {
  if (!origin || origin === 'null' || origin === '*') return null;
  return allowedOrigins.includes(origin) ? origin : null;
}

function forbiddenOrigin(origin: string | undefined): RouteResult {
  const reason = origin ? (origin === 'null' ? 'null' : 'not_allowed') : 'missing';
  const outcome = `forbidden_origin:${reason}`;
  return errorResult(403, 'forbidden_origin', 'The Origin header is missing or not allowed.', { outcome });
}

/** A browser asks first whether a page may send its token. */
function preflight(headers: IncomingHttpHeaders): RouteResult {
  const asksForNetwork = String(headers['access-control-request-private-network']).trim().toLowerCase() === 'true';
  return {
    status: 204,
    headers: {
      'Access-Control-Allow-Methods': 'GET, OPTIONS',
      'Access-Control-Allow-Headers': 'Authorization, Content-Type',
      'Access-Control-Max-Age': String(PREFLIGHT_MAX_AGE_SEC),
      ...(asksForNetwork && { 'Access-Control-Allow-Private-Network': 'true' }),
    },
    outcome: headers['access-control-request-method'] === undefined ? 'options' : 'preflight',
  };
}

function authenticate(
  target: string,
  authorization: string,
  origin: string,
  { tokens, rateLimiter }: Gate,
): RouteResult | { readonly tokenId: string | null } {
  const query = targetQuery(target);
  if (query.has('token') || query.has('access_token')) {
    // An address ends up in histories and logs.
    const outcome = 'token_in_query';
    return errorResult(400, 'invalid_request', 'Tokens must be sent in the Authorization header.', { outcome });
  }
  const retryAfterSec = rateLimiter.retryAfterSec(origin);
  if (retryAfterSec > 0) {
    const headers = { 'Retry-After': String(retryAfterSec) };
    return errorResult(429, 'rate_limited', 'Too many failed authentication attempts.', { headers });
  }
  if (authorization.trim() === '') {
    const isPublic = PUBLIC_PATHS.includes(routePath(target));
    return isPublic ? { tokenId: null } : unauthorized('A bearer token is required.', 'unauthorized:missing');
  }
  const bearer = verifyBearer(authorization, origin, tokens);
  if (bearer.ok) return { tokenId: bearer.tokenId };
  rateLimiter.recordFailure(origin);
  if (bearer.reason !== 'origin_mismatch') {
    return unauthorized('The bearer token is invalid.', `unauthorized:${bearer.reason}`);
  }
  const outcome = 'token_origin_mismatch';
  return errorResult(403, 'forbidden_origin', 'The token is not valid for this origin.', { outcome });
}

function truncate(text: string): string {
  return text.length > MAX_LOGGED_LENGTH ? `${text.slice(0, MAX_LOGGED_LENGTH)}…` : text;
}
