import type { UiOrigin, UiPairing, UiToken } from '../../../shared/bridge/pairing.js';

/** A calendar whose token was used within this time is reading. */
export const READING_WINDOW_MS = 10 * 60_000;

export interface PairedCalendar {
  readonly token: UiToken;
  readonly origin: UiOrigin;
}

/** The one that read last comes first; those that never read come last. */
export function calendarsByUse({ origins }: Pick<UiPairing, 'origins'>): PairedCalendar[] {
  return origins
    .flatMap((origin) => origin.tokens.map((token) => ({ token, origin })))
    .sort((a, b) => (b.token.lastUsedMs ?? 0) - (a.token.lastUsedMs ?? 0));
}

export function isReading({ lastUsedMs }: Pick<UiToken, 'lastUsedMs'>, nowMs: number): boolean {
  return lastUsedMs !== null && nowMs - lastUsedMs < READING_WINDOW_MS;
}
