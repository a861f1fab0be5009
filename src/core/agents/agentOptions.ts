import { type AgentPrivacyOptions, DEFAULT_PRIVACY_OPTIONS } from './sessionAccumulator.js';

export interface AgentOptions extends AgentPrivacyOptions {
  /** Messages further apart than this begin a new block. */
  readonly blockGapMinutes: number;
}

export const DEFAULT_AGENT_OPTIONS: AgentOptions = { ...DEFAULT_PRIVACY_OPTIONS, blockGapMinutes: 30 };
