import type { UiEnvironment, UiPairingRequest } from '../../shared/bridge/pairing.js';
import { originEnvironment } from '../../shared/config/origins.js';
import { t } from '../../shared/i18n/texts.js';
import type { PendingPairing } from './pairingRequests.js';

/** How the windows label the origin of a calendar, in the language of the moment. */
export function uiEnvironment(origin: string): UiEnvironment {
  const { label, isTestEnvironment } = originEnvironment(origin);
  return { environment: label === null ? null : t(label), testEnvironment: isTestEnvironment };
}

/** A waiting question as the windows get it. */
export function toUiPairingRequest(pending: PendingPairing): UiPairingRequest {
  const { request, origin, client, createdAtMs, expiresInMs } = pending;
  return { request, origin, client, createdAtMs, expiresInMs, ...uiEnvironment(origin) };
}
