import { trimEndOf } from '../../shared/base/text.js';
import type { UiPairing, UiPairingRequest, UiToken } from '../../shared/bridge/pairing.js';
import type { UiStatus } from '../../shared/bridge/status.js';
import { isRemovableOrigin } from '../../shared/config/origins.js';
import type { TrackerConfig } from '../../shared/config/schema.js';
import { formatDateDigits } from '../../shared/i18n/formatters.js';
import type { TokenRecord } from '../http/tokenFile.js';
import { uiEnvironment } from '../pairing/pairingView.js';
import type { TrackerRuntime } from '../runtime/trackerRuntime.js';

export function toUiPairing(
  { api }: Pick<TrackerConfig, 'api'>,
  { accessLog, tokens }: Pick<TrackerRuntime, 'accessLog' | 'tokens'>,
  { apiAddress, apiEnabled }: Pick<UiStatus, 'apiAddress' | 'apiEnabled'>,
  requests: readonly UiPairingRequest[],
): UiPairing {
  return {
    origins: api.allowedOrigins.map((origin) => ({
      origin,
      removable: isRemovableOrigin(origin),
      ...uiEnvironment(origin),
      tokens: tokens.listForOrigin(origin).map(toUiToken),
    })),
    apiEnabled,
    apiAddress,
    apiPort: api.port,
    accessLog: accessLog.entries().toReversed(),
    requests,
  };
}

/** Without the hash: no window needs it. */
export function toUiToken({ id, label, createdAtMs, lastUsedMs }: TokenRecord): UiToken {
  return { id, label, createdAtMs, lastUsedMs };
}

/** Names a token after the day, with a number when that name is taken. */
export function defaultTokenLabel(tokens: readonly Pick<TokenRecord, 'label'>[], nowMs: number): string {
  const date = formatDateDigits(nowMs);
  const taken = new Set(tokens.map(({ label }) => label));
  let label = `Kalender (${date})`;
  for (let n = 2; taken.has(label); n++) label = `Kalender (${date}, ${n})`;
  return label;
}

/** The allowed origin whose calendar was there last, or null when none is paired. */
export function pairedCalendarOrigin(tokens: readonly TokenRecord[], allowedOrigins: readonly string[]): string | null {
  const [latest] = tokens
    .filter(({ origin }) => allowedOrigins.includes(origin))
    .toSorted((a, b) => lastSeenMs(b) - lastSeenMs(a));
  return latest === undefined ? null : trimEndOf(latest.origin, '/');
}

function lastSeenMs({ createdAtMs, lastUsedMs }: TokenRecord): number {
  return lastUsedMs ?? createdAtMs;
}
