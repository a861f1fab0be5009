import type { BrainCandidate } from '../../shared/brain/candidates.js';
import type { BrainCall, BrainMessage, BrainReply } from '../../shared/brain/messages.js';
import type { BrainSettings } from '../../shared/bridge/assistant.js';
import { chatCompletion, listModels } from './chatClient.js';
import { claudeCompletion, claudeText, listClaudeModels } from './claudeClient.js';

/** What one request can ask of the provider that is set up. */
export interface BrainCalls {
  propose(messages: readonly BrainMessage[], candidates: readonly BrainCandidate[]): Promise<BrainReply>;
  readonly ask: BrainCall;
  /** Has a short deadline of its own and cannot be cancelled. */
  models(): Promise<string[]>;
}

export interface BrainCallOptions {
  readonly timeoutMs?: number;
  readonly signal?: AbortSignal;
  readonly claudeBaseURL?: string;
}

export function brainCalls(
  { provider, baseUrl, model, jsonMode }: BrainSettings,
  apiKey: string | undefined,
  { timeoutMs, signal, claudeBaseURL }: BrainCallOptions = {},
): BrainCalls {
  const request = { model, timeoutMs, signal };
  if (provider === 'claude') {
    const server = { apiKey, baseURL: claudeBaseURL };
    return {
      propose: (messages, candidates) => claudeCompletion({ ...server, ...request }, messages, candidates),
      ask: (messages) => claudeText({ ...server, ...request }, messages),
      models: () => listClaudeModels(server),
    };
  }
  const server = { apiKey, baseUrl };
  return {
    propose: (messages) => chatCompletion({ ...server, ...request, jsonMode }, messages),
    ask: (messages) => chatCompletion({ ...server, ...request, jsonMode: false }, messages),
    models: () => listModels(server),
  };
}
