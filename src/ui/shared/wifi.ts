import type { UiSignal } from '../../shared/bridge/day.js';
import { compareUnits } from '../../shared/day/compareText.js';
import { colorIndexForKey, unionDuration } from '../../shared/day/timeline.js';
import { t } from '../../shared/i18n/texts.js';
import { readString } from './readString.js';

// Where the machine was, not what the user worked on: networks are drawn in shades of the neutral grey, never in the
// colour of a work context.

/** The plain grey and its four shades in the style sheet. */
export const WIFI_SHADE_COUNT = 5;

/** Stands for a network that does not broadcast its name. */
export const HIDDEN_WIFI_LABEL = t({ de: 'verborgenes Netz', en: 'hidden network' });

/** One connection inside the shown day. */
export interface WifiBlock {
  /** The network's legend key. */
  readonly key: string;
  /** Empty for a hidden network. */
  readonly ssid: string;
  readonly label: string;
  /** Empty when unknown. */
  readonly auth: string;
  readonly beginMs: number;
  readonly endMs: number;
  readonly colour: string;
}

/** One network that the machine was connected to. */
export interface WifiLegendEntry {
  readonly key: string;
  readonly label: string;
  readonly durationMs: number;
  readonly colour: string;
}

export function wifiKey(ssid: string): string {
  return `wifi:${ssid}`;
}

export function wifiLabel(ssid: string): string {
  return ssid || HIDDEN_WIFI_LABEL;
}

/** Hashed from the name, so that a network looks the same on every day. */
export function wifiShade(ssid: string): number {
  return colorIndexForKey(ssid, WIFI_SHADE_COUNT);
}

export function wifiColour(ssid: string): string {
  const shade = wifiShade(ssid);
  return shade === 0 ? 'var(--neutral)' : `color-mix(in srgb, var(--neutral), var(--shade-${shade}))`;
}

/** The connections of the day, cut to it. One that is still open ends now. */
export function buildWifiBlocks(
  signals: readonly UiSignal[],
  fromMs: number,
  toMs: number,
  nowMs: number = toMs,
): WifiBlock[] {
  const blocks: WifiBlock[] = [];
  for (const { type, beginMs, endMs, data } of signals) {
    if (type !== 'wifi.connected' || !Number.isFinite(beginMs)) continue;
    const rawEndMs = endMs ?? Math.max(beginMs, Math.min(nowMs, toMs));
    const begin = Math.max(beginMs, fromMs);
    const end = Math.min(Number.isFinite(rawEndMs) ? rawEndMs : beginMs, toMs);
    if (end < begin) continue;
    const ssid = readString(data, 'SSID');
    blocks.push({
      key: wifiKey(ssid),
      ssid,
      label: wifiLabel(ssid),
      auth: readString(data, 'auth').trim(),
      beginMs: begin,
      endMs: end,
      colour: wifiColour(ssid),
    });
  }
  return blocks.sort((a, b) => a.beginMs - b.beginMs || compareUnits(a.key, b.key));
}

/** The networks of the connections, longest connected first. */
export function buildWifiLegend(blocks: readonly WifiBlock[]): WifiLegendEntry[] {
  const blocksByKey = new Map<string, WifiBlock[]>();
  for (const block of blocks) {
    const own = blocksByKey.get(block.key);
    if (own) own.push(block);
    else blocksByKey.set(block.key, [block]);
  }
  return [...blocksByKey]
    .map(([key, own]) => {
      const ssid = own[0]?.ssid ?? '';
      return { key, label: wifiLabel(ssid), durationMs: unionDuration(own), colour: wifiColour(ssid) };
    })
    .sort((a, b) => b.durationMs - a.durationMs || compareUnits(a.label, b.label));
}
