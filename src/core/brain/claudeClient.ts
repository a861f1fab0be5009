import type * as Sdk from '@anthropic-ai/sdk';
import { errorText, shorten } from '../../shared/base/text.js';
import { BRAIN_UNKNOWN_ID, type BrainCandidate } from '../../shared/brain/candidates.js';
import { BrainError, cancelledText, isSettingsStatus } from '../../shared/brain/errors.js';
import type { BrainMessage, BrainReply } from '../../shared/brain/messages.js';
import type { BrainProblem } from '../../shared/bridge/assistant.js';
import { type BilingualText, t } from '../../shared/i18n/texts.js';
import { fetchWhole, MODELS_TIMEOUT_MS, transportReason, withoutKey } from './transport.js';

const CLAUDE_BASE_URL = 'https://api.anthropic.com';
const DEFAULT_TIMEOUT_MS = 300_000;
const MAX_MODELS = 200;
const MODELS_PER_PAGE = 100;
/** Some dozens of blocks, and the reasoning before them. */
const MAX_TOKENS = 16_000;
const ERROR_TEXT_MAX = 500;

/** The client adds headers from the environment, which are meant for the gateway of a coding agent. */
const SENT_HEADERS = ['accept', 'content-type', 'user-agent', 'anthropic-version', 'anthropic-beta'];

export interface ClaudeServer {
  readonly apiKey?: string | undefined;
  readonly timeoutMs?: number | undefined;
  /** In place of the API's own address. */
  readonly baseURL?: string | undefined;
}

export interface ClaudeEndpoint extends ClaudeServer {
  readonly model: string;
  readonly signal?: AbortSignal | undefined;
}

/** A proposal. Its schema keeps the model from naming a target that is not on the list. */
export function claudeCompletion(
  endpoint: ClaudeEndpoint,
  messages: readonly BrainMessage[],
  candidates: readonly BrainCandidate[],
): Promise<BrainReply> {
  return claudeCall(endpoint, messages, { type: 'json_schema', schema: brainAnswerSchema(candidates) });
}

export function claudeText(endpoint: ClaudeEndpoint, messages: readonly BrainMessage[]): Promise<BrainReply> {
  return claudeCall(endpoint, messages);
}

export function listClaudeModels(server: ClaudeServer): Promise<string[]> {
  return withClient(server, server.timeoutMs ?? MODELS_TIMEOUT_MS, async (client) => {
    const ids: string[] = [];
    for await (const { id } of client.models.list({ limit: MODELS_PER_PAGE })) {
      if (ids.push(id) === MAX_MODELS) break;
    }
    return ids;
  });
}

function brainAnswerSchema(candidates: readonly BrainCandidate[]) {
  const objectOf = (properties: object) => ({
    type: 'object',
    properties,
    required: Object.keys(properties),
    additionalProperties: false,
  });
  const text = { type: 'string' };
  const block = objectOf({
    start: text,
    end: text,
    candidate: { ...text, enum: [...candidates.map(({ id }) => id), BRAIN_UNKNOWN_ID] },
    description: text,
    confidence: { type: 'number' },
    why: { type: 'array', items: text },
  });
  return objectOf({ blocks: { type: 'array', items: block } });
}

async function claudeCall(
  endpoint: ClaudeEndpoint,
  messages: readonly BrainMessage[],
  format?: Sdk.Anthropic.Beta.BetaJSONOutputFormat,
): Promise<BrainReply> {
  const textOf = (role: BrainMessage['role']) =>
    messages.flatMap((message) => (message.role === role ? message.content : [])).join('\n\n');
  const beginMs = performance.now();
  const answer = await withClient(endpoint, endpoint.timeoutMs ?? DEFAULT_TIMEOUT_MS, (client) =>
    client.beta.messages.create(
      {
        model: endpoint.model,
        max_tokens: MAX_TOKENS,
        // The API then asks another model when the first one declines.
        betas: ['server-side-fallback-2026-07-01'],
        fallbacks: 'default',
        system: textOf('system'),
        messages: [{ role: 'user', content: textOf('user') }],
        output_config: { effort: 'medium', ...(format && { format }) },
      },
      { signal: endpoint.signal },
    ),
  );
  const { model, usage } = answer;
  return {
    content: contentOf(answer),
    usage: usage ? { promptTokens: usage.input_tokens, completionTokens: usage.output_tokens } : null,
    durationMs: Math.round(performance.now() - beginMs),
    model,
  };
}

