import { openIntervalId } from '../../../../core/model/signalIds.js';
import { HOUR_MS, MINUTE_MS } from '../../../../shared/base/time.js';
import type { SignalData, SignalType, StoredSignal } from '../../../../shared/model/signals.js';

/** The instant of a time `HH:MM`, counted from the midnight of the day. */
export type At = (time: string) => number;

export function timesOf(dayStartMs: number): At {
  return (time) => dayStartMs + Number(time.slice(0, 2)) * HOUR_MS + Number(time.slice(3)) * MINUTE_MS;
}

/** A row of one of the types whose id is made of its begin. */
export function intervalRow(type: SignalType, beginMs: number, endMs: number | null, data: SignalData): StoredSignal {
  return { id: openIntervalId(type, beginMs), type, beginMs, endMs, data };
}

/** Stands in for chance, so that two runs draw the same day. Every call moves all that is drawn after it. */
export class Dice {
  #state = 20_260_920;

  /** From 0 up to 1. */
  next(): number {
    this.#state = (Math.imul(this.#state, 1_664_525) + 1_013_904_223) >>> 0;
    return this.#state / 2 ** 32;
  }

  /** A whole number from 0 up to `count`. */
  draw(count: number): number {
    return Math.floor(this.next() * count);
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[this.draw(items.length)] as Item;
  }
}
