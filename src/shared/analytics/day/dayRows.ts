import type { AttrSignal } from '../../attribution/attrSignal.js';
import { clipSpan } from '../../attribution/foreground.js';
import { type Span, unionSpans } from '../../attribution/spans.js';
import { SIGNAL_KIND_BY_TYPE, SIGNAL_TYPES, type SignalType } from '../../model/signals.js';

const POINT_TYPES: ReadonlySet<string> = new Set(SIGNAL_TYPES.filter((type) => SIGNAL_KIND_BY_TYPE[type] === 'point'));

/** The rows around one day, and the ways in which a row can count for it. */
export class DayRows {
  readonly all: readonly AttrSignal[];

  /** @param nowMs where open rows end */
  constructor(
    signals: readonly AttrSignal[],
    readonly fromMs: number,
    readonly toMs: number,
    readonly nowMs: number,
  ) {
    this.all = signals.filter(({ beginMs }) => Number.isFinite(beginMs));
  }

  contains(atMs: number): boolean {
    return atMs >= this.fromMs && atMs < this.toMs;
  }

  ofType(type: SignalType): AttrSignal[] {
    return this.all.filter((row) => row.type === type);
  }

  /** For what is counted and not measured: each such row belongs to exactly one day. */
  beginning(type: SignalType): AttrSignal[] {
    return this.ofType(type).filter(({ beginMs }) => this.contains(beginMs));
  }

  /** The rows that have time on the day, each with that time. */
  cut(type: SignalType): (Span & { readonly row: AttrSignal })[] {
    return this.ofType(type).flatMap((row) => {
      const span = clipSpan(row.beginMs, this.#endOf(row), this.fromMs, this.toMs);
      return span === null ? [] : { ...span, row };
    });
  }

  /** The time of the day that the rows of a type cover. */
  spans(type: SignalType): Span[] {
    return unionSpans(this.cut(type));
  }

  /** The rows of every type that begin on the day or reach into it. */
  touching(): AttrSignal[] {
    return this.all.filter(
      (row) =>
        this.contains(row.beginMs) ||
        (row.beginMs < this.fromMs && !POINT_TYPES.has(row.type) && this.#endOf(row) > this.fromMs),
    );
  }

  #endOf({ beginMs, endMs }: AttrSignal): number {
    return Math.max(beginMs, endMs !== null && Number.isFinite(endMs) ? endMs : this.nowMs);
  }
}
