import type { Span } from '../attribution/spans.js';
import type { AnchorIndex } from './anchors.js';
import {
  type AttributionModel,
  type AttributionOptions,
  type EmissionTable,
  emissionRow,
  emissionsOf,
} from './emissions.js';
import type { MinuteEvidence } from './minuteEvidence.js';
import { UNKNOWN_KEY } from './minuteLabels.js';
import { sumOf } from './sumOf.js';

/** The vote of one minute. */
export interface MinuteDistribution {
  readonly minuteMs: number;
  readonly present: boolean;
  /** Adds up to 1; empty for a minute in which nothing was said. */
  readonly shares: ReadonlyMap<string, number>;
}

/** Reads every minute on its own, whatever the minutes around it say. */
export function minuteDistributions(
  evidence: readonly MinuteEvidence[],
  index: AnchorIndex,
  model: AttributionModel,
  options: AttributionOptions = {},
): MinuteDistribution[] {
  const table = emissionsOf(evidence, index, model, options);
  return evidence.map(({ minuteMs, present }, minute) => ({
    minuteMs,
    present,
    shares: table.hasEvidence[minute] ? sharesOf(emissionRow(table, minute), table) : new Map(),
  }));
}

export interface Vote {
  readonly minuteMs: number;
  readonly key: string;
  readonly share: number;
}

/** Every vote cast in a span of time. */
export function votesIn({ beginMs, endMs }: Span, distributions: readonly MinuteDistribution[]): Vote[] {
  return distributions
    .filter(({ minuteMs, present }) => present && minuteMs >= beginMs && minuteMs < endMs)
    .flatMap(({ minuteMs, shares }) => [...shares].map(([key, share]) => ({ minuteMs, key, share })));
}

function sharesOf(row: Float64Array, { states, prior }: EmissionTable): Map<string, number> {
  if (Math.max(...row) === row[0]) return new Map([[UNKNOWN_KEY, 1]]);
  // The templates share the minute by what the tokens said. Only where none said anything do their priors decide.
  const said = row.map((points, state) => (state === 0 ? 0 : points - (prior[state] ?? 0)));
  const parts = sumOf(said) > 0 ? said : row.with(0, 0);
  const total = sumOf(parts);
  return new Map(
    states.map((key, state) => [key, (parts[state] ?? 0) / total] as const).filter(([, share]) => share > 0),
  );
}
