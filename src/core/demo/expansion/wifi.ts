import type { Span } from '../../../shared/attribution/spans.js';
import { MINUTE_MS } from '../../../shared/base/time.js';
import type { StoredSignal, WifiConnectedData, WifiScanData } from '../../../shared/model/signals.js';
import { openIntervalId } from '../../model/signalIds.js';
import { localSpan } from '../calendar.js';
import type { DemoNetwork } from '../data/format.js';
import { byId } from '../data/worldFindings.js';
import { drawBelow, makeRandom, type Random } from '../random.js';
import { blockSeed, type DayDraft, intervalRow } from './dayDraft.js';

export const WIFI_SCAN_EVERY_MS = 20 * MINUTE_MS;
const FIRST_SCAN_MS = 2 * MINUTE_MS;
/** A network below this signal is found by every other scan. */
const WEAK_SIGNAL = 25;

type Neighbour = DemoNetwork['nearby'][number];

interface Stay extends Span {
  readonly network: DemoNetwork | undefined;
}

export function wifiSignals(day: DayDraft, onSpans: readonly Span[]): StoredSignal[] {
  const stays = staysOf(day, onSpans);
  const rows = stays.flatMap((stay) =>
    stay.network ? [intervalRow('wifi.connected', stay, named(stay.network))] : [],
  );
  const random = makeRandom(`${blockSeed(day.scenario, -1)}/wifi`);
  for (const on of onSpans) {
    for (let atMs = on.beginMs + FIRST_SCAN_MS; atMs < on.endMs; atMs += WIFI_SCAN_EVERY_MS) {
      const network = stays.find(({ beginMs, endMs }) => beginMs <= atMs && atMs < endMs)?.network;
      if (network === undefined) continue;
      const id = openIntervalId('wifi.scan', atMs);
      rows.push({ id, type: 'wifi.scan', beginMs: atMs, endMs: null, data: scan(network, random) });
    }
  }
  return rows;
}

function staysOf({ scenario: { wifi = [] }, world, date }: DayDraft, onSpans: readonly Span[]): Stay[] {
  if (typeof wifi === 'string') return onSpans.map((span) => ({ ...span, network: byId(world.wifi, wifi) }));
  return wifi.flatMap((stay) => {
    const span = localSpan(date, stay);
    return span === null ? [] : [{ ...span, network: byId(world.wifi, stay.network) }];
  });
}

function scan(connected: DemoNetwork, random: Random): WifiScanData {
  const measured = (network: Neighbour, spread: number) => {
    const signal = network.signal + drawBelow(random, 2 * spread + 1) - spread;
    return { ...named(network), signal: Math.min(100, Math.max(0, signal)) };
  };
  const own = measured(connected, 3);
  const found = connected.nearby.filter(({ signal }) => signal >= WEAK_SIGNAL || random() < 0.5);
  return { networks: [own, ...found.map((network) => measured(network, 2))].sort((a, b) => b.signal - a.signal) };
}

function named({ ssid, auth }: Neighbour): WifiConnectedData {
  return { SSID: ssid, ...(auth ? { auth } : {}) };
}
