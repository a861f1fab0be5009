import type { Clock } from '../../shared/model/clock.js';
import type { UserActiveData } from '../../shared/model/signals.js';
import { IntervalWriter, recoverOpenInterval } from '../intervals/intervalWriter.js';
import type { PowerEvent } from '../providers/ports.js';
import type { RowStore } from '../store/contract.js';

/** Shorter stretches are a mis-timed poll. */
const MIN_PERSISTED_MS = 1000;

/** More poll periods than this between two polls mean that the process did not run. */
const MISSED_POLL_FACTOR = 3;

type EndReason = NonNullable<UserActiveData['endReason']>;

export interface UserActiveOptions {
  readonly store: RowStore;
  readonly clock: Clock;
  /** Without input for this long the user counts as away, since the last input. */
  readonly idleThresholdSec: number;
  readonly pollSec?: number;
}

/** Records the stretches in which the user gave keyboard or mouse input; their ends are inputs, never polls. */
export class UserActiveTracker {
  readonly #store: RowStore;
  readonly #clock: Clock;
  readonly #idleThresholdSec: number;
  readonly #longestGapMs: number;
  readonly #writer: IntervalWriter<UserActiveData>;
  #state: 'new' | 'running' | 'stopped' = 'new';
  /** The last poll, or the last start when that was later. */
  #lastAliveMs: number | null = null;
  #lastInputMs: number | null = null;
  /** No interval begins before: the user had paused until then or deleted what was there, or the machine slept. */
  #notBeforeMs = Number.NEGATIVE_INFINITY;

  constructor(options: UserActiveOptions) {
    this.#store = options.store;
    this.#clock = options.clock;
    this.#idleThresholdSec = Math.max(1, Math.round(options.idleThresholdSec));
    this.#longestGapMs = MISSED_POLL_FACTOR * Math.max(1, Math.round(options.pollSec ?? 5)) * 1000;
    this.#writer = new IntervalWriter(options.store, 'user.active', { minDurationMs: MIN_PERSISTED_MS });
  }

  get currentIntervalId(): string | null {
    return this.#writer.open?.id ?? null;
  }

  /** The latest input any poll has seen. */
  get lastInputMs(): number | null {
    return this.#lastInputMs;
  }

  start(): void {
    const nowMs = this.#now();
    // A tracker that was started but never polled since sat through a pause that is older than this run.
    const wasPaused = this.#lastAliveMs !== null && nowMs - this.#lastAliveMs > this.#longestGapMs;
    if (this.#state === 'stopped' || wasPaused) this.#notBeforeMs = Math.max(this.#notBeforeMs, nowMs);
    this.#lastAliveMs = nowMs;
    this.#state = 'running';
    // Last: a row that cannot be repaired must not keep the tracker from recording.
    recoverOpenInterval(this.#store, 'user.active', 'unclean');
  }

  /** One sample; `locked` is null when the platform cannot tell. */
  poll(idleSeconds: number, locked: boolean | null): void {
    if (this.#state === 'stopped') return;
    this.#state = 'running';
    const nowMs = this.#now();
    // Also when the clock was set back: the interval would stand still until its end comes again.
    if (this.#lastAliveMs !== null && Math.abs(nowMs - this.#lastAliveMs) > this.#longestGapMs) {
      this.#wakeUp(nowMs);
    }
    this.#lastAliveMs = nowMs;

    const idleMs = Math.max(0, Math.round(idleSeconds * 1000));
    const inputMs = nowMs - idleMs;
    this.#lastInputMs = Math.max(this.#lastInputMs ?? inputMs, inputMs);

    if (locked === true) {
      this.#closeAt(inputMs, 'lock');
      return;
    }
    if (idleMs >= this.#thresholdMs) {
      this.#closeAtStoredEnd('idle');
      return;
    }
    const open = this.#writer.open;
    if (open && inputMs - open.endMs <= this.#thresholdMs) {
      this.#writer.extendTo(inputMs);
      return;
    }
    this.#closeAtStoredEnd('idle');
    this.#writer.openAt(Math.min(nowMs, Math.max(inputMs, this.#notBeforeMs)), {
      idleThresholdSec: this.#idleThresholdSec,
      endReason: null,
    });
  }

  onPowerEvent(event: PowerEvent): void {
    if (this.#state === 'stopped') return;
    const nowMs = this.#now();
    const lastInputMs = Math.min(nowMs, this.#lastInputMs ?? nowMs);
    if (event === 'suspend' || event === 'lock') {
      this.#closeAt(lastInputMs, event);
    } else if (event === 'resume') {
      this.#wakeUp(nowMs);
    } else if (event === 'shutdown') {
      this.#state = 'stopped';
      this.#closeAt(lastInputMs, 'quit');
    }
  }

  /** The store has just deleted `[fromMs, toMs)`. */
  restartAfterDeletion(fromMs: number, toMs: number): void {
    const nowMs = this.#now();
    this.#writer.restartAfterDeletion(fromMs, toMs, nowMs, { ending: { data: { endReason: 'quit' } } });
    if (fromMs < toMs && fromMs <= nowMs) {
      this.#notBeforeMs = Math.max(this.#notBeforeMs, Math.min(toMs, nowMs));
    }
  }

  stop(): void {
    this.#state = 'stopped';
    this.#closeAtStoredEnd('quit');
  }

  /** Whether the last input lies no further back than the idle threshold. */
  isActive(): boolean {
    const open = this.#writer.open;
    return open !== null && this.#now() - open.endMs <= this.#thresholdMs;
  }

  get #thresholdMs(): number {
    return this.#idleThresholdSec * 1000;
  }

  /** The next poll may still see the last input from before the sleep. */
  #wakeUp(nowMs: number): void {
    this.#lastInputMs = null;
    this.#notBeforeMs = nowMs;
    this.#closeAtStoredEnd('missedSuspend');
  }

  /** Never shortens what was recorded, whatever idle time a platform suddenly reports, and never ends in the future. */
  #closeAt(endMs: number, endReason: EndReason): void {
    const open = this.#writer.open;
    if (!open) return;
    const latestMs = Math.max(this.#now(), open.endMs);
    this.#writer.close(Math.min(Math.max(endMs, open.endMs), latestMs), { endReason });
  }

  #closeAtStoredEnd(endReason: EndReason): void {
    const open = this.#writer.open;
    if (open) this.#writer.close(open.endMs, { endReason });
  }

  #now(): number {
    return Math.round(this.#clock.now());
  }
}
