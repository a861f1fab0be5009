import type { Clock } from '../../shared/model/clock.js';
import type { SessionLockedData } from '../../shared/model/signals.js';
import { IntervalWriter } from '../intervals/intervalWriter.js';
import type { PowerEvent } from '../providers/ports.js';
import type { RowStore } from '../store/contract.js';

/** Shorter locks are a mis-timed poll, not a break. */
const MIN_PERSISTED_MS = 1000;

/** Records when the session was locked, from events where they come and from polls everywhere. */
export class SessionLockedTracker {
  readonly #clock: Clock;
  readonly #writer: IntervalWriter<SessionLockedData>;
  #stopped = false;

  constructor({ store, clock }: { readonly store: RowStore; readonly clock: Clock }) {
    this.#clock = clock;
    this.#writer = new IntervalWriter(store, 'session.locked', { minDurationMs: MIN_PERSISTED_MS });
  }

  get currentIntervalId(): string | null {
    return this.#writer.open?.id ?? null;
  }

  get isLocked(): boolean {
    return this.#writer.isOpen;
  }

  start(): void {
    this.#stopped = false;
  }

  /** `locked` is null when the platform cannot tell: a lock that an event opened then lasts until an event ends it. */
  poll(locked: boolean | null): void {
    if (this.#stopped) return;
    if (locked === false) {
      this.#writer.close(this.#clock.now());
      return;
    }
    if (locked === true) this.#openIfNeeded();
    this.#writer.extendTo(this.#clock.now());
  }

  /** A machine that suspends while it is locked stays locked. */
  onPowerEvent(event: PowerEvent): void {
    if (this.#stopped) return;
    if (event === 'lock') this.#openIfNeeded();
    else if (event === 'unlock') this.#writer.close(this.#clock.now());
    else if (event === 'shutdown') this.stop();
  }

  /** The store has just deleted `[fromMs, toMs)`. */
  restartAfterDeletion(fromMs: number, toMs: number): void {
    this.#writer.restartAfterDeletion(fromMs, toMs, this.#clock.now(), { ending: { endMs: fromMs } });
  }

  stop(): void {
    if (this.#stopped) return;
    this.#stopped = true;
    this.#writer.close(this.#clock.now());
  }

  #openIfNeeded(): void {
    if (!this.#writer.isOpen) this.#writer.openAt(this.#clock.now(), {});
  }
}
