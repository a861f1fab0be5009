import type { BrainCallFacts } from '../bridge/assistant.js';

export interface BrainMessage {
  readonly role: 'system' | 'user';
  readonly content: string;
}

export interface BrainReply {
  /** Never blank. */
  readonly content: string;
  /** Null unless the server reported both. */
  readonly usage: { readonly promptTokens: number; readonly completionTokens: number } | null;
  /** Of all attempts together. */
  readonly durationMs: number;
  /** The model that the server says answered. */
  readonly model?: string;
}

/** One request to whichever provider is set up. */
export type BrainCall = (messages: readonly BrainMessage[]) => Promise<BrainReply>;

export function callFactsOf({ model, durationMs, usage }: BrainReply): BrainCallFacts {
  return {
    model: model ?? null,
    durationMs,
    promptTokens: usage?.promptTokens ?? null,
    completionTokens: usage?.completionTokens ?? null,
  };
}

/** A local reasoning model puts its thinking in front of the answer. An opening tag without an end stays. */
export function withoutThinking(text: string): string {
  let kept = '';
  let keptFrom = 0;
  let openedAt: number | null = null;
  for (const { 0: tag, 1: slash, index } of text.matchAll(/<(\/?)think>/gi)) {
    if (slash === '') openedAt ??= index;
    else if (openedAt !== null) {
      kept += text.slice(keptFrom, openedAt);
      keptFrom = index + tag.length;
      openedAt = null;
    }
  }
  return kept + text.slice(keptFrom);
}
