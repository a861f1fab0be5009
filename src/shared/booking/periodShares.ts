import { MINUTE_MS } from '../base/time.js';
import { compareUnits } from '../day/compareText.js';
import { addTo, type Tally } from '../topics/tally.js';
import { type MinuteDistribution, votesIn } from './minuteDistributions.js';
import { UNKNOWN_KEY } from './minuteLabels.js';
import { sumOf } from './sumOf.js';
import { cellCount, cellLength, type PeriodOptions, type WorkPeriod } from './workPeriods.js';

/** The part of a work period that one template gets. */
export interface PeriodShare {
  /** The key of a template or `UNKNOWN_KEY`. */
  readonly key: string;
  /** Whole cells of the raster. */
  readonly minutes: number;
  /** Its part of the votes, from 0 to 1. */
  readonly share: number;
  /** The middle of its votes. */
  readonly centreMs: number;
}

/** Shares the cells of a period among the templates in proportion to their votes, the largest part first. */
export function periodShares(
  period: WorkPeriod,
  distributions: readonly MinuteDistribution[],
  options: PeriodOptions = {},
): PeriodShare[] {
  const cells = cellCount(period, options);
  if (cells <= 0) return [];
  const cellMinutes = cellLength(options) / MINUTE_MS;
  const votes = countVotes(period, distributions);
  const [largest] = votes;
  if (largest === undefined) {
    const centreMs = (period.gridBeginMs + period.gridEndMs) / 2;
    return [{ key: UNKNOWN_KEY, minutes: cells * cellMinutes, share: 1, centreMs }];
  }

  const all = sumOf(votes.map(({ count }) => count));
  const votesByKey: Tally = new Map();
  for (const { key, count } of votes) addTo(votesByKey, count * cells >= all ? key : largest.key, count);
  const cellsByKey = shareCells(votesByKey, all, cells);
  return votes
    .map(({ key, count, weightedMs }) => ({
      key,
      minutes: (cellsByKey.get(key) ?? 0) * cellMinutes,
      share: count / all,
      centreMs: weightedMs / count,
    }))
    .filter(({ minutes }) => minutes > 0)
    .sort((a, b) => b.minutes - a.minutes || compareUnits(a.key, b.key));
}

/**
 * What rounding down leaves goes to the largest remainders, then to the most votes, then by key. The remainders are
 * never divided, so that equal ones are equal; the topic raster divides, because the calendar does.
 */
function shareCells(votesByKey: Tally, all: number, cells: number): Map<string, number> {
  const shares = [...votesByKey]
    .map(([key, count]) => {
      const whole = Math.floor((count * cells) / all);
      return { key, count, whole, remainder: count * cells - whole * all };
    })
    .sort((a, b) => b.remainder - a.remainder || b.count - a.count || compareUnits(a.key, b.key));
  const left = cells - sumOf(shares.map(({ whole }) => whole));
  return new Map(shares.map(({ key, whole }, rank) => [key, whole + (rank < left ? 1 : 0)]));
}

interface Votes {
  readonly key: string;
  readonly count: number;
  /** The sum of the begins of the voting minutes, each times its vote. */
  readonly weightedMs: number;
}

/** The votes of the period's minutes per template, the most first. */
function countVotes(period: WorkPeriod, distributions: readonly MinuteDistribution[]): Votes[] {
  const counts: Tally = new Map();
  const weights: Tally = new Map();
  for (const { minuteMs, key, share } of votesIn(period, distributions)) {
    addTo(counts, key, share);
    addTo(weights, key, share * minuteMs);
  }
  return [...counts]
    .map(([key, count]) => ({ key, count, weightedMs: weights.get(key) ?? 0 }))
    .sort((a, b) => b.count - a.count || compareUnits(a.key, b.key));
}
