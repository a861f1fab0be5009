import { compareUnits } from '../day/compareText.js';
import { viterbiPath } from '../topics/viterbiPath.js';
import type { AnchorIndex } from './anchors.js';
import { type AttributionModel, type AttributionOptions, emissionRow, emissionsOf } from './emissions.js';
import type { MinuteEvidence } from './minuteEvidence.js';
import { ABSENT_KEY, type MinuteLabel, UNKNOWN_KEY } from './minuteLabels.js';
import { sumOf } from './sumOf.js';

/** Decides for every minute which template it was about. A template is only left for lasting evidence of another one. */
export function attributeMinutes(
  evidence: readonly MinuteEvidence[],
  index: AnchorIndex,
  model: AttributionModel,
  options: AttributionOptions = {},
): MinuteLabel[] {
  const { switchPenalty = 4, maxEvidence = 3 } = options;
  const table = emissionsOf(evidence, index, model, options);
  const path = viterbiPath(
    table.states,
    evidence.map((_, minute) => emissionRow(table, minute)),
    Math.max(0, switchPenalty),
  );
  const stateOf = new Map(table.states.map((key, state) => [key, state]));
  return evidence.map(({ minuteMs, present, tokens }, minute) => {
    const key = path[minute] ?? UNKNOWN_KEY;
    const row = emissionRow(table, minute);
    const total = sumOf(row);
    const isTold = table.hasEvidence[minute] === 1 && total > 0;
    return {
      minuteMs,
      key: present ? key : ABSENT_KEY,
      confidence: isTold ? (row[stateOf.get(key) ?? 0] ?? 0) / total : 0,
      evidence: tellingTokens(tokens, key, index).slice(0, Math.max(0, maxEvidence)),
    };
  });
}

/** The tokens that speak for the template, then the others by their weight. */
function tellingTokens(tokens: MinuteEvidence['tokens'], templateKey: string, { byToken }: AnchorIndex): string[] {
  return [...tokens]
    .map(([token, weight]) => {
      const anchor = byToken.get(token)?.find((candidate) => candidate.templateKey === templateKey);
      return { token, weight, contribution: weight * (anchor?.weight ?? 0) };
    })
    .sort((a, b) => b.contribution - a.contribution || b.weight - a.weight || compareUnits(a.token, b.token))
    .map(({ token }) => token);
}
