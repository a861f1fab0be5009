import { formatClock } from '../../../shared/i18n/formatters.js';
import { t } from '../../../shared/i18n/texts.js';
import type { RemoteHostStatus } from '../../../shared/model/trackerStatus.js';
import { noConnectionText, type RemoteShellStatus } from '../connection.js';
import { CLOCK_SKEW_WARN_MS } from '../scripts/remoteClock.js';

export type HostDescription = Pick<RemoteHostStatus, 'state' | 'text' | 'hint'>;

export interface DescribeHostOptions {
  readonly enabled: boolean;
  readonly paused: boolean;
  /** The first failure or close since the last connection. */
  readonly downSinceMs?: number | undefined;
  readonly formatTime?: (ms: number) => string;
}

/** The one line that tells how a host is doing, in the language of the moment. */
export function describeRemoteHost(connection: RemoteShellStatus, options: DescribeHostOptions): HostDescription {
  const { enabled, paused, downSinceMs, formatTime = formatClock } = options;
  const { state, lastOkMs, hint, clockSkewMs = 0, message = noConnectionText() } = connection;
  if (!enabled) return { state: 'disabled', text: remoteHostOffText() };
  if (paused) return { state: 'disabled', text: t({ de: 'pausiert', en: 'paused' }) };
  if (state === 'connected') return describeConnected(clockSkewMs);
  if (state === 'connecting') return { state, text: t({ de: 'verbindet …', en: 'connecting …' }) };

  const time = lastOkMs === undefined ? null : formatTime(downSinceMs ?? lastOkMs);
  const since = time === null ? null : t({ de: `getrennt seit ${time}`, en: `disconnected since ${time}` });
  if (state === 'idle') {
    return { state: 'disconnected', text: since ?? t({ de: 'noch nicht verbunden', en: 'not connected yet' }) };
  }
  const text = since === null ? t({ de: `Fehler: ${message}`, en: `Error: ${message}` }) : `${since} – ${message}`;
  return { state, text, ...(hint !== undefined && { hint }) };
}

export function remoteHostOffText(): string {
  return t({ de: 'aus', en: 'off' });
}

function describeConnected(skewMs: number): HostDescription {
  if (Math.abs(skewMs) < CLOCK_SKEW_WARN_MS) {
    return { state: 'connected', text: t({ de: 'verbunden', en: 'connected' }) };
  }
  const seconds = Math.round(Math.abs(skewMs) / 1000);
  return {
    state: 'connected',
    text: t({
      de: `verbunden, die Uhr des Rechners geht ${seconds} s ${skewMs > 0 ? 'vor' : 'nach'}`,
      en: `connected, the clock of the remote machine is ${seconds} s ${skewMs > 0 ? 'ahead' : 'behind'}`,
    }),
    hint: t({
      de: 'Zeiten werden verschoben angezeigt. NTP auf dem Rechner prüfen.',
      en: 'Times are shown shifted. Check NTP on the remote machine.',
    }),
  };
}
