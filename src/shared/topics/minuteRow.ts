import { MINUTE_MS } from '../base/time.js';

/** What the signals say about one minute. Maps and sets keep the order in which their entries came: it decides ties. */
export interface MinuteRow {
  readonly index: number;
  readonly beginMs: number;
  /** The user was active or in a meeting. */
  present: boolean;
  /** Time in front per window key. */
  readonly foreground: Map<string, number>;
  /** The window that was in front longest; empty for none. */
  topWindow: string;
  /** Topic ids of the sessions in which the user was active. */
  readonly prompts: Set<string>;
  /** Topic ids of the sessions whose agent was busy. */
  readonly agents: Set<string>;
  /** Changed files per context key. */
  readonly files: Map<string, number>;
  /** Ids of the commits that speak for the minute, per context key. */
  readonly commits: Map<string, Set<string>>;
  /** Topic id of the meeting; empty for none. */
  meeting: string;
}

/** The minutes of the requested range. */
export class MinuteGrid {
  readonly rows: readonly MinuteRow[];
  readonly endMs: number;

  /** @param beginMs on a minute line of the day */
  constructor(
    readonly beginMs: number,
    minuteCount: number,
  ) {
    this.endMs = beginMs + minuteCount * MINUTE_MS;
    this.rows = Array.from({ length: minuteCount }, (_, index) => ({
      index,
      beginMs: beginMs + index * MINUTE_MS,
      present: false,
      foreground: new Map(),
      topWindow: '',
      prompts: new Set(),
      agents: new Set(),
      files: new Map(),
      commits: new Map(),
      meeting: '',
    }));
  }

  /** The minutes that a span touches. Each one is counted from the span's begin, even when the span has no length. */
  touched(beginMs: number, endMs: number): readonly MinuteRow[] {
    if (!Number.isFinite(beginMs) || !Number.isFinite(endMs)) return [];
    return this.rows.slice(
      Math.max(0, this.indexAt(beginMs)),
      Math.max(0, Math.ceil((endMs - this.beginMs) / MINUTE_MS)),
    );
  }

  at(atMs: number): MinuteRow | undefined {
    return this.rows[this.indexAt(atMs)];
  }

  indexAt(atMs: number): number {
    return Math.floor((atMs - this.beginMs) / MINUTE_MS);
  }
}
