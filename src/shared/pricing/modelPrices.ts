/** The published price tables that are compared by hand, each with a date of its own. */
export type PricingProvider = 'claude' | 'openai';

/** List prices of one model in US dollars per million tokens. */
export interface ModelPricingEntry {
  /** The lower-case id, or the part of an id, that names the model. */
  readonly family: string;
  readonly name: string;
  readonly inputPerMillion: number;
  readonly outputPerMillion: number;
  readonly cacheReadPerMillion: number;
  /** Absent for `claude`. */
  readonly provider?: 'openai';
}

/** Copilot runs the models of others but bills credits, so its usage has model keys of its own. */
export const COPILOT_MODEL_PREFIX = 'copilot/';

/** The model Claude Code names on lines that it generated locally. */
export const SYNTHETIC_MODEL = '<synthetic>';

/** The month in which each table was last compared with the published list. */
export const PRICING_AS_OF = '2026-06';
export const OPENAI_PRICING_AS_OF = '2026-10';
export const PRICING_AS_OF_BY_PROVIDER: Readonly<Record<PricingProvider, string>> = {
  claude: PRICING_AS_OF,
  openai: OPENAI_PRICING_AS_OF,
};

/** Every version has a row, also where it costs the same as the one before it. */
export const MODEL_PRICING: readonly ModelPricingEntry[] = [
  claude('fable-5-1', 'Fable 5.1', 10, 50, 0.25),
  claude('fable-5', 'Fable 5', 10, 50, 0.25),
  claude('mythos-5-1', 'Mythos 5.1', 10, 50, 0.25),
  claude('mythos-5', 'Mythos 5', 10, 50, 0.25),
  claude('opus-5-5', 'Opus 5.5', 4, 20, 0.2),
  claude('opus-5', 'Opus 5', 5, 25, 0.5),
  claude('opus-4-8', 'Opus 4.8', 5, 25, 0.5),
  claude('opus-4-7', 'Opus 4.7', 5, 25, 0.5),
  claude('opus-4-6', 'Opus 4.6', 5, 25, 0.5),
  claude('opus-4-5', 'Opus 4.5', 5, 25, 0.5),
  claude('sonnet-5-5', 'Sonnet 5.5', 2, 10, 0.2),
  claude('sonnet-5', 'Sonnet 5', 2, 10, 0.2),
  claude('sonnet-4-6', 'Sonnet 4.6', 3, 15, 0.3),
  claude('sonnet-4-5', 'Sonnet 4.5', 3, 15, 0.3),
  claude('sonnet-4', 'Sonnet 4', 3, 15, 0.3),
  claude('haiku-4-5', 'Haiku 4.5', 1, 5, 0.1),
];

/** Standard tier. A model without a price for cached input bills it as input. */
export const OPENAI_MODEL_PRICING: readonly ModelPricingEntry[] = [
  openai('gpt-6-astra', 'GPT-6 Astra', 10, 1, 50),
  openai('gpt-6.1-sol', 'GPT-6.1 Sol', 2, 0.1, 10),
  openai('gpt-6-sol', 'GPT-6 Sol', 2, 0.2, 10),
  openai('gpt-6-luna', 'GPT-6 Luna', 0.1, 0.01, 0.5),
  openai('gpt-5.6-sol', 'GPT-5.6 Sol', 4, 0.4, 20),
  openai('gpt-5.6-terra', 'GPT-5.6 Terra', 2, 0.2, 12),
  openai('gpt-5.6-luna', 'GPT-5.6 Luna', 0.2, 0.02, 1.2),
  openai('gpt-5.5-pro', 'GPT-5.5 Pro', 30, 30, 180),
  openai('gpt-5.5', 'GPT-5.5', 5, 0.5, 30),
  openai('gpt-5.4-pro', 'GPT-5.4 Pro', 30, 30, 180),
  openai('gpt-5.4-mini', 'GPT-5.4 mini', 0.75, 0.075, 4.5),
  openai('gpt-5.4-nano', 'GPT-5.4 nano', 0.2, 0.02, 1.25),
  openai('gpt-5.4', 'GPT-5.4', 2.5, 0.25, 15),
  openai('gpt-5.3-codex', 'GPT-5.3 Codex', 1.75, 0.175, 14),
  openai('gpt-5.2-pro', 'GPT-5.2 Pro', 21, 21, 168),
  openai('gpt-5.2', 'GPT-5.2', 1.75, 0.175, 14),
  openai('gpt-5.1', 'GPT-5.1', 1.25, 0.125, 10),
  openai('gpt-5-pro', 'GPT-5 Pro', 15, 15, 120),
  openai('gpt-5-mini', 'GPT-5 mini', 0.25, 0.025, 2),
  openai('gpt-5-nano', 'GPT-5 nano', 0.05, 0.005, 0.4),
  openai('gpt-5', 'GPT-5', 1.25, 0.125, 10),
];

