import { createHash } from 'node:crypto';
import type { UiDay } from '../../shared/bridge/day.js';

/** Today and a day or two that the user looks at besides: one can take megabytes. */
const MAX_DAYS = 3;

/** A view on screen asks every 30 seconds. After this time nobody looks, and the memory is given back. */
const FORGET_AFTER_MS = 60_000;

/** Everything an answer depends on but the time within a local day. */
export interface UiDayInputs {
  /** Compared by identity. */
  readonly owners: readonly object[];
  /** Of the store, taken before the first read: a write during the computation then leads to a miss. */
  readonly generation: number;
  /** Plain data. */
  readonly rest: unknown;
}

/** The last days that were answered, for as long as nothing they were built from has changed. */
export class UiDayCache {
  /** By day key, the one used last at the end. */
  readonly #days = new Map<string, { readonly key: string; readonly day: UiDay }>();
  readonly #ownerNumbers = new WeakMap<object, number>();
  #lastOwner = 0;
  #forgetting: NodeJS.Timeout | null = null;

  keyOf({ owners, generation, rest }: UiDayInputs): string {
    return JSON.stringify([owners.map((owner) => this.#numberOf(owner)), generation, rest]);
  }

  get(dayKey: string, key: string): UiDay | undefined {
    this.#forgetLater();
    const held = this.#days.get(dayKey);
    this.#days.delete(dayKey);
    if (held?.key !== key) return undefined;
    this.#days.set(dayKey, held);
    return held.day;
  }

  /** Answers the day with its version. */
  put(key: string, day: UiDay): UiDay {
    this.#forgetLater();
    const versioned = { ...day, version: versionOf(key) };
    this.#days.delete(day.dayKey);
    this.#days.set(day.dayKey, { key, day: versioned });
    for (const oldest of [...this.#days.keys()].slice(0, -MAX_DAYS)) this.#days.delete(oldest);
    return versioned;
  }

  #forgetLater(): void {
    if (this.#forgetting !== null) {
      this.#forgetting.refresh();
      return;
    }
    this.#forgetting = setTimeout(() => {
      this.#forgetting = null;
      this.#days.clear();
    }, FORGET_AFTER_MS).unref();
  }

  #numberOf(owner: object): number {
    const known = this.#ownerNumbers.get(owner);
    if (known !== undefined) return known;
    this.#lastOwner += 1;
    this.#ownerNumbers.set(owner, this.#lastOwner);
    return this.#lastOwner;
  }
}

function versionOf(key: string): string {
  return createHash('sha1').update(key).digest('base64url').slice(0, 16);
}
