import type { TrackerConfig } from '../../shared/config/schema.js';
import type { Clock } from '../../shared/model/clock.js';
import type { StoredSignal } from '../../shared/model/signals.js';
import type { CollectorId, ErrorCode, ErrorInterval, ErrorIntervalChange } from '../../shared/model/trackerErrors.js';
import { reachesInto } from '../intervals/intervalWriter.js';
import { trackerErrorId } from '../model/signalIds.js';
import { overlapsRange, type SignalStore } from '../store/contract.js';

/** The silence after which a failure starts a new interval: twice the slowest default poll. */
export const ERROR_GAP_MS = 120_000;

/** Collectors whose error is a state that holds, not the outcome of a poll. */
export const HELD_ERROR_COLLECTORS: readonly CollectorId[] = ['config', 'store', 'api'];

export interface ErrorIntervalOptions {
  readonly store: Pick<SignalStore, 'upsert'>;
  readonly clock: Clock;
  readonly onChange?: (change: ErrorIntervalChange) => void;
  /** How long a collector may be silent before its error counts as over. */
  readonly gapMs?: (collector: CollectorId) => number;
}

/**
 * Records the tracker's own failures: one interval per condition, which grows while the failure repeats, and at most
 * one open interval per collector.
 *
 * Reporting never fails. A row that the store refuses waits in memory for the next report, and the changes are told
 * once it is written.
 */
export class ErrorIntervalTracker {
  readonly #store: Pick<SignalStore, 'upsert'>;
  readonly #clock: Clock;
  readonly #onChange: (change: ErrorIntervalChange) => void;
  readonly #gapMs: (collector: CollectorId) => number;
  /** In the order in which they were opened. */
  readonly #open = new Map<CollectorId, ErrorInterval>();
  /** Rows that the store does not have yet, by id. */
  readonly #unwritten = new Map<string, StoredSignal>();
  #untold: ErrorIntervalChange[] = [];
  #stopped = false;

  constructor({ store, clock, onChange = () => {}, gapMs = () => ERROR_GAP_MS }: ErrorIntervalOptions) {
    this.#store = store;
    this.#clock = clock;
    this.#onChange = onChange;
    this.#gapMs = gapMs;
  }

  get hasErrors(): boolean {
    return this.#open.size > 0;
  }

  /** The rows that the store has refused so far. */
  get unwrittenRows(): StoredSignal[] {
    return [...this.#unwritten.values()];
  }

  /** Reports that a collector cannot work; answers the interval that is open afterwards. */
  fail(collector: CollectorId, code: ErrorCode, detail?: string): ErrorInterval {
    const nowMs = this.#now();
    const open = this.#open.get(collector);
    const continued = open?.code === code && !this.#isStale(open, nowMs) ? open : null;
    if (open !== undefined && continued === null) {
      this.#close(open, this.#lastSeen(open, nowMs));
    }
    const interval: ErrorInterval = {
      collector,
      code,
      beginMs: continued?.beginMs ?? nowMs,
      endMs: Math.max(continued?.endMs ?? nowMs, nowMs),
      failureCount: (continued?.failureCount ?? 0) + 1,
      ...(detail !== undefined && { detail }),
    };
    this.#keepOpen(interval);
    if (continued === null) {
      this.#untold.push({ kind: 'opened', interval });
    }
    this.#write();
    return interval;
  }

  /** Reports that a collector worked; true when that ended an interval. */
  succeed(collector: CollectorId): boolean {
    const open = this.#open.get(collector);
    if (open !== undefined) {
      this.#close(open, this.#lastSeen(open, this.#now()));
    }
    this.#write();
    return open !== undefined;
  }

  openFor(collector: CollectorId): ErrorInterval | undefined {
    return this.#open.get(collector);
  }

  /** Sorted by collector, so that a status line is stable. */
  openIntervals(): ErrorInterval[] {
    return [...this.#open.values()].sort((a, b) => (a.collector < b.collector ? -1 : 1));
  }

  /** For the deletion of all data; answers how many were open. */
  closeAll(): number {
    const nowMs = this.#now();
    return this.#closeEach(() => nowMs).length;
  }

  /** Closes every open interval and writes nothing that is reported later. */
  stop(): void {
    this.closeAll();
    this.#stopped = true;
  }

  /** For a suspend: a polled error ends with its last failure, while a held one was true up to now. */
  closeAllAtLastObservation(): ErrorInterval[] {
    const nowMs = this.#now();
    return this.#closeEach(({ collector, endMs }) => (Number.isFinite(this.#gapMs(collector)) ? endMs : nowMs));
  }

  /**
   * The store has just deleted `[fromMs, toMs)`. An open interval that reaches into the range continues behind it, as
   * its next failure would bring the deleted row back. Answers how many did.
   */
  restartAfterDeletion(fromMs: number, toMs: number): number {
    const nowMs = this.#now();
    for (const [id, row] of this.#unwritten) {
      if (overlapsRange(row, fromMs, toMs)) {
        this.#unwritten.delete(id);
      }
    }
    const reaching = [...this.#open.values()].filter(({ beginMs, endMs }) =>
      reachesInto(beginMs, endMs, fromMs, toMs, nowMs),
    );
    const beginMs = Math.round(Math.min(toMs, nowMs));
    for (const interval of reaching) {
      this.#keepOpen({ ...interval, beginMs, endMs: Math.max(beginMs, interval.endMs) });
    }
    this.#write();
    return reaching.length;
  }

  #closeEach(endOf: (interval: ErrorInterval) => number): ErrorInterval[] {
    const closed = [...this.#open.values()].map((interval) => this.#close(interval, endOf(interval)));
    this.#write();
    return closed;
  }

  #keepOpen(interval: ErrorInterval): void {
    this.#open.set(interval.collector, interval);
    this.#stage(interval);
  }

  #close(open: ErrorInterval, endMs: number): ErrorInterval {
    const interval = { ...open, endMs: Math.max(open.endMs, endMs) };
    this.#open.delete(open.collector);
    this.#stage(interval);
    this.#untold.push({ kind: 'closed', interval });
    return interval;
  }