function contentOf({ stop_reason, stop_details, content }: Sdk.Anthropic.Beta.BetaMessage): string {
  if (stop_reason === 'refusal') {
    const category = (stop_details && 'category' in stop_details && stop_details.category) || 'no category';
    throw failure('none', {
      de: `Claude hat die Anfrage abgelehnt (${category}), auch das Ersatzmodell.`,
      en: `Claude declined the request (${category}), the fallback as well`,
    });
  }
  if (stop_reason === 'max_tokens') {
    throw failure('none', {
      de: `Die Antwort von Claude wurde nach ${MAX_TOKENS} Tokens abgeschnitten.`,
      en: `Claude's answer was cut off at ${MAX_TOKENS} tokens`,
    });
  }
  const blocks = Array.isArray(content) ? content : [];
  const text = blocks.map((block) => (block.type === 'text' ? block.text : '')).join('');
  if (text.trim() !== '') return text;
  throw failure('retry', { de: 'Claude hat ohne Text geantwortet.', en: 'Claude answered without text' });
}

/** The client takes whatever it is not given from the environment: address, credentials, logging, tracing. */
async function withClient<Value>(
  { apiKey, baseURL = CLAUDE_BASE_URL }: ClaudeServer,
  timeoutMs: number,
  call: (client: Sdk.Anthropic) => Promise<Value>,
): Promise<Value> {
  if (!apiKey) {
    throw failure('settings', { de: 'Für Claude ist kein Schlüssel gespeichert.', en: 'No key is stored for Claude.' });
  }
  // Loaded now: most users never ask, and the start stays short.
  const sdk = await import('@anthropic-ai/sdk');
  const client = new sdk.Anthropic({
    apiKey,
    baseURL,
    timeout: timeoutMs,
    maxRetries: 0,
    logLevel: 'off',
    openTelemetry: false,
    fetch: (url, request) => {
      const headers = [...new Headers(request?.headers)].filter(([name]) => SENT_HEADERS.includes(name));
      return fetchWhole(url, { ...request, headers: [...headers, ['x-api-key', apiKey]] });
    },
  });
  try {
    return await call(client);
  } catch (error) {
    throw claudeError(sdk, error, timeoutMs, apiKey);
  }
}

function claudeError(sdk: typeof Sdk, error: unknown, timeoutMs: number, apiKey: string): Error {
  const told = (text: string) => shorten(withoutKey(text, apiKey), ERROR_TEXT_MAX);
  if (error instanceof sdk.APIUserAbortError) return new BrainError(cancelledText(), 'cancelled');
  if (error instanceof sdk.APIConnectionTimeoutError) {
    const seconds = Math.round(timeoutMs / 1_000);
    return failure('retry', {
      de: `Claude hat nicht innerhalb von ${seconds} s geantwortet.`,
      en: `Claude did not answer within ${seconds} s`,
    });
  }
  if (error instanceof sdk.APIConnectionError) {
    const reason = told(transportReason(error));
    return failure('retry', {
      de: `Claude ist nicht erreichbar (${reason}).`,
      en: `Claude is not reachable (${reason})`,
    });
  }
  if (error instanceof sdk.APIError && error.status !== undefined) {
    // The client's own message repeats the status in front of the server's words.
    return statusError(error.status, told(error.apiMessage ?? error.message));
  }
  return new Error(told(errorText(error)));
}

function statusError(status: number, message: string): BrainError {
  switch (status) {
    case 401:
      return failure('settings', {
        de: 'Claude hat den Schlüssel abgelehnt (401). Bitte unter Einstellungen › KI prüfen und neu verbinden.',
        en: 'Claude refused the key (401). Check it under Settings › AI and connect again.',
      });
    case 429:
      return failure('retry', {
        de: 'Claude ist ausgelastet oder das Limit des Schlüssels ist erreicht (429). Später noch einmal, oder mit weniger Tagen.',
        en: 'Claude is rate limited (429): try again later or with fewer days',
      });
    default:
      return failure(isSettingsStatus(status) ? 'settings' : 'retry', {
        de: `Claude antwortete mit ${status}: ${message}`,
        en: `Claude answered ${status}: ${message}`,
      });
  }
}

function failure(problem: BrainProblem, message: BilingualText): BrainError {
  return new BrainError(t(message), problem);
}
