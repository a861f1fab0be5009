import { compareUnits } from '../day/compareText.js';
import type { AnchorIndex } from './anchors.js';
import type { BookingTemplate } from './bookingTemplates.js';
import type { MinuteEvidence } from './minuteEvidence.js';
import { UNKNOWN_KEY } from './minuteLabels.js';

export interface AttributionOptions {
  /** What a template has to beat to get a minute. */
  readonly unknownScore?: number;
  /** What a change of template from one minute to the next costs. */
  readonly switchPenalty?: number;
  /** What the template in most use gets in every minute without any token; the others get less. */
  readonly priorWeight?: number;
  /** How many tokens a label names at most. */
  readonly maxEvidence?: number;
}

/** The part of a booking model that the attribution reads. */
export interface AttributionModel {
  readonly templates: readonly Pick<BookingTemplate, 'key' | 'score'>[];
}

/** How strongly each minute speaks for each state. */
export interface EmissionTable {
  /** `UNKNOWN_KEY`, then every template that an anchor points to. */
  readonly states: readonly string[];
  readonly stateCount: number;
  /** A row per minute with a number per state, one after the other: a map per minute would be far slower. */
  readonly emission: Float64Array;
  /** What each state gets in a minute without a token; 0 for `UNKNOWN_KEY`. */
  readonly prior: Float64Array;
  /** 1 for a minute in which the user was present and something was said. */
  readonly hasEvidence: Uint8Array;
}

export function emissionsOf(
  evidence: readonly MinuteEvidence[],
  { anchors, byToken }: AnchorIndex,
  model: AttributionModel,
  { unknownScore = 0.5, priorWeight = 0.05 }: AttributionOptions = {},
): EmissionTable {
  const templates = new Set(anchors.map(({ templateKey }) => templateKey));
  const states = [UNKNOWN_KEY, ...[...templates].sort(compareUnits)];
  const stateCount = states.length;
  const stateOf = new Map(states.map((key, state) => [key, state]));
  const prior = priorsOf(states, model, Math.max(0, priorWeight));
  const silence = prior.with(0, unknownScore);

  const emission = new Float64Array(evidence.length * stateCount);
  const hasEvidence = Uint8Array.from(evidence, ({ present, tokens }) => (present && tokens.size > 0 ? 1 : 0));
  const table = { states, stateCount, emission, prior, hasEvidence };
  for (const [minute, { present, tokens }] of evidence.entries()) {
    if (!present) continue;
    const row = emissionRow(table, minute);
    row.set(silence);
    for (const [token, tokenWeight] of tokens) {
      for (const { templateKey, weight } of byToken.get(token) ?? []) {
        const state = stateOf.get(templateKey) ?? 0;
        row[state] = (row[state] ?? 0) + tokenWeight * weight;
      }
    }
  }
  return table;
}

/** What a minute says for each state. */
export function emissionRow({ emission, stateCount }: EmissionTable, minute: number): Float64Array {
  return emission.subarray(minute * stateCount, (minute + 1) * stateCount);
}

function priorsOf(states: readonly string[], { templates }: AttributionModel, priorWeight: number): Float64Array {
  const scores = new Map(templates.map(({ key, score }) => [key, score]));
  const highest = templates.reduce((max, { score }) => Math.max(max, score), 0);
  return Float64Array.from(states, (key, state) =>
    state === 0 || highest === 0 ? 0 : priorWeight * ((scores.get(key) ?? 0) / highest),
  );
}
