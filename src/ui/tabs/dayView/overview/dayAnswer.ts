import type { UiDay } from '../../../../shared/bridge/day.js';
import { errorText } from '../../../shared/errorText.js';

export interface KnownAnswer<Value> {
  /** Null after a failure, which the message tells. */
  readonly value: Value | null;
  readonly message: string;
}

type DayVersion = Pick<UiDay, 'dayKey' | 'version'>;

/**
 * Something that the main process computes about the shown day, kept across drawings. A day has one request on its way
 * at a time, and its answer counts even if the day has changed meanwhile: today may change faster than it is computed.
 */
export class DayAnswer<Value> {
  #dayKey = '';
  #last: (KnownAnswer<Value> & { readonly version: UiDay['version']; readonly atMs: number }) | null = null;
  #pendingDays = new Set<string>();
  #later: ReturnType<typeof setTimeout> | undefined;

  /**
   * @param onChange `read` would now answer or ask something new
   * @param minIntervalMs how long an answer serves for a day that keeps changing
   */
  constructor(
    private readonly load: (dayKey: string) => Promise<Value>,
    private readonly onChange: () => void,
    private readonly minIntervalMs = 0,
  ) {}

  /** The last answer for that day, possibly for an older version of it. Asks for a newer one where that is due. */
  read(day: DayVersion): KnownAnswer<Value> | null {
    if (day.dayKey !== this.#dayKey) this.#last = null;
    this.#dayKey = day.dayKey;
    clearTimeout(this.#later);
    const known = this.#last;
    if (this.#pendingDays.has(day.dayKey) || (known !== null && known.version === day.version)) return known;
    const waitMs = known === null ? 0 : known.atMs + this.minIntervalMs - performance.now();
    // The day is drawn only when it changes: its last change would stay unseen.
    if (waitMs > 0) this.#later = setTimeout(this.onChange, waitMs);
    else void this.#ask(day);
    return known;
  }

  /** Drops the last answer and those on their way. */
  forget(): void {
    this.#last = null;
    this.#pendingDays = new Set();
  }

  async #ask({ dayKey, version }: DayVersion): Promise<void> {
    const pendingDays = this.#pendingDays.add(dayKey);
    const answer = await this.load(dayKey).then(
      (value) => ({ value, message: '' }),
      (error) => ({ value: null, message: errorText(error) }),
    );
    pendingDays.delete(dayKey);
    if (dayKey !== this.#dayKey || pendingDays !== this.#pendingDays) return;
    this.#last = { ...answer, version, atMs: performance.now() };
    this.onChange();
  }
}
