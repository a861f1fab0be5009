import type { ProviderStatus } from '../core/providers/ports.js';
import { t } from '../shared/i18n/texts.js';

/**
 * A provider's state as it keeps it. A translated detail is a function: hours may pass until the next sample, and a
 * language that is switched meanwhile has to reach the text too.
 */
export interface ProviderState {
  readonly status: ProviderStatus['status'];
  readonly detail?: string | (() => string);
}

/** The state before the first sample, known by its identity. */
export const NOT_SAMPLED: ProviderState = Object.freeze({ status: 'untested' });

/** What a provider's `status()` answers for the state it keeps. */
export function reportStatus(state: ProviderState): ProviderStatus {
  const { status, detail } = state === NOT_SAMPLED ? { status: state.status, detail: notSampledYet } : state;
  if (detail === undefined) return { status };
  return { status, detail: typeof detail === 'string' ? detail : detail() };
}

function notSampledYet(): string {
  return t({ de: 'noch keine Messung', en: 'no sample taken yet' });
}
