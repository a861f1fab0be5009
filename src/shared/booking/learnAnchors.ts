import { compareUnits } from '../day/compareText.js';
import { addTo, type Tally } from '../topics/tally.js';
import type { BookingAnchor } from './anchors.js';
import type { MinuteEvidence } from './minuteEvidence.js';
import { sumOf } from './sumOf.js';

export interface LearnOptions {
  /** Minutes added to every count, so that a rare token is never certain. */
  readonly alpha?: number;
  /** The booked minutes that a token has to share with a template. */
  readonly minSupport?: number;
  readonly maxPerToken?: number;
  /** How much more often than by chance they have to meet. */
  readonly minLift?: number;
}

export const LEARN_DEFAULTS: Readonly<Required<LearnOptions>> = {
  alpha: 1,
  minSupport: 10,
  maxPerToken: 3,
  minLift: 1,
};

/**
 * Learns from booked minutes which tokens speak for which templates.
 *
 * @param truth the template on which each minute was booked, by its begin
 * @param templateKeys every template there is
 */
export function learnAnchors(
  days: readonly (readonly MinuteEvidence[])[],
  truth: ReadonlyMap<number, string>,
  templateKeys: readonly string[],
  options: LearnOptions = {},
): BookingAnchor[] {
  const { alpha, minSupport, maxPerToken, minLift } = { ...LEARN_DEFAULTS, ...options };
  const smoothing = Math.max(0, alpha);
  const vocabulary = Math.max(1, new Set(templateKeys).size);
  const { bookedByTemplate, sharedByToken } = countMinutes(days, truth);
  const booked = sumOf(bookedByTemplate.values());

  return [...sharedByToken]
    .sort(([a], [b]) => compareUnits(a, b))
    .flatMap(([token, sharedByTemplate]) => {
      const minutes = sumOf(sharedByTemplate.values());
      return [...sharedByTemplate]
        .map(([templateKey, support]): Required<BookingAnchor> => {
          const weight = (support + smoothing) / (minutes + smoothing * vocabulary);
          const lift = (support * booked) / (minutes * (bookedByTemplate.get(templateKey) ?? 0));
          return { token, templateKey, weight, source: 'gelernt', support, lift };
        })
        .filter(({ support, lift }) => support >= Math.max(1, minSupport) && lift >= minLift)
        .sort((a, b) => b.weight - a.weight || compareUnits(a.templateKey, b.templateKey))
        .slice(0, Math.max(0, maxPerToken));
    });
}

/** The booked minutes of every template, and those in which each token stood. */
function countMinutes(days: readonly (readonly MinuteEvidence[])[], truth: ReadonlyMap<number, string>) {
  const bookedByTemplate: Tally = new Map();
  const sharedByToken = new Map<string, Tally>();
  for (const { minuteMs, tokens } of days.flat()) {
    const templateKey = truth.get(minuteMs);
    if (templateKey === undefined) continue;
    addTo(bookedByTemplate, templateKey);
    for (const token of tokens.keys()) {
      const shared = sharedByToken.get(token) ?? new Map();
      addTo(shared, templateKey);
      sharedByToken.set(token, shared);
    }
  }
  return { bookedByTemplate, sharedByToken };
}
