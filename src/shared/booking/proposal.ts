import { type BookingAnchor, combineAnchors } from './anchors.js';
import type { AttributionModel, AttributionOptions } from './emissions.js';
import { minuteDistributions } from './minuteDistributions.js';
import type { MinuteEvidence } from './minuteEvidence.js';
import { type PeriodShare, periodShares } from './periodShares.js';
import { type ProposedBlock, proposeBlocks } from './proposedBlocks.js';
import { type RasterRow, rasterRows } from './rasterRows.js';
import type { PeriodOptions, WorkPeriod } from './workPeriods.js';

export interface ProposalInput extends AttributionModel {
  /** In time order. */
  readonly evidence: readonly MinuteEvidence[];
  /** The local midnight that begins the day, and the raster. */
  readonly dayStartMs: number;
  /** Of two anchors for the same token and template the later one counts. */
  readonly anchors: readonly BookingAnchor[];
  readonly attributionOptions?: AttributionOptions;
  readonly periodOptions?: PeriodOptions;
}

/** What a day could be booked as. */
export interface DayProposal {
  readonly periods: readonly (WorkPeriod & { readonly shares: readonly PeriodShare[] })[];
  readonly blocks: readonly ProposedBlock[];
  /** The votes per cell of the raster. */
  readonly rows: readonly RasterRow[];
  /** The minutes in which something was said. */
  readonly votingMinutes: number;
}

export function proposeFromEvidence(input: ProposalInput): DayProposal {
  const { evidence, anchors, attributionOptions, dayStartMs } = input;
  const distributions = minuteDistributions(evidence, combineAnchors(anchors, []), input, attributionOptions);
  const options = { ...input.periodOptions, gridOriginMs: dayStartMs };
  const { periods, blocks } = proposeBlocks(evidence, distributions, options);
  return {
    periods: periods.map((period) => ({ ...period, shares: periodShares(period, distributions, options) })),
    blocks,
    rows: rasterRows(distributions, options),
    votingMinutes: distributions.filter(({ shares }) => shares.size > 0).length,
  };
}
