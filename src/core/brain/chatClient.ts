import { shorten, trimEndOf } from '../../shared/base/text.js';
import { BrainError, cancelledText, isSettingsStatus } from '../../shared/brain/errors.js';
import type { BrainMessage, BrainReply } from '../../shared/brain/messages.js';
import { collator, t } from '../../shared/i18n/texts.js';
import { fieldOf } from '../ipc/payload.js';
import { fetchWhole, MODELS_TIMEOUT_MS, transportReason, withoutKey } from './transport.js';

// The client for every server that speaks the chat-completions protocol, on this machine or anywhere else.

const DEFAULT_TIMEOUT_MS = 120_000;
const ERROR_TEXT_MAX = 300;
const NOT_CHAT = /embedding|tts|whisper|transcribe|audio|realtime|image|dall-e|moderation|search|davinci|babbage/i;

export interface ChatServer {
  readonly baseUrl: string;
  readonly apiKey?: string | undefined;
  /** Of each attempt. */
  readonly timeoutMs?: number | undefined;
  readonly signal?: AbortSignal | undefined;
}

export interface ChatEndpoint extends ChatServer {
  readonly model: string;
  /** Asks for a JSON object unless false. */
  readonly jsonMode?: boolean;
}

/** Asks again without a field that the server refuses: reasoning models take no temperature, some servers no JSON mode. */
export async function chatCompletion(endpoint: ChatEndpoint, messages: readonly BrainMessage[]): Promise<BrainReply> {
  const beginMs = performance.now();
  const optional = new Map<string, unknown>([['temperature', 0]]);
  if (endpoint.jsonMode !== false) optional.set('response_format', { type: 'json_object' });
  for (;;) {
    const body = JSON.stringify({ model: endpoint.model, messages, ...Object.fromEntries(optional) });
    const response = await send(endpoint, '/chat/completions', { method: 'POST', body });
    if (response.ok) return replyOf(await response.json(), Math.round(performance.now() - beginMs));
    const complaint = await errorMessage(response);
    const refused = [...optional.keys()].find((name) => complaint.toLowerCase().includes(name));
    if (response.status !== 400 || refused === undefined) throw statusError(response.status, complaint, endpoint);
    optional.delete(refused);
  }
}

/** The models that can chat, newest first. */
export async function listModels(server: Omit<ChatServer, 'signal'>): Promise<string[]> {
  const response = await send({ ...server, timeoutMs: server.timeoutMs ?? MODELS_TIMEOUT_MS }, '/models', {});
  if (!response.ok) throw statusError(response.status, await errorMessage(response), server);
  const entries = fieldOf(await response.json(), 'data');
  return (Array.isArray(entries) ? entries : [])
    .flatMap((entry) => {
      const [id, created] = [fieldOf(entry, 'id'), fieldOf(entry, 'created')];
      const canChat = typeof id === 'string' && id !== '' && !NOT_CHAT.test(id);
      return canChat ? { id, created: typeof created === 'number' ? created : 0 } : [];
    })
    .sort((a, b) => b.created - a.created || collator().compare(a.id, b.id))
    .map(({ id }) => id);
}

async function send(server: ChatServer, path: string, request: RequestInit): Promise<Response> {
  const { apiKey, signal, timeoutMs = DEFAULT_TIMEOUT_MS } = server;
  const url = endpointUrl(server.baseUrl, path);
  const headers = { 'Content-Type': 'application/json', ...(apiKey && { Authorization: `Bearer ${apiKey}` }) };
  const deadline = AbortSignal.timeout(timeoutMs);
  try {
    return await fetchWhole(url, { ...request, headers, signal: AbortSignal.any([deadline, signal ?? deadline]) });
  } catch (error) {
    if (signal?.aborted) throw new BrainError(cancelledText(), 'cancelled');
    const seconds = Math.round(timeoutMs / 1_000);
    const reason = withoutKey(transportReason(error), apiKey);
    const message = deadline.aborted
      ? {
          de: `Das Modell hat nicht innerhalb von ${seconds} s geantwortet.`,
          en: `the AI did not answer within ${seconds} s`,
        }
      : { de: `Der Endpoint ist nicht erreichbar (${reason}).`, en: `the AI endpoint is not reachable (${reason})` };
    throw new BrainError(t(message), 'retry');
  }
}

function endpointUrl(baseUrl: string, path: string): URL {
  const url = new URL(trimEndOf(baseUrl.trim(), '/') + path);
  if (url.protocol === 'http:' || url.protocol === 'https:') return url;
  const message = t({
    de: `Die Adresse muss mit http oder https beginnen, nicht mit ${url.protocol}`,
    en: `the AI endpoint must be http or https, not ${url.protocol}`,
  });
  throw new BrainError(message, 'settings');
}

function replyOf(answer: unknown, durationMs: number): BrainReply {
  const choices = fieldOf(answer, 'choices');
  const content = fieldOf(fieldOf(Array.isArray(choices) ? choices[0] : null, 'message'), 'content');
  if (typeof content !== 'string' || content.trim() === '') {
    const message = t({ de: 'Der Endpoint hat ohne Text geantwortet.', en: 'the AI endpoint answered without text' });
    throw new BrainError(message, 'retry');
  }
  const promptTokens = fieldOf(fieldOf(answer, 'usage'), 'prompt_tokens');
  const completionTokens = fieldOf(fieldOf(answer, 'usage'), 'completion_tokens');
  const isCounted = typeof promptTokens === 'number' && typeof completionTokens === 'number';
  const model = fieldOf(answer, 'model');
  return {
    content,
    usage: isCounted ? { promptTokens, completionTokens } : null,
    durationMs,
    ...(typeof model === 'string' && { model }),
  };
}

/** The server's own words; empty where a proxy answered with a page. */
async function errorMessage(response: Response): Promise<string> {
  const error = fieldOf(await response.json().catch(() => null), 'error');
  const message = typeof error === 'string' ? error : fieldOf(error, 'message');
  return typeof message === 'string' ? message : '';
}

function statusError(status: number, complaint: string, { apiKey }: ChatServer): BrainError {
  const detail = complaint && `: ${shorten(withoutKey(complaint, apiKey), ERROR_TEXT_MAX)}`;
  const message = t({
    de:
      status === 401
        ? `Der Endpoint hat den Schlüssel abgelehnt (401${detail}). Bitte unter Einstellungen › KI prüfen.`
        : `Der Endpoint antwortete mit ${status}${detail}`,
    en: `the AI endpoint answered ${status}${detail}`,
  });
  return new BrainError(message, isSettingsStatus(status) ? 'settings' : 'retry');
}
