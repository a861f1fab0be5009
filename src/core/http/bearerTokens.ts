import { createHash, createHmac, randomBytes, timingSafeEqual } from 'node:crypto';
import type { TokenRecord } from './tokenFile.js';

const TOKEN_BYTES = 32;
const BEARER_HEADER = /^bearer[ \t]+(\S+)$/i;
const TOKEN_HASH = /^[0-9a-f]{64}$/i;
/** Stands in for a stored hash that is none, so that every record costs the same comparison. */
const NO_DIGEST = Buffer.alloc(32);

/** What the API needs of the issued tokens. */
export interface TokenStore {
  list(): readonly TokenRecord[];
  /** Notes when a token was used. May throw when that cannot be written. */
  touch(id: string, atMs: number): void;
}

export type BearerResult =
  | { readonly ok: true; readonly tokenId: string }
  | { readonly ok: false; readonly reason: 'malformed' | 'unknown_token' | 'origin_mismatch' };

/** A new token, in plain text for its calendar alone, and what is kept of it. */
export function generateToken(): { readonly token: string; readonly tokenHash: string } {
  const token = randomBytes(TOKEN_BYTES).toString('base64url');
  return { token, tokenHash: hashToken(token) };
}

export function hashToken(token: string): string {
  return createHash('sha256').update(token).digest('hex');
}

/** Tells whose token an `Authorization` header carries. Takes as long for a wrong token as for any right one. */
export function verifyBearer(header: string, origin: string, tokens: Pick<TokenStore, 'list'>): BearerResult {
  const token = BEARER_HEADER.exec(header.trim())?.[1];
  if (token === undefined) return { ok: false, reason: 'malformed' };
  const digest = digestOf(hashToken(token));
  const matches = tokens.list().filter(({ tokenHash }) => timingSafeEqual(digest, digestOf(tokenHash)));
  const [record] = matches;
  if (record === undefined) return { ok: false, reason: 'unknown_token' };
  return record.origin === origin ? { ok: true, tokenId: record.id } : { ok: false, reason: 'origin_mismatch' };
}

/**
 * Shows a calendar that whoever listens on a port has issued its token, without the token itself. The port is part of
 * the proof, so that no other program can pass the question on and the answer back.
 */
export function tokenProof(tokenHash: string, challenge: string, port: number): string {
  return createHmac('sha256', tokenHash.toLowerCase()).update(`${challenge}:${port}`).digest('hex');
}

function digestOf(tokenHash: string): Buffer {
  return TOKEN_HASH.test(tokenHash) ? Buffer.from(tokenHash, 'hex') : NO_DIGEST;
}
