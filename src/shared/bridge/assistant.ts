export type BrainProvider = 'openai' | 'claude';

export interface BrainSettings {
  readonly provider: BrainProvider;
  /** Of the OpenAI-compatible server. */
  readonly baseUrl: string;
  /** Empty until the user chose one. */
  readonly model: string;
  readonly jsonMode: boolean;
  /** Path of a bookings export whose targets a proposal may use; empty for none. */
  readonly exportFile: string;
}

/** The settings and what is known of the keys, which never reach a window. */
export interface BrainSettingsView extends BrainSettings {
  readonly hasKey: boolean;
  readonly hasClaudeKey: boolean;
  /** A key is stored, but this user can no longer decrypt it. */
  readonly keyUnreadable: boolean;
  readonly claudeKeyUnreadable: boolean;
  readonly encryptionAvailable: boolean;
  /** The system asks for a password before it encrypts or decrypts a key. */
  readonly vaultLocked: boolean;
}

export interface BrainSettingsChange extends Omit<BrainSettings, 'provider'> {
  readonly provider?: BrainProvider;
  /** Null removes the provider's key; absent or empty keeps it, unless `baseUrl` names another server. */
  readonly apiKey?: string | null;
}

/**
 * Why the assistant gave no answer: the request itself is not possible (`none`), the setup is wrong, it may work at
 * another moment, or the user cancelled.
 */
export type BrainProblem = 'none' | 'settings' | 'retry' | 'cancelled';

export type BrainResult<Value> =
  | { readonly ok: true; readonly value: Value }
  | { readonly ok: false; readonly message: string; readonly problem: BrainProblem };

/** A topic of a day as the window sums it up. */
export interface ProposalTopic {
  readonly key: string;
  readonly label: string;
  readonly ms: number;
}

/** The bookings that the assistant proposes for one day. */
export interface BrainProposal extends BrainCallFacts {
  readonly dayKey: string;
  readonly blocks: readonly ProposedBlock[];
  /** What was wrong with the model's answer. */
  readonly problems: readonly string[];
  /** How many targets it could choose from. */
  readonly candidates: number;
  readonly periods: readonly { readonly beginMs: number; readonly endMs: number; readonly presentMinutes: number }[];
  /** The day has too many rows: the model saw none that begins from here on. */
  readonly cutAtMs?: number;
  /** The lines that were sent. */
  readonly digest: readonly string[];
}

export interface ProposedBlock {
  readonly beginMs: number;
  readonly endMs: number;
  /** Null for unknown. */
  readonly target: string | null;
  readonly description: string;
  /** 0 to 1. */
  readonly confidence: number;
  readonly why: readonly string[];
}

export interface BrainAnswer extends BrainCallFacts {
  readonly question: string;
  readonly fromDayKey: string;
  readonly toDayKey: string;
  /** The text that was sent with the question. */
  readonly facts: string;
  readonly answer: string;
}

export interface BrainCallFacts {
  readonly model: string | null;
  readonly durationMs: number;
  readonly promptTokens: number | null;
  readonly completionTokens: number | null;
}
