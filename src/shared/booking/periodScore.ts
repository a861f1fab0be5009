import type { Span } from '../attribution/spans.js';
import { MINUTE_MS } from '../base/time.js';
import { addTo, type Tally } from '../topics/tally.js';
import { blockAt, type ProposedBlock } from './proposedBlocks.js';
import { sumOf } from './sumOf.js';
import type { WorkPeriod } from './workPeriods.js';

/** How the blocks of a work period compare with its bookings. All numbers are minutes. */
export interface PeriodScore extends PeriodCounts, Span {
  readonly bookedByKey: ReadonlyMap<string, number>;
  readonly proposedByKey: ReadonlyMap<string, number>;
  readonly proposedOnBookedByKey: ReadonlyMap<string, number>;
}

export interface PeriodCounts {
  /** The whole period on the raster. */
  readonly minutes: number;
  readonly bookedMinutes: number;
  /** Minutes with a block but no booking. */
  readonly unbookedMinutes: number;
  /** What would have to move from one template to another for the blocks to divide the booked time as it was booked. */
  readonly allocationError: number;
  readonly correct: number;
}

export interface PeriodScoreTotal extends PeriodCounts {
  readonly periods: number;
}

/** @param truth the template on which each minute was booked, by its begin */
export function evaluatePeriods(
  periods: readonly WorkPeriod[],
  blocks: readonly Omit<ProposedBlock, 'share'>[],
  truth: ReadonlyMap<number, string>,
): PeriodScore[] {
  return periods.map(({ gridBeginMs, gridEndMs }) => {
    const bookedByKey: Tally = new Map();
    const proposedByKey: Tally = new Map();
    const proposedOnBookedByKey: Tally = new Map();
    let correct = 0;
    for (let minuteMs = gridBeginMs; minuteMs < gridEndMs; minuteMs += MINUTE_MS) {
      const booked = truth.get(minuteMs);
      const proposed = blockAt(blocks, minuteMs)?.key;
      if (booked !== undefined) addTo(bookedByKey, booked);
      if (proposed !== undefined) addTo(proposedByKey, proposed);
      if (booked === undefined || proposed === undefined) continue;
      addTo(proposedOnBookedByKey, proposed);
      if (proposed === booked) correct += 1;
    }
    const keys = new Set([...bookedByKey.keys(), ...proposedOnBookedByKey.keys()]);
    const differences = [...keys].map((key) =>
      Math.abs((bookedByKey.get(key) ?? 0) - (proposedOnBookedByKey.get(key) ?? 0)),
    );
    return {
      beginMs: gridBeginMs,
      endMs: gridEndMs,
      minutes: (gridEndMs - gridBeginMs) / MINUTE_MS,
      bookedMinutes: sumOf(bookedByKey.values()),
      unbookedMinutes: sumOf(proposedByKey.values()) - sumOf(proposedOnBookedByKey.values()),
      allocationError: sumOf(differences) / 2,
      correct,
      bookedByKey,
      proposedByKey,
      proposedOnBookedByKey,
    };
  });
}

export function sumPeriodScores(scores: readonly PeriodScore[]): PeriodScoreTotal {
  const total = (count: keyof PeriodCounts) => sumOf(scores.map((score) => score[count]));
  return {
    periods: scores.length,
    minutes: total('minutes'),
    bookedMinutes: total('bookedMinutes'),
    unbookedMinutes: total('unbookedMinutes'),
    allocationError: total('allocationError'),
    correct: total('correct'),
  };
}
