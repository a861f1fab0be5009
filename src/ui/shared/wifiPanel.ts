import { subtractSpans } from '../../shared/attribution/spans.js';
import type { UiSignal } from '../../shared/bridge/day.js';
import { compareUnits } from '../../shared/day/compareText.js';
import { clipSpanToRanges, mergeRanges, type TimeRange } from '../../shared/day/rangeSelection.js';
import { unionDuration } from '../../shared/day/timeline.js';
import { isPlainObject } from '../../shared/model/validation.js';
import { readString } from './readString.js';
import { buildWifiBlocks, wifiKey, wifiLabel } from './wifi.js';

/** The longest time that a scan speaks for when no other follows. */
export const SCAN_REACH_MAX_MS = 15 * 60_000;
/** The shortest time without Wi-Fi; anything shorter is a reconnect. */
export const OFFLINE_MIN_MS = 60_000;

/** The networks that were connected or in reach during a selection, or the whole day without one. */
export interface WifiPanel {
  /** Connected ones first. */
  readonly rows: readonly WifiPanelRow[];
  readonly scans: number;
  /** Networks connected at the same time count once. */
  readonly connectedMs: number;
  readonly offlineMs: number;
  /** Time without a connection in which somebody was looking. */
  readonly offlineSpans: readonly TimeRange[];
  /** The day has Wi-Fi data, whatever the selection. */
  readonly hasData: boolean;
}

export interface WifiPanelRow {
  readonly key: string;
  readonly ssid: string;
  readonly label: string;
  readonly connected: boolean;
  readonly connectedMs: number;
  readonly seenScans: number;
  /** 0 to 100; null without a scan. */
  readonly maxSignal: number | null;
  readonly avgSignal: number | null;
  readonly auth: string;
  readonly spans: readonly TimeRange[];
}

interface Tally {
  connected: boolean;
  readonly spans: TimeRange[];
  seenScans: number;
  signalSum: number;
  maxSignal: number | null;
  auth: string;
  /** When `auth` was learned; a connection knows better than any scan. */
  authAtMs: number;
}

export function buildWifiPanel(
  signals: readonly UiSignal[],
  selection: readonly TimeRange[],
  fromMs: number,
  toMs: number,
  nowMs: number = toMs,
): WifiPanel {
  const ranges = mergeRanges(selection);
  const isInScope = (atMs: number) =>
    ranges.length === 0
      ? atMs >= fromMs && atMs < toMs
      : ranges.some(({ beginMs, endMs }) => atMs >= beginMs && atMs < endMs);
  const tallies = new Map<string, Tally>();
  const connections: TimeRange[] = [];
  const observed: TimeRange[] = [];

  const blocks = buildWifiBlocks(signals, fromMs, toMs, nowMs);
  for (const block of blocks) {
    const parts = clipSpanToRanges(block, ranges);
    // The first poll of a connection has no length yet, and that network is the one the machine is on.
    const isPoint = block.beginMs === block.endMs && isInScope(block.beginMs);
    if (parts.length === 0 && !isPoint) continue;
    const tally = tallyOf(tallies, block.ssid);
    tally.connected = true;
    tally.spans.push(...parts);
    connections.push(...parts);
    if (block.auth !== '') {
      tally.auth = block.auth;
      tally.authAtMs = Number.POSITIVE_INFINITY;
    }
  }

  const scans = signals.filter(({ type, beginMs }) => type === 'wifi.scan' && Number.isFinite(beginMs));
  const reachEnds = scanReaches(scans, toMs);
  let scansOfDay = 0;
  let scansInScope = 0;
  for (const { beginMs, data } of scans) {
    if (beginMs < fromMs || beginMs >= toMs) continue;
    scansOfDay += 1;
    if (!isInScope(beginMs)) continue;
    scansInScope += 1;
    observed.push(...clipSpanToRanges({ beginMs, endMs: reachEnds.get(beginMs) ?? beginMs }, ranges));
    for (const { ssid, signal, auth } of readNetworks(data)) {
      const tally = tallyOf(tallies, ssid);
      tally.seenScans += 1;
      tally.signalSum += signal;
      tally.maxSignal = Math.max(tally.maxSignal ?? signal, signal);
      if (auth !== '' && beginMs > tally.authAtMs) {
        tally.auth = auth;
        tally.authAtMs = beginMs;
      }
    }
  }

  const offlineSpans = subtractSpans(observed, connections).filter(
    ({ beginMs, endMs }) => endMs - beginMs >= OFFLINE_MIN_MS,
  );
  return {
    rows: [...tallies].map(rowOf).sort(compareRows),
    scans: scansInScope,
    connectedMs: unionDuration(connections),
    offlineMs: unionDuration(offlineSpans),
    offlineSpans,
    hasData: blocks.length > 0 || scansOfDay > 0,
  };
}

function tallyOf(tallies: Map<string, Tally>, ssid: string): Tally {
  const known = tallies.get(ssid);
  if (known) return known;
  const tally: Tally = {
    connected: false,
    spans: [],
    seenScans: 0,
    signalSum: 0,
    maxSignal: null,
    auth: '',
    authAtMs: Number.NEGATIVE_INFINITY,
  };
  tallies.set(ssid, tally);
  return tally;
}

/** By the time of a scan, until when it speaks: the next scan, or a quarter of an hour. */
function scanReaches(scans: readonly UiSignal[], toMs: number): Map<number, number> {
  const times = [...new Set(scans.map(({ beginMs }) => beginMs))].sort((a, b) => a - b);
  return new Map(
    times.map((atMs, i) => [atMs, Math.min(times[i + 1] ?? toMs, atMs + SCAN_REACH_MAX_MS, toMs)] as const),
  );
}

/** The usable entries of a scan, each network once. */
function readNetworks(data: object | null | undefined): { ssid: string; signal: number; auth: string }[] {
  const listed: unknown = data ? Reflect.get(data, 'networks') : undefined;
  if (!Array.isArray(listed)) return [];
  const seen = new Set<string>();
  return listed.flatMap((entry: unknown) => {
    if (!isPlainObject(entry)) return [];
    const { SSID: ssid, signal } = entry;
    if (typeof ssid !== 'string' || typeof signal !== 'number' || !Number.isFinite(signal) || seen.has(ssid)) return [];
    seen.add(ssid);
    return [{ ssid, signal, auth: readString(entry, 'auth').trim() }];
  });
}

function rowOf([ssid, tally]: readonly [string, Tally]): WifiPanelRow {
  const { connected, seenScans, signalSum, maxSignal, auth } = tally;
  const spans = mergeRanges(tally.spans);
  return {
    key: wifiKey(ssid),
    ssid,
    label: wifiLabel(ssid),
    connected,
    connectedMs: unionDuration(spans),
    seenScans,
    maxSignal,
    avgSignal: seenScans > 0 ? Math.round(signalSum / seenScans) : null,
    auth,
    spans,
  };
}

function compareRows(a: WifiPanelRow, b: WifiPanelRow): number {
  return (
    Number(b.connected) - Number(a.connected) ||
    b.connectedMs - a.connectedMs ||
    b.seenScans - a.seenScans ||
    (b.maxSignal ?? -1) - (a.maxSignal ?? -1) ||
    compareUnits(a.label, b.label)
  );
}