/** Free, and not the same as a model without a price. */
const SYNTHETIC_ENTRY = claude(SYNTHETIC_MODEL, 'lokal erzeugt', 0, 0, 0);

const OPENAI_BY_ID = new Map(OPENAI_MODEL_PRICING.map((entry) => [entry.family, entry]));

/** The date at the end of an OpenAI id, as in `gpt-5-2025-08-07` and `gpt-5.5-20260423`. */
const SNAPSHOT_SUFFIX = /-(?:\d{4}-\d{2}-\d{2}|\d{8})$/;

const UNKNOWN_NAME = 'unbekannt';

/** Reports price the same few ids thousands of times. Bounded: the ids come from transcripts. */
const lookups = new Map<string, ModelPricingEntry | null>();
const MAX_LOOKUPS = 1_000;

/**
 * The prices of a model, or null. A model newer than the tables has none: it never borrows the
 * price of an older relative.
 */
export function pricingForModel(modelId: unknown): ModelPricingEntry | null {
  if (typeof modelId !== 'string') return null;
  const known = lookups.get(modelId);
  if (known !== undefined) return known;
  const entry = lookUp(modelId.trim().toLowerCase());
  if (lookups.size >= MAX_LOOKUPS) lookups.clear();
  lookups.set(modelId, entry);
  return entry;
}

function lookUp(id: string): ModelPricingEntry | null {
  if (id === '' || id.startsWith(COPILOT_MODEL_PREFIX)) return null;
  if (id === SYNTHETIC_MODEL) return SYNTHETIC_ENTRY;
  const openAiId = id.startsWith('openai/') ? id.slice('openai/'.length) : id;
  return (
    OPENAI_BY_ID.get(openAiId) ??
    OPENAI_BY_ID.get(openAiId.replace(SNAPSHOT_SUFFIX, '')) ??
    MODEL_PRICING.find((entry) => familyMatches(id, entry.family)) ??
    null
  );
}

/**
 * Tells whether a lower-case id names a Claude family: as a whole word and not followed by a
 * version number, so that `opus-5` is named in `claude-opus-5-20260401` and not in `claude-opus-5-5`.
 */
export function familyMatches(id: string, family: string): boolean {
  for (let at = id.indexOf(family); at !== -1; at = id.indexOf(family, at + 1)) {
    const before = id.slice(0, at);
    const after = id.slice(at + family.length);
    if (!/[a-z0-9]$/.test(before) && !/^(?:[a-z0-9]|[-.]\d{1,2}(?!\d))/.test(after)) return true;
  }
  return false;
}

/** The table that holds the model's price, or null for a model without one. */
export function pricingProviderOf(modelId: unknown): PricingProvider | null {
  const entry = pricingForModel(modelId);
  return entry === null ? null : (entry.provider ?? 'claude');
}

export function isCopilotModel(modelId: unknown): modelId is string {
  return typeof modelId === 'string' && modelId.startsWith(COPILOT_MODEL_PREFIX);
}

/** What the window calls a model. */
export function friendlyModelName(modelId: unknown): string {
  if (typeof modelId !== 'string' || modelId === '') return UNKNOWN_NAME;
  if (isCopilotModel(modelId)) return friendlyModelName(modelId.slice(COPILOT_MODEL_PREFIX.length));
  return pricingForModel(modelId)?.name ?? modelId;
}

function claude(
  family: string,
  name: string,
  inputPerMillion: number,
  outputPerMillion: number,
  cacheReadPerMillion: number,
): ModelPricingEntry {
  return { family, name, inputPerMillion, outputPerMillion, cacheReadPerMillion };
}

/** The columns stand as in the published list: input, cached input, output. */
function openai(
  family: string,
  name: string,
  inputPerMillion: number,
  cacheReadPerMillion: number,
  outputPerMillion: number,
): ModelPricingEntry {
  return {
    family,
    name,
    inputPerMillion,
    outputPerMillion,
    cacheReadPerMillion,
    provider: 'openai',
  };
}
