import type { Span } from '../attribution/spans.js';
import { compareUnits } from '../day/compareText.js';
import { addTo, type Tally } from '../topics/tally.js';
import { type MinuteDistribution, votesIn } from './minuteDistributions.js';
import type { MinuteEvidence } from './minuteEvidence.js';
import { ABSENT_KEY, type MinuteLabel, UNKNOWN_KEY } from './minuteLabels.js';
import { cellCount, cellLength, type PeriodOptions, type WorkPeriod, workPeriods } from './workPeriods.js';

/** A stretch on the raster that the user could book. */
export interface ProposedBlock extends Span {
  /** The key of a template or `UNKNOWN_KEY`. */
  readonly key: string;
  /** How much of the evidence speaks for it, from 0 to 1. */
  readonly share: number;
}

/** The blocks of every work period of a day. */
export function proposeBlocks(
  evidence: readonly MinuteEvidence[],
  distributions: readonly MinuteDistribution[],
  options: PeriodOptions = {},
): { periods: WorkPeriod[]; blocks: ProposedBlock[] } {
  const periods = workPeriods(evidence, options);
  return { periods, blocks: periods.flatMap((period) => quarterBlocks(period, distributions, options)) };
}

/** Gives every cell of a period to the template with the most votes in it. The blocks leave no gap. */
export function quarterBlocks(
  period: WorkPeriod,
  distributions: readonly MinuteDistribution[],
  options: PeriodOptions = {},
): ProposedBlock[] {
  const cellMs = cellLength(options);
  const cells = votesPerCell(period, distributions, options);
  const winners = winnerPerCell(cells);
  const firstWinner = winners.find((key) => key !== undefined) ?? UNKNOWN_KEY;
  const blocks: { readonly beginMs: number; endMs: number; readonly key: string; own: number; all: number }[] = [];
  for (const [i, votes] of cells.entries()) {
    const beginMs = period.gridBeginMs + i * cellMs;
    let block = blocks.at(-1);
    // A silent cell goes on with what was there before.
    const key = winners[i] ?? block?.key ?? firstWinner;
    if (block?.key !== key) {
      block = { beginMs, endMs: beginMs, key, own: 0, all: 0 };
      blocks.push(block);
    }
    block.endMs = beginMs + cellMs;
    block.own += votes.get(key) ?? 0;
    for (const count of votes.values()) block.all += count;
  }
  // Only a period without any vote has a block without one.
  return blocks.map(({ beginMs, endMs, key, own, all }) => ({ beginMs, endMs, key, share: all > 0 ? own / all : 1 }));
}

/** The block that covers an instant. Where blocks overlap, the last of them. */
export function blockAt<Block extends Span>(blocks: readonly Block[], atMs: number): Block | undefined {
  return blocks.findLast(({ beginMs, endMs }) => beginMs <= atMs && atMs < endMs);
}

/** The blocks as one label per minute, to score them like any other. */
export function blocksToLabels(
  blocks: readonly ProposedBlock[],
  evidence: readonly Pick<MinuteEvidence, 'minuteMs' | 'present'>[],
): MinuteLabel[] {
  return evidence.map(({ minuteMs, present }) => {
    const block = blockAt(blocks, minuteMs);
    const key = block?.key ?? (present ? UNKNOWN_KEY : ABSENT_KEY);
    return { minuteMs, key, confidence: block?.share ?? 0, evidence: [] };
  });
}

function votesPerCell(
  period: WorkPeriod,
  distributions: readonly MinuteDistribution[],
  options: PeriodOptions,
): Tally[] {
  const cells: Tally[] = Array.from({ length: cellCount(period, options) }, () => new Map());
  for (const { minuteMs, key, share } of votesIn(period, distributions)) {
    const index = Math.floor((minuteMs - period.gridBeginMs) / cellLength(options));
    // The raster cuts the edges of a period: their minutes count for the nearest cell.
    const votes = cells[Math.min(Math.max(index, 0), cells.length - 1)];
    if (votes) addTo(votes, key, share);
  }
  return cells;
}

/** The template with the most votes in each cell, then in all of them; undefined for a cell without a vote. */
function winnerPerCell(cells: readonly Tally[]): (string | undefined)[] {
  const whole: Tally = new Map();
  for (const [key, count] of cells.flatMap((votes) => [...votes])) addTo(whole, key, count);
  return cells.map((votes) => {
    const [winner] = [...votes].sort(
      ([a, inCell], [b, otherInCell]) =>
        otherInCell - inCell || (whole.get(b) ?? 0) - (whole.get(a) ?? 0) || compareUnits(a, b),
    );
    return winner?.[0];
  });
}
