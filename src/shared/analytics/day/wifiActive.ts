import type { AttrSignal } from '../../attribution/attrSignal.js';
import { clipSpans, intersectSpans, type Span, spansDuration, subtractSpans } from '../../attribution/spans.js';
import { isPlainObject } from '../../model/validation.js';
import { tallyAmounts } from '../amounts.js';
import type { Amounts } from '../dayAnalytics.js';
import type { DayRows } from './dayRows.js';

/** How long after a scan its strongest network still names the place. */
export const WIFI_SCAN_REACH_MS = 900_000;

/** The active time by network: the connected one, and without a connection the strongest in reach. */
export function wifiActive(rows: DayRows, active: readonly Span[]): Amounts {
  const connections = rows.cut('wifi.connected');
  const connected = [...Map.groupBy(connections, ({ row }) => networkName(row.data))].map(
    ([name, spans]) => [name, spansDuration(intersectSpans(active, spans))] as const,
  );

  const rest = subtractSpans(active, connections);
  const scans = rows.ofType('wifi.scan').sort((a, b) => a.beginMs - b.beginMs);
  const inReach = scans.flatMap((scan, i) => {
    const name = strongestNamedNetwork(scan);
    const untilMs = Math.min(scan.beginMs + WIFI_SCAN_REACH_MS, scans[i + 1]?.beginMs ?? Number.POSITIVE_INFINITY);
    return name === null ? [] : [[name, spansDuration(clipSpans(rest, scan.beginMs, untilMs))] as const];
  });
  return tallyAmounts([...connected, ...inReach]);
}

/** Of two equally strong networks the earlier one. */
export function strongestNamedNetwork({ data }: AttrSignal): string | null {
  const networks: unknown = data['networks'];
  let best: { name: string; strength: number } | null = null;
  for (const network of Array.isArray(networks) ? networks.filter(isPlainObject) : []) {
    const name = networkName(network);
    const { signal } = network;
    const strength = typeof signal === 'number' && Number.isFinite(signal) ? signal : 0;
    if (name !== '' && (best === null || strength > best.strength)) best = { name, strength };
  }
  return best?.name ?? null;
}

/** Not trimmed: blanks belong to a network's name. */
function networkName({ SSID }: Readonly<Record<string, unknown>>): string {
  return typeof SSID === 'string' ? SSID : '';
}
