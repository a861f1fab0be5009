import { setImmediate as nextTurn } from 'node:timers/promises';
import { startOfLocalDay, startOfNextLocalDay } from '../../shared/attribution/localDays.js';
import type { SignalType } from '../../shared/model/signals.js';
import { collectDayMaterial, type DayMaterial } from '../../shared/topics/dayMaterial.js';
import { STATISTICS_DAYS } from '../../shared/topics/topicBlocks.js';
import type { SignalChange, SignalStore } from '../store/contract.js';

/** The days of three requested days. */
const TOPIC_HISTORY_MAX_DAYS = 64;

/** A day with more rows counts with its first ones. */
const TOPIC_HISTORY_DAY_LIMIT = 50_000;

/** The types that the word statistics read. */
const TOPIC_HISTORY_TYPES: readonly SignalType[] = [
  'window.active',
  'file.changed',
  'git.commit',
  'git.checkout',
  'git.event',
];

/**
 * The word statistics' material of the days before a requested one. A finished day is read once and kept until one of its
 * rows changes. While it keeps a day, it listens to the store.
 */
export class TopicHistoryCache {
  /** By local midnight, the longest unused first. */
  readonly #days = new Map<number, DayMaterial>();
  #unsubscribe: (() => void) | null = null;

  constructor(private readonly store: Pick<SignalStore, 'queryRange' | 'onSignalsChanged'>) {}

  /** The material of the days before `dayStartMs`, oldest first. */
  async materials(dayStartMs: number, nowMs: number): Promise<DayMaterial[]> {
    const today = startOfLocalDay(nowMs);
    const materials: DayMaterial[] = [];
    let hasRead = false;
    for (const day of statisticsDayStarts(dayStartMs)) {
      let material = this.#days.get(day);
      if (material === undefined) {
        // Three weeks of rows at once would hold up the collectors.
        if (hasRead) await nextTurn();
        hasRead = true;
        material = this.#read(day);
      }
      if (startOfNextLocalDay(day) <= today) this.#keep(material);
      materials.push(material);
    }
    return materials;
  }

  #read(dayStartMs: number): DayMaterial {
    const nextDayMs = startOfNextLocalDay(dayStartMs);
    const rows = this.store.queryRange({
      fromMs: dayStartMs,
      toMs: nextDayMs,
      types: TOPIC_HISTORY_TYPES,
      limit: TOPIC_HISTORY_DAY_LIMIT,
    });
    return collectDayMaterial(rows, dayStartMs, nextDayMs);
  }

  #keep(material: DayMaterial): void {
    this.#unsubscribe ??= this.store.onSignalsChanged((change) => this.#forgetChanged(change));
    this.#days.delete(material.dayStartMs);
    this.#days.set(material.dayStartMs, material);
    const [longestUnused] = this.#days.keys();
    if (longestUnused !== undefined && this.#days.size > TOPIC_HISTORY_MAX_DAYS) this.#days.delete(longestUnused);
  }

  #forgetChanged(change: SignalChange): void {
    if (change.kind === 'rows') {
      for (const { type, beginMs } of change.rows) {
        if (TOPIC_HISTORY_TYPES.includes(type)) this.#days.delete(startOfLocalDay(beginMs));
      }
    } else {
      const cutoffMs = change.kind === 'all' ? Number.POSITIVE_INFINITY : change.cutoffMs;
      for (const day of this.#days.keys()) {
        if (day < cutoffMs) this.#days.delete(day);
      }
    }
    if (this.#days.size === 0) {
      this.#unsubscribe?.();
      this.#unsubscribe = null;
    }
  }
}

/** The local midnights of the days before a day, oldest first. */
function statisticsDayStarts(dayStartMs: number): number[] {
  return Array.from({ length: STATISTICS_DAYS }, (_, i) => {
    const day = new Date(dayStartMs);
    day.setDate(day.getDate() - STATISTICS_DAYS + i);
    return day.setHours(0, 0, 0, 0);
  });
}
