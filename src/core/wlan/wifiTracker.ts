import { errorText, shorten } from '../../shared/base/text.js';
import { compareUnits } from '../../shared/day/compareText.js';
import type { Clock } from '../../shared/model/clock.js';
import type { WifiConnectedData, WifiNetwork, WifiScanData } from '../../shared/model/signals.js';
import type { ErrorIntervalTracker } from '../errors/errorIntervals.js';
import { errorCode } from '../fs/fsPort.js';
import { IntervalWriter } from '../intervals/intervalWriter.js';
import { openIntervalId } from '../model/signalIds.js';
import type { WifiConnection, WifiProvider, WifiScanEntry } from '../providers/ports.js';
import type { RowStore } from '../store/contract.js';

/** The id of the WLAN source in error rows and in the status list. */
const WIFI_COLLECTOR = 'wifi';

/** For failures whose reason the provider does not know. */
const WIFI_POLL_FAILED = 'wifi_poll_failed';

const MAX_WIFI_SCAN_NETWORKS = 50;

const MAX_DETAIL_LENGTH = 300;

export interface WifiTrackerOptions {
  readonly store: RowStore;
  readonly clock: Clock;
  readonly provider: WifiProvider;
  /** Also record the networks in reach. */
  readonly recordNearby: boolean;
  readonly errors?: Pick<ErrorIntervalTracker, 'fail' | 'succeed'>;
}

type Sample = 'current' | 'scan';

/** Records the network the machine is in, and on request the networks in reach. Names only, never addresses. */
export class WifiTracker {
  readonly #options: WifiTrackerOptions;
  readonly #writer: IntervalWriter<WifiConnectedData>;
  /** The samples that fail right now, with their reasons. */
  readonly #failures = new Map<Sample, string>();
  /** The last poll that saw the network of the open interval. */
  #lastSeenMs = 0;
  #lastScanCount: number | null = null;
  #stopped = false;
  /** Moves with every stop: what comes of a question from before it is dropped, answer or failure. */
  #generation = 0;

  constructor(options: WifiTrackerOptions) {
    this.#options = options;
    this.#writer = new IntervalWriter(options.store, 'wifi.connected');
  }

  /** Without the name: the status list is served by the API too. */
  get isConnected(): boolean {
    return this.#writer.isOpen;
  }

  /** How many networks the last scan stored; null before the first. */
  get lastScanCount(): number | null {
    return this.#lastScanCount;
  }

  get isFailing(): boolean {
    return this.#failures.size > 0;
  }

  get lastError(): string | null {
    return [...this.#failures.values()].at(-1) ?? null;
  }

  start(): void {
    this.#stopped = false;
  }

  /** Rejects only when a write to the store fails. */
  async poll(): Promise<void> {
    const answer = await this.#ask('current', () => this.#options.provider.current());
    if (answer) this.#apply(answer.value);
  }

  /** Rejects only when a write to the store fails. */
  async scan(): Promise<void> {
    if (!this.#options.recordNearby) return;
    const answer = await this.#ask('scan', () => this.#options.provider.scan());
    if (!answer) return;
    const nowMs = this.#now();
    const data: WifiScanData = { networks: normalizeScan(answer.value) };
    this.#options.store.upsert({ id: wifiScanId(nowMs), type: 'wifi.scan', beginMs: nowMs, endMs: null, data });
    this.#lastScanCount = data.networks.length;
  }

  /** Ends the open interval at the last poll that saw its network. */
  stop(): void {
    this.#stopped = true;
    this.#generation += 1;
    this.#writer.close(this.#lastSeenMs);
  }

  /** The store has just deleted `[fromMs, toMs)`. */
  restartAfterDeletion(fromMs: number, toMs: number): void {
    const beginMs = this.#writer.restartAfterDeletion(fromMs, toMs, this.#now());
    if (beginMs !== null) this.#lastSeenMs = Math.max(this.#lastSeenMs, beginMs);
  }

  /** The provider's answer, or null when it failed or came too late. */
  async #ask<T>(sample: Sample, question: () => Promise<T>): Promise<{ readonly value: T } | null> {
    if (this.#stopped) return null;
    const generation = this.#generation;
    let value: T;
    try {
      value = await question();
    } catch (error) {
      if (generation === this.#generation) this.#failed(sample, error);
      return null;
    }
    if (generation !== this.#generation) return null;
    this.#recovered(sample);
    return { value };
  }

  #apply(connection: WifiConnection | null): void {
    if (!connection) {
      this.#writer.close(this.#lastSeenMs);
      return;
    }
    const nowMs = this.#now();
    const data = toWifiConnectedData(connection);
    const open = this.#writer.open;
    if (open?.data.SSID === data.SSID) {
      if (data.auth !== undefined && data.auth !== open.data.auth) this.#writer.patch({ auth: data.auth });
      this.#writer.extendTo(nowMs);
    } else {
      // The time between the two networks belongs to neither.
      this.#writer.close(this.#lastSeenMs);
      this.#writer.openAt(nowMs, data);
    }
    this.#lastSeenMs = nowMs;
  }

  #failed(sample: Sample, error: unknown): void {
    const [firstLine = ''] = errorText(error).split(/\r?\n/, 1);
    const detail = shorten(firstLine.trim(), MAX_DETAIL_LENGTH);
    this.#failures.set(sample, detail);
    const code = errorCode(error) ?? '';
    this.#options.errors?.fail(WIFI_COLLECTOR, isWifiCode(code) ? code : WIFI_POLL_FAILED, detail);
  }

  #recovered(sample: Sample): void {
    if (this.#failures.delete(sample) && !this.isFailing) this.#options.errors?.succeed(WIFI_COLLECTOR);
  }

  #now(): number {
    return Math.round(this.#options.clock.now());
  }
}

function wifiScanId(atMs: number): string {
  return openIntervalId('wifi.scan', atMs);
}

function toWifiConnectedData({ ssid, auth }: WifiConnection): WifiConnectedData {
  return { SSID: ssid, ...trimmedAuth(auth) };
}

/** One entry per name with its strongest signal, the strongest names first. */
export function normalizeScan(
  entries: readonly WifiScanEntry[],
  limit: number = MAX_WIFI_SCAN_NETWORKS,
): readonly WifiNetwork[] {
  const byName = new Map<string, WifiNetwork>();
  for (const entry of entries) {
    if (!Number.isFinite(entry.signal)) continue;
    const signal = Math.min(100, Math.max(0, Math.round(entry.signal)));
    const found = { SSID: entry.ssid, signal, ...trimmedAuth(entry.auth) };
    const known = byName.get(entry.ssid);
    // What only the weaker one says still counts.
    if (!known || signal > known.signal) byName.set(entry.ssid, { ...known, ...found });
    else byName.set(entry.ssid, { ...found, ...known });
  }
  return [...byName.values()]
    .sort((a, b) => b.signal - a.signal || compareUnits(a.SSID, b.SSID))
    .slice(0, Math.max(0, limit));
}

function trimmedAuth(auth: string | undefined): { readonly auth?: string } {
  const trimmed = auth?.trim();
  return trimmed ? { auth: trimmed } : {};
}

function isWifiCode(code: string): code is `wifi_${string}` {
  return /^wifi_[a-z_]+$/.test(code);
}
