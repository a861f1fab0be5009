import type { SignalData, SignalType, StoredSignal } from '../../shared/model/signals.js';
import { openIntervalId } from '../model/signalIds.js';
import type { RowStore } from '../store/contract.js';

/** An interval as it stands now; the writer's own one moves on without it. */
export interface Interval<Data extends SignalData = SignalData> {
  readonly id: string;
  readonly beginMs: number;
  readonly endMs: number;
  readonly data: Data;
}

interface OpenInterval<Data extends SignalData> extends Interval<Data> {
  /** True once it was handed to the store. From then on every change is written, however short it ends. */
  persisted: boolean;
}

export interface IntervalWriterOptions {
  /** An interval reaches the store only once it spans this long. */
  readonly minDurationMs?: number;
  /** Only for types that can have several intervals open at once. */
  readonly idFor?: (beginMs: number) => string;
}

export interface Restart<Data extends SignalData> {
  /** For the new interval. */
  readonly patch?: Partial<Data>;
  /** For the old one, when its row was last written before the range and is therefore still there. */
  readonly ending?: { readonly endMs?: number; readonly data?: Partial<Data> };
}

/**
 * Keeps the one open interval of a collector and writes it at every change under the id of its begin, so that a
 * crash loses no more than the time since the last poll. Every time comes from the caller.
 */
export class IntervalWriter<Data extends SignalData = SignalData> {
  readonly #minDurationMs: number;
  readonly #idFor: (beginMs: number) => string;
  #open: OpenInterval<Data> | null = null;

  constructor(
    private readonly store: Pick<RowStore, 'upsert'>,
    readonly type: SignalType,
    { minDurationMs = 0, idFor }: IntervalWriterOptions = {},
  ) {
    this.#minDurationMs = Math.max(0, minDurationMs);
    this.#idFor = idFor ?? ((beginMs) => openIntervalId(type, beginMs));
  }

  /** The open interval, or null. */
  get open(): Interval<Data> | null {
    return this.#open && snapshot(this.#open);
  }

  get isOpen(): boolean {
    return this.#open !== null;
  }

  get isPersisted(): boolean {
    return this.#open?.persisted ?? false;
  }

  /** Opens `[beginMs, beginMs]`. The caller closes the previous interval first. */
  openAt(beginMs: number, data: Data): void {
    if (this.#open) throw new Error(`${this.type}: an interval is already open, close it before opening a new one`);
    const begin = Math.round(beginMs);
    this.#change({ id: this.#idFor(begin), beginMs: begin, endMs: begin, data, persisted: false });
  }

  /** Moves the end forward; an earlier end is ignored. */
  extendTo(endMs: number): void {
    const open = this.#open;
    if (!open) return;
    const end = Math.max(open.endMs, Math.round(endMs));
    if (end === open.endMs && open.persisted) return;
    this.#change({ ...open, endMs: end });
  }

  patch(data: Partial<Data>): void {
    if (this.#open) this.#change({ ...this.#open, data: { ...this.#open.data, ...data } });
  }

  /** Ends the open interval, which may be earlier than its last write; answers it, also when it was never stored. */
  close(endMs: number, data: Partial<Data> = {}): Interval<Data> | null {
    const open = this.#open;
    if (!open) return null;
    const closed = {
      ...open,
      endMs: Math.max(open.beginMs, Math.round(endMs)),
      data: { ...open.data, ...data },
    };
    this.#open = null;
    this.#write(closed);
    return snapshot(closed);
  }

  /**
   * The store has just deleted `[fromMs, toMs)`. An open interval that reaches into the range would bring its deleted
   * row back at its next change, so it goes on as a new one behind the range. Answers the new begin, or null when
   * nothing had to change.
   */
  restartAfterDeletion(
    fromMs: number,
    toMs: number,
    nowMs: number,
    { patch, ending }: Restart<Data> = {},
  ): number | null {
    const open = this.#open;
    if (!open || !reachesInto(open.beginMs, open.endMs, fromMs, toMs, nowMs)) return null;
    if (open.persisted && open.endMs <= fromMs && ending) this.close(ending.endMs ?? open.endMs, ending.data);
    const begin = Math.round(Math.min(toMs, nowMs));
    this.#change({
      id: this.#idFor(begin),
      beginMs: begin,
      endMs: Math.max(begin, open.endMs),
      data: { ...open.data, ...patch },
      persisted: false,
    });
    return begin;
  }

  /** Forgets the open interval; what was written of it stays. */
  reset(): void {
    this.#open = null;
  }

  #change(interval: OpenInterval<Data>): void {
    this.#open = interval;
    this.#write(interval);
  }

  #write(interval: OpenInterval<Data>): void {
    if (!interval.persisted && interval.endMs - interval.beginMs < this.#minDurationMs) return;
    interval.persisted = true;
    this.store.upsert(toStoredSignal(this.type, interval));
  }
}

/** Whether an interval that still grows towards now overlaps `[fromMs, toMs)`, or will once it has reached now. */
export function reachesInto(beginMs: number, endMs: number, fromMs: number, toMs: number, nowMs: number): boolean {
  return fromMs < toMs && beginMs < toMs && Math.max(endMs, nowMs) > fromMs;
}

function toStoredSignal(type: SignalType, interval: Interval): StoredSignal {
  return {
    id: interval.id,
    type,
    beginMs: interval.beginMs,
    endMs: interval.endMs,
    data: { ...interval.data },
  };
}

/**
 * Marks the latest interval of a type as ended when the run that wrote it died. Its end stays where that run last
 * wrote it. Answers the row as it was found: the next interval may have to continue behind it.
 */
export function recoverOpenInterval(store: RowStore, type: SignalType, endReason: string): StoredSignal | null {
  const latest = store.latestOfType(type);
  if (latest?.data['endReason'] === null) {
    store.upsert({ ...latest, endMs: latest.endMs ?? latest.beginMs, data: { ...latest.data, endReason } });
  }
  return latest;
}

function snapshot<Data extends SignalData>({ id, beginMs, endMs, data }: Interval<Data>): Interval<Data> {
  return { id, beginMs, endMs, data: { ...data } };
}
