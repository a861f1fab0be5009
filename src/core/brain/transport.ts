import { errorText } from '../../shared/base/text.js';

/** The longest answer of a model is a hundredth of this; the longest list of models a tenth. */
const MAX_ANSWER_BYTES = 16 * 1024 * 1024;

export const MODELS_TIMEOUT_MS = 30_000;

/**
 * Sends a request to the address it names and to no other, and settles only with the whole answer: so the signal also
 * ends a server that stalls after the head.
 */
export async function fetchWhole(url: string | URL | Request, request: RequestInit): Promise<Response> {
  const { body, status, headers } = await fetch(url, { ...request, redirect: 'manual' });
  const chunks: Uint8Array[] = [];
  let bytes = 0;
  for await (const chunk of body ?? []) {
    bytes += chunk.length;
    if (bytes > MAX_ANSWER_BYTES) throw new Error('the answer is too large');
    chunks.push(chunk);
  }
  return new Response(bytes === 0 ? null : Buffer.concat(chunks), { status, headers });
}

/** "fetch failed" says nothing: the reason is its innermost cause, or the first of several addresses tried. */
export function transportReason(error: unknown): string {
  const cause = error instanceof AggregateError ? error.errors[0] : error instanceof Error ? error.cause : undefined;
  return cause instanceof Error ? transportReason(cause) : errorText(error);
}

/** Servers and HTTP clients like to quote the key that they refuse. */
export function withoutKey(text: string, apiKey: string | undefined): string {
  return apiKey ? text.replaceAll(apiKey, '…') : text;
}
