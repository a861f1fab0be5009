import type { Clock } from '../../shared/model/clock.js';
import type { ComputerActiveData } from '../../shared/model/signals.js';
import { IntervalWriter, recoverOpenInterval } from '../intervals/intervalWriter.js';
import type { PowerEvent } from '../providers/ports.js';
import type { RowStore } from '../store/contract.js';

/** More heartbeat periods than this between two heartbeats mean that the machine was away. */
const MISSED_HEARTBEAT_FACTOR = 3;

type EndReason = NonNullable<ComputerActiveData['endReason']>;

export interface ComputerActiveOptions {
  readonly store: RowStore;
  readonly clock: Clock;
  readonly heartbeatSec: number;
  /** Seconds since the machine booted. */
  readonly getUptimeSec: () => number;
  readonly platform: NodeJS.Platform;
}

/** Records when the machine was running, also while the user has paused the recording. */
export class ComputerActiveTracker {
  readonly #store: RowStore;
  readonly #clock: Clock;
  readonly #longestGapMs: number;
  readonly #getUptimeSec: () => number;
  readonly #platform: NodeJS.Platform;
  readonly #writer: IntervalWriter<ComputerActiveData>;
  #state: 'new' | 'running' | 'stopped' = 'new';
  #lastHeartbeatMs: number | null = null;
  #lastEndReason: EndReason | null = null;

  constructor(options: ComputerActiveOptions) {
    this.#store = options.store;
    this.#clock = options.clock;
    this.#longestGapMs = MISSED_HEARTBEAT_FACTOR * Math.max(1, options.heartbeatSec) * 1000;
    this.#getUptimeSec = options.getUptimeSec;
    this.#platform = options.platform;
    this.#writer = new IntervalWriter(options.store, 'computer.active');
  }

  get currentIntervalId(): string | null {
    return this.#writer.open?.id ?? null;
  }

  /** Repairs the row of a run that died and opens the interval of this one. */
  start(): void {
    const previous = recoverOpenInterval(this.#store, 'computer.active', 'unclean');
    const previousEndMs = previous?.endMs ?? previous?.beginMs ?? 0;
    const nowMs = this.#now();
    const bootMs = nowMs - Math.max(0, Math.round(this.#getUptimeSec() * 1000));
    this.#state = 'running';
    if (bootMs >= previousEndMs) {
      this.#open(Math.min(nowMs, bootMs), 'boot');
      return;
    }
    // Windows goes on counting its uptime through a normal shutdown, so the time since then says nothing.
    const wasOff = this.#platform === 'win32' && previous?.data['endReason'] === 'shutdown';
    this.#open(wasOff ? nowMs : Math.min(nowMs, previousEndMs), 'trackerStart');
  }

  heartbeat(): void {
    if (this.#state !== 'running') return;
    const nowMs = this.#now();
    const open = this.#writer.open;
    if (!open) {
      // The resume after a suspend never arrived, or the last write failed.
      this.#open(nowMs, this.#lastEndReason === 'suspend' ? 'resume' : 'trackerStart');
    } else if (this.#wasAway(nowMs)) {
      this.#close(open.endMs, 'suspend');
      this.#open(nowMs, 'resume');
    } else {
      this.#writer.extendTo(nowMs);
      this.#lastHeartbeatMs = nowMs;
    }
  }

  onPowerEvent(event: PowerEvent): void {
    if (this.#state === 'stopped') return;
    const nowMs = this.#now();
    if (event === 'suspend') {
      this.#close(this.#wasAway(nowMs) ? (this.#writer.open?.endMs ?? nowMs) : nowMs, 'suspend');
    } else if (event === 'resume') {
      // Still open: the suspend was never announced, and only the last heartbeat can be vouched for.
      this.#close(this.#writer.open?.endMs ?? nowMs, 'suspend');
      this.#state = 'running';
      this.#open(nowMs, 'resume');
    } else if (event === 'shutdown') {
      this.stop('shutdown');
    }
  }

  /** The store has just deleted `[fromMs, toMs)`. */
  restartAfterDeletion(fromMs: number, toMs: number): void {
    const beginMs = this.#writer.restartAfterDeletion(fromMs, toMs, this.#now(), {
      patch: { beginSource: 'trackerStart' },
      ending: { endMs: fromMs, data: { endReason: 'quit' } },
    });
    if (beginMs !== null && this.#lastHeartbeatMs !== null) {
      this.#lastHeartbeatMs = Math.max(this.#lastHeartbeatMs, beginMs);
    }
  }

  /** Ends the recording for good. */
  stop(reason: 'quit' | 'shutdown' = 'quit'): void {
    if (this.#state === 'stopped') return;
    try {
      // Leaves a row at now, however short: the next run of this boot begins where the last row ends.
      if (this.#wasAway(this.#now())) this.heartbeat();
    } finally {
      this.#state = 'stopped';
      this.#close(this.#now(), reason);
    }
  }

  /** Also when the clock was set back: the interval would stand still until its end comes again. */
  #wasAway(nowMs: number): boolean {
    return Math.abs(nowMs - (this.#lastHeartbeatMs ?? nowMs)) > this.#longestGapMs;
  }

  #open(beginMs: number, beginSource: ComputerActiveData['beginSource']): void {
    const nowMs = this.#now();
    this.#writer.openAt(beginMs, { endReason: null, beginSource });
    this.#writer.extendTo(nowMs);
    this.#lastHeartbeatMs = nowMs;
    this.#lastEndReason = null;
  }

  #close(endMs: number, endReason: EndReason): void {
    if (!this.#writer.isOpen) return;
    // Before the write: when it fails, the next heartbeat still knows why nothing is open.
    this.#lastEndReason = endReason;
    this.#lastHeartbeatMs = null;
    this.#writer.close(endMs, { endReason });
  }

  #now(): number {
    return Math.round(this.#clock.now());
  }
}
