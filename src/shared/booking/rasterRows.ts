import type { Span } from '../attribution/spans.js';
import { addTo, type Tally } from '../topics/tally.js';
import type { MinuteDistribution } from './minuteDistributions.js';
import { cellLength, gridOrigin, type PeriodOptions } from './workPeriods.js';

/** What the minutes of one cell of the raster voted for. */
export interface RasterRow extends Span {
  readonly presentMinutes: number;
  /** The minutes in which something was said. */
  readonly votingMinutes: number;
  /** The minutes per key of a template; they add up to the voting ones. */
  readonly minutes: ReadonlyMap<string, number>;
}

/** The cells with presence, in time order. */
export function rasterRows(distributions: readonly MinuteDistribution[], options: PeriodOptions = {}): RasterRow[] {
  const cellMs = cellLength(options);
  const originMs = gridOrigin(distributions, options);
  const rows: (Span & { presentMinutes: number; votingMinutes: number; readonly minutes: Tally })[] = [];
  for (const { minuteMs, present, shares } of distributions) {
    if (!present) continue;
    let row = rows.at(-1);
    if (row === undefined || minuteMs >= row.endMs) {
      const beginMs = originMs + Math.floor((minuteMs - originMs) / cellMs) * cellMs;
      row = { beginMs, endMs: beginMs + cellMs, presentMinutes: 0, votingMinutes: 0, minutes: new Map() };
      rows.push(row);
    }
    row.presentMinutes += 1;
    if (shares.size > 0) row.votingMinutes += 1;
    for (const [key, share] of shares) addTo(row.minutes, key, share);
  }
  return rows;
}