  #isStale({ collector, endMs }: ErrorInterval, nowMs: number): boolean {
    return nowMs - endMs > this.#gapMs(collector);
  }

  /** A condition that went silent ended where it was last seen, not when somebody noticed. */
  #lastSeen(interval: ErrorInterval, nowMs: number): number {
    return this.#isStale(interval, nowMs) ? interval.endMs : nowMs;
  }

  #stage({ collector, code, beginMs, endMs }: ErrorInterval): void {
    const id = trackerErrorId(collector, code, beginMs);
    this.#unwritten.set(id, {
      id,
      type: 'tracker.error',
      beginMs,
      // A row without length would be invisible to every range query.
      endMs: Math.max(endMs, beginMs + 1),
      data: { collector, code },
    });
  }

  #write(): void {
    if (this.#stopped) return;
    try {
      for (const [id, row] of this.#unwritten) {
        this.#store.upsert(row);
        this.#unwritten.delete(id);
      }
    } catch {
      // The failing store is often what is being reported. The rows go with the next report.
      return;
    }
    const changes = this.#untold;
    this.#untold = [];
    for (const change of changes) {
      try {
        this.#onChange(change);
      } catch {
        // Reporting a failure must not fail for want of a listener.
      }
    }
  }

  #now(): number {
    return Math.round(this.#clock.now());
  }
}

/** How long a collector may be silent before its error counts as over: twice its period, for ever for a held state. */
export function errorGapMs(
  config: TrackerConfig,
  collector: CollectorId,
  fixed: { readonly filesFlushSec: number },
): number {
  if (HELD_ERROR_COLLECTORS.includes(collector)) {
    return Number.POSITIVE_INFINITY;
  }
  const periodSec = collector.startsWith('remote:')
    ? remotePeriodSec(config, collector)
    : localPeriodSec(config, collector, fixed.filesFlushSec);
  return Math.max(ERROR_GAP_MS, 2 * periodSec * 1000);
}

/** 0 where the period is unknown. */
function localPeriodSec(config: TrackerConfig, collector: CollectorId, filesFlushSec: number): number {
  switch (collector) {
    case 'computerActive':
      return config.computerActive.heartbeatSec;
    case 'userActive':
    case 'sessionLocked':
      return config.userActive.pollSec;
    case 'windows':
      return config.windows.pollSec;
    case 'microphone':
      return config.microphone.pollIntervalMs / 1000;
    case 'wifi':
      // One collector serves both timers. By the faster one, a failing scan would split its interval at every poll.
      return Math.max(config.wifi.pollSec, config.wifi.recordNearby ? config.wifi.scanSec : 0);
    case 'files':
      return filesFlushSec;
    case 'git':
      return config.git.pollSec;
    case 'claude':
    case 'codex':
    case 'copilot':
      return config[collector].scanSec;
    default:
      return 0;
  }
}

/** The connection of a host is held; 0 for a part of a host that is not configured. */
function remotePeriodSec(config: TrackerConfig, collector: CollectorId): number {
  const [, hostId, part] = /^remote:(.*):([^:]*)$/.exec(collector) ?? [];
  const host = config.remote.hosts.find(({ id }) => id === hostId);
  switch (part) {
    case 'claude':
    case 'codex':
    case 'copilot':
      return host ? config[part].scanSec : 0;
    case 'git':
    case 'sessions':
    case 'files':
      return host?.[part].pollSec ?? 0;
    default:
      return Number.POSITIVE_INFINITY;
  }
}
